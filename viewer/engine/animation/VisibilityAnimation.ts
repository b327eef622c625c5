import { MathUtils } from '../../foundation/three'
import type { ViewerMaterial } from '../../render/ViewerMaterial'
import type { RenderModel } from '../../scene/RenderModel'
import { Animation, stepKey, type TrackOwner } from './Animation'
import type { AnimationTrack, KeyField, PreparedKey } from './animationDocument'

/** Switches an object off and on, and fades it. */
export class VisibilityAnimation extends Animation {
  protected readonly keyTypes = ['vis', 'opa'] as const
  /** The object's own copies, since others share its materials. They stay when the animation ends. */
  private readonly materials: ViewerMaterial[]

  constructor(
    private readonly model: RenderModel,
    private readonly fragIds: number[],
    data: AnimationTrack,
    animator: TrackOwner,
  ) {
    super(data, animator)
    const frags = model.getFragmentList()
    const copies = new Map<ViewerMaterial, ViewerMaterial>()
    for (const fragId of fragIds) {
      const material = frags.getMaterial(fragId) as ViewerMaterial | null
      if (!material) continue
      const copy = copies.get(material) ?? this.copyOf(material)
      copies.set(material, copy)
      frags.setMaterial(fragId, copy)
    }
    this.materials = Array.from(copies.values())
    model.mayFade(fragIds)
  }

  /** Released with the model's other materials. Its textures may still be on their way. */
  private copyOf(material: ViewerMaterial): ViewerMaterial {
    const materials = this.viewer.matman()
    const copy = materials.cloneMaterial(material)
    materials.addMaterial(`animated_${copy.id}`, copy, true, this.model.getData())
    materials.loadTexture(copy, this.model.getData())
    return copy
  }

  protected applyField(
    field: KeyField,
    from: PreparedKey,
    to: PreparedKey,
    share: number,
    time: number,
  ): void {
    if (field === 'opa') {
      const opacity = MathUtils.lerp(from.opa as number, to.opa as number, share)
      this.fade(opacity, opacity !== 1)
      if (opacity > 0) this.setOff(false)
      return
    }
    const key = stepKey(from, to, time)
    if (key.vis === 1 && !('opa' in key)) this.fade(1, true)
    this.setOff(key.vis === 0)
  }

  private fade(opacity: number, transparent: boolean): void {
    const isFaded = opacity < 1
    for (const material of this.materials) {
      Object.assign(material, { opacity, transparent, depthWrite: !isFaded })
    }
    this.model.setFaded(this.fragIds, isFaded)
  }

  private setOff(off: boolean): void {
    this.viewer.visibilityManager.setNodeOff(this.data.id as number, off, this.model)
  }
}
