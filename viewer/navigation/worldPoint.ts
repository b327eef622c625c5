import { Vector3 } from '../foundation/three'
import type { ViewportPoint } from '../shared/screenSpaces'
import { halfHeight } from './lens'
import type { UnifiedCamera } from './UnifiedCamera'
import { rightOfView, upOfView } from './viewAxes'

const eye = new Vector3()
const aside = new Vector3()
const up = new Vector3()

/**
 * The point of space that is drawn at a place on the screen. It lies on the plane through the pivot that
 * faces the viewer; without a pivot on the target's plane, or in perspective halfway to the far plane.
 */
export function worldPoint(camera: UnifiedCamera, at: ViewportPoint, pivot: Vector3 | null): Vector3 {
  const { position, target, isPerspective, near, far } = camera
  const distance = eye.subVectors(target, position).length()
  const slope = halfHeight(camera.fov)
  rightOfView(eye, camera.up, aside).multiplyScalar(at.x * slope * camera.aspect)
  aside.addScaledVector(upOfView(eye, camera.up, up), at.y * slope)
  eye.normalize()

  let depth = distance
  if (pivot) depth = Math.abs(up.subVectors(pivot, position).dot(eye))
  else if (isPerspective) depth = (near + far) / 2 / Math.hypot(1, aside.length())
  return new Vector3()
    .copy(position)
    .addScaledVector(eye, depth)
    .addScaledVector(aside, isPerspective ? depth : distance)
}
