import { MathUtils, Matrix3, Object3D, Quaternion, type Ray, Vector3 } from '../../../foundation/three'

export type Action = 'translate' | 'rotate' | 'scale'
export type Axes = Record<'x' | 'y' | 'z', Vector3>

/** What a press on a handle begins. Directions and points are the world's. */
export interface Grip {
  handle: string
  action: Action
  /** Middle of the gizmo. */
  centre: Vector3
  /** The object's own. */
  axes: Axes
  /** Towards whoever looks. */
  eye: Vector3
  isPerspective: boolean
}

/** A grip with the object as it was, up to the release. */
export interface Drag extends Omit<Grip, 'eye'> {
  /** Of the plane through the centre on which the pointer is followed. */
  normal: Vector3
  /** Where the pointer met it first. */
  start: Vector3
  /** In the world. */
  rotation: Quaternion
  /** In the object's parent. */
  position: Vector3
  scale: Vector3
  /** Takes directions from the world to the parent. */
  toParent: Matrix3
  turnToParent: Quaternion
}

/** Where rays meet the plane of a push at less than this, a few pixels would stand for many metres. */
const GRAZING = Math.sin(5 * MathUtils.DEG2RAD)
/** World units of a drag that double a size. */
const DOUBLE = 50

const SINGLE_AXES: Record<string, keyof Axes | undefined> = { X: 'x', Y: 'y', Z: 'z' }

const toPlane = new Vector3()
const way = new Vector3()
const from = new Vector3()
const to = new Vector3()
const turn = new Quaternion()

/** None when the pointer's ray misses the plane of the drag. The object's world matrix has to be up to date. */
export function beginDrag(object: Object3D, { eye, ...grip }: Grip, ray: Ray): Drag | null {
  const normal = planeOf(grip.handle, grip.axes, eye)
  const start = meetPlane(ray, { ...grip, normal })
  if (!start) return null
  const parent = object.parent ?? new Object3D()
  return {
    ...grip,
    normal,
    start,
    rotation: object.getWorldQuaternion(new Quaternion()),
    position: object.position.clone(),
    scale: object.scale.clone(),
    toParent: new Matrix3().setFromMatrix4(parent.matrixWorld).invert(),
    turnToParent: parent.getWorldQuaternion(new Quaternion()).invert(),
  }
}

/** The normal of the plane in which a handle moves. A single axis lies in two, of which the eye sees one better. */
export function planeOf(handle: string, { x, y, z }: Axes, eye: Vector3): Vector3 {
  const clearer = (one: Vector3, other: Vector3) =>
    Math.abs(other.dot(eye)) > Math.abs(one.dot(eye)) ? other : one
  switch (handle) {
    case 'X':
      return clearer(z, y)
    case 'Y':
      return clearer(z, x)
    case 'Z':
      return clearer(y, x)
    case 'YZ':
    case 'RX':
      return x
    case 'XZ':
    case 'RY':
      return y
    case 'XY':
    case 'RZ':
      return z
    default:
      return eye
  }
}

export function meetPlane(
  { origin, direction }: Ray,
  { action, centre, normal, isPerspective }: Pick<Drag, 'action' | 'centre' | 'normal' | 'isPerspective'>,
): Vector3 | null {
  const slope = direction.dot(normal)
  if (slope === 0 || (action === 'translate' && Math.abs(slope) < GRAZING)) return null
  const distance = toPlane.subVectors(centre, origin).dot(normal) / slope
  // Parallel rays begin at the model's near side, and the pointer may lead further.
  return distance < 0 && isPerspective ? null : origin.clone().addScaledVector(direction, distance)
}

/** Moves the object along its handle's axis, within its plane, or freely. */
export function translate(object: Object3D, drag: Drag, point: Vector3): void {
  way.subVectors(point, drag.start)
  const axis = SINGLE_AXES[drag.handle]
  if (axis) way.projectOnVector(drag.axes[axis])
  object.position.copy(way.applyMatrix3(drag.toParent)).add(drag.position)
}

/** Turns the object about the normal of the drag's plane. */
export function rotate(object: Object3D, drag: Drag, point: Vector3, snap: (angle: number) => number): void {
  from.subVectors(drag.start, drag.centre)
  to.subVectors(point, drag.centre)
  const angle = Math.atan2(way.crossVectors(from, to).dot(drag.normal), from.dot(to))
  turn.setFromAxisAngle(drag.normal, snap(angle))
  object.quaternion.copy(drag.turnToParent).multiply(turn).multiply(drag.rotation)
}

/** Along one axis, or on all alike while the pointer goes up or down. */
export function scale(object: Object3D, drag: Drag, point: Vector3): void {
  way.subVectors(point, drag.start)
  const axis = SINGLE_AXES[drag.handle]
  object.scale.copy(drag.scale)
  if (axis) object.scale[axis] *= 1 + way.dot(drag.axes[axis]) / DOUBLE
  else object.scale.multiplyScalar(1 + way.y / DOUBLE)
}

/** The nearest multiple of a step, when it lies within reach. All in radians. */
export function snapAngle(angle: number, step: number | null, reach: number): number {
  if (!step) return angle
  const snapped = Math.round(angle / step) * step
  return Math.abs(snapped - angle) < reach ? snapped : angle
}
