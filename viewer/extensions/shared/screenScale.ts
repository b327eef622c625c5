import type { Viewer3D } from '../../core/Viewer3D'
import { Vector3 } from '../../foundation/three'
import { halfHeight } from '../../navigation/lens'

const eye = new Vector3()
const toPoint = new Vector3()

/** World length of so many CSS pixels at a point. Its depth counts as no less than the near distance. */
export function screenScale(viewer: Viewer3D, point: Vector3, pixels: number): number {
  const camera = viewer.getCamera()
  eye.subVectors(camera.target, camera.position)
  const depth = camera.isPerspective
    ? Math.max(toPoint.subVectors(point, camera.position).dot(eye.normalize()), camera.near)
    : eye.length()
  const { height } = viewer.navigation.getScreenViewport()
  return (pixels * 2 * depth * halfHeight(camera.fov)) / height
}
