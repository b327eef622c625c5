import { Box3, type Mesh, type Vector3 } from '../foundation/three'
import { addBox, clearBox, distanceToBox, readBox, writeBox } from '../shared/flatBoxes'
import type { FragmentList } from './FragmentList'
import { type FrustumIntersector, OUTSIDE } from './FrustumIntersector'
import {
  MESH_HIGHLIGHTED,
  MESH_ISLINE,
  MESH_LOADED,
  MESH_MOVED,
  MESH_OFF,
  MESH_VISIBLE,
  RENDER_HIDDEN,
  RENDER_HIGHLIGHTED,
  RENDER_NORMAL,
} from './flags'
import type { PickRay } from './PickRay'
import { type RayHit, VBIntersector } from './VBIntersector'

/** As a pass: what is drawn for shadow and reflection. */
const ALL_VISIBLE = -1

/** For each pass, the flags that matter and what they must be for a fragment to be drawn. */
const PASSES: Record<number, { mask: number; wanted: number }> = {
  [RENDER_NORMAL]: { mask: MESH_VISIBLE | MESH_HIGHLIGHTED | MESH_OFF, wanted: MESH_VISIBLE },
  [RENDER_HIGHLIGHTED]: { mask: MESH_HIGHLIGHTED, wanted: MESH_HIGHLIGHTED },
  [RENDER_HIDDEN]: { mask: MESH_VISIBLE, wanted: 0 },
  [ALL_VISIBLE]: { mask: MESH_VISIBLE, wanted: MESH_VISIBLE },
}

// Refilled for every fragment of every batch: batch operations must not start each other.
const worldBox = new Box3()
const movedBox = new Float32Array(6)
const visibleBox = new Float32Array(6)
const hiddenBox = new Float32Array(6)

/**
 * A run of fragments that are drawn together: the unit of progressive drawing. It owns the positions `start` to
 * `start + count` of an array of fragment ids and walks those below `lastItem`.
 */
export class RenderBatch {
  lastItem: number
  /** Draws every fragment with this material; set for one draw and taken off again. */
  overrideMaterial: unknown = null
  sortDone = false
  /** Fragments added in rising order; the batch is sorted by material once all have come. */
  numAdded = 0
  readonly boundingBox = new Box3()
  /** Of the fragments that are drawn as ghosts. */
  readonly boundingBoxHidden = new Box3()
  /** Transparent fragments: sorted back to front for every picture. */
  sortObjects = false
  /** Draws all visible fragments, whatever the last evaluation said; for shadow and reflection. */
  forceVisible = false
  /** No fragment has a mesh of its own: what `forEach` hands out must be drawn at once. */
  readonly renderImmediate = true
  renderImportance = 0
  /** Known to lie wholly in the current view; set by whoever hands the batch out. */
  isInView = false
  private depths: Float32Array | undefined
  /** Positions of transparent fragments, from back to front. */
  private depthOrder: Int32Array | undefined
  /** How often the batch was sorted, by material and by depth. */
  private sortings = 0
  private depthSortings = 0
  private drawMode: number = RENDER_NORMAL
  /** What each pass draws, as it was counted last. */
  private readonly contents = [RENDER_NORMAL, RENDER_HIGHLIGHTED, RENDER_HIDDEN].map(() => ({
    looks: -1,
    triangles: 0,
    /** No fragment lacked its geometry. */
    isWhole: false,
  }))
  private readonly bounds = { looks: -1, places: -1, countMissing: false }

  constructor(
    readonly frags: FragmentList,
    /** The order of fragments, or a holder that lets its owner replace it. */
    private readonly indices: Int32Array | [Int32Array],
    readonly start: number,
    readonly count: number,
    /** As the fragment list knows it, when it counts the changes of each batch. */
    private readonly number?: number,
  ) {
    this.lastItem = start
  }

  getIndices(): Int32Array {
    return this.indices instanceof Int32Array ? this.indices : this.indices[0]
  }

  /** That the current pass draws. */
  get triangles(): number {
    return this.contents[this.drawMode].triangles
  }

  /** The mesh is refilled for the next fragment: use it at once and keep nothing of it. */
  forEach(callback: (mesh: Mesh, fragId: number) => void, flagMask = 0, includeEmpty = false): void {
    this.forEachNoMesh(
      (fragId) => {
        const mesh = this.frags.getVizmesh(fragId)
        if (mesh) callback(mesh, fragId)
      },
      flagMask,
      includeEmpty,
    )
  }

  /** Rises whenever another fragment stands at a position, or one has moved. */
  get partsVersion(): number {
    return this.frags.placeChanges.of(this.number) + this.sortings + this.lastItem
  }

  /** With the same pass and version, `forEachShown` hands out the same fragments. */
  get shownPass(): number {
    return this.forceVisible ? ALL_VISIBLE : this.drawMode
  }

  get shownVersion(): number {
    return this.frags.lookChanges.of(this.number) + this.depthSortings
  }

  /** Calls back with what the current pass draws, and its position in the batch. */
  forEachShown(callback: (fragId: number, position: number) => void): void {
    const { vizflags, faded } = this.frags
    const { mask, wanted } = PASSES[this.shownPass]
    // They come after all other parts of the normal pass.
    const leavesFaded = faded.size > 0 && this.shownPass === RENDER_NORMAL
    this.forEachNoMesh((fragId, position) => {
      const flags = vizflags[fragId]
      if ((flags & mask) !== wanted || (flags & MESH_OFF) !== 0) return
      if (!leavesFaded || !faded.has(fragId)) callback(fragId, position)
    })
  }

  /** Calls back with each fragment and its position in the batch. */
  forEachNoMesh(
    callback: (fragId: number, position: number) => void,
    flagMask = 0,
    includeEmpty = false,
  ): void {
    const { vizflags } = this.frags
    const { start, depthOrder } = this
    const order = this.getIndices()
    for (let i = 0; i < this.lastItem - start; i++) {
      const position = depthOrder ? depthOrder[i] : i
      const fragId = order[start + position]
      const flags = vizflags[fragId]
      if (!includeEmpty && (flags & MESH_LOADED) === 0) continue
      if (flagMask === 0 || (flags & flagMask) !== 0) callback(fragId, position)
    }
  }

  /**
   * Begins a pass, and answers true when it draws nothing. When a corner of the batch is in view, all of it is drawn:
   * the GPU leaves out the rest in less time. `onMissing` hears of fragments that still have no geometry.
   */
  applyVisibility(
    drawMode: number,
    frustum: FrustumIntersector,
    onMissing?: (fragId: number) => void,
  ): boolean {
    this.drawMode = drawMode
    const box = drawMode === RENDER_HIDDEN ? this.boundingBoxHidden : this.boundingBox
    if (!this.isInView && frustum.intersectsBox(box) === OUTSIDE) return true
    const contents = this.contents[drawMode]
    const looks = this.frags.lookChanges.of(this.number)
    if (contents.isWhole && contents.looks === looks) return contents.triangles === 0

    const { frags, start } = this
    const { vizflags } = frags
    const order = this.getIndices()
    const { mask, wanted } = PASSES[drawMode]
    Object.assign(contents, { looks, triangles: 0, isWhole: true })
    for (let i = start; i < this.lastItem; i++) {
      const fragId = order[i]
      const flags = vizflags[fragId]
      if ((flags & MESH_LOADED) === 0) {
        contents.isWhole = false
        onMissing?.(fragId)
      } else if ((flags & mask) === wanted) {
        contents.triangles += frags.getTriangleCount(fragId)
      }
    }
    return contents.triangles === 0
  }

  /** Once, when the batch is complete: what looks alike follows each other, and is drawn with fewer calls. */
  sortByMaterial(): void {
    if (this.numAdded < this.count) return
    const { geomids, fragments } = this.frags
    const { materials, packIds, entityIndexes } = fragments
    const order = this.getIndices().subarray(this.start, this.start + this.count)
    // While the model loads, the place of a mesh in its file stands for the mesh that has yet to come.
    const [files, meshes] = packIds && entityIndexes ? [packIds, entityIndexes] : [geomids, geomids]
    order.sort((a, b) => materials[a] - materials[b] || files[a] - files[b] || meshes[a] - meshes[b])
    this.numAdded = 0
    this.sortDone = true
    this.sortings++
  }

  /**
   * Back to front. The last order is nearly right for the next picture, which is why an insertion sort beats a
   * general one here.
   */
  sortByDepth(frustum: FrustumIntersector): void {
    const { count, start } = this
    const fragments = this.getIndices()
    this.depths ??= new Float32Array(count)
    this.depthOrder ??= new Int32Array(count).map((_, position) => position)
    const { depths, depthOrder: order } = this
    let isSame = true
    for (let i = 0; i < count; i++) {
      depths[i] = this.depthOf(fragments[start + order[i]], frustum)
    }
    for (let i = 1; i < count; i++) {
      const depth = depths[i]
      const position = order[i]
      let at = i
      for (; at > 0 && depths[at - 1] < depth; at--) {
        depths[at] = depths[at - 1]
        order[at] = order[at - 1]
      }
      depths[at] = depth
      order[at] = position
      isSame &&= at === i
    }
    if (!isSame) this.depthSortings++
  }

  protected depthOf(fragId: number, frustum: FrustumIntersector): number {
    const { boxes, vizflags } = this.frags
    if ((vizflags[fragId] & MESH_LOADED) === 0) return -Infinity
    if ((vizflags[fragId] & MESH_MOVED) === 0) return frustum.estimateDepthAt(boxes, fragId * 6)
    return frustum.estimateDepth(this.boxOf(fragId))
  }

  /** Only where the order is that of the ids: takes up a fragment that has just got its geometry. */
  onFragmentAdded(fragId: number): void {
    this.boundingBox.union(this.boxOf(fragId))
    this.sortDone = false
    if (this.lastItem > fragId) return
    this.lastItem = fragId + 1
    this.numAdded++
  }

  /**
   * Renews both boxes, which hold what can be seen. While the model loads, `countMissing` lets fragments without geometry count as well, or
   * what arrives outside the box would never be drawn.
   */
  calculateBounds(countMissing = false): void {
    const { bounds, frags, number } = this
    const looks = frags.lookChanges.of(number)
    const places = frags.placeChanges.of(number)
    if (bounds.looks === looks && bounds.places === places && bounds.countMissing === countMissing) return
    Object.assign(bounds, { looks, places, countMissing })
    const { vizflags, boxes, fragments } = frags
    const order = this.getIndices()
    clearBox(visibleBox, 0)
    clearBox(hiddenBox, 0)
    for (let i = this.start; i < this.lastItem; i++) {
      const fragId = order[i]
      if ((vizflags[fragId] & MESH_OFF) !== 0) continue
      const isMissing = (vizflags[fragId] & MESH_LOADED) === 0
      if (isMissing && !(countMissing && fragId < fragments.length)) continue
      const target = (vizflags[fragId] & MESH_VISIBLE) !== 0 ? visibleBox : hiddenBox
      if ((vizflags[fragId] & MESH_MOVED) === 0) {
        addBox(target, 0, boxes, fragId * 6)
      } else {
        writeBox(movedBox, 0, this.boxOf(fragId))
        addBox(target, 0, movedBox, 0)
      }
    }
    readBox(visibleBox, 0, this.boundingBox)
    readBox(hiddenBox, 0, this.boundingBoxHidden)
  }

  /** Adds the hits on fragments that are visible and on; of the objects in the filter, when there is one. */
  raycast(ray: PickRay, hits: RayHit[], dbIds?: ReadonlySet<number>): void {
    if (!ray.reaches(this.boundingBox)) return
    const { vizflags } = this.frags
    this.forEachNoMesh((fragId) => {
      const flags = vizflags[fragId]
      if ((flags & MESH_OFF) !== 0) return
      if (dbIds && !dbIds.has(this.frags.getDbId(fragId))) return
      const box = this.boxOf(fragId)
      if (!((flags & MESH_ISLINE) !== 0 ? ray.reaches(box) : ray.ray.intersectsBox(box))) return
      const mesh = this.frags.getVizmesh(fragId)
      if (mesh) VBIntersector.rayCast(mesh, ray, hits)
    }, MESH_VISIBLE)
  }

  /** How far its boxes are from a point. */
  distanceTo(point: Vector3): number {
    const { boundingBox, boundingBoxHidden } = this
    return Math.min(boundingBox.distanceToPoint(point), boundingBoxHidden.distanceToPoint(point))
  }

  /** The same for the box of the nearest fragment, ghosts among them. */
  distanceToNearest(point: Vector3): number {
    const { vizflags, boxes } = this.frags
    const order = this.getIndices()
    let nearest = Infinity
    for (let i = this.start; i < this.lastItem; i++) {
      const fragId = order[i]
      const flags = vizflags[fragId]
      if ((flags & MESH_OFF) !== 0) continue
      const isMoved = (flags & MESH_MOVED) !== 0
      const distance = isMoved
        ? this.boxOf(fragId).distanceToPoint(point)
        : distanceToBox(boxes, fragId * 6, point)
      if (distance < nearest) nearest = distance
    }
    return nearest
  }

  private boxOf(fragId: number): Box3 {
    this.frags.getWorldBounds(fragId, worldBox)
    return worldBox
  }
}
