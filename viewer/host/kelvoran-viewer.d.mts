/** What pages may use of the viewer. Whoever loads it by a script tag finds the same names in `Kelvoran.Viewing`. */

// --- Start --------------------------------------------------------------------------------------------------

/** The first call of every page. It settles where the viewer's files lie, the language and the token, and calls back once. */
export function Initializer(options?: InitializerOptions, callback?: () => void): void

export interface InitializerOptions {
  /** "Local" for models that need no token. Without it the page's address decides. */
  env?: string
  /** A language tag; the browser's when absent. */
  language?: string
  /** For servers that ask for one, and never renewed. The environment "Local" uses none. */
  accessToken?: string
  /** Calls back with a token and the seconds until it expires. Then it is asked again. */
  getAccessToken?(done: (token: string, expireSeconds: number) => void): unknown
  shouldInitializeAuth?: boolean
  /** Gets every entry of the usage log. */
  eventCallback?(entry: Record<string, unknown>): void
  /** The user as live reviews show them. */
  userInfo?: { name: string }
  webGLHelpLink?: string
}

declare global {
  /** Where the viewer's files lie, with a last "/". Without it, beside its script. */
  var JOV_RESOURCE_ROOT: string
  /** False keeps the viewer's traces out of the console. */
  var ENABLE_TRACE: boolean | undefined
  /** False takes the button with the bug away. */
  var ENABLE_DEBUG: boolean | undefined
}

// --- The viewer ---------------------------------------------------------------------------------------------

/** Objects of the model, by their numbers. */
export type ObjectIds = number | readonly number[]

export interface Point {
  x: number
  y: number
  z: number
}

/** What lies on the side where `x·X + y·Y + z·Z + w` is positive is cut away. */
export interface Plane extends Point {
  w: number
}

/** Channels from 0 to 1. */
export type Color = { r: number; g: number; b: number }

/** What a click does on an object and beside it: "selectOnly", "selectToggle", "deselectAll", "isolate", "showAll", "hide" and others. */
export interface ClickActions {
  onObject?: string[]
  offObject?: string[]
}

export interface CanvasConfig {
  click?: ClickActions
  clickAlt?: ClickActions
  clickCtrl?: ClickActions
  clickShift?: ClickActions
  disableSpinner?: boolean
  disableMouseWheel?: boolean
  disableTwoFingerSwipe?: boolean
}

/** Which object a tap selects: the one that was hit, the topmost above it, or the nearest that is made of several. */
export const SelectionMode: { readonly LEAF_OBJECT: 0; readonly FIRST_OBJECT: 1; readonly LAST_OBJECT: 2 }
/** In its place, over the whole page, over the whole screen. */
export const ScreenMode: { readonly kNormal: 0; readonly kFullBrowser: 1; readonly kFullScreen: 2 }

export interface ViewerConfig {
  /** Ids of extensions that are loaded at the start. They get the whole record, and may read more of it. */
  extensions?: string[]
  /** The browser's own menu is kept away unless this is false. */
  disableBrowserContextMenu?: boolean
  /** Title of the model browser. */
  defaultModelStructureTitle?: string
  disabledExtensions?: { measure?: boolean; section?: boolean }
  canvasConfig?: CanvasConfig
  /** After a tap with a finger only. The event "selection" tells of every change. */
  onTriggerSelectionChangedCallback?(dbIds: number[] | null): void
  [ofExtensions: string]: unknown
}

export interface LoadOptions {
  /** Subtracted from all coordinates. A model that joins another one takes that one's. */
  globalOffset?: Point
  /** Of a drawing: without its paper. */
  modelSpace?: boolean
  sharedPropertyDbPath?: string
}

export type LoadFailed = (
  code: ErrorCode,
  message: string,
  httpStatus?: number,
  httpStatusText?: string,
) => void

export interface ObjectProperties {
  dbId: number
  name?: string
  externalId?: string
  properties: {
    displayName: string
    displayValue: string | number | boolean | null
    displayCategory: string | null
    units: string | null
    hidden: boolean
  }[]
}

export interface ObjectTree {
  getRootId(): number
  getNodeName(dbId: number): string | undefined
  /** The objects right below; with `recursive` the object itself and all below it. */
  enumNodeChildren(dbId: number, callback: (dbId: number) => void, recursive?: boolean): void
}

/** A layer of a drawing, or a group of them. */
export interface Layer {
  id: number | string
  name: string
  isLayer: boolean
  children?: Layer[]
}

export interface Model {
  is2d(): boolean
  /** Of a drawing. */
  getLayersRoot(): Layer | null
  getObjectTree(onSuccess?: (tree: ObjectTree) => void, onError?: (error?: unknown) => void): void
}

/** A saved view, ready for JSON. */
export type ViewerStateRecord = Record<string, unknown>
/** True keeps a part of it, and what isn't named is left out: `{ viewport: true, objectSet: true }`. */
export type StateFilter = boolean | { [part: string]: StateFilter }

/** An entry of the context menu: what it does, or the entries that it opens. */
export interface MenuItem {
  title: string
  target: (() => void) | MenuItem[]
}

/** The events that most pages need. Each listener gets the fields that are named here. */
export interface ViewerEvents {
  /** The model is there, and its geometry follows. */
  vktLoaded: { model: Model }
  /** All of it is there. */
  geometryLoaded: { model: Model }
  /** From now on there are names and properties. */
  propertyDbLoaded: { model: Model }
  modelUnloaded: { model: Model }
  /** While exactly one model is loaded. */
  selection: { dbIdArray: number[]; model: Model }
  aggregateSelection: { selections: { dbIdArray: number[]; model: Model }[] }
  /** Without any, isolating has ended. */
  isolate: { nodeIdArray: number[]; model: Model }
  hide: { nodeIdArray: number[]; model: Model }
  show: { nodeIdArray: number[]; model: Model }
  // biome-ignore lint/complexity/noBannedTypes: it carries nothing
  layerVisibility: {}
  /** In per cent. */
  progress: { percent: number }
  // biome-ignore lint/complexity/noBannedTypes: it carries nothing
  cameraChanged: {}
  viewerResize: { width: number; height: number }
}

/** The viewer without an interface. */
export class Viewer3D {
  /** In an element of the page, or in the one with this id. */
  constructor(place?: HTMLElement | string | null, config?: ViewerConfig)
  /** The viewer's own element. Whatever lies over the model belongs there. */
  readonly container: HTMLElement
  /** The one that was loaded last. */
  readonly model: Model | null

  /** Answers 0, or what keeps the browser from showing anything. */
  start(): 0 | ErrorCode
  /** Unloads all models, extensions and panels. `setUp` and `loadModel` can follow. */
  tearDown(): void
  setUp(config?: ViewerConfig): void
  /** The end of the viewer. Its element is the page's again. */
  finish(): void

  /**
   * The address ends in ".vkt" or ".q2d". Answers whether the load has started. Without `onError` the console tells what
   * went wrong.
   */
  loadModel(
    url: string,
    options?: LoadOptions | null,
    onSuccess?: () => void,
    onError?: LoadFailed | null,
  ): boolean
  /** The same, as older pages call it. */
  load(
    url: string,
    sharedPropertyDbPath?: string,
    onSuccess?: () => void,
    onError?: LoadFailed,
    options?: LoadOptions,
  ): boolean
  /** "m", "cm", "mm", "ft" or "in", where the file is wrong. */
  setModelUnits(units: string): void

  addEventListener<Type extends keyof ViewerEvents>(
    type: Type,
    listener: (event: ViewerEvents[Type] & { type: string }) => void,
    options?: { signal?: AbortSignal },
  ): void
  // biome-ignore lint/suspicious/noExplicitAny: only the page knows what its own events carry
  addEventListener(type: string, listener: (event: any) => void, options?: { signal?: AbortSignal }): void
  // biome-ignore lint/suspicious/noExplicitAny: as above
  removeEventListener(type: string, listener: (event: any) => void): void

  loadExtension(id: string, options?: unknown): boolean
  getExtension(id: string): Extension | null
  unloadExtension(id: string): boolean

  getProperties(
    dbId: number,
    onSuccess?: (properties: ObjectProperties | null) => void,
    onError?: (error?: unknown, message?: string) => void,
  ): void
  getObjectTree(
    onSuccess?: (tree: ObjectTree) => void,
    onError?: (error?: unknown, message?: string) => void,
  ): void
  /** Objects with a property that holds the text. */
  search(
    text: string,
    onSuccess?: (dbIds: number[]) => void,
    onError?: (error?: unknown, message?: string) => void,
    attributeNames?: string[],
  ): void

  /** Properties by name, with all their values. */
  getAttributeToIdMap(
    onSuccess?: (
      attributes: Map<
        string,
        { values: { value: string | number | boolean | null; id: number }[]; units: string | null }
      >,
    ) => void,
    onError?: (error?: unknown, message?: string) => void,
  ): void

  select(dbIds?: ObjectIds | null): void
  /** A value of `SelectionMode`. */
  setSelectionMode(mode: 0 | 1 | 2): void
  toggleSelect(dbId: number): void
  clearSelection(): void
  getSelection(): number[]
  getAggregateSelection(): { model: Model; selection: number[] }[]
  /** Shows these alone, the others as ghosts. Without any, all are shown. */
  isolate(dbIds?: ObjectIds | null): void
  hide(dbIds: ObjectIds): void
  show(dbIds: ObjectIds): void
  showAll(): void
  toggleVisibility(dbId: number): void
  getHiddenNodes(): number[]
  getIsolatedNodes(): number[]
  /** From 0, as built, to 1. */
  explode(scale: number): void
  getExplodeScale(): number
  /** Without planes the model is whole again. */
  setCutPlanes(planes?: readonly Plane[] | null): void
  getCutPlanes(): Plane[]

  /** Of a drawing. Without layers, all of them; `isolate` shows these alone. */
  setLayerVisible(layers?: Layer | Layer[] | null, visible?: boolean, isolate?: boolean): void
  isLayerVisible(layer: Layer): boolean
  /** Sets of layers that the drawing names. */
  getLayerStates(): { name: string; description?: string; active: boolean }[] | null
  activateLayerState(name: string): void

  /** These objects; with `true` what is selected; without anything all that is visible. */
  fitToView(dbIds?: ObjectIds | true | null): void
  setViewFromFile(): void
  /** 13 numbers: eye, target and up vector, aspect, vertical angle in radians, height of an orthographic view, 0 for perspective. */
  setViewFromArray(view: number[]): void
  /** Of a drawing: its lowest x and y, then its highest. */
  setViewFromViewBox(box: number[], name?: string): void
  getCamera(): { readonly position: Point; readonly target: Point; readonly up: Point }
  /** Degrees, vertical. */
  getFOV(): number
  setFOV(degrees: number): void
  setNavigationLock(locked: boolean): void
  /** What users may still do while it is locked. */
  setNavigationLockSettings(
    allowed: Partial<Record<'orbit' | 'pan' | 'zoom' | 'roll' | 'fov' | 'gotoview' | 'walk', boolean>>,
  ): void
  /** "orbit", "pan", "dolly", "firstperson" and others. Without a name, the default one. */
  setActiveNavigationTool(name?: string): boolean
  getActiveNavigationTool(): string
  /** Pixels from the top left corner of the canvas. */
  worldToClient(point: Point): { x: number; y: number }
  /** What lies under a place of the canvas. */
  clientToWorld(x: number, y: number): { point: Point; dbId?: number; model?: Model } | null

  /**
   * With both sizes the picture's address goes to the callback, else it is answered at once. It shows what the canvas
   * shows, enlarged where need be. `URL.revokeObjectURL` gives its memory back.
   */
  getScreenShot(width?: number, height?: number, callback?: (url: string) => void): string | undefined
  /** The same as a data URL. */
  getScreenShotBuffer(width?: number, height?: number, callback?: (url: string) => void): string | undefined
  getState(filter?: StateFilter): ViewerStateRecord
  /**
   * `immediate` puts the camera there without a flight. False when there is no model, or while the camera is on its way
   * to another view: then ask again.
   */
  restoreState(state: ViewerStateRecord, filter?: StateFilter, immediate?: boolean): boolean
  /** Changes the entries of the context menu each time before it opens. */
  registerContextMenuCallback(
    id: string,
    callback: (menu: MenuItem[], status: { hasSelected: boolean; numSelected: number }) => void,
  ): void
  unregisterContextMenuCallback(id: string): boolean
  /** A value of `ScreenMode`. */
  setScreenMode(mode: 0 | 1 | 2): boolean
  getScreenMode(): 0 | 1 | 2
  /** Plays, pauses and resumes. The callback gets the percentage in every frame. */
  playAnimation(callback?: (percent: number) => void): void

  /** Top and bottom, 0 to 255 each. */
  setBackgroundColor(r: number, g: number, b: number, r2?: number, g2?: number, b2?: number): void
  setSelectionColor(color: Color): void
  /** The number of a preset. */
  setLightPreset(index: number): void
  /** Darkened corners, and smooth edges. */
  setQualityLevel(ambientShadows: boolean, antialiasing: boolean): void
  setGhosting(on: boolean): void
  setGroundShadow(on: boolean): void
  setGroundReflection(on: boolean): void
  hideLines(hide: boolean): void
  setProgressiveRendering(on: boolean): void

  joinLiveReview(channel: string): void
  leaveLiveReview(): void
}

/** The viewer with toolbar, panels, menus and orientation cube. */
export class GuiViewer3D extends Viewer3D {
  showModelStructurePanel(show: boolean): void
  showViewer3dOptions(show: boolean): void
}

// --- Extensions ---------------------------------------------------------------------------------------------

/** Base of what a page adds to a viewer. */
export class Extension {
  constructor(viewer: Viewer3D, options?: unknown)
  readonly viewer: Viewer3D
  readonly options?: unknown
  /** What is put in here goes when the extension is unloaded. */
  readonly own: Belongings
  /** Answers whether it did its work. */
  load(): boolean
  unload(): boolean
}

export interface Belongings {
  readonly signal: AbortSignal
  // biome-ignore lint/suspicious/noExplicitAny: as for the viewer
  listen(type: string, listener: (event: any) => void): void
  tool(tool: ToolInterface): void
  hotkeys(id: string, keys: Hotkey[]): boolean
  add(release: () => void): void
}

export const theExtensionManager: {
  /** False when the id is taken. */
  registerExtension(id: string, extension: typeof Extension): boolean
  unregisterExtension(id: string): boolean
}

export interface ToolButton {
  /** Of its element. */
  id: string
  /** What it does, in a word or two. */
  tip?: string
  /** A class: "kelv-icon-home" and others, or one of the page's own. */
  icon: string
  group?: 'navTools' | 'modelTools' | 'settingsTools' | 'debugTools'
  /** The name of the tool that it switches. */
  tool?: string
  onClick?(event: Event): void
  /** It shows in viewers that are wider than this, in pixels. */
  widerThan?: number
  isFor3D?: boolean
}

/** A button in the toolbar, as soon as there is one. The answer removes it. */
export function addToolButton(viewer: Viewer3D, button: ToolButton): () => void
/** A panel, with a button that opens it. The answer removes both. */
export function addToolPanel(viewer: Viewer3D, panel: DockingPanel, button?: ToolButton): () => void

/** A box over the viewer that starts hidden. */
export interface DockingPanel {
  readonly container: HTMLElement
  /** An area that scrolls, with the margins of the title. */
  createScrollContainer(): HTMLElement
  setVisible(show: boolean): void
  isVisible(): boolean
  addVisibilityListener(callback: (isVisible: boolean) => void): void
  uninitialize(): void
}

export const UI: {
  /** For `parent` take the viewer's `container`. */
  DockingPanel: new (
    parent: HTMLElement,
    id: string,
    title: string,
  ) => DockingPanel
}

/** A tool that does nothing yet: derived ones override what they handle. An answer of true keeps others from it. */
export class ToolInterface {
  names: string[]
  getNames(): string[]
  /** The first of them. */
  getName(): string
  activate(name: string): void
  deactivate(name: string): void
  /** Once a frame, with its time in milliseconds. True when the picture changed. */
  update(time: number): boolean
  /** 0 is the left button. */
  handleSingleClick(event: MouseEvent & CanvasPosition, button: number): boolean
  handleButtonDown(event: MouseEvent & CanvasPosition, button: number): boolean
  handleMouseMove(event: MouseEvent & CanvasPosition): boolean
  handleButtonUp(event: MouseEvent & CanvasPosition, button: number): boolean
  handleKeyDown(event: KeyboardEvent, keyCode: number): boolean
}

/** Pixels from the top left corner of the canvas. */
export interface CanvasPosition {
  canvasX: number
  canvasY: number
}

export interface Hotkey {
  /** Codes of `KeyCode`. These keys and no others are held. */
  keycodes: number[]
  onPress?(keycodes: number[]): boolean | undefined
  onRelease?(keycodes: number[]): boolean | undefined
}

export const KeyCode: Readonly<Record<string, number>>
export const theHotkeyManager: {
  pushHotkeys(id: string, hotkeys: Hotkey[]): boolean
  popHotkeys(id: string): boolean
}

// --- Errors -------------------------------------------------------------------------------------------------

export const ErrorCodes: {
  readonly UNKNOWN_FAILURE: 1
  readonly BAD_DATA: 2
  /** There was no answer at all. */
  readonly NETWORK_FAILURE: 3
  readonly NETWORK_ACCESS_DENIED: 4
  readonly NETWORK_FILE_NOT_FOUND: 5
  readonly NETWORK_SERVER_ERROR: 6
  readonly NETWORK_UNHANDLED_RESPONSE_CODE: 7
  readonly BROWSER_WEBGL_NOT_SUPPORTED: 8
  readonly BAD_DATA_NO_VIEWABLE_CONTENT: 9
  readonly BROWSER_WEBGL_DISABLED: 10
  readonly RTC_ERROR: 11
}
export type ErrorCode = (typeof ErrorCodes)[keyof typeof ErrorCodes]

export const ErrorHandler: {
  /** Shows the user what has failed, in their language. */
  reportError(
    container: HTMLElement,
    code?: ErrorCode,
    message?: string,
    httpStatus?: number,
    httpStatusText?: string,
  ): void
}

// --- Designs with many models -------------------------------------------------------------------------------

export interface DocumentItem {
  guid?: string
  type?: string
  role?: string
  name?: string
  children?: DocumentItem[]
  [field: string]: unknown
}

/** The manifest of a design. */
export interface Document {
  getRootItem(): DocumentItem
}
export const Document: {
  /** The items below this one whose fields have these values. */
  getSubItemsWithProperties(
    item: DocumentItem | undefined,
    properties: Record<string, unknown>,
    recursive?: boolean,
  ): DocumentItem[]
}

export class ViewingApplication {
  /** The id of an element of the page. */
  constructor(containerId: string)
  registerViewer(kind: '2D' | '3D', viewer: new (place: HTMLElement) => Viewer3D, config?: ViewerConfig): void
  loadDocument(address: string, onLoaded?: (design: Document) => void, onFailed?: LoadFailed): void
  getDefaultGeometry(geometries: DocumentItem[]): DocumentItem | undefined
  selectItem(item: DocumentItem, onSuccess?: () => void, onError?: LoadFailed): boolean
  /** Of the class that was registered. */
  getCurrentViewer(): object | undefined
  finish(): void
}
