import { type Matrix4, Quaternion, Vector3 } from '../foundation/three'

/** Numbers per fragment: three columns and the translation; the last row is always 0, 0, 0, 1. */
export const TRANSFORM_SIZE = 12
/** Scale, rotation and translation. */
const ANIMATION_SIZE = 10
const IDENTITY = [1, 1, 1, 0, 0, 0, 1, 0, 0, 0]

export function readTransform(transforms: Float32Array, fragId: number, matrix: Matrix4): Matrix4 {
  const t = transforms
  const at = fragId * TRANSFORM_SIZE
  // biome-ignore format: a matrix reads best in rows
  return matrix.set(
    t[at],     t[at + 3], t[at + 6], t[at + 9],
    t[at + 1], t[at + 4], t[at + 7], t[at + 10],
    t[at + 2], t[at + 5], t[at + 8], t[at + 11],
    0,         0,         0,         1,
  )
}

export function writeTransform(transforms: Float32Array, fragId: number, { elements: e }: Matrix4): void {
  const at = fragId * TRANSFORM_SIZE
  for (let column = 0; column < 4; column++) {
    for (let row = 0; row < 3; row++) transforms[at + 3 * column + row] = e[4 * column + row]
  }
}

const scale = new Vector3()
const rotation = new Quaternion()
const shift = new Vector3()

/** Where fragments are moved by an animation or by explode: after their own transform, in the world. */
export class AnimationTable {
  private numbers: Float32Array

  constructor(count: number) {
    this.numbers = identities(count)
  }

  grow(count: number): void {
    const larger = identities(count)
    larger.set(this.numbers)
    this.numbers = larger
  }

  /** What is not given keeps its value. */
  write(
    fragId: number,
    newScale?: Vector3 | null,
    newRotation?: Quaternion | null,
    newShift?: Vector3 | null,
  ): void {
    const at = fragId * ANIMATION_SIZE
    newScale?.toArray(this.numbers, at)
    newRotation?.toArray(this.numbers, at + 3)
    newShift?.toArray(this.numbers, at + 7)
  }

  read(
    fragId: number,
    toScale?: Vector3 | null,
    toRotation?: Quaternion | null,
    toShift?: Vector3 | null,
  ): void {
    const at = fragId * ANIMATION_SIZE
    toScale?.fromArray(this.numbers, at)
    toRotation?.fromArray(this.numbers, at + 3)
    toShift?.fromArray(this.numbers, at + 7)
  }

  reset(fragId: number): void {
    this.numbers.set(IDENTITY, fragId * ANIMATION_SIZE)
  }

  toMatrix(fragId: number, matrix: Matrix4): Matrix4 {
    this.read(fragId, scale, rotation, shift)
    return matrix.compose(shift, rotation, scale)
  }

  /** The translation, when there is nothing else. */
  shiftOf(fragId: number): Vector3 | undefined {
    const at = fragId * ANIMATION_SIZE
    for (let i = 0; i < 7; i++) if (this.numbers[at + i] !== IDENTITY[i]) return undefined
    return shift.fromArray(this.numbers, at + 7)
  }
}

function identities(count: number): Float32Array {
  const numbers = new Float32Array(count * ANIMATION_SIZE)
  for (let i = 0; i < count; i++) numbers.set(IDENTITY, i * ANIMATION_SIZE)
  return numbers
}
