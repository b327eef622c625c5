/*
 * Joins a page element to the engine, the camera navigation, the tools and the model opener, and
 * takes them apart again at the end. The constructor builds the DOM and the preferences; `start`
 * then has `initialize` make the engine, the controls and what depends on them, and loads the
 * configured extensions last. Many of the other methods check what the page gave and pass it on to
 * one of these parts. `tearDown` empties the viewer but keeps engine and controls, `uninitialize`
 * is final, and `finish` does both in that order. Listeners on the page share one abort signal,
 * which `initialize` renews and `uninitialize` fires.
 */
import { engineParts } from '../engine/engineParts'
import { Viewer3DImpl } from '../engine/Viewer3DImpl'
import { callPage } from '../foundation/callPage'
import { detectWebGL } from '../foundation/detectWebGL'
import { element } from '../foundation/dom'
import type { LoadErrorCallback } from '../foundation/FileLoader'
import { localize, whenLanguageChanges } from '../foundation/i18n'
import { runtime } from '../foundation/runtime'
import { ScreenMode } from '../foundation/ScreenModeDelegate'
import { stderr } from '../foundation/stderr'
import { tellConsole } from '../foundation/tellConsole'
import { Color } from '../foundation/three'
import { linkCameras } from '../navigation/cameraLink'
import type { Gyrel } from '../navigation/Gyrel'
import { Navigation } from '../navigation/Navigation'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import { NoContextError } from '../render/gl/Device'
import { isIOSDevice, isTouchDevice } from '../shared/device'
import { type ErrorCode, ErrorCodes } from '../shared/errorCodes'
import { VIEWER_UNINITIALIZED } from '../shared/eventNames'
import type { ClickConfig } from '../tools/clickActions'
import { DefaultHandler } from '../tools/DefaultHandler'
import { GESTURES, GestureHandler } from '../tools/GestureHandler'
import type { GestureEvent } from '../tools/gestures'
import { theHotkeyManager } from '../tools/HotkeyManager'
import { ORBIT } from '../tools/orbit/modes'
import { OrbitDollyPanTool } from '../tools/orbit/OrbitDollyPanTool'
import { ToolController } from '../tools/ToolController'
import { ViewingUtilities } from '../tools/ViewingUtilities'
import { initSettings } from './applySettings'
import { ErrorHandler } from './ErrorHandler'
import { type ColorRecord, isUsable } from './hostValues'
import { type ModelLoadOptions, ModelOpener } from './ModelOpener'
import { NavigationTools } from './NavigationTools'
import { Preferences } from './Preferences'
import { refuseDrawing } from './refuseDrawing'
import {
  type ContextMenu,
  type LiveReviewClient,
  type MenuItem,
  type MenuStatus,
  upperFloors,
} from './upperFloors'
import { kDefaultCanvasConfig, type ViewerConfig } from './ViewerConfig'
import { ViewerState } from './ViewerState'
import { ViewOperations } from './ViewOperations'
import { popViewerHotkeys, pushViewerHotkeys } from './viewerHotkeys'
import type { ChosenSettings } from './viewerSettings'
import { watchRightClicks } from './watchRightClicks'
import './viewer.css'

const PREFERENCES = 'Kelvoran.Viewing.Private.GuiViewer3D.SavedSettings.'

/**
 * Returns nothing, so a callback has to change the `menu` array in place; a new array would be
 * lost.
 */
export type ContextMenuCallback = (menu: MenuItem[], status: MenuStatus) => void

/**
 * The public viewer: a host page makes one in an element of its own, starts it and loads a model. Whatever the page
 * asks for is handed on to the engine (`impl`), the camera (`navigation`), the tools and the model. What it can do
 * with objects, views and settings stands in its three bases.
 */
export class Viewer3D extends ViewOperations {
  static readonly ScreenMode = ScreenMode
  static readonly kDefaultCanvasConfig = kDefaultCanvasConfig

  /** The host's element, and the viewer's own inside it. */
  declare clientContainer: HTMLElement
  /**
   * `declare` emits no field, so the property does not exist until it is assigned. In a viewer
   * made without an element it stays absent, which is why several methods test for it.
   */
  declare container: HTMLElement
  declare canvasWrap: HTMLElement
  declare canvas: HTMLCanvasElement
  declare prefs: ChosenSettings
  config: ViewerConfig | undefined
  override survivesListeners = true
  /**
   * Set once `initialize` has succeeded and left set by `tearDown`, so a second `start` answers 0
   * and does nothing.
   */
  started = false
  running = false
  /**
   * Set by `uninitialize` and not reset: an ended viewer refuses to start.
   */
  private hasEnded = false
  contextMenu: ContextMenu | null = null
  liveReviewClient: LiveReviewClient | null = null

  // From `initialize` to `uninitialize`.
  declare gyrel: Gyrel
  declare gyrelCamera: UnifiedCamera
  declare utilities: ViewingUtilities
  declare clickHandler: DefaultHandler
  declare toolController: ToolController
  declare loader: HTMLElement
  declare private opener: ModelOpener
  /**
   * Undoes what `linkCameras` set up; `uninitialize` calls it before the engine is destroyed.
   */
  private cameraLink: { release(): void } | undefined
  /** Everything that the viewer hears from the page ends with this. */
  private pageListeners = new AbortController()
  /**
   * By id: registering an id again replaces its callback but keeps its place in the order of
   * calls, as a Map iterates by first insertion.
   */
  private readonly contextMenuCallbacks = new Map<string, ContextMenuCallback>()

  /** In an element of the page, or in the one with this id. */
  constructor(place?: HTMLElement | string | null, config?: ViewerConfig) {
    super()
    this.config = config
    const container = typeof place === 'string' ? document.getElementById(place) : place
    if (typeof place === 'string' && !container)
      throw new Error(`The page has no element with the id "${place}".`)
    // Without a place the viewer has no DOM and no preferences. It can still be constructed, but
    // `initialize` throws for it.
    if (!container) return
    // The viewer appends elements of its own to the place, and a browser does not render the
    // children of a canvas.
    if (container instanceof HTMLCanvasElement) {
      throw new Error('Viewer must be initialized on a div [temporary]')
    }
    this.clientContainer = container
    this.container = element('div', `kelv-viewing-viewer ${isTouchDevice() ? 'touch' : 'notouch'}`)
    // `position:relative` makes this element the reference for absolutely positioned children, and
    // `overflow:hidden` cuts off what reaches past its edge.
    this.container.style.cssText = 'width:100%;height:100%;overflow:hidden;position:relative'
    this.canvasWrap = element('div', 'canvas-wrap')
    this.canvas = element('canvas')
    // A canvas cannot take the keyboard focus by default; a tab index of 0 lets it.
    this.canvas.tabIndex = 0
    // Leads from the DOM element back to its viewer. `uninitialize` sets it to null, so a canvas
    // that the page still holds does not keep the viewer alive.
    Object.assign(this.canvas, { viewer: this })
    this.canvasWrap.append(this.canvas)
    this.container.append(this.canvasWrap)
    container.append(this.container)
    this.prefs = new Preferences(this, PREFERENCES) as ChosenSettings
  }

  // --- Start and end ----------------------------------------------------------------------------------------

  /** Answers 0, or why there can be no picture. */
  start(): 0 | ErrorCode {
    if (this.hasEnded) {
      console.warn('The viewer has ended, and can’t start again. Make a new one.')
      return ErrorCodes.UNKNOWN_FAILURE
    }
    if (this.started) return 0
    const failure = this.initialize()
    // `started` stays false here, so a later `start` tries again from the beginning.
    if (failure) return failure
    this.started = true
    // Comes last, so that an extension finds the engine, the tools and the settings in place, and
    // `started` already true.
    this.loadConfiguredExtensions()
    return 0
  }

  /**
   * Builds the viewer in order of dependence: canvas size, engine, page listeners, controls, then
   * whatever needs the controls. A missing WebGL context is answered as an error code, while other
   * errors from the engine are thrown on.
   */
  initialize(): 0 | ErrorCode {
    if (!this.container) throw new Error('A viewer needs an element of the page to start.')
    // An aborted signal cannot be used again, so each initialization gets a fresh controller.
    this.pageListeners = new AbortController()
    this.setScreenModeDelegate(this.config?.screenModeDelegate)
    this.sizeCanvas()
    try {
      this.impl = new Viewer3DImpl(this.canvas, this, engineParts)
    } catch (error) {
      if (!(error instanceof NoContextError)) throw error
      // The delegate was set before the engine was tried; calling without an argument withdraws
      // the configured one after the failure.
      this.setScreenModeDelegate()
      // A negative answer from `detectWebGL` means that the browser lacks WebGL; any other answer
      // here means that it has WebGL but gave no context.
      return detectWebGL() < 0 ? ErrorCodes.BROWSER_WEBGL_NOT_SUPPORTED : ErrorCodes.BROWSER_WEBGL_DISABLED
    }
    const { signal } = this.pageListeners
    this.followSize(signal)
    // Safari keeps a page that was left, but not what its canvases showed.
    addEventListener('pageshow', () => this.impl.redrawOverlays(), { signal })
    // `whenLanguageChanges` returns the function that ends the subscription, and that function
    // itself becomes the abort listener.
    signal.addEventListener(
      'abort',
      whenLanguageChanges(() => this.localize()),
    )
    this.initContextMenu()
    this.localize()
    this.impl.controls = this.createControls()
    // Needs `tools`, which `createControls` has just made.
    this.setDefaultNavigationTool(ORBIT)
    this.model = null
    this.opener = new ModelOpener(this)
    // Needs the click handler and the registered gesture tool, both from `createControls`.
    this.setCanvasClickBehavior(this.canvasConfig)
    this.addSpinner()
    initSettings(this)
    this.viewerState = new ViewerState(this)
    // Only an explicit false holds the frames back; a missing configuration or entry starts them
    // at once. After false, the host has to call `run` itself.
    if (this.config?.startOnInitialize !== false) this.run()
    return 0
  }

  /**
   * Makes the camera navigation and the tools, each from the ones before it, and returns the
   * controller for `initialize` to hand to the engine. The order matters: `__initGyrel` reads
   * `navigation`, the utilities need `gyrel`, and the click handler needs the utilities.
   */
  createControls(): ToolController {
    const { impl } = this
    this.navigation = new Navigation(impl.camera)
    this.navigation.wholeBounds = () => impl.getFitBounds(true)
    this.__initGyrel(impl)
    this.utilities = new ViewingUtilities(impl, this.gyrel, this.navigation)
    this.clickHandler = new DefaultHandler(impl, this.navigation, this.utilities)
    const controller = new ToolController(impl, this, this.gyrel, this.utilities, this.clickHandler)
    this.toolController = controller
    this.tools = new NavigationTools(controller, this)
    // `setCanvasClickBehavior` later looks this tool up under `GESTURES` to switch off the
    // two-finger swipe.
    controller.registerTool(new GestureHandler(this))
    // The hotkey manager is one imported object, not made per viewer, so viewers on the same page
    // register the same one. That is why `uninitialize` has to take this viewer's hotkeys out
    // again.
    controller.registerTool(theHotkeyManager)
    controller.activateTool(theHotkeyManager.getName())
    this.registerUniversalHotkeys()
    controller.registerTool(new OrbitDollyPanTool(impl, this))
    controller.activateTool(GESTURES)
    return controller
  }

  __initGyrel({ camera }: Viewer3DImpl): void {
    const { gyrel, release } = linkCameras({
      camera,
      canvas: this.canvas,
      navigation: this.navigation,
      events: this,
      // Both callbacks look up their target when they are called. For `utilities` this is
      // necessary, because `createControls` makes it only after this method has returned.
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
    // Gives the engine the element's current size before the first frame.
    this.resize()
    this.running = true
    this.impl.run()
  }

  /** A new configuration after `tearDown`. */
  setUp(config?: ViewerConfig): void {
    // `tearDown` leaves `started` true, so `start` would not load extensions again; this method
    // does it for the new configuration. The engine and controls must still exist, so it cannot
    // follow `uninitialize`.
    this.config = config
    this.loadConfiguredExtensions()
    this.setCanvasClickBehavior(this.canvasConfig)
  }

  /** Unloads everything; the viewer can load again. */
  tearDown(): void {
    // The optional calls in this method let `finish` work on a viewer that was never started.
    this.opener?.end()
    if (this.impl) this.clearSelection()
    this.unloadExtensions()
    runtime.logger?.reportRuntimeStats(true)
    this.showSpinner(true)
    this.model = null
    // With the client dropped, the next `joinLiveReview` creates a new one.
    this.liveReviewClient?.destroy()
    this.liveReviewClient = null
    this.impl?.unloadCurrentModel()
  }

  /** The end of the viewer. */
  uninitialize(): void {
    this.hasEnded = true
    // Ends in one stroke what was tied to the signal: the `pageshow` listener, the size observer,
    // the language subscription and the context menu listeners.
    this.pageListeners.abort()
    this.contextMenu?.hide()
    if (this.canvas) Object.assign(this.canvas, { viewer: null })
    runtime.logger?.reportRuntimeStats()
    runtime.logger?.log({ category: 'viewer_destroy' }, true)
    this.toolController?.uninitialize()
    this.cameraLink?.release()
    this.impl?.dtor()
    this.navigation?.uninitialize()
    popViewerHotkeys(this)
    this.screenModeDelegate?.uninitialize()
    ErrorHandler.forget(this.container)
    this.container?.remove()
    this.model = this.contextMenu = null
    this.contextMenuCallbacks.clear()
    // Fired before the listeners are dropped, as nobody would hear it afterwards. Handlers can
    // still read fields such as `config` and `container`, but the engine is already destroyed and
    // `model` is null.
    this.fireEvent(VIEWER_UNINITIALIZED)
    this.listeners = new Map()
    // Deleting the fields lets go of the engine and the DOM, and makes later checks fail cleanly:
    // `loadModel` reports an error because `impl` is missing, and `getDimensions` answers null
    // because `container` is.
    for (const field of GONE_AFTER_END) Reflect.deleteProperty(this, field)
    stderr('viewer destroy')
  }

  /**
   * The order is fixed: `tearDown` needs the engine and the extensions that `uninitialize` would
   * take away.
   */
  finish(): void {
    this.tearDown()
    this.uninitialize()
  }

  resize(): void {
    const { clientWidth, clientHeight } = this.container
    this.impl?.resize(clientWidth, clientHeight)
  }

  /** The page may show its element later, or make it larger, while the window stays as it is. */
  private followSize(signal: AbortSignal): void {
    const observer = new ResizeObserver(() => {
      const { clientWidth: width, clientHeight: height } = this.container
      const { camera } = this.impl
      const isHidden = width === 0 || height === 0
      // A hidden element measures 0, and the camera then keeps its last size. With the camera at
      // 800 by 600, a change to 0 by 0 does nothing, showing the element again at 800 by 600 does
      // nothing either, and growing to 1000 by 600 calls `resize`.
      if (!isHidden && (width !== camera.clientWidth || height !== camera.clientHeight)) this.resize()
    })
    observer.observe(this.container)
    signal.addEventListener('abort', () => observer.disconnect())
  }

  /**
   * In full screen this is the size of the whole screen, otherwise that of the host's element,
   * fractions included. Null means that the viewer has no element, or has ended.
   */
  getDimensions(): { width: number; height: number } | null {
    if (!this.container) return null
    if (this.getScreenMode() === ScreenMode.kFullScreen) return { width: screen.width, height: screen.height }
    const { width, height } = this.clientContainer.getBoundingClientRect()
    return { width, height }
  }

  localize(): void {
    // Calls the imported function, not this method, so there is no recursion.
    localize()
  }

  /** Shown until a model is there. */
  showSpinner(visible: boolean): void {
    // Does nothing before `addSpinner` has run or after the viewer has ended.
    if (this.loader) this.loader.style.display = visible ? 'block' : 'none'
  }

  private get canvasConfig(): ClickConfig {
    return this.config?.canvasConfig ?? kDefaultCanvasConfig
  }

  private sizeCanvas(): void {
    // The cast holds because `getDimensions` answers null only without a container, and
    // `initialize` has thrown in that case.
    const { width, height } = this.getDimensions() as { width: number; height: number }
    const ratio = isIOSDevice() ? devicePixelRatio || 1 : 1
    this.canvas.width = width / ratio
    this.canvas.height = height / ratio
  }

  private addSpinner(): void {
    this.loader = element('div', 'spinner')
    this.loader.id = 'loader'
    // With the spinner disabled the element is still made, but stays empty, so `showSpinner` needs
    // no special case.
    if (this.canvasConfig.disableSpinner !== true) {
      this.loader.append(...['bounce1', 'bounce2', 'bounce3'].map((name) => element('div', name)))
    }
    this.container.append(this.loader)
  }

  private loadConfiguredExtensions(): void {
    for (const id of this.config?.extensions ?? []) this.loadExtension(id, this.config)
  }

  /** One that fails does not keep the others. */
  private unloadExtensions(): void {
    // Goes through a copy of the ids, so that unloading can remove entries from the map during the
    // loop.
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

  // --- Models -------------------------------------------------------------------------------------------------

  /** Answers whether the load has started. `onSuccess` comes when the model is there and its geometry follows. */
  loadModel(
    url: string,
    options?: ModelLoadOptions | null,
    onSuccess?: () => void,
    onError?: LoadErrorCallback | null,
  ): boolean {
    // Without a callback from the host, errors go to the console.
    const tell = onError ?? tellConsole(url)
    // `impl` is missing before the start and after the end. The host then gets the error through
    // its callback and false as the answer, not an exception.
    if (this.impl) return this.opener.open(url, options, onSuccess, tell)
    tell(ErrorCodes.UNKNOWN_FAILURE, 'The viewer has not started, or it has ended.')
    return false
  }

  /**
   * The same as `loadModel` with another order of arguments. The path argument replaces a
   * `sharedPropertyDbPath` that the options already hold, even when it is left out.
   */
  load(
    url: string,
    sharedPropertyDbPath?: string,
    onSuccess?: () => void,
    onError?: LoadErrorCallback,
    options?: ModelLoadOptions,
  ): boolean {
    return this.loadModel(url, Object.assign(options ?? {}, { sharedPropertyDbPath }), onSuccess, onError)
  }

  // --- Colours ------------------------------------------------------------------------------------------------

  /** Top and bottom of the background, 0 to 255 each. */
  setBackgroundColor(r: number, g: number, b: number, r2 = r, g2 = g, b2 = b): void {
    // The second colour defaults to the first, so `(10, 20, 30)` gives a plain background and six
    // numbers give a gradient. One unusable value leaves the whole background as it was.
    const areUsable = [r, g, b, r2, g2, b2].every((given) => isUsable('setBackgroundColor', given, 'number'))
    if (areUsable) this.impl.setClearColors(r, g, b, r2, g2, b2)
  }

  setSelectionColor(color: ColorRecord): void {
    if (isUsable('setSelectionColor', color, 'color')) this.impl.setSelectionColor(toColor(color))
  }

  setGroundShadowColor(color: ColorRecord): void {
    // A true answer means that the call is refused; the colour is then not even checked. The other
    // ground setters keep to the same order.
    if (refuseDrawing(this, 'setGroundShadowColor')) return
    if (isUsable('setGroundShadowColor', color, 'color')) this.impl.setGroundShadowColor(toColor(color))
  }

  setGroundShadowAlpha(alpha: number): void {
    if (refuseDrawing(this, 'setGroundShadowAlpha')) return
    if (isUsable('setGroundShadowAlpha', alpha, 'number')) this.impl.setGroundShadowAlpha(alpha)
  }

  setGroundReflectionColor(color: ColorRecord): void {
    if (refuseDrawing(this, 'setGroundReflectionColor')) return
    if (isUsable('setGroundReflectionColor', color, 'color'))
      this.impl.setGroundReflectionColor(toColor(color))
  }

  setGroundReflectionAlpha(alpha: number): void {
    if (refuseDrawing(this, 'setGroundReflectionAlpha')) return
    if (isUsable('setGroundReflectionAlpha', alpha, 'number')) this.impl.setGroundReflectionAlpha(alpha)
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
    // The flags only switch input off. A configuration without them leaves the wheel and the swipe
    // as they are.
    if (config.disableMouseWheel) this.toolController.setMouseWheelInputEnabled(false)
    const gestures = this.toolController.getTool(GESTURES)
    if (config.disableTwoFingerSwipe && gestures instanceof GestureHandler) gestures.disableTwoFingerSwipe()
  }

  /** False when the configuration has no such entry. */
  setClickConfig(what: string, where: 'onObject' | 'offObject', actions: string[]): boolean {
    const entry = this.clickEntry(what)
    // An empty list counts as an entry and can be replaced; only a missing one is refused.
    if (!entry?.[where]) return false
    entry[where] = actions
    return true
  }

  /**
   * With the default configuration, `clickAlt` and `onObject` give `['setCOI']`. An unknown name
   * gives null.
   */
  getClickConfig(what: string, where: 'onObject' | 'offObject'): string[] | null {
    return this.clickEntry(what)?.[where] ?? null
  }

  private clickEntry(what: string) {
    const entry = this.clickHandler.getClickBehavior()?.[what as 'click']
    // The configuration also holds flags beside its click entries. Asking for `disableSpinner`
    // finds a boolean, which is turned into undefined here, so callers see no entry.
    return typeof entry === 'object' ? entry : undefined
  }

  // --- Context menu and the host's callbacks ------------------------------------------------------------------

  initContextMenu(): void {
    const { signal } = this.pageListeners
    // Listens on the whole container, so the browser's menu is also kept away from elements laid
    // over the canvas. A missing entry counts as true.
    if (this.config?.disableBrowserContextMenu !== false) {
      this.container.addEventListener('contextmenu', (event) => event.preventDefault(), { signal })
    }
    // Other things may lie over the canvas.
    watchRightClicks(
      this.canvasWrap,
      () => this.navigation.getUseLeftHandedInput(),
      (event) => this.triggerContextMenu(event),
      signal,
    )
  }

  setContextMenu(menu?: ContextMenu | null): void {
    // Hides the old menu first; once replaced, the viewer could no longer reach it to close it.
    this.contextMenu?.hide()
    this.contextMenu = menu ?? null
  }

  /**
   * Answers false when no menu can be created, and the present one then stays.
   */
  setDefaultContextMenu(): boolean {
    const menu = upperFloors.createContextMenu?.(this)
    if (menu) this.setContextMenu(menu)
    return Boolean(menu)
  }

  triggerContextMenu(event: GestureEvent | MouseEvent): boolean {
    callPage(() => this.config?.onTriggerContextMenuCallback?.(event))
    this.contextMenu?.show(event)
    // Tells whether a menu is set, not whether it had anything to show.
    return this.contextMenu !== null
  }

  triggerSelectionChanged(dbIds: number[] | null): void {
    callPage(() => this.config?.onTriggerSelectionChangedCallback?.(dbIds))
  }

  triggerDoubleTapCallback(event: GestureEvent): void {
    callPage(() => this.config?.onTriggerDoubleTapCallback?.(event))
  }

  triggerSingleTapCallback(event: GestureEvent): void {
    callPage(() => this.config?.onTriggerSingleTapCallback?.(event))
  }

  registerContextMenuCallback(id: string, callback: ContextMenuCallback): void {
    this.contextMenuCallbacks.set(id, callback)
  }

  unregisterContextMenuCallback(id: string): boolean {
    return this.contextMenuCallbacks.delete(id)
  }

  /** Each may change the items before the menu shows. */
  runContextMenuCallbacks(menu: MenuItem[], status: MenuStatus): void {
    // Runs in the order of registration, all on the same array, so a later callback sees the
    // changes of earlier ones.
    for (const callback of this.contextMenuCallbacks.values()) callPage(() => callback(menu, status))
  }

  // --- Live review ------------------------------------------------------------------------------------------

  joinLiveReview(sessionId: string): void {
    // An existing client is used again. If none could be created the field stays null, and the
    // next call tries once more.
    this.liveReviewClient ??= upperFloors.createLiveReviewClient?.(this) ?? null
    if (this.liveReviewClient) this.liveReviewClient.joinLiveReviewSession(sessionId)
    else console.warn('Live review is not available.')
  }

  leaveLiveReview(): void {
    this.liveReviewClient?.leaveLiveReviewSession()
  }
}

function toColor({ r, g, b }: ColorRecord): Color {
  return new Color(r, g, b)
}

/**
 * Fields that `uninitialize` deletes once its event has been fired. A new field that holds the
 * engine or DOM elements belongs here too, or an ended viewer would keep them in memory.
 */
const GONE_AFTER_END = [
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
