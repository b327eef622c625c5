/**
 * Fills the matrix that leads from an object to the camera, from `at` on, and answers whether the object is seen
 * mirrored. All matrices lie in columns. The product is made in doubles and only then rounded: models with survey
 * coordinates would shake otherwise.
 */
export function place(
  toCamera: readonly number[],
  world: readonly number[],
  modelView: Float32Array,
  at = 0,
): boolean {
  for (let column = 0; column < 16; column += 4) {
    const x = world[column]
    const y = world[column + 1]
    const z = world[column + 2]
    const w = world[column + 3]
    for (let row = 0; row < 4; row++) {
      modelView[at + column + row] =
        toCamera[row] * x + toCamera[4 + row] * y + toCamera[8 + row] * z + toCamera[12 + row] * w
    }
  }
  return determinant(modelView, at) < 0
}

/** The same for normals: the inverse transpose. Its columns are the cross products of the others. */
export function placeNormals(modelView: Float32Array, normal: Float32Array): void {
  cross(modelView, 4, 8, normal, 0)
  cross(modelView, 8, 0, normal, 3)
  cross(modelView, 0, 4, normal, 6)
  const size = determinant(modelView, 0)
  // What is squeezed flat still has a normal.
  if (size !== 0) for (let i = 0; i < 9; i++) normal[i] /= size
}

function determinant(m: Float32Array, at: number): number {
  const x = m[at + 5] * m[at + 10] - m[at + 6] * m[at + 9]
  const y = m[at + 6] * m[at + 8] - m[at + 4] * m[at + 10]
  const z = m[at + 4] * m[at + 9] - m[at + 5] * m[at + 8]
  return m[at] * x + m[at + 1] * y + m[at + 2] * z
}

function cross(from: Float32Array, a: number, b: number, into: Float32Array, at: number): void {
  into[at] = from[a + 1] * from[b + 2] - from[a + 2] * from[b + 1]
  into[at + 1] = from[a + 2] * from[b] - from[a] * from[b + 2]
  into[at + 2] = from[a] * from[b + 1] - from[a + 1] * from[b]
}
