import { Vector2, Vector3 } from '../../foundation/three'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import { rightOfView, snapToAxis, upOfView } from '../../navigation/viewAxes'

type Placement = Pick<UnifiedCamera, 'position' | 'target' | 'up'>
type UprightPlacement = Placement & Pick<UnifiedCamera, 'worldup'>

/** Radians for a pixel. */
const SPEED = 0.005
/** Square of the sine below which a view runs along the world up. */
const ALONG = 1e-6

const eye = new Vector3()
const right = new Vector3()
const axis = new Vector3()
const from = new Vector2()
const to = new Vector2()

/** Makes the camera's up orthogonal to the view, as it is drawn. */
function square({ position, target, up }: Placement): void {
  eye.subVectors(target, position).normalize()
  rightOfView(eye, up, right)
  upOfView(eye, up, up)
}

/**
 * The axis of a turntable with the building on it. The camera's up goes there too, unless the view runs along it and
 * has no other up than its own.
 */
function level({ up, worldup }: UprightPlacement): Vector3 {
  if (axis.crossVectors(eye, worldup).lengthSq() < ALONG) return axis.copy(worldup)
  const upright = worldup.dot(up)
  if (Math.abs(upright) >= Math.abs(worldup.dot(right)))
    axis.copy(worldup).multiplyScalar(upright < 0 ? -1 : 1)
  // On its side, the view has another axis on top.
  else snapToAxis(axis.copy(up))
  up.copy(axis)
  return axis
}

function turnAbout({ position, target, up }: Placement, pivot: Vector3, axis: Vector3, angle: number): void {
  for (const point of [position, target]) point.sub(pivot).applyAxisAngle(axis, angle).add(pivot)
  up.applyAxisAngle(axis, angle)
}

/** To the right, the building turns to the right. */
export function turnSideways(
  camera: UprightPlacement,
  pivot: Vector3,
  pixels: number,
  isLevel: boolean,
): void {
  square(camera)
  turnAbout(camera, pivot, isLevel ? level(camera) : axis.copy(camera.up), -pixels * SPEED)
}

/** Down, its top comes into view. */
export function turnUpwards(
  camera: UprightPlacement,
  pivot: Vector3,
  pixels: number,
  isLevel: boolean,
): void {
  square(camera)
  if (isLevel) level(camera)
  turnAbout(camera, pivot, axis.crossVectors(eye, camera.up).normalize(), -pixels * SPEED)
}

/** `x` and `y` are pixels from the middle of the ring, after a way of `dx` and `dy`. The building follows. */
export function roll(camera: Placement, x: number, y: number, dx: number, dy: number): void {
  square(camera)
  from.set(x, y)
  to.set(x + dx, y + dy)
  camera.up.applyAxisAngle(eye, -Math.atan2(from.cross(to), from.dot(to)))
}

/** Moves the pivot into the middle of the view. It keeps its depth, unless it lies behind the camera or beside it. */
export function centrePivot(camera: Placement & Pick<UnifiedCamera, 'near'>, pivot: Vector3): Vector3 {
  const { position, target, near } = camera
  eye.subVectors(target, position)
  const distance = eye.length()
  const depth = pivot.sub(position).dot(eye.normalize())
  return pivot.copy(position).addScaledVector(eye, depth > Math.max(near, 0) ? depth : distance)
}
