import type { FragmentList } from './FragmentList'
import type { FrustumIntersector } from './FrustumIntersector'
import { MESH_HIGHLIGHTED, MESH_LOADED, MESH_OFF, MESH_VISIBLE } from './flags'
import { RenderBatch } from './RenderBatch'

/**
 * What an animation fades just now, which other batches leave out of the normal pass. It comes after all of them, back
 * to front.
 */
export class FadingBatch extends RenderBatch {
  override isInView = true
  private fillings = 0

  /** With room for so many fragments. */
  constructor(frags: FragmentList, room: number) {
    super(frags, new Int32Array(room), 0, room)
  }

  override get partsVersion(): number {
    return super.partsVersion + this.fillings
  }

  /** Nobody evaluates it: a change of any flag may be one of its own. */
  override get shownVersion(): number {
    return this.frags.lookChanges.total + this.fillings
  }

  fill(fragIds: readonly number[], frustum: FrustumIntersector): void {
    const order = this.getIndices()
    const sorted = fragIds
      .map((fragId) => ({ fragId, depth: this.depthOf(fragId, frustum) }))
      .sort((a, b) => b.depth - a.depth)
    if (this.lastItem === sorted.length && sorted.every(({ fragId }, i) => fragId === order[i])) return
    order.set(sorted.map(({ fragId }) => fragId))
    this.lastItem = sorted.length
    this.fillings++
  }

  override forEachShown(callback: (fragId: number, position: number) => void): void {
    this.forEachNoMesh(callback)
  }
}

/** Whether a fragment that is faded can be seen at all, and isn't drawn as marked. */
export function isSeen({ vizflags }: FragmentList, fragId: number): boolean {
  const mask = MESH_VISIBLE | MESH_LOADED | MESH_HIGHLIGHTED | MESH_OFF
  return (vizflags[fragId] & mask) === (MESH_VISIBLE | MESH_LOADED)
}
