import { Box3, MathUtils, Matrix4, Vector3, type Vector4 } from '../foundation/three'
import { halfHeight } from '../navigation/lens'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'

const view = new Matrix4()
const box = new Box3()
const whole = new Box3()
const point = new Vector3()
const direction = new Vector3()

/**
 * Fits the camera's near and far planes to the models, with their image in the ground where they have one, and to all
 * that is on screen. `free`: no part comes nearer to the camera.
 */
export function fitClipPlanes(
  camera: UnifiedCamera,
  models: Box3,
  visible: Box3,
  hasReflection: boolean,
  free: number,
): void {
  box.copy(models)
  if (hasReflection) addMirrorImage(box, camera.worldup)
  camera.updateMatrix()
  view.copy(camera.matrix).invert()
  whole.copy(visible).applyMatrix4(view)
  const focus = camera.position.distanceTo(camera.target)
  // In the corners of the picture, what is so far away lies less deep.
  const slope = halfHeight(camera.fov)
  const depth = free / Math.hypot(1, slope, slope * camera.aspect)
  Object.assign(camera, clipPlanes(box.applyMatrix4(view), camera.isPerspective, focus, whole, depth))
  camera.updateProjectionMatrix()
}

/** Grows the box by its own mirror image below the ground. */
function addMirrorImage(box: Box3, up: Vector3): void {
  for (const axis of ['x', 'y', 'z'] as const) {
    const height = (box.max[axis] - box.min[axis]) * up[axis]
    if (height >= 0) box.min[axis] -= height
    else box.max[axis] -= height
  }
}

/**
 * Planes close around the models' box in the camera's own space, where it looks along -z; with room for a ground
 * shadow. The plane of a section is far larger than the models, casts none, and only has to fit in. `focus`: how far
 * away the user looks. `free`: a depth before which there is no part.
 */
export function clipPlanes(
  { min, max }: Box3,
  isPerspective: boolean,
  focus: number,
  whole = new Box3(min, max),
  free = 0,
): { near: number; far: number } {
  const margin = 0.00001 * (whole.max.z - whole.min.z)
  const room = 0.5 * (max.y - min.y)
  let near = -Math.max(max.z + room, whole.max.z) - margin
  const far = -Math.min(min.z - room, whole.min.z) + margin
  // Depth steps get too coarse when the near plane is too close: thin layers then show through each other.
  if (isPerspective) {
    const range = Math.abs(far - near)
    near = Math.max(near, Math.min(1, range * 0.0001), Math.min(focus / 500, range * 0.001))
    // Marks and handles may be nearer than all parts.
    near = Math.max(near, Math.min(focus / 10, free))
  }
  // With all of it behind the eye, taps there must still have a direction.
  return { near, far: Math.max(far, isPerspective ? 2 * near : near) }
}

/** Device pixels that one world unit covers. In perspective: on a cut or sheet, else in the middle of what is shown. */
export function pixelsPerUnit(
  camera: UnifiedCamera,
  visible: Box3,
  deviceHeight: number,
  cut?: Vector4,
): number {
  if (!camera.isPerspective) return deviceHeight / (camera.top - camera.bottom)
  visible.getCenter(point)
  if (cut) pointOnCut(camera, cut, visible)
  const distance = camera.position.distanceTo(point)
  return deviceHeight / (2 * distance * Math.tan((camera.fov / 2) * MathUtils.DEG2RAD))
}

function pointOnCut(camera: UnifiedCamera, { x, y, z, w }: Vector4, visible: Box3): void {
  direction.subVectors(camera.target, camera.position).normalize()
  const slope = x * direction.x + y * direction.y + z * direction.z
  if (slope === 0) return
  const { position } = camera
  const distance = -(w + x * position.x + y * position.y + z * position.z) / slope
  point.copy(position).addScaledVector(direction, distance).clamp(visible.min, visible.max)
}
