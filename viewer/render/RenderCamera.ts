import type { Camera, Matrix4 } from '../foundation/three'

/** The viewer's camera, as far as pictures depend on it. */
export interface RenderCamera extends Camera {
  isPerspective: boolean
  near: number
  far: number
  /** Vertical, in degrees. */
  fov: number
  /** Carries the world's up direction onto (0, 1, 0). */
  worldUpTransform?: Matrix4
}
