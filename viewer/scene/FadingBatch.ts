import { MESH_HIGHLIGHTED, MESH_LOADED, MESH_OFF, MESH_VISIBLE } from './flags'
import { RenderBatch } from './RenderBatch'

/**
 * What an animation can fade. It draws what is see-through just now, which other batches leave out of the normal pass,
 * and comes after all of them.
 */
export class FadingBatch extends RenderBatch {
  override lastItem = this.count
  override sortObjects = true
  override isInView = true

  override forEachNoMesh(callback: (fragId: number, position: number) => void): void {
    const { vizflags, faded } = this.frags
    const mask = MESH_LOADED | MESH_VISIBLE | MESH_HIGHLIGHTED | MESH_OFF
    super.forEachNoMesh((fragId, position) => {
      if (faded.has(fragId) && (vizflags[fragId] & mask) === (MESH_LOADED | MESH_VISIBLE))
        callback(fragId, position)
    })
  }
}
