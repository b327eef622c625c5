import { parseValue } from './jsonColumns'
import type { PropertyDatabase } from './PropertyDatabase'

const QUOTE = 34

/** Terms are bits of one integer while a search runs. */
const TERMS_AT_ONCE = 30

/** Objects whose own properties hold every term, in rising order. */
export function search(database: PropertyDatabase, text: string, attributeNames?: string[]): number[] {
  const terms = searchTerms(text)
  if (terms.length === 0) return []
  const first = objectsWith(database, terms.slice(0, TERMS_AT_ONCE), attributeNames)
  if (terms.length <= TERMS_AT_ONCE) return first
  const rest = new Set(objectsWith(database, terms.slice(TERMS_AT_ONCE), attributeNames))
  return first.filter((dbId) => rest.has(dbId))
}

/**
 * Lower-case words and quoted phrases. A single letter or digit would match nearly everything and is dropped; a
 * single ideograph is a word.
 */
export function searchTerms(text: string): string[] {
  // A line feed stands between two values: inside a text it counts as a carriage return, here as in `valueText`.
  const terms =
    text
      .toLowerCase()
      .replaceAll('\n', '\r')
      .match(/"[^"]+"|\S+/g) ?? []
  return terms
    .map((term) => term.replaceAll('"', ''))
    .filter((term) => term.length > 1 || /^\p{Ideographic}$/u.test(term))
}

function objectsWith(database: PropertyDatabase, terms: string[], attributeNames?: string[]): number[] {
  const matches = matchValues(database, terms)
  const wanted = database.attributes.map(
    ({ name }) => !attributeNames?.length || attributeNames.includes(name),
  )
  const all = 2 ** terms.length - 1
  const { offsets, pairs } = database
  const found: number[] = []
  for (let dbId = 1; dbId < database.getObjectCount(); dbId++) {
    let met = 0
    for (let pair = offsets[dbId]; pair < offsets[dbId + 1]; pair++) {
      const bits = matches[pairs[pair * 2 + 1]]
      if (bits !== 0 && wanted[pairs[pair * 2]]) met |= bits
    }
    if (met === all) found.push(dbId)
  }
  return found
}

/** For each value, the bits of the terms that it contains. */
function matchValues(database: PropertyDatabase, terms: string[]): Int32Array {
  const matches = new Int32Array(database.values.length)
  const ends = new Uint32Array(database.values.blockSize)
  for (const { first, text, isPlain } of database.values.blocks()) {
    const lines = isPlain ? text.toLowerCase() : text.split('\n').map(valueText).join('\n')
    findLineEnds(lines, ends)
    for (let term = 0; term < terms.length; term++) {
      let line = 0
      for (let at = lines.indexOf(terms[term]); at >= 0; at = lines.indexOf(terms[term], ends[line])) {
        while (ends[line] < at) line++
        if (isInValue(lines, line === 0 ? 0 : ends[line - 1] + 1, ends[line], terms[term])) {
          matches[first + line] |= 1 << term
        }
      }
    }
  }
  return matches
}

function findLineEnds(lines: string, ends: Uint32Array): void {
  let count = 0
  for (let end = lines.indexOf('\n'); end >= 0; end = lines.indexOf('\n', end + 1)) ends[count++] = end
  ends[count] = lines.length
}

/**
 * Terms hold no quotes, so in a quoted text they can't reach beyond its end. A bare value is looked at again
 * without the comma that follows it.
 */
function isInValue(lines: string, start: number, end: number, term: string): boolean {
  return lines.charCodeAt(start) === QUOTE || valueText(lines.slice(start, end)).includes(term)
}

/** In lower case and on one line; a text keeps its opening quote, null is empty. */
function valueText(line: string): string {
  const value = parseValue(line.replace(/[\s,\]]+$/, ''))
  if (value === null) return ''
  return typeof value === 'string' ? `"${value.toLowerCase().replaceAll('\n', '\r')}` : String(value)
}
