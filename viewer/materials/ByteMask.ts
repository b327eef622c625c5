import { DataTexture, RedFormat } from '../foundation/three'

const ON = 255

/** A yes or no for each number, as a texture. Only rows with changes go to the GPU again. */
export class ByteMask {
  readonly texture: DataTexture
  private readonly bytes: Uint8Array<ArrayBuffer>

  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.bytes = new Uint8Array(width * height)
    this.texture = new DataTexture(this.bytes, width, height, RedFormat)
    this.texture.needsUpdate = true
  }

  /** Numbers beyond the mask are always off. */
  has(index: number): boolean {
    return this.bytes[index] === ON
  }

  /** Answers whether that is a change. */
  set(index: number, value: boolean): boolean {
    if (!(index >= 0 && index < this.bytes.length) || this.has(index) === value) return false
    this.bytes[index] = value ? ON : 0
    this.texture.addUpdateRange(index, 1)
    this.texture.needsUpdate = true
    return true
  }

  /** The first numbers are on. */
  fill(count: number): void {
    this.bytes.fill(ON, 0, count)
  }
}
