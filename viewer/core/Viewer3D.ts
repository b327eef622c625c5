import { detectWebGL } from '../foundation/detectWebGL'
import type { LoadErrorCallback } from '../foundation/FileLoader'
import { localize } from '../foundation/i18n'
import type { LogEntry } from '../foundation/Logger'
import type { Success } from '../foundation/ModelData'
import { runtime } from '../foundation/runtime'
import { ScreenMode } from '../foundation/ScreenModeDelegate'
import { stderr } from '../foundation/stderr'
import { MathUtils, Vector3, type Vector4 } from '../foundation/three'
import { linkCameras } from '../navigation/cameraLink'
import type { Gyrel } from '../navigation/Gyrel'
import { Navigation } from '../navigation/Navigation'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import { NoContextError } from '../render/gl/Device'
import type { SelectionMode } from '../scene/flags'
import type { RenderModel } from '../scene/RenderModel'
import { isIOSDevice, isTouchDevice } from '../shared/device'
import { type ErrorCode, ErrorCodes } from '../shared/errorCodes'
import { VIEWER_STATE_RESTORED_EVENT, VIEWER_UNINITIALIZED } from '../shared/eventNames'
import type { AttributeMap, ObjectProperties } from '../shared/properties'
import type { CanvasPoint } from '../shared/screenSpaces'
import type { ClickConfig } from '../tools/clickActions'
import { DefaultHandler } from '../tools/DefaultHandler'
import { GestureHandler } from '../tools/GestureHandler'
import type { GestureEvent } from '../tools/gestures'
import { theHotkeyManager } from '../tools/HotkeyManager'
import { OrbitDollyPanTool } from '../tools/orbit/OrbitDollyPanTool'
import { ToolController } from '../tools/ToolController'
import { ViewingUtilities } from '../tools/ViewingUtilities'
import { ErrorHandler } from './ErrorHandler'
import { engineParts } from './engineParts'
import type { CameraDescription } from './fileViews'
import { fitObjects } from './fitObjects'
import { type ModelLoadOptions, ModelLoads } from './ModelLoads'
import { NavigationTools } from './NavigationTools'
import type { HitRecord } from './Picking'
import { Preferences } from './Preferences'
import { refuseDrawing, refuseModel } from './refuseDrawing'
import { type ContextMenu, type LiveReviewClient, upperFloors } from './upperFloors'
import { Viewer3DImpl } from './Viewer3DImpl'
import { kDefaultCanvasConfig, type ViewerConfig } from './ViewerConfig'
import { type StateFilter, ViewerState, type ViewerStateRecord } from './ViewerState'
import { popViewerHotkeys, pushViewerHotkeys } from './viewerHotkeys'
import { initSettings, SettingsMixin } from './viewerSettings'
import { watchRightClicks } from './watchRightClicks'
import './viewer.css'

const PREFERENCES = 'Kelvoran.Viewing.Private.GuiViewer3D.SavedSettings.'

type PropertyError = (error?: unknown, message?: string) => void
export type ContextMenuCallback = (menu: unknown[], status: unknown) => void

/**
 * The public viewer: a host page makes one in an element of its own, starts it and loads a model. Whatever the page
 * asks for is handed on to the engine (`impl`), the camera (`navigation`), the tools and the model.
 */
export class Viewer3D extends SettingsMixin {
  static readonly ScreenMode = ScreenMode
  static readonly kDefaultCanvasConfig = kDefaultCanvasConfig

  /** The host's element, and the viewer's own inside it. */
  declare clientContainer: HTMLElement
  declare container: HTMLElement
  declare canvasWrap: HTMLElement
  declare canvas: HTMLCanvasElement
  declare prefs: Preferences
  config: ViewerConfig | undefined
  started = false
  running = false
  model: RenderModel | null = null
  contextMenu: ContextMenu | null = null
  liveReviewClient: LiveReviewClient | null = null
  /** Text of the last search. */
  searchText = ''

  // From `initialize` to `uninitialize`.
  declare impl: Viewer3DImpl
  declare navigation: Navigation
  declare gyrel: Gyrel
  declare gyrelCamera: UnifiedCamera
  declare utilities: ViewingUtilities
  declare clickHandler: DefaultHandler
  declare toolController: ToolController
  declare viewerState: ViewerState
  declare loader: HTMLElement
  declare private tools: NavigationTools
  declare private loads: ModelLoads
  private cameraLink: { release(): void } | undefined
  /** Everything that the viewer hears from the page ends with this. */
  private pageListeners = new AbortController()
  private readonly contextMenuCallbacks = new Map<string, ContextMenuCallback>()

  constructor(container?: HTMLElement, config?: ViewerConfig) {
    super()
    this.config = config
    if (!container) return
    if (container instanceof HTMLCanvasElement) {
      throw new Error('Viewer must be initialized on a div [temporary]')
    }
    this.clientContainer = container
    this.container = document.createElement('div')
    this.container.className = `kelv-viewing-viewer ${isTouchDevice() ? 'touch' : 'notouch'}`
    this.container.style.cssText = 'width:100%;height:100%;overflow:hidden;position:relative'
    this.canvasWrap = document.createElement('div')
    this.canvasWrap.className = 'canvas-wrap'
    this.canvas = document.createElement('canvas')
    this.canvas.tabIndex = 0
    Object.assign(this.canvas, { viewer: this })
    this.canvasWrap.append(this.canvas)
    this.container.append(this.canvasWrap)
    container.append(this.container)
    this.prefs = new Preferences(this, PREFERENCES)
  }

  // --- Start and end ----------------------------------------------------------------------------------------

  /** Answers 0, or why there can be no picture. */
  start(): 0 | ErrorCode {
    if (this.started) return 0
    const failure = this.initialize()
    if (failure) return failure
    this.started = true
    this.loadConfiguredExtensions()
    return 0
  }

  initialize(): 0 | ErrorCode {
    if (!this.container) throw new Error('A viewer needs an element of the page to start.')
    const gpu = detectWebGL()
    if (gpu < 0) return ErrorCodes.BROWSER_WEBGL_NOT_SUPPORTED
    if (gpu === 0) return ErrorCodes.BROWSER_WEBGL_DISABLED

    this.pageListeners = new AbortController()
    this.setScreenModeDelegate(this.config?.screenModeDelegate)
    this.sizeCanvas()
    try {
      this.impl = new Viewer3DImpl(this.canvas, this, engineParts)
    } catch (error) {
      if (!(error instanceof NoContextError)) throw error
      this.setScreenModeDelegate()
      return ErrorCodes.BROWSER_WEBGL_DISABLED
    }
    addEventListener('resize', () => this.resize(), { signal: this.pageListeners.signal })
    this.initContextMenu()
    this.localize()
    this.impl.controls = this.createControls()
    this.setDefaultNavigationTool('orbit')
    this.model = null
    this.loads = new ModelLoads(this)
    this.setCanvasClickBehavior(this.canvasConfig)
    this.addSpinner()
    initSettings(this)
    this.viewerState = new ViewerState(this)
    if (this.config?.startOnInitialize !== false) this.run()
    return 0
  }

  createControls(): ToolController {
    const { impl } = this
    this.navigation = new Navigation(impl.camera)
    this.__initGyrel(impl)
    this.utilities = new ViewingUtilities(impl, this.gyrel, this.navigation)
    this.clickHandler = new DefaultHandler(impl, this.navigation, this.utilities)
    const controller = new ToolController(impl, this, this.gyrel, this.utilities, this.clickHandler)
    this.toolController = controller
    this.tools = new NavigationTools(controller, this)
    controller.registerTool(new GestureHandler(this))
    controller.registerTool(theHotkeyManager)
    controller.activateTool(theHotkeyManager.getName())
    this.registerUniversalHotkeys()
    controller.registerTool(new OrbitDollyPanTool(impl, this))
    controller.activateTool('gestures')
    return controller
  }

  __initGyrel({ camera }: Viewer3DImpl): void {
    const { gyrel, release } = linkCameras({
      camera,
      canvas: this.canvas,
      navigation: this.navigation,
      events: this,
      syncCamera: (worldUpChanged) => this.impl.syncCamera(worldUpChanged),
      showPivot: (state) => this.utilities.pivotActive(state, false),
    })
    this.cameraLink = { release }
    this.gyrel = gyrel
    this.gyrelCamera = gyrel.camera
  }

  registerUniversalHotkeys(): void {
    pushViewerHotkeys(this)
  }

  /** Starts the frames, once. */
  run(): void {
    if (this.running) return
    this.resize()
    this.running = true
    this.impl.run()
  }

  /** A new configuration after `tearDown`. */
  setUp(config?: ViewerConfig): void {
    this.config = config
    this.loadConfiguredExtensions()
    this.setCanvasClickBehavior(this.canvasConfig)
  }

  /** Unloads everything; the viewer can load again. */
  tearDown(): void {
    this.loads?.end()
    if (this.impl) this.clearSelection()
    this.unloadExtensions()
    runtime.logger?.reportRuntimeStats(true)
    this.showSpinner(true)
    this.model = null
    this.liveReviewClient?.destroy()
    this.liveReviewClient = null
    this.impl?.unloadCurrentModel()
  }

  /** The end of the viewer. */
  uninitialize(): void {
    this.pageListeners.abort()
    if (this.canvas) Object.assign(this.canvas, { viewer: null })
    runtime.logger?.reportRuntimeStats()
    runtime.logger?.log({ category: 'viewer_destroy' }, true)
    this.toolController?.uninitialize()
    this.cameraLink?.release()
    this.impl?.dtor()
    this.navigation?.uninitialize()
    popViewerHotkeys()
    this.screenModeDelegate?.uninitialize()
    ErrorHandler.forget(this.container)
    this.container?.remove()
    this.model = this.contextMenu = null
    this.contextMenuCallbacks.clear()
    this.fireEvent(VIEWER_UNINITIALIZED)
    this.listeners = new Map()
    for (const field of MADE_BY_START) Reflect.deleteProperty(this, field)
    stderr('viewer destroy')
  }

  finish(): void {
    this.tearDown()
    this.uninitialize()
  }

  resize(): void {
    const { clientWidth, clientHeight } = this.container
    this.impl?.resize(clientWidth, clientHeight)
  }

  getDimensions(): { width: number; height: number } | null {
    if (!this.container) return null
    if (this.getScreenMode() === ScreenMode.kFullScreen) return { width: screen.width, height: screen.height }
    const { width, height } = this.clientContainer.getBoundingClientRect()
    return { width, height }
  }

  localize(): void {
    localize()
  }

  /** Shown until a model is there. */
  showSpinner(visible: boolean): void {
    if (this.loader) this.loader.style.display = visible ? 'block' : 'none'
  }

  private get canvasConfig(): ClickConfig {
    return this.config?.canvasConfig ?? kDefaultCanvasConfig
  }

  private sizeCanvas(): void {
    const { width, height } = this.getDimensions() as { width: number; height: number }
    const ratio = isIOSDevice() ? devicePixelRatio || 1 : 1
    this.canvas.width = width / ratio
    this.canvas.height = height / ratio
  }

  private addSpinner(): void {
    this.loader = document.createElement('div')
    this.loader.id = 'loader'
    this.loader.className = 'spinner'
    if (this.canvasConfig.disableSpinner !== true) {
      for (const name of ['bounce1', 'bounce2', 'bounce3']) {
        const dot = document.createElement('div')
        dot.className = name
        this.loader.append(dot)
      }
    }
    this.container.append(this.loader)
  }

  private loadConfiguredExtensions(): void {
    for (const id of this.config?.extensions ?? []) this.loadExtension(id, this.config)
  }

  /** One that fails does not keep the others. */
  private unloadExtensions(): void {
    for (const extensionId of [...(this.loadedExtensions?.keys() ?? [])]) {
      try {
        this.unloadExtension(extensionId)
      } catch (error) {
        const { message, stack } = error as Error
        stderr(`Failed to unload extension: ${extensionId}`)
        console.log(`  error: ${message}`)
        console.error(`  stack:\n${stack}`)
        const entry = { category: 'error_unload_extension', extensionId, error_message: message }
        runtime.logger?.log({ ...entry, call_stack: stack })
      }
    }
    this.loadedExtensions = null
  }

  // --- Models and their data ----------------------------------------------------------------------------------

  /** Answers whether the load has started. `onSuccess` comes when the model is there and its geometry follows. */
  loadModel(
    url: string,
    options?: ModelLoadOptions,
    onSuccess?: () => void,
    onError?: LoadErrorCallback,
  ): boolean {
    return this.loads.start(url, options, onSuccess, onError)
  }

  load(
    url: string,
    sharedPropertyDbPath?: string,
    onSuccess?: () => void,
    onError?: LoadErrorCallback,
  ): boolean {
    return this.loadModel(url, { sharedPropertyDbPath }, onSuccess, onError)
  }

  getProperties(dbId: number, onSuccess?: Success<ObjectProperties | null>, onError?: PropertyError): void {
    count('get_props_count')
    if (this.model) this.model.getProperties(dbId, onSuccess, onError)
    else onError?.(ErrorCodes.BAD_DATA, 'Properties failed to load since model does not exist')
  }

  getObjectTree(onSuccess?: Parameters<RenderModel['getObjectTree']>[0], onError?: PropertyError): void {
    if (this.model) this.model.getObjectTree(onSuccess, onError)
    else onError?.(ErrorCodes.BAD_DATA, 'ObjectTree failed to load since model does not exist')
  }

  /** Answers the ids of objects with a property that holds the text. */
  search(
    text: string,
    onSuccess?: Success<number[]>,
    onError?: PropertyError,
    attributeNames?: string[],
  ): void {
    this.searchText = text
    if (this.model) this.model.search(text, onSuccess, onError, attributeNames)
    else onError?.(ErrorCodes.BAD_DATA, 'Search failed since model does not exist')
  }

  getAttributeToIdMap(onSuccess?: Success<AttributeMap>, onError?: PropertyError): void {
    if (this.model) this.model.getAttributeToIdMap(onSuccess, onError)
    else onError?.(ErrorCodes.UNKNOWN_FAILURE, 'Function getAttributeToIdMap failed')
  }

  setModelUnits(units: string): void {
    if (this.model) this.model.getData().overriddenUnits = units
  }

  modelHasTopology(): boolean {
    return this.model?.hasTopology() ?? false
  }

  // --- Selection ----------------------------------------------------------------------------------------------

  select(dbIds?: number | number[] | null): void {
    this.impl.selector.setSelection(typeof dbIds === 'number' ? [dbIds] : dbIds)
  }

  toggleSelect(dbId: number): void {
    if (refuseDrawing(this, 'toggleSelect', NOT_YET)) return
    this.impl.selector.toggleSelection(dbId)
  }

  clearSelection(): void {
    this.impl.selector.clearSelection()
    count('clearselection')
  }

  getSelection(): number[] {
    return this.impl.selector.getSelection()
  }

  getSelectionCount(): number {
    return this.impl.selector.getSelectionLength()
  }

  getSelectionVisibility(): { hasVisible: boolean; hasHidden: boolean } {
    return this.impl.selector.getSelectionVisibility()
  }

  setSelectionMode(mode: SelectionMode): void {
    this.impl.selector.setSelectionMode(mode)
  }

  getAggregateSelection(
    callback?: (model: RenderModel, dbId: number) => void,
  ): { model: RenderModel; selection: number[] }[] {
    const records = this.impl.selector.getAggregateSelection()
    for (const { model, selection } of records) for (const dbId of selection) callback?.(model, dbId)
    return records
  }

  // --- Visibility ---------------------------------------------------------------------------------------------

  /** Shows these objects alone; nothing, an empty list or the root shows all. Waits for the object tree. */
  isolate(dbIds?: number | number[] | null): void {
    const { model } = this
    if (!model || refuseDrawing(this, 'isolate', NOT_YET)) return
    model.getObjectTree(() => {
      count('isolate_count')
      this.impl?.visibilityManager.isolate(dbIds, model)
    })
  }

  isolateById(dbIds?: number | number[] | null): void {
    console.warn('isolateById() is deprecated. Use isolate() instead.')
    this.isolate(dbIds)
  }

  hide(dbIds: number | number[]): void {
    if (refuseDrawing(this, 'hide', NOT_YET)) return
    count('hide')
    this.impl.visibilityManager.hide(dbIds)
  }

  hideById(dbId: number): void {
    this.hide(dbId)
  }

  show(dbIds: number | number[]): void {
    if (refuseDrawing(this, 'show', NOT_YET)) return
    this.impl.visibilityManager.show(dbIds)
  }

  showAll(): void {
    this.impl.visibilityManager.isolate()
    count('showall')
  }

  toggleVisibility(dbId: number): void {
    if (refuseDrawing(this, 'toggleVisibility', NOT_YET)) return
    this.impl.visibilityManager.toggleVisibility(dbId)
  }

  areAllVisible(): boolean {
    return this.impl.isWholeModelVisible()
  }

  getHiddenNodes(): number[] {
    return this.impl.visibilityManager.getHiddenNodes() as number[]
  }

  getIsolatedNodes(): number[] {
    return refuseDrawing(this, 'getIsolatedNodes', NOT_YET)
      ? []
      : (this.impl.visibilityManager.getIsolatedNodes() as number[])
  }

  /** From 0, as built, to 1. */
  explode(scale: number): void {
    if (refuseDrawing(this, 'explode')) return
    count('explode_count')
    this.impl.explode(scale)
  }

  getExplodeScale(): number {
    return refuseDrawing(this, 'getExplodeScale') ? 0 : this.impl.getExplodeScale()
  }

  getCutPlanes(): Vector4[] {
    return refuseDrawing(this, 'getCutPlanes') ? [] : this.impl.getCutPlanes()
  }

  /** World space; what lies on the positive side of a plane is cut away. */
  setCutPlanes(planes?: Vector4[] | null): void {
    if (!refuseDrawing(this, 'setCutPlanes')) this.impl.setCutPlanes(planes)
  }

  // Layers belong to drawings.

  setLayerVisible(_nodes?: unknown, _visible?: boolean, _isolate?: boolean): void {
    refuseModel(this, 'setLayerVisible')
  }

  isLayerVisible(_node?: unknown): boolean {
    refuseModel(this, 'isLayerVisible')
    return false
  }

  anyLayerHidden(): boolean {
    refuseModel(this, 'anyLayerHidden')
    return false
  }

  // --- Camera -------------------------------------------------------------------------------------------------

  getCamera(): UnifiedCamera {
    return this.impl.camera
  }

  /**
   * Position, target and up vector, aspect, vertical angle in radians, height of an orthographic view, and 0 for
   * a view in perspective. World coordinates of the file.
   */
  setViewFromArray(view: number[], _name?: string): void {
    this.setActiveNavigationTool('orbit')
    const { x = 0, y = 0, z = 0 } = this.model?.getData().globalOffset ?? {}
    const offset = new Vector3(x, y, z)
    this.impl.setViewFromCamera({
      position: new Vector3().fromArray(view).sub(offset),
      target: new Vector3().fromArray(view, 3).sub(offset),
      up: new Vector3().fromArray(view, 6),
      fov: view[10] * MathUtils.RAD2DEG,
      orthoScale: view[11],
      isPerspective: view[12] === 0,
    })
  }

  setViewFromFile(): void {
    this.setActiveNavigationTool()
    if (this.model) this.impl.setViewFromFile(this.model)
  }

  applyCamera(camera: CameraDescription, fit = false): void {
    this.impl.setViewFromCamera(camera, true)
    if (fit) this.fitToView()
  }

  /** The objects, with `true` or an empty list the selection; all that is visible when there is neither. */
  fitToView(objectIds?: number[] | true | null): void {
    count('fittoview')
    fitObjects(this, objectIds)
  }

  setNavigationLock(value: boolean): void {
    if (this.navigation.getIsLocked() === value) return
    this.navigation.setIsLocked(value)
    this.tools.tell()
  }

  getNavigationLock(): boolean {
    return this.navigation.getIsLocked()
  }

  /** What a locked camera still may do. */
  setNavigationLockSettings(settings: { [action: string]: boolean }): void {
    this.navigation.setLockSettings(settings)
    this.tools.tell()
  }

  getNavigationLockSettings(): ReturnType<Navigation['getLockSettings']> {
    return this.navigation.getLockSettings()
  }

  /** Degrees, vertical. */
  getFOV(): number {
    return this.impl.camera.fov
  }

  setFOV(degrees: number): void {
    this.navigation.setVerticalFov(degrees, true)
  }

  /** Millimetres on 35 mm film. */
  getFocalLength(): number {
    return this.navigation.getFocalLength()
  }

  setFocalLength(millimetres: number): void {
    this.navigation.setFocalLength(millimetres, true)
  }

  worldToClient(point: Vector3): CanvasPoint & { z: number } {
    return { ...this.impl.worldToClient(point), z: 0 }
  }

  clientToWorld(x: number, y: number, ignoreTransparent?: boolean): (HitRecord & { point: Vector3 }) | null {
    return this.impl.clientToWorld(x, y, ignoreTransparent)
  }

  // --- Settings that are more than a row of the table ---------------------------------------------------------

  setQualityLevel(useSAO: boolean, useFXAA: boolean): void {
    if (refuseDrawing(this, 'setQualityLevel')) return
    this.prefs.set('ambientShadows', useSAO)
    this.prefs.set('antialiasing', useFXAA)
    this.impl.togglePostProcess(useSAO, useFXAA)
  }

  getFirstPersonToolPopup(): boolean | undefined {
    if (refuseDrawing(this, 'getFirstPersonToolPopup')) return undefined
    return this.prefs.get('firstPersonToolPopup') as boolean
  }

  /** Models that are loaded later follow. */
  hideLines(hide: boolean): void {
    this.prefs.set('lineRendering', !hide)
    this.impl.hideLines(hide)
  }

  /** A click on an object sets what the camera turns about, in place of the selection. */
  setClickToSetCOI(state: boolean, updatePrefs = true): void {
    if (updatePrefs) this.prefs.set('clickToSetCOI', state)
    const isOn = (this.getClickConfig('click', 'onObject') ?? []).includes('setCOI')
    if (state !== isOn) this.setClickConfig('click', 'onObject', [state ? 'setCOI' : 'selectOnly'])
  }

  /** Top and bottom of the background, 0 to 255 each. */
  setBackgroundColor(r: number, g: number, b: number, r2: number, g2: number, b2: number): void {
    this.impl.setClearColors(r, g, b, r2, g2, b2)
  }

  // --- Tools and clicks ---------------------------------------------------------------------------------------

  /** Without a name the default tool. */
  setActiveNavigationTool(toolName?: string): boolean {
    return this.tools.push(toolName)
  }

  getActiveNavigationTool(): string {
    return this.tools.active
  }

  setDefaultNavigationTool(toolName: string): void {
    this.tools.setDefault(toolName)
  }

  getDefaultNavigationToolName(): string {
    return this.tools.default
  }

  setCanvasClickBehavior(config: ClickConfig): void {
    this.clickHandler.setClickBehavior(config)
    if (config.disableMouseWheel) this.toolController.setMouseWheelInputEnabled(false)
    const gestures = this.toolController.getTool('gestures')
    if (config.disableTwoFingerSwipe && gestures instanceof GestureHandler) gestures.disableTwoFingerSwipe()
  }

  /** False when the configuration has no such entry. */
  setClickConfig(what: string, where: 'onObject' | 'offObject', actions: string[]): boolean {
    const entry = this.clickEntry(what)
    if (!entry?.[where]) return false
    entry[where] = actions
    return true
  }

  getClickConfig(what: string, where: 'onObject' | 'offObject'): string[] | null {
    return this.clickEntry(what)?.[where] ?? null
  }

  private clickEntry(what: string) {
    const entry = this.clickHandler.getClickBehavior()?.[what as 'click']
    return typeof entry === 'object' ? entry : undefined
  }

  // --- Context menu and the host's callbacks ------------------------------------------------------------------

  initContextMenu(): void {
    const { signal } = this.pageListeners
    if (this.config?.disableBrowserContextMenu !== false) {
      this.container.addEventListener('contextmenu', (event) => event.preventDefault(), { signal })
    }
    watchRightClicks(
      this.canvas,
      () => this.navigation.getUseLeftHandedInput(),
      (event) => this.triggerContextMenu(event),
      signal,
    )
  }

  setContextMenu(menu?: ContextMenu | null): void {
    this.contextMenu?.hide()
    this.contextMenu = menu ?? null
  }

  setDefaultContextMenu(): boolean {
    const menu = upperFloors.createContextMenu?.(this)
    if (menu) this.setContextMenu(menu)
    return Boolean(menu)
  }

  triggerContextMenu(event: GestureEvent | MouseEvent): boolean {
    this.config?.onTriggerContextMenuCallback?.(event)
    this.contextMenu?.show(event)
    return this.contextMenu !== null
  }

  triggerSelectionChanged(dbIds: number[] | null): void {
    this.config?.onTriggerSelectionChangedCallback?.(dbIds)
  }

  triggerDoubleTapCallback(event: GestureEvent): void {
    this.config?.onTriggerDoubleTapCallback?.(event)
  }

  triggerSingleTapCallback(event: GestureEvent): void {
    this.config?.onTriggerSingleTapCallback?.(event)
  }

  registerContextMenuCallback(id: string, callback: ContextMenuCallback): void {
    this.contextMenuCallbacks.set(id, callback)
  }

  unregisterContextMenuCallback(id: string): boolean {
    return this.contextMenuCallbacks.delete(id)
  }

  /** Each may change the items before the menu shows. */
  runContextMenuCallbacks(menu: unknown[], status: unknown): void {
    for (const callback of this.contextMenuCallbacks.values()) callback(menu, status)
  }

  // --- Pictures, animation, saved views, live review ----------------------------------------------------------

  /** With both sizes the picture's address goes to the callback, else it is answered at once. */
  getScreenShot(width?: number, height?: number, callback?: (url: string) => void): string | undefined {
    return this.impl.getScreenShot(width, height, callback)
  }

  /** As a data URL. */
  getScreenShotBuffer(width?: number, height?: number, callback?: (url: string) => void): string | undefined {
    return this.impl.getScreenShotBuffer(width, height, callback)
  }

  /** Plays, pauses and resumes the model's animation. The callback gets the percentage in every frame. */
  playAnimation(callback?: (percent: number) => void): void {
    this.impl.keyFrameAnimator?.play(0, callback)
  }

  getState(filter?: StateFilter): ViewerStateRecord {
    return this.viewerState.getState(filter)
  }

  restoreState(state: ViewerStateRecord, filter?: StateFilter, immediate?: boolean): boolean {
    const isRestored = this.viewerState.restoreState(state, filter, immediate)
    if (isRestored) this.fireEvent({ type: VIEWER_STATE_RESTORED_EVENT, value: true } as { type: string })
    return isRestored
  }

  joinLiveReview(sessionId: string): void {
    this.liveReviewClient ??= upperFloors.createLiveReviewClient?.(this) ?? null
    if (this.liveReviewClient) this.liveReviewClient.joinLiveReviewSession(sessionId)
    else console.warn('Live review is not available.')
  }

  leaveLiveReview(): void {
    this.liveReviewClient?.leaveLiveReviewSession()
  }
}

const NOT_YET = 'is not yet implemented for 2D'

const MADE_BY_START = [
  'impl',
  'navigation',
  'gyrel',
  'gyrelCamera',
  'utilities',
  'clickHandler',
  'toolController',
  'viewerState',
  'loader',
  'canvas',
  'canvasWrap',
  'container',
  'clientContainer',
  'prefs',
  'config',
]

function count(name: string): void {
  const entry: LogEntry = { name, aggregate: 'count' }
  runtime.logger?.log(entry)
}
