import type { Vector3 } from '../foundation/three'
import type { UnifiedCamera } from './UnifiedCamera'

/** A view that the camera engine can go to. Whoever keeps one keeps a copy. */
export interface CameraView {
  position: Vector3
  up: Vector3
  /** Point looked at. */
  center: Vector3
  pivot: Vector3
  /** Vertical, in degrees. */
  fov: number
  worldUp: Vector3
  isOrtho: boolean
}

export interface InitialView extends CameraView {
  worldFront: Vector3
}

export function copyView({ position, up, center, pivot, fov, worldUp, isOrtho }: CameraView): CameraView {
  return {
    position: position.clone(),
    up: up.clone(),
    center: center.clone(),
    pivot: pivot.clone(),
    fov,
    worldUp: worldUp.clone(),
    isOrtho,
  }
}

export function viewOfCamera(camera: UnifiedCamera): CameraView {
  const { position, up, target, pivot, fov, ownFov = fov, worldup, isPerspective } = camera
  return copyView({
    position,
    up,
    center: target,
    pivot: pivot ?? target,
    fov: ownFov,
    worldUp: worldup,
    isOrtho: !isPerspective,
  })
}

/** Moves a vector by a share of the way; the whole way ends on the destination itself. */
export function approach(vector: Vector3, destination: Vector3, share: number): void {
  if (share === 1) vector.copy(destination)
  else vector.lerp(destination, share)
}

/** 0 up to `from`, 1 from `to` on, a soft start and end between them. */
export function easeClamp(value: number, from: number, to: number): number {
  if (value <= from) return 0
  if (value >= to) return 1
  return 0.5 * (Math.sin(((value - from) / (to - from) - 0.5) * Math.PI) + 1)
}
