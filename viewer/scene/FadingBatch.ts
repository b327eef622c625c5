import { MESH_HIGHLIGHTED, MESH_OFF, MESH_VISIBLE } from './flags'
import { RenderBatch } from './RenderBatch'

/**
 * What an animation can fade. It draws what is see-through just now, which other batches leave out of the normal pass,
 * and comes after all of them.
 */
export class FadingBatch extends RenderBatch {
  override lastItem = this.count
  override sortObjects = true
  override isInView = true

  /** Nobody evaluates it: a change of any flag may be one of its own. */
  override get shownVersion(): number {
    return this.frags.looks.total + this.depthSortings
  }

  override forEachShown(callback: (fragId: number, position: number) => void): void {
    const { vizflags, faded } = this.frags
    const mask = MESH_VISIBLE | MESH_HIGHLIGHTED | MESH_OFF
    this.forEachNoMesh((fragId, position) => {
      if (faded.has(fragId) && (vizflags[fragId] & mask) === MESH_VISIBLE) callback(fragId, position)
    })
  }
}
