import { MathUtils } from '../../foundation/three'
import { Animation, blend, UPDATE_CAMERA } from './Animation'
import type { KeyField, PreparedKey } from './animationDocument'

/** Flies the viewer's camera. */
export class CameraAnimation extends Animation {
  protected readonly keyTypes = ['pos', 'up', 'target', 'fov', 'perspective'] as const

  protected applyField(field: KeyField, from: PreparedKey, to: PreparedKey, share: number): void {
    const { camera } = this.viewer
    if (field === 'pos') blend(camera.position, from.pos, to.pos, share)
    else if (field === 'up') blend(camera.up, from.up, to.up, share)
    else if (field === 'target') blend(camera.target, from.target, to.target, share)
    else if (field === 'fov') camera.setFov(MathUtils.lerp(from.fov as number, to.fov as number, share))
    else if ((share > 0.5 ? to : from).perspective) camera.toPerspective()
    else camera.toOrthographic()
  }

  protected override finish(): void {
    const { camera } = this.viewer
    camera.lookAt(camera.target)
    camera.dirty = true
    this.animator.updateFlag |= UPDATE_CAMERA
  }
}
