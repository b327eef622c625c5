import { Vector3 } from '../foundation/three'
import { halfHeight } from './lens'
import type { UnifiedCamera } from './UnifiedCamera'
import { rightOfView, upOfView } from './viewAxes'

/** Steps of the camera, in world units. Each answers whether the camera has moved. */

/** Changes smaller than this do not count; the camera stays ten times as far from what it dollies to. */
export const EPSILON = 0.000001

/** A camera that has taken one other number never finds back: each view follows from the one before. */
export function isFiniteVector({ x, y, z }: Vector3): boolean {
  return Number.isFinite(x) && Number.isFinite(y) && Number.isFinite(z)
}

const eye = new Vector3()
const step = new Vector3()
const axis = new Vector3()

/** Moves the camera to its right and up, and its target with it. */
export function pan(camera: UnifiedCamera, right: number, up: number): boolean {
  eye.subVectors(camera.target, camera.position)
  rightOfView(eye, camera.up, step).multiplyScalar(right)
  return move(camera, step.addScaledVector(upOfView(eye, camera.up, axis), up))
}

/**
 * Moves the camera away from a point, or towards it when the distance is negative. The point stays where it is
 * on the screen, so an orthographic view grows or shrinks with the distance.
 */
export function dolly(camera: UnifiedCamera, distance: number, point: Vector3): boolean {
  const length = step.subVectors(camera.position, point).length()
  if (length === 0 || Math.abs(distance) <= EPSILON) return false
  const factor = Math.max(length + distance, 10 * EPSILON) / length
  if (!Number.isFinite(factor) || Math.abs(factor - 1) <= EPSILON) return false
  eye.subVectors(camera.target, camera.position)
  if (!camera.isPerspective) eye.multiplyScalar(factor)
  camera.position.copy(point).addScaledVector(step, factor)
  camera.target.addVectors(camera.position, eye)
  return true
}

/**
 * Moves the camera so that the view stays as high at the pivot's plane, or else at the target, when the
 * vertical angle changes, in degrees.
 */
export function keepHeight(camera: UnifiedCamera, newFov: number, pivot: Vector3 | null): void {
  const distance = eye.subVectors(camera.target, camera.position).length()
  const away = pivot ? pivotPlaneDistance(camera, pivot) : distance
  eye.setLength(away * (1 - halfHeight(camera.fov) / halfHeight(newFov)))
  if (pivot) move(camera, eye)
  else camera.position.add(eye)
}

/** Negative when the pivot lies behind the camera. */
export function pivotPlaneDistance(camera: UnifiedCamera, pivot: Vector3): number {
  axis.subVectors(camera.target, camera.position).normalize()
  return step.subVectors(pivot, camera.position).dot(axis)
}

function move(camera: UnifiedCamera, offset: Vector3): boolean {
  if (!isFiniteVector(offset)) return false
  camera.position.add(offset)
  camera.target.add(offset)
  return true
}
