import { DataTexture, RedFormat } from '../foundation/three'

const ON = 255

/** A yes or no for each number from 0 up, as a texture. After a change only its row goes to the GPU again. */
export class ByteMask {
  readonly texture: DataTexture
  private readonly bytes: Uint8Array<ArrayBuffer>

  /** The first `count` numbers begin with yes. */
  constructor(
    readonly width: number,
    readonly height: number,
    count = 0,
  ) {
    this.bytes = new Uint8Array(width * height).fill(ON, 0, count)
    this.texture = new DataTexture(this.bytes, width, height, RedFormat)
    this.texture.needsUpdate = true
  }

  /** What lies outside is always no. */
  has(index: number): boolean {
    return this.bytes[index] === ON
  }

  /** Answers whether that is a change. */
  set(index: number, value: boolean): boolean {
    const { bytes, texture, width } = this
    if (bytes[index] === undefined || this.has(index) === value) return false
    bytes[index] = value ? ON : 0
    const start = index - (index % width)
    if (texture.updateRanges.at(-1)?.start !== start) texture.addUpdateRange(start, width)
    texture.needsUpdate = true
    return true
  }
}
