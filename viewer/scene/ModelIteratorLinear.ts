import type { Box3 } from '../foundation/three'
import { isMobileDevice } from '../shared/device'
import type { FragmentList } from './FragmentList'
import type { PickRay } from './PickRay'
import { RenderBatch } from './RenderBatch'
import type { RayHit } from './VBIntersector'

/** About what one picture can take and stay interactive. */
const MAX_FRAGS_PER_GROUP = 333

/** Fragments of one batch: fewer on a phone, and fewer for drawings, whose meshes are full. */
export function fragmentsPerBatch(is2d: boolean, isMobile: boolean): number {
  return Math.trunc(MAX_FRAGS_PER_GROUP / (is2d ? 6 : 1) / (isMobile ? 3 : 1))
}

/**
 * Walks the fragments in the order of the list. A model is drawn this way until its hierarchy of boxes is there,
 * and again when it gets more fragments than its package had.
 */
export class ModelIteratorLinear {
  private readonly batchSize: number
  /** In a holder, because the batches must see a longer array that replaces it. */
  private readonly order: [Int32Array]
  private readonly batches: RenderBatch[] = []
  private next = 0

  constructor(
    private readonly frags: FragmentList,
    is2d: boolean,
  ) {
    const count = frags.getCount()
    this.batchSize = fragmentsPerBatch(is2d, isMobileDevice())
    this.order = [inOrder(count)]
    while (this.batches.length * this.batchSize < count) {
      const batch = this.addBatch()
      batch.lastItem = Math.min(batch.start + this.batchSize, count)
    }
  }

  addFragment(fragId: number): void {
    const { length } = this.order[0]
    if (length <= fragId) this.order[0] = inOrder(Math.max(length * 2, fragId + 1))
    const index = Math.floor(fragId / this.batchSize)
    while (this.batches.length <= index) this.addBatch()
    this.batches[index].onFragmentAdded(fragId)
  }

  reset(): void {
    this.next = 0
  }

  nextBatch(): RenderBatch | null {
    if (this.done()) return null
    const batch = this.batches[this.next++]
    batch.renderImportance = 0
    return batch
  }

  getVisibleBounds(visible: Box3, withHidden: Box3, countMissing = false): void {
    for (const batch of this.batches) {
      batch.calculateBounds(countMissing)
      visible.union(batch.boundingBox)
      withHidden.union(batch.boundingBox).union(batch.boundingBoxHidden)
    }
  }

  rayCast(ray: PickRay, hits: RayHit[], dbIds?: ReadonlySet<number>): void {
    for (const batch of this.batches) batch.raycast(ray, hits, dbIds)
  }

  getSceneCount(): number {
    return this.batches.length
  }

  getGeomScenes(): RenderBatch[] {
    return this.batches
  }

  done(): boolean {
    return this.next === this.batches.length
  }

  private addBatch(): RenderBatch {
    const batch = new RenderBatch(
      this.frags,
      this.order,
      this.batches.length * this.batchSize,
      this.batchSize,
    )
    this.batches.push(batch)
    return batch
  }
}

/** The ids from 0 up. */
function inOrder(length: number): Int32Array {
  return new Int32Array(length).map((_, fragId) => fragId)
}
