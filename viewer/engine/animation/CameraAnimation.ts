import { MathUtils, Vector3 } from '../../foundation/three'
import { isFiniteVector } from '../../navigation/motion'
import { Animation, blend, type KeySpan, UPDATE_CAMERA } from './Animation'
import type { KeyField } from './animationDocument'

/** Fields of a key, and those of the camera that take them. */
const VECTORS = { pos: 'position', up: 'up', target: 'target' } as const

const vector = new Vector3()

/** Flies the viewer's camera. */
export class CameraAnimation extends Animation {
  /** The projection comes first: a switch moves the camera. */
  protected readonly keyTypes = ['perspective', 'fov', 'pos', 'up', 'target'] as const

  protected applyField(field: KeyField, { from, to, share }: KeySpan): void {
    const { camera } = this.viewer
    if (field === 'perspective') {
      if ((share > 0.5 ? to : from).perspective) camera.toPerspective()
      else camera.toOrthographic()
    } else if (field === 'fov') {
      const fov = MathUtils.lerp(from.fov as number, to.fov as number, share)
      // An orthographic view has an angle of its own: this one is for the way back.
      if (camera.isPerspective) camera.setFov(fov)
      else if (fov > 0) camera.saveFov = fov
    } else if (field === 'pos' || field === 'up' || field === 'target') {
      blend(vector, from[field], to[field], share)
      if (isFiniteVector(vector)) camera[VECTORS[field]].copy(vector)
    }
  }

  protected override finish(): void {
    const { camera } = this.viewer
    camera.updateProjectionMatrix()
    camera.lookAt(camera.target)
    camera.updateMatrixWorld()
    this.animator.updateFlag |= UPDATE_CAMERA
  }
}
