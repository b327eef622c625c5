import { type Matrix4, PerspectiveCamera } from '../../foundation/three'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { RenderCamera } from '../../render/RenderCamera'

/** A second place to look from, beside the viewer's camera. */
export class EyeCamera extends PerspectiveCamera implements RenderCamera {
  readonly isPerspective = true
  declare worldUpTransform?: Matrix4

  /** Sees the same from the same place; with another aspect more or less of it, and so much farther. */
  lookLike(camera: UnifiedCamera, aspect = camera.aspect, farther = 0): void {
    const { position, quaternion, up, worldUpTransform, fov, near, far } = camera
    this.position.copy(position)
    this.quaternion.copy(quaternion)
    this.up.copy(up)
    Object.assign(this, { worldUpTransform, fov, aspect, near, far: far + farther })
    this.updateProjectionMatrix()
  }

  /** To the right, where half the picture's width is 1. */
  shiftPicture(shift: number): void {
    this.projectionMatrix.elements[8] -= shift
    this.projectionMatrixInverse.copy(this.projectionMatrix).invert()
  }
}
