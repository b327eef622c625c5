import { Box3, Matrix4, type Vector3 } from '../foundation/three'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import { type DrawingData, drawingOf } from '../scene/DrawingData'
import type { MeshInfo } from '../scene/FragmentList'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import type { RenderModel } from '../scene/RenderModel'
import type { LineMaterialOptions } from '../shared/drawing'
import type { ViewportPoint } from '../shared/screenSpaces'
import type { AppearanceOperations } from './AppearanceOperations'
import type { FileView } from './FileView'
import { MarkedObjects } from './MarkedObjects'
import type { ModelKind } from './ModelKind'
import { type Overlays, SELECTION_2D } from './Overlays'
import type { HitRecord, Picking } from './Picking'
import type { Stage } from './Stage'
import type { CameraDescription } from './setViewFromCamera'
import { scaleBeside } from './sheetScale'
import { sheetView } from './sheetView'

/** What drawings change in the whole viewer, which is another one with a sheet than with a building. */
interface DrawingsHost
  extends Stage,
    Pick<
      AppearanceOperations,
      'lightDrawing' | 'lightBuildings' | 'setClearColors' | 'fireRenderOptionChanged'
    > {
  /** The latest one. */
  readonly drawing: RenderModel | null
  readonly picking: Picking
  readonly overlays: Overlays
  readonly fileView: FileView
  syncCamera(syncWorldUp: boolean): void
}

/** CSS pixels beside a line that a mouse may miss it by. */
const POINTER_REACH = 2
/** Side of the square in which something to snap to is sought, in device pixels. */
const SNAPPING_SIZE = 17

/** What a drawing finds, and leaves as it was. */
interface StateBefore {
  isPerspective: boolean
  fov: number
  up: Vector3
  worldUp: Vector3
}

/** Plans on a sheet: seen from above, never turned, and picked by the ids in the picture. */
export class Drawings implements ModelKind {
  private before: StateBefore | undefined
  /** A drawing without paper while it loads, and the part that is known. */
  private growing: { model: RenderModel; box: Box3 } | undefined
  /** Of those that are complete: only then the largest id is known. */
  private readonly marked = new Map<RenderModel, MarkedObjects>()

  constructor(private readonly engine: DrawingsHost) {}

  enter(model: RenderModel): void {
    this.engine.matman().initLayersTexture(model)
    this.drawIdsOf(model)
    this.size(model)
  }

  /** Alone a sheet counts in units of its paper, and beside a building in that one's. */
  private size(model: RenderModel): void {
    const { engine } = this
    const data = drawingOf(model)
    const { model: main } = engine
    const scale = main && !main.is2d() ? scaleBeside(main, model) : 1
    if (data.isPlaced || scale === data.modelScale) return
    const growth = scale / data.modelScale
    const way = new Matrix4().makeScale(growth, growth, growth)
    data.modelScale = scale
    data.placement.premultiply(way)
    data.bbox.applyMatrix4(way)
    model.getFragmentList().placeAll(way)
    engine.overlays.followFragments()
    engine.sceneUpdated(true)
  }

  private sizeAll(): void {
    for (const model of this.engine.modelQueue().getModels()) if (model.is2d()) this.size(model)
  }

  lead(model: RenderModel): void {
    const { engine } = this
    this.sizeAll()
    this.before ??= this.stateNow()
    engine.lightDrawing()
    this.showBackground(drawingOf(model))
    if (drawingOf(model).hidePaper && !model.isLoadDone()) this.growing = { model, box: new Box3() }
    engine.api.navigation.setIs2D(true)
    engine.api.navigation.sheet = () => (this.growing ? null : this.paper())
  }

  /** Around all drawings. */
  private paper(): Box3 {
    const boxes = this.engine
      .modelQueue()
      .getModels()
      .map((model) => model.getBoundingBox() as Box3)
    return boxes.reduce((all, box) => all.union(box), new Box3())
  }

  giveWay(): void {
    const { before } = this
    this.sizeAll()
    this.growing = this.before = undefined
    const { navigation } = this.engine.api
    navigation.setIs2D(false)
    navigation.sheet = () => null
    if (before) this.restore(before)
  }

  light(): void {}

  firstView(model: RenderModel, { aspect }: UnifiedCamera): CameraDescription {
    return sheetView(model.getBoundingBox() as Box3, aspect, this.engine.api.navigation.freePart())
  }

  /** There is no way to a view that will soon be another one. */
  isGrowing(model: RenderModel): boolean {
    return this.growing?.model === model
  }

  setupMesh(model: RenderModel, geometry: JovBufferGeometry, options: LineMaterialOptions): MeshInfo {
    if (this.growing?.model === model) this.grow(this.growing)
    const materials = this.engine.matman()
    const data = drawingOf(model)
    const material = materials.findMaterial(data, materials.create2DMaterial(data, options))
    return { geometry, material, is2d: true }
  }

  /** Only its lines tell how large a drawing without paper is. */
  private grow({ model, box }: NonNullable<typeof this.growing>): void {
    const size = model.getBoundingBox() as Box3
    if (size.equals(box)) return
    box.copy(size)
    this.engine.fileView.renew()
  }

  /** Shows what lies behind the drawing, if nothing else settles that. */
  showBackground(data: DrawingData): void {
    if (!data.hidePaper || this.engine.model?.getData() !== data) return
    const [r, g, b] = [16, 8, 0].map((bits) => (data.bgColor >> bits) & 255)
    this.engine.setClearColors(r, g, b, r, g, b)
  }

  /** People tap while the sheet loads. */
  complete(model: RenderModel): void {
    const { engine } = this
    this.growing = undefined
    // Only now its scale is known.
    this.size(model)
    this.marked.set(model, new MarkedObjects(engine, engine.overlays, model))
    for (const dbId of model.selector?.getSelection() ?? []) this.highlight(model, dbId, true)
  }

  leave(model: RenderModel, others: readonly RenderModel[]): void {
    const { engine } = this
    if (this.growing?.model === model) this.growing = undefined
    this.marked.delete(model)
    const last = others.at(-1)
    if (last) {
      this.drawIdsOf(last)
      return
    }
    engine.renderer().exit2DMode()
    engine.fireRenderOptionChanged()
    engine.overlays.scenes.delete(SELECTION_2D)
  }

  // --- Picking ----------------------------------------------------------------------------------------------

  hitTest(point: ViewportPoint, _ignoreTransparent?: boolean, pixels = POINTER_REACH): HitRecord | null {
    const side = Math.round((2 * pixels + 1) * (window.devicePixelRatio || 1))
    const hit = this.objectNear(point, side % 2 === 1 ? side : side + 1)
    return hit && hit.dbId !== 0 ? hit : null
  }

  snappingHitTest(point: ViewportPoint): HitRecord | null {
    return this.objectNear(point, SNAPPING_SIZE)
  }

  /** A point on the paper, whatever is drawn there. */
  worldPoint(point: ViewportPoint): HitRecord | null {
    const { engine } = this
    const { drawing: model } = engine
    const place = engine.picking.intersectGround(point)
    if (!model || !place) return null
    const box = model.getBoundingBox() as Box3
    const isOnPaper = box.containsPoint(place.clone().setZ(box.min.z))
    return drawingOf(model).hidePaper || isOnPaper ? { intersectPoint: place.setZ(0), model } : null
  }

  private objectNear(point: ViewportPoint, side: number): HitRecord | null {
    const { engine } = this
    const id = engine.renderer().idInPicture(point.x, point.y, side)
    const place = id === -1 ? null : engine.picking.intersectGround(point)
    const { model, dbId } = engine.modelQueue().ids.objectOf(id) ?? { model: engine.drawing, dbId: 0 }
    if (!model || !place) return null
    const fragId = drawingOf(model).fragments.dbId2fragId.get(dbId)
    return { dbId, fragId, intersectPoint: place, model }
  }

  highlight(model: RenderModel, dbId: number, value: boolean): void {
    this.marked.get(model)?.mark(dbId, value)
  }

  // --- The whole viewer -------------------------------------------------------------------------------------

  /** For devices that draw ids alone. */
  private drawIdsOf(model: RenderModel): void {
    const materials = this.engine.matman()
    const data = drawingOf(model)
    const key = materials.create2DMaterial(data, { modelScale: data.modelScale }, true)
    this.engine.renderer().enter2DMode(materials.findMaterial(data, key))
  }

  private stateNow(): StateBefore {
    const { engine } = this
    const { isPerspective, fov, ownFov = fov, saveFov = fov, up, worldup } = engine.camera
    return {
      isPerspective,
      fov: isPerspective ? ownFov : saveFov,
      up: up.clone(),
      worldUp: worldup.clone(),
    }
  }

  private restore({ isPerspective, fov, up, worldUp }: StateBefore): void {
    const { engine } = this
    const { camera } = engine
    engine.lightBuildings()
    camera.saveFov = fov
    if (isPerspective) camera.toPerspective()
    camera.up.copy(up)
    camera.worldup.copy(worldUp)
    camera.dirty = true
    engine.syncCamera(true)
  }
}
