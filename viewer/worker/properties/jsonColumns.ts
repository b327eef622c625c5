/** Reads large JSON arrays without making an object for every element. */

const TAB = 9
const LF = 10
const CR = 13
const SPACE = 32
const QUOTE = 34
const COMMA = 44
const OPENING_BRACKET = 91
const CLOSING_BRACKET = 93
const BACKSLASH = 92
const DIGIT_9 = 57
const LETTER_E = 101
const LOWER_CASE = 32
/** Characters that a number takes at most in a plain block, with what follows it. */
const LONG_NUMBER = 17

const utf8 = new TextDecoder()

export type JsonValue = string | number | boolean | null

/** An array of unsigned integers. */
export function readIntegers(bytes: Uint8Array): Uint32Array {
  requireArray(bytes)
  let numbers: Uint32Array = new Uint32Array(bytes.length / 8 + 16)
  let count = 0
  let number = -1
  for (let i = 0; i < bytes.length; i++) {
    const digit = bytes[i] - 48
    if (digit >= 0 && digit <= 9) {
      number = (number < 0 ? 0 : number * 10) + digit
    } else if (number >= 0) {
      if (count === numbers.length) numbers = twiceAsLong(numbers)
      numbers[count++] = number
      number = -1
    }
  }
  return numbers.slice(0, count)
}

/**
 * An array with one value per line, kept as bytes: a value is parsed when somebody asks for it. Where the
 * commas stand and how many line breaks there are does not matter.
 */
export class LineValues {
  /** Values that are decoded at a time: few enough that their text stays in the processor's cache. */
  readonly blockSize = 512
  /** Where each value's text begins. */
  private readonly starts: Uint32Array
  /** Exactly one line feed stands between two values. */
  private isRegular = true
  /** What was found out about a block, by its first value. */
  private readonly plainBlocks = new Map<number, boolean>()

  constructor(private readonly bytes: Uint8Array) {
    requireArray(bytes)
    this.starts = this.findValues()
  }

  get length(): number {
    return this.starts.length
  }

  /** A value that is no JSON counts as the text that stands there. */
  valueAt(index: number): JsonValue {
    const start = this.starts[index]
    const end = this.endOf(index)
    return plainText(this.bytes, start, end) ?? parseValue(utf8.decode(this.bytes.subarray(start, end)))
  }

  /** The digits of a value, also of a quoted one; 0 when there are none. */
  integerAt(index: number): number {
    const end = this.endOf(index)
    let number = 0
    for (let i = this.starts[index]; i < end; i++) {
      const digit = this.bytes[i] - 48
      if (digit >= 0 && digit <= 9) number = number * 10 + digit
    }
    return number
  }

  /**
   * The values as they stand in the file, one a line, a block at a time; a line may still have its comma.
   * One decoding a block costs a fraction of a call per value. In a plain block every value reads as it is written.
   */
  *blocks(): Generator<{ first: number; text: string; isPlain: boolean }> {
    for (let first = 0; first < this.length; first += this.blockSize) {
      const last = Math.min(first + this.blockSize, this.length) - 1
      const text = this.isRegular
        ? utf8.decode(this.bytes.subarray(this.starts[first], this.endOf(last)))
        : Array.from({ length: last - first + 1 }, (_, i) => this.textAt(first + i)).join('\n')
      const isPlain = this.plainBlocks.get(first) ?? this.checkPlain(first, last)
      this.plainBlocks.set(first, isPlain)
      yield { first, text, isPlain }
    }
  }

  private findValues(): Uint32Array {
    const { bytes } = this
    let starts: Uint32Array = new Uint32Array(bytes.length / 16 + 16)
    let count = 0
    let feeds = 1
    let atLineStart = true
    for (let i = 0; i < bytes.length; i++) {
      const byte = bytes[i]
      if (byte === LF || byte === CR) {
        atLineStart = true
        if (byte === LF) feeds++
      } else if (atLineStart && !isBetweenValues(byte)) {
        if (feeds !== 1 && count > 0) this.isRegular = false
        if (count === starts.length) starts = twiceAsLong(starts)
        starts[count++] = i
        atLineStart = false
        feeds = 0
      }
    }
    return starts.slice(0, count)
  }

  /** No escapes, no exponents, and no number with more digits than its shortest form has. */
  private checkPlain(first: number, last: number): boolean {
    const { bytes, starts } = this
    if (bytes.subarray(starts[first], starts[last + 1]).includes(BACKSLASH)) return false
    for (let i = first; i <= last; i++) {
      const start = starts[i]
      if (bytes[start] === QUOTE) continue
      const end = starts[i + 1] ?? bytes.length
      if (end - start > LONG_NUMBER) return false
      for (let at = start + 1; at < end; at++) {
        if ((bytes[at] | LOWER_CASE) === LETTER_E && bytes[at - 1] <= DIGIT_9) return false
      }
    }
    return true
  }

  private textAt(index: number): string {
    return utf8.decode(this.bytes.subarray(this.starts[index], this.endOf(index)))
  }

  /** Behind the last byte of the value itself. */
  private endOf(index: number): number {
    let end = index + 1 < this.starts.length ? this.starts[index + 1] : this.bytes.length
    while (isBetweenValues(this.bytes[end - 1])) end--
    return end
  }
}

function twiceAsLong(numbers: Uint32Array): Uint32Array {
  const longer = new Uint32Array(numbers.length * 2)
  longer.set(numbers)
  return longer
}

function isBetweenValues(byte: number): boolean {
  return (
    byte === SPACE ||
    byte === TAB ||
    byte === COMMA ||
    byte === OPENING_BRACKET ||
    byte === CLOSING_BRACKET ||
    byte === LF ||
    byte === CR
  )
}

/** Character codes of one short text. */
const codes = new Uint16Array(64)

/**
 * What stands between two quotes, unless it has escapes. For short texts a call of the decoder costs more than
 * the decoding, so those of up to three bytes a character are put together here.
 */
function plainText(bytes: Uint8Array, start: number, end: number): string | undefined {
  if (bytes[start] !== QUOTE || bytes[end - 1] !== QUOTE || end - start < 2) return undefined
  if (end - start > codes.length) {
    const text = bytes.subarray(start + 1, end - 1)
    return text.includes(BACKSLASH) ? undefined : utf8.decode(text)
  }
  let length = 0
  for (let i = start + 1; i < end - 1; i++) {
    const byte = bytes[i]
    if (byte === BACKSLASH) return undefined
    if (byte < 0x80) {
      codes[length++] = byte
    } else if (byte >= 0xe1 && byte < 0xed && isContinuation(bytes[i + 1]) && isContinuation(bytes[i + 2])) {
      codes[length++] = ((byte & 0x0f) << 12) | ((bytes[++i] & 0x3f) << 6) | (bytes[++i] & 0x3f)
    } else {
      return undefined
    }
  }
  return String.fromCharCode.apply(null, codes.subarray(0, length) as unknown as number[])
}

function isContinuation(byte: number): boolean {
  return (byte & 0xc0) === 0x80
}

export function parseValue(text: string): JsonValue {
  try {
    return JSON.parse(text)
  } catch {
    console.error(`Error parsing property blob to JSON : ${text}`)
    return text
  }
}

/** Half a file may look like a whole one, but for its last bracket. */
function requireArray(bytes: Uint8Array): void {
  let last = bytes.length - 1
  while (bytes[last] <= SPACE) last--
  if (bytes.indexOf(OPENING_BRACKET) < 0 || bytes[last] !== CLOSING_BRACKET) {
    throw new Error('This property file holds no list')
  }
}
