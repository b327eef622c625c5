import { Box3, type Camera, type Vector3 } from '../foundation/three'
import { explodeModel } from './explodeModel'
import type { FragmentList } from './FragmentList'
import { FrustumIntersector } from './FrustumIntersector'
import { RENDER_NORMAL } from './flags'
import type { GeometryList } from './GeometryList'
import { mainModel } from './mainModel'
import { type LineReach, PickRay } from './PickRay'
import { PictureIds } from './PictureIds'
import type { RenderBatch } from './RenderBatch'
import type { RenderModel } from './RenderModel'
import type { RayHit } from './VBIntersector'

type Batches = (RenderBatch | undefined)[]

const NO_PACKS: ReadonlySet<number> = new Set()

/**
 * All loaded models as one scene that is drawn in small portions. A traversal begins with `reset`; `renderSome`
 * then draws batches, as many as a picture can take, until `isDone`.
 */
export class RenderScene {
  /** Whose the ids in the picture are. */
  readonly ids = new PictureIds()
  private readonly models: RenderModel[] = []
  /** What each model offers next; null when it has nothing more. */
  private candidates: (RenderBatch | null)[] = []
  private readonly frustum = new FrustumIntersector()
  private readonly ray = new PickRay()
  private readonly union = new Box3()
  private done = false
  /** All in one list, and where they are from. */
  private batches: Batches = []
  private batchLists: readonly Batches[] = []

  addModel(model: RenderModel): void {
    this.models.push(model)
    this.candidates.length = this.models.length
  }

  removeModel(model: RenderModel): boolean {
    const index = this.models.indexOf(model)
    if (index < 0) return false
    this.models.splice(index, 1)
    this.candidates.splice(index, 1)
    this.batches = []
    this.batchLists = []
    return true
  }

  isEmpty(): boolean {
    return this.models.length === 0
  }

  /** Geometry stays in memory, so that one traversal draws everything. */
  needsRender(): boolean {
    return false
  }

  resetNeedsRender(): void {}

  reset(camera: Camera, drawMode: number = RENDER_NORMAL, moved = false): void {
    this.done = false
    this.frustum.reset(camera)
    this.candidates = this.models.map((model) => {
      model.resetIterator(camera, this.frustum, drawMode, moved)
      return model.nextBatch()
    })
  }

  /** Draws batches until they have so many triangles, and answers what is left of these. */
  renderSome(draw: (batch: RenderBatch) => void, triangles: number): number {
    let left = triangles
    for (let model = this.mostImportant(); model >= 0; model = this.mostImportant()) {
      const batch = this.candidates[model] as RenderBatch
      draw(batch)
      this.candidates[model] = this.models[model].nextBatch()
      left -= batch.triangles
      if (left <= 0) break
    }
    this.done = this.mostImportant() < 0
    return left
  }

  isDone(): boolean {
    return this.done || this.isEmpty()
  }

  setAllVisibility(value: boolean): void {
    for (const model of this.models) model.setAllVisibility(value)
  }

  /** Answers whether that is a change. */
  hideLines(hide: boolean): boolean {
    return this.models.map((model) => model.hideLines(hide)).includes(true)
  }

  hasHighlighted(): boolean {
    return this.models.some((model) => model.hasHighlighted())
  }

  areAllVisible(): boolean {
    return this.models.every((model) => model.areAllVisible())
  }

  invalidateVisibleBounds(): void {
    for (const model of this.models) model.visibleBoundsDirty = true
  }

  /** Refilled by the next call; with one model it is that model's own box. */
  getVisibleBounds(includeGhosted = false): Box3 {
    if (this.models.length === 1) return this.models[0].getVisibleBounds(includeGhosted)
    this.union.makeEmpty()
    for (const model of this.models) this.union.union(model.getVisibleBounds(includeGhosted))
    return this.union
  }

  /** No part comes nearer to the point. 0 within the box of one, and Infinity where there is none. */
  distanceTo(point: Vector3): number {
    const batches = this.models.flatMap((model) => model.getGeomScenes())
    const distances = batches.map((batch) => batch?.distanceTo(point) ?? Infinity)
    // With the nearest one known, few others are worth a look.
    const first = distances.indexOf(Math.min(...distances))
    let nearest = batches[first]?.distanceToNearest(point) ?? Infinity
    batches.forEach((batch, i) => {
      if (batch && i !== first && distances[i] < nearest) {
        nearest = Math.min(nearest, batch.distanceToNearest(point))
      }
    })
    return nearest
  }

  /** The nearest hit of all models. Lines are hit only within the given reach. */
  rayIntersect(
    position: Vector3,
    direction: Vector3,
    ignoreTransparent = false,
    dbIds?: number[],
    lineReach: LineReach = { atOrigin: 0, growth: 0 },
  ): RayHit | null {
    this.ray.set(position, direction)
    this.ray.lineReach = lineReach
    const hits = this.models.flatMap((model) => model.rayIntersect(this.ray, ignoreTransparent, dbIds) ?? [])
    return hits.sort((a, b) => a.distance - b.distance)[0] ?? null
  }

  /** Whenever the models are others, or the ids of one have become known. */
  dealIds(): void {
    this.ids.deal(this.models)
  }

  getModels(): RenderModel[] {
    return this.models
  }

  /** What stands on the ground. The same list until a building has other batches. */
  batchesOfBuildings(): Batches {
    const lists = this.models.filter((model) => !model.is2d()).map((model) => model.getGeomScenes())
    const count = lists.reduce((sum, { length }) => sum + length, 0)
    const isSame =
      lists.length === this.batchLists.length && lists.every((list, i) => list === this.batchLists[i])
    if (!isSame || count !== this.batches.length) {
      this.batchLists = lists
      this.batches = lists.flat()
    }
    return this.batches
  }

  // The main model answers these; without a model there is nothing to tell.

  private get main(): RenderModel | undefined {
    return mainModel(this.models)
  }

  getRenderProgress(): number {
    return this.main?.getRenderProgress() ?? 1
  }

  getFragmentList(): FragmentList | undefined {
    return this.main?.getFragmentList()
  }

  getGeometryList(): GeometryList | undefined {
    return this.main?.getGeometryList()
  }

  getSceneCount(): number {
    return this.getGeomScenes().length
  }

  getGeomScenes(): Batches {
    return this.main?.getGeomScenes() ?? []
  }

  geomPacksMissingLastFrame(): ReadonlySet<number> {
    return this.main?.geomPacksMissingLastFrame() ?? NO_PACKS
  }

  /** 0 puts all parts in their places, 1 is the farthest. */
  explode(scale: number): void {
    for (const model of this.models) if (!model.is2d()) explodeModel(model, scale)
    this.invalidateVisibleBounds()
  }

  /** Of equally important ones the first; -1 when nothing is left. */
  private mostImportant(): number {
    let chosen = -1
    let importance = 0
    this.candidates.forEach((batch, i) => {
      if (!batch || (chosen >= 0 && !(batch.renderImportance > importance))) return
      chosen = i
      importance = batch.renderImportance
    })
    return chosen
  }
}
