/**
 * Fills the matrix that leads from an object to the camera, and answers whether the object is seen mirrored. All matrices lie in columns. The product is made in doubles and only then rounded: models with survey
 * coordinates would shake otherwise.
 */
export function place(
  toCamera: readonly number[],
  world: readonly number[],
  modelView: Float32Array,
): boolean {
  for (let column = 0; column < 16; column += 4) {
    const x = world[column]
    const y = world[column + 1]
    const z = world[column + 2]
    const w = world[column + 3]
    for (let row = 0; row < 4; row++) {
      modelView[column + row] =
        toCamera[row] * x + toCamera[4 + row] * y + toCamera[8 + row] * z + toCamera[12 + row] * w
    }
  }
  return determinant(modelView) < 0
}

function determinant(m: Float32Array): number {
  const x = m[5] * m[10] - m[6] * m[9]
  const y = m[6] * m[8] - m[4] * m[10]
  const z = m[4] * m[9] - m[5] * m[8]
  return m[0] * x + m[1] * y + m[2] * z
}
