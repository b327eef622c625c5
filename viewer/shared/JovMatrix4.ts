/*
 * Builds, multiplies and inverts 4x4 transforms and applies them to points and directions. Methods
 * that change the matrix write into its own elements and return it, so calls can be chained;
 * nearly all go through `set` or `fromArray`. The two transform methods leave the matrix alone and
 * change the vector they are given.
 */
import type { QuaternionRecord, Vector3Record } from './vectors'

/**
 * The 4x4 matrix of the readers, which run without the 3D library. Elements stand in column-major order;
 * a new matrix is the identity.
 */
export class JovMatrix4 {
  /**
   * The element at a row and column, both from 0, is number 4 * column + row, so the translation
   * sits at 12, 13 and 14.
   */
  readonly elements: Float32Array | Float64Array

  /** Single precision unless asked otherwise. */
  constructor(doublePrecision = false) {
    this.elements = doublePrecision ? new Float64Array(16) : new Float32Array(16)
    this.identity()
  }

  identity(): this {
    return this.set(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1)
  }

  /** Takes the numbers row by row. */
  // biome-ignore format: a matrix reads best in rows
  set(
    n11: number, n12: number, n13: number, n14: number,
    n21: number, n22: number, n23: number, n24: number,
    n31: number, n32: number, n33: number, n34: number,
    n41: number, n42: number, n43: number, n44: number,
  ): this {
    const e = this.elements
    e[0] = n11; e[4] = n12; e[8] = n13; e[12] = n14
    e[1] = n21; e[5] = n22; e[9] = n23; e[13] = n24
    e[2] = n31; e[6] = n32; e[10] = n33; e[14] = n34
    e[3] = n41; e[7] = n42; e[11] = n43; e[15] = n44
    return this
  }

  /** Takes 16 numbers in column-major order. */
  fromArray(numbers: ArrayLike<number>): this {
    for (let i = 0; i < 16; i++) this.elements[i] = numbers[i]
    return this
  }

  copy(matrix: { elements: ArrayLike<number> }): this {
    return this.fromArray(matrix.elements)
  }

  makeTranslation(x: number, y: number, z: number): this {
    return this.set(1, 0, 0, x, 0, 1, 0, y, 0, 0, 1, z, 0, 0, 0, 1)
  }

  /**
   * The quaternion must have length 1, or the result also scales and skews. A quarter turn about
   * z, with z and w both √½, gives the first row 0, -1, 0 and so takes the x axis to y.
   */
  makeRotationFromQuaternion({ x, y, z, w }: QuaternionRecord): this {
    // biome-ignore format: a matrix reads best in rows
    return this.set(
      1 - 2 * (y * y + z * z), 2 * (x * y - w * z), 2 * (x * z + w * y), 0,
      2 * (x * y + w * z), 1 - 2 * (x * x + z * z), 2 * (y * z - w * x), 0,
      2 * (x * z - w * y), 2 * (y * z + w * x), 1 - 2 * (x * x + y * y), 0,
      0, 0, 0, 1,
    )
  }

  /** Scales, then rotates, then translates. */
  compose(translation: Vector3Record, rotation: QuaternionRecord, scale: Vector3Record): this {
    // Overwrites all 16 elements, so it has to come before the scale and the position.
    this.makeRotationFromQuaternion(rotation)
    const e = this.elements
    for (let row = 0; row < 3; row++) {
      // Scaling whole columns makes the scale act before the rotation; scaling rows would stretch
      // the turned result instead.
      e[row] *= scale.x
      e[4 + row] *= scale.y
      e[8 + row] *= scale.z
    }
    return this.setPosition(translation)
  }

  setPosition({ x, y, z }: Vector3Record): this {
    this.elements[12] = x
    this.elements[13] = y
    this.elements[14] = z
    return this
  }

  /**
   * The given matrix goes on the right, so a point meets it first and the old content of this one
   * second.
   */
  multiply(matrix: JovMatrix4): this {
    return this.multiplyMatrices(this, matrix)
  }

  multiplyMatrices(a: { elements: ArrayLike<number> }, b: { elements: ArrayLike<number> }): this {
    // The product gathers in an array of its own, because `this` may be one of the factors, as in
    // `multiply`, and must stay unchanged until the last sum.
    const product = new Array<number>(16)
    for (let column = 0; column < 16; column += 4) {
      for (let row = 0; row < 4; row++) {
        let sum = 0
        for (let k = 0; k < 4; k++) sum += a.elements[4 * k + row] * b.elements[column + k]
        product[column + row] = sum
      }
    }
    return this.fromArray(product)
  }

  /** Becomes the inverse of the given matrix; all zero when there is none. */
  getInverse(matrix: { elements: ArrayLike<number> }): this {
    const m = matrix.elements
    // Products of two elements, for the upper and the lower half of the rows.
    const a = m[0] * m[5] - m[1] * m[4]
    const b = m[0] * m[9] - m[1] * m[8]
    const c = m[0] * m[13] - m[1] * m[12]
    const d = m[4] * m[9] - m[5] * m[8]
    const e = m[4] * m[13] - m[5] * m[12]
    const f = m[8] * m[13] - m[9] * m[12]
    const g = m[2] * m[7] - m[3] * m[6]
    const h = m[2] * m[11] - m[3] * m[10]
    const i = m[2] * m[15] - m[3] * m[14]
    const j = m[6] * m[11] - m[7] * m[10]
    const k = m[6] * m[15] - m[7] * m[14]
    const l = m[10] * m[15] - m[11] * m[14]
    // Each product from rows 0 and 1 meets the one from rows 2 and 3 over the other two columns:
    // `a` covers columns 0 and 1, `l` covers 2 and 3.
    const determinant = a * l - b * k + c * j + d * i - e * h + f * g
    // Only an exact 0 counts as having no inverse; a tiny determinant still gives very large
    // elements.
    if (determinant === 0) return this.fromArray(new Array(16).fill(0))

    const s = 1 / determinant
    // The list is complete before anything is stored, so a matrix can be inverted into itself. For
    // a plain scale by 2, `l` is 2 and the determinant 8, so the first element is 2 * 2 / 8 = 0.5.
    return this.fromArray([
      (m[5] * l - m[9] * k + m[13] * j) * s,
      (m[9] * i - m[1] * l - m[13] * h) * s,
      (m[1] * k - m[5] * i + m[13] * g) * s,
      (m[5] * h - m[1] * j - m[9] * g) * s,
      (m[8] * k - m[4] * l - m[12] * j) * s,
      (m[0] * l - m[8] * i + m[12] * h) * s,
      (m[4] * i - m[0] * k - m[12] * g) * s,
      (m[0] * j - m[4] * h + m[8] * g) * s,
      (m[7] * f - m[11] * e + m[15] * d) * s,
      (m[11] * c - m[3] * f - m[15] * b) * s,
      (m[3] * e - m[7] * c + m[15] * a) * s,
      (m[7] * b - m[3] * d - m[11] * a) * s,
      (m[10] * e - m[6] * f - m[14] * d) * s,
      (m[2] * f - m[10] * c + m[14] * b) * s,
      (m[6] * c - m[2] * e - m[14] * a) * s,
      (m[2] * d - m[6] * b + m[10] * a) * s,
    ])
  }

  /** The point becomes its image, translation included. */
  transformPoint<P extends Vector3Record>(point: P): P {
    const e = this.elements
    // The translation is added afterwards, as it must not be turned or scaled. The bottom row is
    // ignored and nothing is divided by w, so this suits affine matrices, not perspective ones.
    this.transformDirection(point)
    point.x += e[12]
    point.y += e[13]
    point.z += e[14]
    return point
  }

  transformDirection<P extends Vector3Record>(direction: P): P {
    const e = this.elements
    // Takes the old coordinates first, since each new one needs all three. The result isn't
    // normalized: a scale by 2 doubles its length.
    const { x, y, z } = direction
    direction.x = e[0] * x + e[4] * y + e[8] * z
    direction.y = e[1] * x + e[5] * y + e[9] * z
    direction.z = e[2] * x + e[6] * y + e[10] * z
    return direction
  }
}
