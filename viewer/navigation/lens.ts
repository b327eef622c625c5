import { MathUtils, Vector3 } from '../foundation/three'

/** Vertical angles in degrees, lengths in millimetres on a 35 mm camera, whose frame is 24 mm high. */
export const MIN_FOV = 6.88
export const MAX_FOV = 100
const FRAME_HEIGHT = 24

/** tan(fov / 2): half the height of a view over its distance. */
export function halfHeight(fov: number): number {
  return Math.tan((fov * MathUtils.DEG2RAD) / 2)
}

export function fovOfLens(focalLength: number, frameHeight = FRAME_HEIGHT): number {
  return 2 * Math.atan(frameHeight / (2 * focalLength)) * MathUtils.RAD2DEG
}

/** To the nearest millimetre. */
export function lensOfFov(fov: number): number {
  const angle = fov <= 0 ? 0.0001 * MathUtils.RAD2DEG : fov
  return Math.round(FRAME_HEIGHT / 2 / halfHeight(angle))
}

/** The place on the line of sight from which the target looks as large at the new angle as it did. */
export function positionForFov(position: Vector3, target: Vector3, fov: number, newFov: number): Vector3 {
  if (Math.abs(fov - newFov) <= 0.0001) return position.clone()
  const eye = new Vector3().subVectors(target, position)
  return eye.multiplyScalar(-halfHeight(fov) / halfHeight(newFov)).add(target)
}
