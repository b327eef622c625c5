import { Vector3 } from '../../foundation/three'

/** Directions that the world's up snaps to. */
export const AXES: readonly Vector3[] = [
  new Vector3(1, 0, 0),
  new Vector3(0, 1, 0),
  new Vector3(0, 0, 1),
  new Vector3(-1, 0, 0),
  new Vector3(0, -1, 0),
  new Vector3(0, 0, -1),
]

/** For an axis that can't be snapped to. */
export const NO_SNAP = Number.POSITIVE_INFINITY

/** Marks that are closer than this, in radians, can't be told apart. */
const APART = (14 * Math.PI) / 180
/** Axes along the line of sight, within some 6 degrees, have no direction on the screen. */
const SHORT = 0.1
const SAME = 0.00001

/**
 * Where the axes point on the screen: radians from the camera's up towards its left, for each of `AXES`. Of two that
 * fall together one stays: the world's up line, else the one that lies flatter on the screen.
 */
export function snapAngles(eye: Vector3, up: Vector3, worldUp: Vector3): number[] {
  const sight = eye.clone().normalize()
  const left = up.clone().cross(sight).normalize()
  const lengths = AXES.map((axis) => Math.sqrt(Math.max(0, 1 - axis.dot(sight) ** 2)))
  const angles = AXES.map((axis, i) =>
    (lengths[i] as number) < SHORT ? NO_SNAP : Math.atan2(axis.dot(left), axis.dot(up)),
  )
  const isUpLine = AXES.map((axis) => Math.abs(axis.dot(worldUp)) > 1 - SAME)
  for (let i = 0; i < AXES.length; i++) {
    for (let j = i + 1; j < AXES.length; j++) {
      if (!(angleBetween(angles[i] as number, angles[j] as number) < APART)) continue
      const isFlatter = (lengths[j] as number) > (lengths[i] as number)
      if (isUpLine[j] || (isFlatter && !isUpLine[i])) angles[i] = NO_SNAP
      else angles[j] = NO_SNAP
    }
  }
  return angles
}

/** From 0 to half a turn. What can't be snapped to is far from everything. */
export function angleBetween(a: number, b: number): number {
  const apart = Math.abs(a - b)
  return apart > 2 * Math.PI || Number.isNaN(apart) ? NO_SNAP : Math.min(apart, 2 * Math.PI - apart)
}

export function isSameDirection(a: Vector3, b: Vector3): boolean {
  return a.distanceToSquared(b) < SAME
}
