/**
 * Fills the matrices that lead from an object to the camera, for points and for normals, and answers whether the
 * object is seen mirrored. All lie in columns. The product is made in doubles and only then rounded: models with survey
 * coordinates would shake otherwise.
 */
export function place(
  toCamera: readonly number[],
  world: readonly number[],
  modelView: Float32Array,
  normal: Float32Array,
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
  // The columns of the inverse transpose are the cross products of the others.
  cross(modelView, 4, 8, normal, 0)
  cross(modelView, 8, 0, normal, 3)
  cross(modelView, 0, 4, normal, 6)
  const determinant = modelView[0] * normal[0] + modelView[1] * normal[1] + modelView[2] * normal[2]
  // What is squeezed flat still has a normal.
  if (determinant !== 0) for (let i = 0; i < 9; i++) normal[i] /= determinant
  return determinant < 0
}

function cross(from: Float32Array, a: number, b: number, into: Float32Array, at: number): void {
  into[at] = from[a + 1] * from[b + 2] - from[a + 2] * from[b + 1]
  into[at + 1] = from[a + 2] * from[b] - from[a] * from[b + 2]
  into[at + 2] = from[a] * from[b + 1] - from[a + 1] * from[b]
}
