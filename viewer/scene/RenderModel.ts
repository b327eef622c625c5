import { Model } from '../foundation/Model'
import { Box3, type Camera, type Matrix4, type Vector4 } from '../foundation/three'
import type { NodeArray } from '../shared/NodeArray'
import { FadingBatch, isSeen } from './FadingBatch'
import { FragmentList, type MeshInfo } from './FragmentList'
import type { FrustumIntersector } from './FrustumIntersector'
import { MESH_HIGHLIGHTED, MESH_VISIBLE, RENDER_NORMAL } from './flags'
import { GeometryList } from './GeometryList'
import { type BvhIteratorOptions, ModelIteratorBVH } from './ModelIteratorBVH'
import { ModelIteratorLinear } from './ModelIteratorLinear'
import { ObjectFragments } from './ObjectFragments'
import type { PackageData } from './PackageData'
import type { PickRay } from './PickRay'
import type { RenderBatch } from './RenderBatch'
import { type RayHit, VBIntersector } from './VBIntersector'

let modelCount = 0

/** Up to so many fragments a ray is cast at directly. */
const FEW_FRAGMENTS = 2
/** World units beyond a cut plane that still count as on it. */
const CUT_TOLERANCE = 1e-6

const fragmentBox = new Box3()

/** The model's selection, as far as the model and its owner know it. */
export interface ModelSelection {
  /** A fragment has got its geometry: a marked one must be shown as marked. */
  onFragmentActivated(fragId: number): void
  getSelection(): number[]
  clearSelection(): void
  getSelectionVisibility(): { hasVisible: boolean; hasHidden: boolean }
}

/** A loaded model as the scene sees it: its parts, in the order in which the view wants them. */
export class RenderModel extends Model<PackageData> {
  readonly id = ++modelCount
  /** Released with the model. It took so many milliseconds. */
  loader: { dtor?(): void; loadTime?: number } | undefined
  selector: ModelSelection | undefined
  visibleBoundsDirty = false

  private geoms!: GeometryList
  private frags!: FragmentList
  private linear!: ModelIteratorLinear
  private bvh: ModelIteratorBVH | undefined
  private current!: ModelIteratorLinear | ModelIteratorBVH
  private readonly visibleBox = new Box3()
  private readonly visibleBoxWithGhosted = new Box3()
  private highlightedCount = 0

  private frustum!: FrustumIntersector
  private renderPhase: number = RENDER_NORMAL
  private batchCount = 0
  /** Packs whose geometry the last picture lacked, in the order of need. */
  private readonly missingPacks = new Set<number>()
  private objectFragments: ObjectFragments | undefined
  /** The last batch of a picture in which something fades. */
  private fading: FadingBatch | undefined
  private isFadingDue = false

  getGeometryList(): GeometryList {
    return this.geoms
  }

  getFragmentList(): FragmentList {
    return this.frags
  }

  initialize(): void {
    this.geoms = new GeometryList(this.getData(), this.is2d())
    this.frags = new FragmentList(this.getData().fragments, this.geoms)
    const box = this.getBoundingBox()
    if (box) {
      this.visibleBox.copy(box)
      this.visibleBoxWithGhosted.copy(box)
    }
    this.linear = new ModelIteratorLinear(this.frags, this.is2d())
    this.current = this.linear
  }

  dtor(glRenderer: Parameters<FragmentList['dispose']>[0]): void {
    this.frags?.dispose(glRenderer)
  }

  // --- Growing ----------------------------------------------------------------------------------------------

  /** The fragment's geometry has come. */
  activateFragment(fragId: number, meshInfo: MeshInfo, overrideTransform = false): void {
    this.frags.setMesh(fragId, meshInfo, overrideTransform)
    this.current.addFragment(fragId)
    this.growVisibleBoxes(fragId)
    this.selector?.onFragmentActivated(fragId)
  }

  /** Adds a fragment, or replaces one, and answers its id. */
  setFragment(fragId: number | undefined, meshInfo: MeshInfo & { matrix: Matrix4 }): number {
    const id = fragId ?? this.frags.getNextAvailableFragmentId()
    this.frags.setMesh(id, meshInfo, true)
    this.linear.addFragment(id)
    this.growVisibleBoxes(id)
    return id
  }

  setBVH(nodes: NodeArray, primitives: Int32Array, options?: BvhIteratorOptions): void {
    this.bvh = new ModelIteratorBVH(this.frags, nodes, primitives, options)
    this.useIterator(this.bvh)
  }

  // --- One traversal ----------------------------------------------------------------------------------------

  resetIterator(_camera: Camera, frustum: FrustumIntersector, drawMode: number, moved = false): void {
    if (moved) this.missingPacks.clear()
    this.useIterator(this.bvh && !this.frags.fragmentsHaveBeenAdded() ? this.bvh : this.linear)
    this.refreshBounds()
    this.batchCount = 0
    this.renderPhase = drawMode
    this.frustum = frustum
    this.current.reset(frustum, drawMode)
    this.isFadingDue = drawMode === RENDER_NORMAL && this.frags.faded.size > 0
  }

  /** The next batch with something to draw in this pass, sorted; null when there is none. */
  nextBatch(): RenderBatch | null {
    const { packIds } = this.getData().fragments
    const onMissing = packIds
      ? (fragId: number) => {
          if (fragId < packIds.length) this.missingPacks.add(packIds[fragId])
        }
      : undefined
    for (;;) {
      const batch = this.current.nextBatch()
      this.batchCount++
      if (!batch) return this.takeFading()
      if (batch.sortObjects) batch.sortByDepth(this.frustum)
      else if (!batch.sortDone && !this.is2d()) batch.sortByMaterial()
      if (!batch.applyVisibility(this.renderPhase, this.frustum, onMissing)) return batch
    }
  }

  private takeFading(): RenderBatch | null {
    const { frags } = this
    if (!this.isFadingDue) return null
    this.isFadingDue = false
    const seen = [...frags.faded].filter((fragId) => isSeen(frags, fragId))
    if (seen.length === 0) return null
    // The GPU keeps tables for a batch: there are a few in all, each twice as large as the one before.
    if (!this.fading || this.fading.count < seen.length) {
      this.fading = new FadingBatch(frags, 2 ** Math.ceil(Math.log2(seen.length)))
    }
    this.fading.fill(seen, this.frustum)
    return this.fading
  }

  getGeomScenes(): (RenderBatch | undefined)[] {
    return this.current.getGeomScenes()
  }

  /** 0 to 1. */
  getRenderProgress(): number {
    const count = this.current.getSceneCount()
    return count === 0 ? 1 : Math.min(this.batchCount / count, 1)
  }

  geomPacksMissingLastFrame(): ReadonlySet<number> {
    return this.missingPacks
  }

  /** Lets what lies behind the fragments shine through, if their materials do. */
  setFaded(fragIds: readonly number[], value: boolean): void {
    for (const fragId of fragIds) this.frags.setFaded(fragId, value)
  }

  // --- Visibility -------------------------------------------------------------------------------------------

  /** The model's own box, not a copy: the next renewal refills it. */
  getVisibleBounds(includeGhosted = false): Box3 {
    this.refreshBounds()
    return includeGhosted ? this.visibleBoxWithGhosted : this.visibleBox
  }

  /** Answers whether the flag changed. */
  setHighlighted(fragId: number, value: boolean): boolean {
    const changed = this.frags.setFlagFragment(fragId, MESH_HIGHLIGHTED, value)
    if (changed) this.highlightedCount += value ? 1 : -1
    return changed
  }

  hasHighlighted(): boolean {
    return this.highlightedCount !== 0
  }

  setVisibility(fragId: number, value: boolean): void {
    this.frags.setVisibility(fragId, value)
    this.visibleBoundsDirty = true
  }

  setAllVisibility(value: boolean): void {
    this.frags.setAllVisibility(value)
    this.visibleBoundsDirty = true
  }

  /** Off: not drawn, not even as a ghost. */
  setFragOff(fragId: number, value: boolean): void {
    this.frags.setFragOff(fragId, value)
    this.visibleBoundsDirty = true
  }

  /** Answers whether that is a change. */
  hideLines(hide: boolean): boolean {
    const changed = this.frags.hideLines(hide)
    if (changed) this.visibleBoundsDirty = true
    return changed
  }

  isFragVisible(fragId: number): boolean {
    return this.frags.isFragVisible(fragId)
  }

  areAllVisible(): boolean {
    return this.frags.areAllVisible()
  }

  /**
   * Calls back for the fragments of an object, and of those below it when asked. Until the object tree is there
   * the package tells which fragments belong to an object.
   */
  enumObjectFragments(dbId: number, recursive: boolean, callback: (fragId: number) => void): void {
    const { instanceTree, fragments } = this.getData()
    if (instanceTree) {
      instanceTree.enumNodeFragments(dbId, callback, recursive)
      return
    }
    this.objectFragments ??= new ObjectFragments(fragments)
    this.objectFragments.forEach(dbId, callback)
  }

  /** A new box around all of the objects that is not off, with all below them. */
  getObjectBounds(dbIds: Iterable<number>): Box3 {
    const bounds = new Box3()
    for (const dbId of dbIds) {
      this.enumObjectFragments(dbId, true, (fragId) => {
        if (this.frags.isFragOff(fragId)) return
        this.frags.getWorldBounds(fragId, fragmentBox)
        bounds.union(fragmentBox)
      })
    }
    return bounds
  }

  /** Otherwise every fragment is an object of its own. */
  hasObjectIds(): boolean {
    this.objectFragments ??= new ObjectFragments(this.getData().fragments)
    return this.objectFragments.hasObjects
  }

  // --- Picking ----------------------------------------------------------------------------------------------

  /** The nearest hit on something that is shown and not cut away; only on the given objects, if any are. */
  rayIntersect(ray: PickRay, ignoreTransparent = false, dbIds?: number[]): RayHit | null {
    if (this.is2d()) return null
    this.refreshBounds()
    const hits = this.castRay(ray, dbIds).sort((a, b) => a.distance - b.distance)
    const hit = hits.find((candidate) => this.counts(candidate, ignoreTransparent))
    if (hit) hit.model = this
    return hit ?? null
  }

  private castRay(ray: PickRay, dbIds: number[] = []): RayHit[] {
    const hits: RayHit[] = []
    if (dbIds.length === 0) {
      this.current.rayCast(ray, hits)
      return hits
    }
    const candidates: number[] = []
    for (const dbId of dbIds) this.enumObjectFragments(dbId, true, (fragId) => candidates.push(fragId))
    if (candidates.length > FEW_FRAGMENTS && this.hasObjectIds()) {
      this.current.rayCast(ray, hits, new Set(dbIds))
      return hits
    }
    for (const fragId of candidates) {
      const mesh = this.frags.getVizmesh(fragId)
      if (mesh) VBIntersector.rayCast(mesh, ray, hits)
    }
    return hits
  }

  private counts({ fragId, point }: RayHit, ignoreTransparent: boolean): boolean {
    if (!this.frags.isFlagSet(fragId, MESH_VISIBLE) || this.frags.isFragOff(fragId)) return false
    const material = this.frags.getMaterial(fragId) as
      | { transparent?: boolean; cutplanes?: Vector4[] }
      | undefined
    if (ignoreTransparent && material?.transparent) return false
    return !material?.cutplanes?.some(
      ({ x, y, z, w }) => x * point.x + y * point.y + z * point.z + w > CUT_TOLERANCE,
    )
  }

  /** An iterator that was out of use has old boxes. */
  private useIterator(iterator: ModelIteratorLinear | ModelIteratorBVH): void {
    if (this.current === iterator) return
    this.current = iterator
    this.frags.division++
    this.visibleBoundsDirty = true
  }

  private refreshBounds(): void {
    if (!this.visibleBoundsDirty) return
    this.visibleBoundsDirty = false
    this.visibleBox.makeEmpty()
    this.visibleBoxWithGhosted.makeEmpty()
    this.current.getVisibleBounds(this.visibleBox, this.visibleBoxWithGhosted, !this.isLoadDone())
  }

  private growVisibleBoxes(fragId: number): void {
    if (this.frags.isFragOff(fragId)) return
    this.frags.getWorldBounds(fragId, fragmentBox)
    if (this.frags.isFlagSet(fragId, MESH_VISIBLE)) this.visibleBox.union(fragmentBox)
    this.visibleBoxWithGhosted.union(fragmentBox)
  }
}
