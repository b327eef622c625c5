const utf8 = new TextDecoder()

/** Malformed bytes show as U+FFFD. */
export function utf8ArrayToString(bytes: Uint8Array, start = 0, length = bytes.length): string {
  return utf8.decode(bytes.subarray(start, start + length))
}

/** A cursor over the bytes of a file, all numbers little-endian. A read past the end throws. */
export class InputStream {
  offset = 0
  buffer!: Uint8Array
  private view!: DataView

  constructor(bytes: Uint8Array) {
    this.reset(bytes)
  }

  get byteLength(): number {
    return this.buffer.length
  }

  /** Reads other bytes from now on. */
  reset(bytes: Uint8Array): void {
    this.buffer = bytes
    this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
    this.offset = 0
  }

  seek(offset: number): void {
    this.offset = offset
  }

  /** Throws unless so many bytes are left. Ask before making room for what a file announces. */
  expect(length: number): void {
    if (!(length >= 0 && this.offset + length <= this.byteLength)) {
      throw new RangeError(`${length} bytes at ${this.offset} of ${this.byteLength}`)
    }
  }

  /** A view, not a copy. */
  getBytes(length: number): Uint8Array {
    this.expect(length)
    this.offset += length
    return this.buffer.subarray(this.offset - length, this.offset)
  }

  getString(length: number): string {
    return utf8ArrayToString(this.getBytes(length))
  }

  /** Seven bits a byte, the lowest first; from 2^31 up the number comes back negative. */
  getVarints(): number {
    let value = 0
    for (let shift = 0; shift < 32; shift += 7) {
      const byte = this.getUint8()
      value |= (byte & 0x7f) << shift
      if (byte < 0x80) return value
    }
    throw new RangeError(`endless number before ${this.offset}`)
  }

  getUint8(): number {
    return this.view.getUint8(this.offset++)
  }

  getUint16(): number {
    this.offset += 2
    return this.view.getUint16(this.offset - 2, true)
  }

  getInt16(): number {
    this.offset += 2
    return this.view.getInt16(this.offset - 2, true)
  }

  getInt32(): number {
    this.offset += 4
    return this.view.getInt32(this.offset - 4, true)
  }

  getUint32(): number {
    this.offset += 4
    return this.view.getUint32(this.offset - 4, true)
  }

  getFloat32(): number {
    this.offset += 4
    return this.view.getFloat32(this.offset - 4, true)
  }

  getFloat64(): number {
    this.offset += 8
    return this.view.getFloat64(this.offset - 8, true)
  }

  /**
   * Copies groups of floats into an interleaved array: group k goes to `start + k * stride`. Of each group in
   * the file only the first `size` floats are taken.
   */
  getVectorArray(
    target: Float32Array,
    count: number,
    start: number,
    stride: number,
    size: number,
    sizeInFile = size,
  ): void {
    this.expect(count * sizeInFile * 4)
    const { view } = this
    for (let group = 0; group < count; group++) {
      const from = this.offset + group * sizeInFile * 4
      const to = start + group * stride
      for (let i = 0; i < size; i++) target[to + i] = view.getFloat32(from + i * 4, true)
    }
    this.offset += count * sizeInFile * 4
  }
}
