import { Quaternion, Vector3 } from '../../foundation/three'
import type { FragmentList } from '../../scene/FragmentList'
import { Animation, blend, type KeySpan, type TrackOwner } from './Animation'
import type { AnimationTrack, KeyField } from './animationDocument'

/** Moves, turns and scales all fragments of an object, about the world's origin. */
export class MeshAnimation extends Animation {
  protected readonly keyTypes = ['pos', 'rot', 'scl'] as const
  /** What no key has set yet stays as the fragments have it. */
  private position: Vector3 | null = null
  private quaternion: Quaternion | null = null
  private scale: Vector3 | null = null

  constructor(
    private readonly frags: FragmentList,
    private readonly fragIds: number[],
    data: AnimationTrack,
    animator: TrackOwner,
  ) {
    super(data, animator)
  }

  protected applyField(field: KeyField, { from, to, share }: KeySpan): void {
    if (field === 'rot') {
      this.quaternion ??= new Quaternion()
      this.quaternion.slerpQuaternions(from.rot as Quaternion, to.rot as Quaternion, share)
    } else if (field === 'pos') {
      this.position ??= new Vector3()
      blend(this.position, from.pos, to.pos, share)
    } else {
      this.scale ??= new Vector3()
      blend(this.scale, from.scl, to.scl, share)
    }
  }

  /** Writes also what has not changed: exploding the model overwrites the same transform. */
  protected override finish(): void {
    const { scale, quaternion, position } = this
    if (this.data.custom?.transform === 'abs' || !(scale || quaternion || position)) return
    for (const fragId of this.fragIds) this.frags.updateAnimTransform(fragId, scale, quaternion, position)
  }
}
