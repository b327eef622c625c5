import { Matrix4, type Object3D, Vector3 } from '../foundation/three'

/** Directions that belong to a view. Results are written into `into` and returned. */

/** How far a view along its own up is tipped to tell right from left. */
const TIP = 0.0001
/** Square of the sine below which two directions count as one. Drawings are tilted by far more, a millionth. */
const PARALLEL = 1e-24

const tipped = new Vector3()
const x = new Vector3()
const y = new Vector3()
const z = new Vector3()
const basis = new Matrix4()

/** Unit vector to the right of a camera that looks along `eye`, as the camera is drawn. */
export function rightOfView(eye: Vector3, up: Vector3, into = new Vector3(), tip = TIP): Vector3 {
  if (!crossed(eye, up, into)) {
    tipped.copy(eye).normalize()
    if (up.z > up.y) tipped.y += tip
    else tipped.z -= tip
    into.crossVectors(tipped, up)
  }
  return into.normalize()
}

/** Right in a view that is level with the world. A view along the world up is tipped to the other side. */
export function levelRightOfView(eye: Vector3, worldUp: Vector3, into = new Vector3()): Vector3 {
  return rightOfView(eye, worldUp, into, -TIP)
}

/** The camera's up as it is drawn: orthogonal to the view. An eye on its target leaves the up as it is. */
export function upOfView(eye: Vector3, up: Vector3, into = new Vector3()): Vector3 {
  if (eye.lengthSq() === 0) return into.copy(up)
  return into.crossVectors(rightOfView(eye, up, x), eye).normalize()
}

/** The up that levels a view which is still to come. From above, in a world with z up, -y comes to the top. */
export function orthogonalUp(position: Vector3, target: Vector3, worldUp: Vector3): Vector3 {
  const eye = z.subVectors(target, position)
  if (eye.lengthSq() === 0) return worldUp.clone()
  if (!crossed(eye, worldUp, x)) {
    eye.normalize()
    if (worldUp.z > worldUp.y) eye.y -= TIP
    else eye.z -= TIP
    x.crossVectors(eye, worldUp)
  }
  return new Vector3().crossVectors(x, eye).normalize()
}

/** The horizontal direction that counts as right in a world with this up. */
export function worldRight(up: Vector3, into = new Vector3()): Vector3 {
  if (Math.abs(up.z) <= Math.abs(up.y)) into.set(up.y, -up.x, 0)
  else if (up.z >= 0) into.set(up.z, 0, -up.x)
  else into.set(-up.z, 0, up.x)
  return into.normalize()
}

/** The horizontal direction that counts as ahead in a world with this up. */
export function worldFront(up: Vector3, into = new Vector3()): Vector3 {
  return into.crossVectors(up, worldRight(up, y)).normalize()
}

/** Turns an object at `from` so that its negative z axis points at the target. No up, no turn. */
export function orient(object: Object3D, target: Vector3, from: Vector3, up: Vector3): void {
  if (z.subVectors(target, from).lengthSq() === 0) z.set(0, 0, -1)
  if (rightOfView(z, up, x).lengthSq() === 0) return
  z.normalize().negate()
  object.quaternion.setFromRotationMatrix(basis.makeBasis(x, y.crossVectors(z, x), z))
}

/** Replaces a vector by the signed unit axis of its strictly largest component, z among equals. */
export function snapToAxis(vector: Vector3): Vector3 {
  const [ax, ay, az] = [Math.abs(vector.x), Math.abs(vector.y), Math.abs(vector.z)]
  const axis = ax > ay && ax > az ? 0 : ay > ax && ay > az ? 1 : 2
  const sign = vector.getComponent(axis) > 0 ? 1 : -1
  return vector.set(0, 0, 0).setComponent(axis, sign)
}

/** The cross product, unless it is only rounding. */
function crossed(a: Vector3, b: Vector3, into: Vector3): boolean {
  return into.crossVectors(a, b).lengthSq() > PARALLEL * a.lengthSq() * b.lengthSq()
}
