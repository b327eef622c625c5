/*
 * Gives an object its own copies of its materials and then changes only those, so that others with
 * the same material don't fade along. `vis` sets the node's on/off switch, `opa` scales the
 * opacity of the copies, and a fade above zero also switches the object on. The copies are made
 * once, in the constructor, together with the opacity and transparency they started with.
 */
import { MathUtils } from '../../foundation/three'
import type { ViewerMaterial } from '../../render/ViewerMaterial'
import type { RenderModel } from '../../scene/RenderModel'
import { Animation, type KeySpan, type TrackOwner } from './Animation'
import type { AnimationTrack, KeyField } from './animationDocument'

/** Switches an object off and on, and fades it. */
export class VisibilityAnimation extends Animation {
  /**
   * `opa` comes last, so on a key with both fields the fade has the final word.
   */
  protected readonly keyTypes = ['vis', 'opa'] as const
  /** The object's own copies, since others share its materials. They stay when the animation ends. */
  private readonly materials: { material: ViewerMaterial; opacity: number; transparent: boolean }[]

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
      // Fragments that shared a material go on sharing one copy.
      const copy = copies.get(material) ?? this.copyOf(material)
      copies.set(material, copy)
      frags.setMaterial(fragId, copy)
    }
    // Fades are reckoned from these first values, not from the last result, or repeated steps
    // would multiply up. Glass of opacity 0.4 at a share of 0.5 gets 0.2 however often it is
    // applied.
    this.materials = Array.from(copies.values(), (material) => {
      const { opacity, transparent } = material
      return { material, opacity, transparent }
    })
  }

  /** Released with the model's other materials. Its textures may still be on their way. */
  private copyOf(material: ViewerMaterial): ViewerMaterial {
    const materials = this.viewer.matman()
    const copy = materials.cloneMaterial(material)
    materials.addMaterial(`animated_${copy.id}`, copy, true, this.model.getData())
    materials.loadTexture(copy, this.model.getData())
    return copy
  }

  protected applyField(field: KeyField, { from, to, share, step }: KeySpan): void {
    if (field === 'opa') {
      const opacity = MathUtils.lerp(from.opa as number, to.opa as number, share)
      this.fade(opacity, opacity !== 1)
      // At exactly 0 the switch stays as it was.
      if (opacity > 0) this.setOff(false)
      return
    }
    if (step.vis === 1 && !('opa' in step)) this.fade(1, true)
    this.setOff(step.vis === 0)
  }

  /** Glass stays what it is. */
  private fade(share: number, isTransparent: boolean): void {
    const isFaded = share < 1
    for (const { material, opacity, transparent } of this.materials) {
      material.opacity = share * opacity
      material.transparent = transparent || isTransparent
      // A faded surface that wrote depth would hide what is drawn behind it later.
      material.depthWrite = !isFaded
    }
    this.model.setFaded(this.fragIds, isFaded)
  }

  private setOff(off: boolean): void {
    this.viewer.visibilityManager.setNodeOff(this.data.id as number, off, this.model)
  }
}
