import { readBox, writeBox } from './flatBoxes'
import type { Box3Record, Vector3Record } from './vectors'

/** An axis-aligned box over flat arrays of six numbers: min x, y, z, max x, y, z. A new one is empty. */
export class JovBox3 implements Box3Record {
  readonly min: Vector3Record = { x: Infinity, y: Infinity, z: Infinity }
  readonly max: Vector3Record = { x: -Infinity, y: -Infinity, z: -Infinity }

  setFromArray(numbers: ArrayLike<number>, at: number): this {
    return readBox(numbers, at, this)
  }

  copyToArray(numbers: { [index: number]: number }, at: number): void {
    writeBox(numbers, at, this)
  }

  isEmpty(): boolean {
    return this.max.x < this.min.x || this.max.y < this.min.y || this.max.z < this.min.z
  }

  /** Becomes the box around its own eight corners after the transform. */
  applyMatrix4({ elements: e }: { elements: ArrayLike<number> }): this {
    if (this.isEmpty()) return this
    const { min, max } = this
    const low = [e[12], e[13], e[14]]
    const high = [e[12], e[13], e[14]]
    const ends = [min.x, max.x, min.y, max.y, min.z, max.z]
    for (let column = 0; column < 3; column++) {
      for (let row = 0; row < 3; row++) {
        const a = e[4 * column + row] * ends[2 * column]
        const b = e[4 * column + row] * ends[2 * column + 1]
        low[row] += Math.min(a, b)
        high[row] += Math.max(a, b)
      }
    }
    return this.setFromArray([...low, ...high], 0)
  }
}
