/*
 * Plays visibility and opacity keys on one object of a model. The constructor gives the object's
 * fragments their own materials; after that applyField turns each pair of keys into an opacity on
 * those copies, an on or off state of the node, or both.
 */
import { MathUtils } from '../../foundation/three'
import type { RenderModel } from '../../scene/RenderModel'
import type { SceneMaterial } from '../../scene/SceneMaterial'
import { Animation, stepKey, type TrackOwner } from './Animation'
import type { AnimationTrack, KeyField, PreparedKey } from './animationDocument'

/** Switches an object off and on, and fades it. */
export class VisibilityAnimation extends Animation {
  protected readonly keyTypes = ['vis', 'opa'] as const
  /** The object's own copies, since others share its materials. They stay when the animation ends. */
  private readonly materials: SceneMaterial[]

  constructor(
    private readonly model: RenderModel,
    fragIds: number[],
    data: AnimationTrack,
    animator: TrackOwner,
  ) {
    super(data, animator)
    const frags = model.getFragmentList()
    // Keyed by the shared original, so that three fragments on two materials get two copies, not
    // three.
    const copies = new Map<SceneMaterial, SceneMaterial>()
    for (const fragId of fragIds) {
      const material = frags.getMaterial(fragId)
      if (!material) continue
      const copy = copies.get(material) ?? this.viewer.matman().cloneMaterial(material, model.getData())
      copies.set(material, copy)
      frags.setMaterial(fragId, copy)
    }
    this.materials = Array.from(copies.values())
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
      // Opacity 0 leaves the node's state alone; anything above 0 must switch it on, or a fade in
      // after an off key would stay unseen.
      if (opacity > 0) this.setOff(false)
      return
    }
    const key = stepKey(from, to, time)
    // A key that shows the object without naming an opacity takes back what an earlier fade left
    // on the copies.
    if (key.vis === 1 && !('opa' in key)) this.fade(1, true)
    this.setOff(key.vis === 0)
  }

  private fade(opacity: number, transparent: boolean): void {
    for (const material of this.materials) Object.assign(material, { opacity, transparent })
  }

  private setOff(off: boolean): void {
    this.viewer.visibilityManager.setNodeOff(this.data.id as number, off, this.model)
  }
}
