import type { Vector3 } from '../../foundation/three'

/** Directions are vectors of length 1, and `tolerance` is for each of their components. */

export function isSameDirection(a: Vector3, b: Vector3, tolerance: number): boolean {
  return (
    Math.abs(a.x - b.x) <= tolerance && Math.abs(a.y - b.y) <= tolerance && Math.abs(a.z - b.z) <= tolerance
  )
}

/** The same or the opposite direction. */
export function isParallel(a: Vector3, b: Vector3, tolerance: number): boolean {
  return a.dot(b) < 0
    ? Math.abs(a.x + b.x) <= tolerance && Math.abs(a.y + b.y) <= tolerance && Math.abs(a.z + b.z) <= tolerance
    : isSameDirection(a, b, tolerance)
}

/** In degrees, from 0 to 180. Of any length but 0. */
export function angleVectorToVector(a: Vector3, b: Vector3): number {
  return (a.angleTo(b) * 180) / Math.PI
}
