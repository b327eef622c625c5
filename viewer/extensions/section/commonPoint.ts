import { type Plane, Vector3 } from '../../foundation/three'

const acrossA = new Vector3()
const acrossB = new Vector3()
const acrossC = new Vector3()

/** Where three planes meet. Null, and nothing is written, when they have no single point in common. */
export function commonPoint(a: Plane, b: Plane, c: Plane, target: Vector3): Vector3 | null {
  acrossA.crossVectors(b.normal, c.normal)
  const determinant = a.normal.dot(acrossA)
  if (determinant === 0) return null
  acrossB.crossVectors(c.normal, a.normal)
  acrossC.crossVectors(a.normal, b.normal)
  return target
    .set(0, 0, 0)
    .addScaledVector(acrossA, -a.constant)
    .addScaledVector(acrossB, -b.constant)
    .addScaledVector(acrossC, -c.constant)
    .divideScalar(determinant)
}
