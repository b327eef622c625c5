import { MathUtils, Vector3 } from '../../../foundation/three'

/** Radians above or below the horizon. Straight up and down there is no ahead. */
const STEEPEST = MathUtils.degToRad(85)

const right = new Vector3()

/** Nearly straight up or down, where the world tells hardly which way up a picture belongs. */
export function isSteep(eye: Vector3, worldUp: Vector3): boolean {
  return Math.abs(eye.dot(worldUp)) > eye.length() * Math.sin(STEEPEST)
}

/**
 * Turns a view and its up, a unit vector orthogonal to it: to the left about the world's up, and upwards about its own
 * right, in radians. A turn upwards or down that ends too steep is dropped, unless it leads out of there or the view may
 * tip over.
 */
export function turnView(
  eye: Vector3,
  up: Vector3,
  worldUp: Vector3,
  left: number,
  upwards: number,
  mayTipOver = false,
): void {
  // From a quarter turn on, the view has tipped over.
  const elevation = Math.atan2(eye.dot(worldUp) / eye.length(), up.dot(worldUp))
  const next = Math.abs(elevation + upwards)
  if (upwards && (mayTipOver || next <= STEEPEST || next < Math.abs(elevation))) {
    right.crossVectors(eye, up).normalize()
    eye.applyAxisAngle(right, upwards)
    up.applyAxisAngle(right, upwards)
  }
  if (!left) return
  eye.applyAxisAngle(worldUp, left)
  up.applyAxisAngle(worldUp, left)
}
