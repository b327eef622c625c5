import type { LogEntry } from '../foundation/Logger'
import { runtime } from '../foundation/runtime'
import {
  Box3,
  type Camera,
  type Matrix4,
  type Mesh,
  type Object3D,
  Scene,
  Vector3,
} from '../foundation/three'
import { DefaultLightPreset, LightPresets } from '../materials/lightPresets'
import type { MaterialHost } from '../materials/MaterialHost'
import type { MaterialManager } from '../materials/MaterialManager'
import type { CameraChangedEvent } from '../navigation/UnifiedCamera'
import { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { GlimmetWebGLRenderer } from '../render/GlimmetWebGLRenderer'
import { PhongMaterial } from '../render/PhongMaterial'
import type { RenderContext, ViewContext } from '../render/RenderContext'
import type { ViewerMaterial } from '../render/ViewerMaterial'
import { type DrawingData, drawingOf } from '../scene/DrawingData'
import type { MeshInfo } from '../scene/FragmentList'
import { FragmentPointer } from '../scene/FragmentPointer'
import type { JovBufferGeometry } from '../scene/JovBufferGeometry'
import { MultiModelSelector } from '../scene/MultiModelSelector'
import { MultiModelVisibilityManager } from '../scene/MultiModelVisibilityManager'
import type { RenderModel } from '../scene/RenderModel'
import { RenderScene } from '../scene/RenderScene'
import type { SceneHost } from '../scene/SceneHost'
import type { LineMaterialOptions } from '../shared/drawing'
import { PROGRESS_UPDATE_EVENT } from '../shared/eventNames'
import { AppearanceOperations } from './AppearanceOperations'
import type { KeyFrameAnimator } from './animation/KeyFrameAnimator'
import { Buildings } from './Buildings'
import { Drawings } from './Drawings'
import { EngineLights } from './EngineLights'
import { EngineModels } from './EngineModels'
import type { EngineControls, EngineOwner } from './EngineOwner'
import { Exploding } from './Exploding'
import type { ExtensionEngine } from './ExtensionEngine'
import type { EngineParts } from './engineParts'
import { FileView } from './FileView'
import { Changes } from './frame/Changes'
import { frameTimes } from './frame/FrameBudget'
import type { FrameHost } from './frame/FrameHost'
import { FrameLoop } from './frame/FrameLoop'
import { GroundEffects } from './GroundEffects'
import type { ModelKind } from './ModelKind'
import { addSceneBounds, Overlays, SELECTION } from './Overlays'
import { Picking } from './Picking'
import { getScreenShot, getScreenShotBuffer, type Picture } from './screenshots'
import {
  adjustOrthoCamera,
  type CameraDescription,
  dominantAxis,
  setViewFromCamera,
  worldUpTransform,
} from './setViewFromCamera'
import { sheetView } from './sheetView'

const FPS_REPORT = 30_000

/**
 * The engine behind the public viewer: scene, camera, lights and pictures. Its work stands in the modules beside it,
 * and in its two bases how the picture looks and what lies where. What tools may touch of it stands in `tools/host.ts`,
 * what extensions and panels may, in `ExtensionEngine.ts`.
 */
export class Viewer3DImpl
  extends AppearanceOperations
  implements FrameHost, SceneHost, MaterialHost, ExtensionEngine
{
  /** What pictures are made from. Whoever changes something counts it up here. */
  readonly changes = new Changes()
  readonly camera: UnifiedCamera
  /** One record for all frames. */
  readonly cameraChangedEvent: CameraChangedEvent
  readonly engineLights = new EngineLights()
  /** Drawn before the model and after it; what a host page adds here belongs to the picture. */
  readonly scene = new Scene()
  readonly sceneAfter = new Scene()
  readonly overlays = new Overlays()
  readonly selector: MultiModelSelector
  readonly visibilityManager: MultiModelVisibilityManager
  readonly ground: GroundEffects
  readonly picking = new Picking(this)
  readonly fileView = new FileView(this)
  readonly exploding: Exploding
  private readonly buildings = new Buildings(this)
  private readonly drawings = new Drawings(this)
  readonly loop = new FrameLoop(this)

  /** Until the viewer brings its own. */
  controls: EngineControls = {
    update: () => {
      this.api.navigation.updateCamera()
      return false
    },
    handleResize() {},
    recordHomeView() {},
    moveHomeView() {},
    endTransition() {},
  }
  /** The main one: a building if there is any, whichever came first. */
  model: RenderModel | null = null
  keyFrameAnimator: KeyFrameAnimator | null = null
  isLoading = true
  /** Hears the frames a second after each picture. */
  fpsCallback: ((fps: number) => void) | undefined

  private readonly queue = new RenderScene()
  private readonly models = new EngineModels(this)
  private readonly webglRenderer: GlimmetWebGLRenderer
  private readonly ownContext: RenderContext
  private readonly materials: MaterialManager
  private context: ViewContext
  private readonly fpsTimer: ReturnType<typeof setInterval>
  private readonly up = new Vector3(0, 1, 0)

  constructor(
    readonly canvas: HTMLCanvasElement,
    readonly api: EngineOwner,
    readonly parts: EngineParts,
  ) {
    super()
    const { clientWidth, clientHeight } = canvas
    this.webglRenderer = parts.createRenderer(canvas, () => this.onContextRestored())
    this.ownContext = this.context = parts.createRenderContext()
    this.context.init(this.webglRenderer, clientWidth, clientHeight)
    this.materials = parts.createMaterials(this)
    this.camera = new UnifiedCamera(clientWidth || 512, clientHeight || 512)
    this.cameraChangedEvent = this.camera.getCameraChangedEvent()
    this.createOverlayScene(SELECTION, this.selectionMaterialBase, this.selectionMaterialTop)
    this.materials.addMaterial('__fadeMaterial__', this.fadeMaterial, true)
    this.materials.addMaterial('__highlightMaterial__', this.highlightMaterial, true)
    this.selector = new MultiModelSelector(this)
    this.visibilityManager = new MultiModelVisibilityManager(this)
    this.exploding = new Exploding(this)
    this.ground = new GroundEffects(this, parts)
    const [r, g, b, r2, g2, b2] = LightPresets[DefaultLightPreset].bgColorGradient
    this.setClearColors(r, g, b, r2, g2, b2)
    this.materials.addMaterialNonHDR('groundShadowDepthMaterial', this.ground.shadow.getDepthMaterial())
    this.materials.addMaterialNonHDR('normalsMaterial', this.context.getDepthMaterial())
    // The GPU gets ready for the first picture, and nothing else: until that is there, an empty canvas would be black.
    this.context.beginScene(this.scene, this.camera, this.lights, true, 'moving')
    canvas.style.opacity = '0'
    this.fpsTimer = setInterval(
      () => !this.isLoading && this.log({ name: 'fps', value: this.fps(), aggregate: 'last' }),
      FPS_REPORT,
    )
  }

  // --- Life and frames --------------------------------------------------------------------------------------

  run(): void {
    this.loop.run()
  }

  dtor(): void {
    this.loop.stop()
    clearInterval(this.fpsTimer)
    this.unloadCurrentModel()
    this.selector.dtor()
    this.visibilityManager.dtor()
    this.exploding.dtor()
    this.ground.dtor()
    this.materials.dtor()
    this.context.cleanup()
    this.ownContext.cleanup()
    this.webglRenderer.dispose()
  }

  redraw(): void {
    this.changes.count('looks')
  }

  /** The edges of a drawing's lines are translucent: drawn over themselves they would grow fat. */
  drawMissing(): void {
    if (this.queue.getModels().some((model) => model.is2d())) this.redraw()
    else this.changes.count('arrivals')
  }

  redrawOverlays(): void {
    this.changes.count('overlays')
  }

  /** The three requests by flags, as host pages ask. */
  invalidate(needsClear: boolean, needsRender?: boolean, overlayDirty?: boolean): void {
    if (needsClear) this.redraw()
    if (needsRender) this.drawMissing()
    if (overlayDirty) this.redrawOverlays()
  }

  sceneUpdated(objectsMoved: boolean): void {
    if (objectsMoved) this.queue.invalidateVisibleBounds()
    this.changes.count('parts')
  }

  visibilityChanged(): void {
    this.changes.count('visibility')
    this.sceneUpdated(true)
  }

  /** Rises with whatever changes which parts are shown and where: hidden, cut, moved or loaded ones. */
  get sceneVersion(): number {
    return this.changes.of('parts')
  }

  resize(width: number, height: number): void {
    this.loop.resize(width, height)
  }

  /** Links what a picture with so many cut planes is drawn with, before somebody cuts. */
  prepareCut(planes: number): void {
    this.ground.shadow.prepareCut(planes)
    this.loop.rehearsal.add(this.materials.prepareCut(planes))
  }

  signalProgress(percent: number, message?: string): void {
    this.fire(PROGRESS_UPDATE_EVENT, { percent, message })
  }

  renderOverlays(): void {
    this.engineLights.withOverlayLights(this.lightPresetRow(), () => {
      this.context.renderOverlays(this.overlays.scenes.values(), this.lights)
    })
  }

  /** Frames a second: the highest, the wanted and the lowest rate. */
  setFPSTargets(highest: number, wanted: number, lowest: number): void {
    this.loop.budget.times = frameTimes(highest, wanted, lowest)
  }

  fps(): number {
    return this.loop.fps()
  }

  /** Draws through another context, or again through the engine's own. */
  setUserRenderContext(context?: ViewContext | null): void {
    const { clientWidth, clientHeight } = this.camera
    const { ownContext, context: previous } = this
    const next = context ?? ownContext
    if (previous !== ownContext && previous !== next) previous.cleanup()
    if (next === ownContext) {
      next.followLooks()
    } else {
      ownContext.setSize(0, 0)
      next.init(this.webglRenderer, clientWidth, clientHeight)
    }
    next.setSize(clientWidth, clientHeight)
    this.context = next
    this.materials.addMaterialNonHDR('normalsMaterial', next.getDepthMaterial())
    this.materials.toggleMRTSetting()
    this.redraw()
    this.sceneUpdated(false)
  }

  modelQueue(): RenderScene {
    return this.queue
  }

  glrenderer(): GlimmetWebGLRenderer {
    return this.webglRenderer
  }

  renderer(): ViewContext {
    return this.context
  }

  matman(): MaterialManager {
    return this.materials
  }

  getMaterials(): MaterialManager {
    return this.materials
  }

  /** For the tools; their overlays are drawn by the engine's own renderer. It glows, to be green in any light. */
  createPivotMaterial(color: number, opacity: number): PhongMaterial {
    return new PhongMaterial({ color, emissive: color, opacity, transparent: true })
  }

  log(entry: LogEntry): void {
    runtime.logger?.log(entry)
  }

  // --- Models -----------------------------------------------------------------------------------------------

  /** There is no building, but a drawing. */
  get is2d(): boolean {
    return this.model?.is2d() ?? false
  }

  /** The latest drawing, alone or in a building: the one whose layers are shown and hidden. */
  get drawing(): RenderModel | null {
    return (
      this.queue
        .getModels()
        .filter((model) => model.is2d())
        .at(-1) ?? null
    )
  }

  /** Without a model the viewer is ready for a building. */
  kindOf(model: RenderModel | null): ModelKind {
    return model?.is2d() ? this.drawings : this.buildings
  }

  addModel(model: RenderModel | null): void {
    if (model) this.models.add(model)
  }

  setupMesh(model: RenderModel, geometry: JovBufferGeometry, materialId: string, matrix?: Matrix4): MeshInfo {
    return this.models.setupMesh(model, geometry, materialId, matrix)
  }

  setupDrawingMesh(model: RenderModel, geometry: JovBufferGeometry, options: LineMaterialOptions): MeshInfo {
    return this.drawings.setupMesh(model, geometry, options)
  }

  showBackground(drawing: DrawingData): void {
    this.drawings.showBackground(drawing)
  }

  onLoadComplete(model: RenderModel): void {
    this.models.loadComplete(model)
  }

  unloadModel(model: RenderModel): void {
    this.models.unload(model)
  }

  /** Leaves an empty screen. */
  unloadCurrentModel(): void {
    this.context.beginScene(this.scene, this.camera, this.lights, true)
    this.context.composeFinalFrame()
    this.models.unloadAll()
  }

  getVktMaterialId(fragId: number): string | undefined {
    return this.model?.getFragmentList().getVktMaterialId(fragId)
  }

  getRenderProxy(model: RenderModel, fragId: number): Mesh | null {
    return model.getFragmentList().getVizmesh(fragId)
  }

  getFragmentProxy(model: RenderModel, fragId: number): FragmentPointer {
    return new FragmentPointer(model.getFragmentList(), fragId)
  }

  getRenderProxyCount(model: RenderModel): number {
    return model.getFragmentList().getCount()
  }

  getRenderProxyDbIds(model: RenderModel, fragId: number): number | Int32Array | undefined {
    return model.getFragmentList().getDbIds(fragId)
  }

  isWholeModelVisible(): boolean {
    return this.queue.areAllVisible()
  }

  // --- Camera -----------------------------------------------------------------------------------------------

  /** After a program moved the camera. */
  syncCamera(syncWorldUp?: boolean): void {
    this.camera.updateProjectionMatrix()
    if (syncWorldUp) this.setWorldUp(this.api.navigation.getWorldUpVector())
    this.cameraChanged()
  }

  cameraChanged(): void {
    this.changes.count('view')
  }

  setViewFromFile(model: RenderModel, skipTransition?: boolean): void {
    this.fileView.show(model, skipTransition || this.drawings.isGrowing(model))
  }

  /** Fits a part of a drawing: its lowest x and y, then its highest. */
  setViewFromViewBox(
    model: RenderModel,
    [minX, minY, maxX, maxY]: readonly number[],
    _name?: string,
    skipTransition?: boolean,
  ): void {
    if (!model.is2d() || !(maxX > minX && maxY > minY)) return
    const part = new Box3(new Vector3(minX, minY, 0), new Vector3(maxX, maxY, 0))
    part.applyMatrix4(drawingOf(model).placement)
    this.setViewFromCamera(
      sheetView(part, this.camera.aspect, this.api.navigation.freePart()),
      skipTransition,
    )
  }

  setViewFromCamera(description: CameraDescription, skipTransition?: boolean): void {
    setViewFromCamera(this, description, skipTransition)
  }

  adjustOrthoCamera(description: CameraDescription): void {
    adjustOrthoCamera(this.model?.getBoundingBox(), description)
  }

  worldUp(): Vector3 {
    return this.up
  }

  worldUpName(): 'x' | 'y' | 'z' {
    return dominantAxis(this.up)
  }

  /** A sheet lies flat, however it is turned in the view. */
  groundAxis(): 'x' | 'y' | 'z' {
    return this.is2d ? 'z' : this.worldUpName()
  }

  setWorldUp(up: Vector3): void {
    if (this.up.equals(up)) return
    this.up.copy(up)
    this.camera.worldUpTransform = worldUpTransform(up)
    this.sceneUpdated(false)
  }

  // --- Overlays, highlights and bounds ----------------------------------------------------------------------

  get overlayScenes() {
    return this.overlays.scenes
  }

  createOverlayScene(
    name: string,
    materialPre?: ViewerMaterial,
    materialPost?: ViewerMaterial,
    camera?: Camera,
  ): void {
    if (materialPre) this.materials.addMaterialNonHDR(preMaterial(name), materialPre)
    if (materialPost) this.materials.addMaterialNonHDR(postMaterial(name), materialPost)
    this.overlays.create(name, materialPre, materialPost, camera)
  }

  removeOverlayScene(name: string): void {
    this.materials.removeMaterialNonHDR(preMaterial(name))
    this.materials.removeMaterialNonHDR(postMaterial(name))
    if (this.overlays.scenes.delete(name)) this.redrawOverlays()
  }

  addOverlay(name: string, object: Object3D): void {
    if (this.overlays.add(name, object)) this.redrawOverlays()
  }

  addMultipleOverlays(name: string, objects: Record<string, Object3D> | Object3D[]): void {
    for (const object of Object.values(objects)) this.addOverlay(name, object)
  }

  removeOverlay(name: string, object: Object3D): void {
    if (this.overlays.remove(name, object)) this.redrawOverlays()
  }

  removeMultipleOverlays(name: string, objects: Record<string, Object3D> | Object3D[]): void {
    for (const object of Object.values(objects)) this.removeOverlay(name, object)
  }

  clearOverlay(name: string): void {
    if (this.overlays.clear(name)) this.redrawOverlays()
  }

  highlightObjectNode(model: RenderModel, dbId: number, value: boolean, simpleHighlight?: boolean): void {
    this.kindOf(model).highlight(model, dbId, value, simpleHighlight)
  }

  /** Marked in place, or as a copy over the model that also shines through what hides it. */
  highlightFragment(model: RenderModel, fragId: number, value: boolean, simpleHighlight = false): void {
    const mesh = this.getRenderProxy(model, fragId)
    if (!mesh) return
    if (simpleHighlight || !value) {
      if (model.setHighlighted(fragId, value)) this.redraw()
    }
    if (simpleHighlight) return
    if (value) this.overlays.select(model, fragId, mesh)
    else this.overlays.deselect(model, fragId)
    this.redrawOverlays()
  }

  /** A new box around everything visible. */
  getVisibleBounds(includeGhosted?: boolean, includeOverlays?: boolean): Box3 {
    const box = new Box3()
    if (this.queue.isEmpty()) return box
    addSceneBounds(this.scene, box)
    box.union(this.queue.getVisibleBounds(includeGhosted))
    if (includeOverlays) this.overlays.addBounds(box)
    return box
  }

  /** What "fit" means: the selection of a building, else everything visible. */
  getFitBounds(ignoreSelection?: boolean): Box3 {
    const selected = ignoreSelection || this.is2d ? new Box3() : this.selector.getSelectionBounds()
    return selected.isEmpty() ? this.getVisibleBounds() : selected
  }

  explode(scale: number): void {
    this.exploding.explode(scale)
  }

  getExplodeScale(): number {
    return this.exploding.scale
  }

  // --- Pictures to keep -------------------------------------------------------------------------------------

  getScreenShot(width?: number, height?: number, callback?: (url: string) => void): string | undefined {
    return this.takePicture(getScreenShot, width, height, callback)
  }

  getScreenShotBuffer(width?: number, height?: number, callback?: (url: string) => void): string | undefined {
    return this.takePicture(getScreenShotBuffer, width, height, callback)
  }

  /** Without a size the caller needs it at once. */
  private takePicture(
    take: typeof getScreenShot,
    width?: number,
    height?: number,
    callback?: (url: string) => void,
  ): string | undefined {
    if (!width || !height) return take(this.pictureNow())
    this.loop.whenWhole(() => take(this.pictureNow(), width, height, callback))
    return undefined
  }

  /** To be read in this very task, before the browser empties the canvas. */
  private pictureNow(): Picture {
    this.loop.completePicture()
    this.context.presentBuffer()
    const { clientWidth, clientHeight } = this.camera
    return { canvas: this.canvas, clientWidth, clientHeight }
  }

  /** The GPU has forgotten everything; the renderer makes its own things again. */
  private onContextRestored(): void {
    this.context.restore()
    this.ground.forget()
    this.changes.count('ground')
    this.changes.count('canvas')
  }

  protected fire(type: string, fields: object = {}): void {
    this.api.fireEvent({ type, ...fields })
  }
}

/** Under which names an overlay's materials stand in the material manager. */
const preMaterial = (overlay: string) => `${overlay}_pre`
const postMaterial = (overlay: string) => `${overlay}_post`
