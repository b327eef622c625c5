import { applySceneSettings } from '../../core/applySettings'
import { Belongings } from '../../core/Belongings'
import { type HeldTool, holdToolByKeys } from '../../core/holdToolByKeys'
import { fileExtension, type ModelLoadOptions } from '../../core/ModelOpener'
import { Viewer3D } from '../../core/Viewer3D'
import type { ViewerConfig } from '../../core/ViewerConfig'
import { WALKING } from '../../core/viewerSettings'
import { buildFlags } from '../../foundation/buildFlags'
import type { LoadErrorCallback } from '../../foundation/FileLoader'
import type { ScreenModeValue } from '../../foundation/ScreenModeDelegate'
import { tellConsole } from '../../foundation/tellConsole'
import type { ErrorCode } from '../../shared/errorCodes'
import {
  AGGREGATE_SELECTION_CHANGED_EVENT,
  ESCAPE_EVENT,
  FULLSCREEN_MODE_EVENT,
  ISOLATE_EVENT,
  MODEL_UNLOADED_EVENT,
  NAVIGATION_MODE_CHANGED_EVENT,
  OBJECT_TREE_CREATED_EVENT,
  PROGRESS_UPDATE_EVENT,
  VIEWER_RESIZE_EVENT,
  VIEWER_STATE_RESTORED_EVENT,
} from '../../shared/eventNames'
import { KeyCode } from '../../shared/keyCodes'
import { FOV } from '../../tools/FovTool'
import { HotGestureTool } from '../../tools/HotGestureTool'
import { ORBIT, PAN } from '../../tools/orbit/modes'
import { WORLD_UP } from '../../tools/worldUp/WorldUpTool'
import { CubrixUi } from '../CubrixUi'
import type { LayersPanel } from '../panels/LayersPanel'
import type { ModelStructurePanel, StructureOptions } from '../panels/ModelStructurePanel'
import type { PropertyPanel } from '../panels/PropertyPanel'
import { RenderOptionsPanel } from '../panels/RenderOptionsPanel'
import type { SettingsPanel } from '../panels/SettingsPanel'
import { ViewerLayersPanel } from '../panels/ViewerLayersPanel'
import { ViewerModelStructurePanel } from '../panels/ViewerModelStructurePanel'
import { ViewerPropertyPanel } from '../panels/ViewerPropertyPanel'
import { ViewerSettingsPanel } from '../panels/ViewerSettingsPanel'
import type { Button } from '../toolbar/Button'
import type { ControlGroup } from '../toolbar/ControlGroup'
import type { RadioButtonGroup } from '../toolbar/RadioButtonGroup'
import type { ToolBar } from '../toolbar/ToolBar'
import type { DockingPanel } from '../widgets/DockingPanel'
import { ProgressBar } from '../widgets/ProgressBar'
import { addStatisticsRow, STATISTICS, Statistics } from './debugMenu'
import { closeOne } from './escapeChain'
import { freePart, fullscreenIcon, keepPanelsInside, type PanelArea, showButtonsThatFit } from './layout'
import { addDivider, addOptionList, addOptionToggle, type SavedRow } from './menuRows'
import { OpenMenu } from './OpenMenu'
import { setPanel, showInButton } from './panelSlots'
import { SceneInterface } from './sceneInterface'
import type { PlacedButton } from './toolButton'
import { addExplodeSlider, makeToolbar } from './toolbar'
import { TOOLBAR_CREATED_EVENT } from './toolbarReady'
import './gui.css'

/** What the interface is made for: drawings or buildings. */
export type SceneKind = '2d' | '3d'
/** Buttons that the settings group knows by name. */
export type SettingsButton =
  'structurebutton' | 'layerButton' | 'propertiesbutton' | 'renderingbutton' | 'fullscreenbutton'
/** Buttons that the navigation group knows by name: the first six switch a tool. */
export type NavToggle =
  'orbitbutton' | 'freeorbitbutton' | 'panbutton' | 'dollybutton' | 'fovbutton' | 'rollbutton'
export type NavButton = NavToggle | 'orbittoolsbutton' | 'camerabutton' | 'homebutton'

export interface NavGroup {
  /** What a click on each of them starts. */
  tools?: Record<NavToggle, string>
  /** Lights what stands for the default tool, whenever that moves the camera again. */
  returnToDefault?(): void
}

/** Extensions that may be left out, by their names in the configuration's `disabledExtensions`. */
const ANALYSIS = { measure: 'Kelvoran.Measure', section: 'Kelvoran.Section' }
type DisabledExtensions = { [Name in keyof typeof ANALYSIS]?: boolean }

const NAV_TOOLS = 'Kelvoran.DefaultTools.NavTools'

/** By the ids of their hotkeys. */
const HELD_TOOLS: Record<string, HeldTool> = {
  'Kelvoran.FOV': { tool: FOV, keys: [[KeyCode.CONTROL, KeyCode.SHIFT]], action: 'fov', isFor3D: true },
  'Kelvoran.ROLL': { tool: WORLD_UP, keys: [[KeyCode.ALT, KeyCode.SHIFT]], action: 'roll' },
}

/**
 * The viewer with its whole interface: toolbar, panels, menus and orientation cube. They are made for the kind of model
 * that is loaded, and go with it.
 */
export class GuiViewer3D extends Viewer3D {
  toolbar: ToolBar | null = null
  // As long as there is a toolbar.
  declare navTools: RadioButtonGroup & NavGroup & { [Name in NavButton]?: Button }
  declare modelTools: ControlGroup
  declare settingsTools: ControlGroup & { [Name in SettingsButton]?: Button }
  /** With what each has put into the viewer. */
  readonly toolButtons = new Map<PlacedButton, Belongings>()
  /** Menus and sliders, and the button that each opens above. */
  readonly popUps = new Map<HTMLElement, Button>()
  readonly openMenu = new OpenMenu(this)
  centerToolBar: (() => void) | null = null
  explodeSlider: HTMLInputElement | null = null

  /** The latest one that was shown comes first. */
  dockingPanels: DockingPanel[] = []
  modelstructure: ModelStructurePanel | null = null
  layersPanel: LayersPanel | null = null
  propertygrid: PropertyPanel | null = null
  /** The viewer's own one shows settings that change elsewhere. */
  viewerSettingsPanel: (SettingsPanel & { syncUI?(): void }) | null = null
  renderoptions: RenderOptionsPanel | null = null

  // From `initialize` to `uninitialize`.
  declare progressbar: ProgressBar
  declare statistics: Statistics
  cubrixUi: CubrixUi | null = null
  selectionActive = false

  private readonly life = new Belongings(this)
  private scene: SceneInterface | null = null
  /** Loads that have neither a model nor an error yet. */
  private waiting = 0

  constructor(place?: HTMLElement | string | null, config: ViewerConfig = {}) {
    // The interface comes first; then it starts the frames.
    config.startOnInitialize = false
    super(place, config)
  }

  // --- Life -------------------------------------------------------------------------------------------------

  override initialize(): 0 | ErrorCode {
    const failure = super.initialize()
    if (failure) return failure
    this.navigation.freePart = () => freePart(this)
    const borrowing = new HotGestureTool(this)
    this.life.tool(borrowing)
    this.toolController.activateTool(borrowing.getName())
    this.getToolbar(true)
    if (!this.contextMenu) this.setDefaultContextMenu()
    this.progressbar = new ProgressBar(this.container)
    this.progressbar.setPercent(100)
    this.statistics = new Statistics(this, this.life)
    this.listen()
    this.initEscapeHandlers()
    this.localize()
    this.run()
    return 0
  }

  private listen(): void {
    const { life } = this
    life.listen(PROGRESS_UPDATE_EVENT, ({ percent }) => this.progressbar.setPercent(percent))
    life.listen(FULLSCREEN_MODE_EVENT, ({ mode }) => {
      this.resizePanels()
      this.updateFullscreenButton(mode)
    })
    life.listen(AGGREGATE_SELECTION_CHANGED_EVENT, ({ selections }) => {
      this.selectionActive = selections.length > 0
      if (!this.prefs.get('openPropertiesOnSelect')) return
      this.getPropertyPanel(this.selectionActive)?.setVisible(this.selectionActive)
    })
    life.listen(ISOLATE_EVENT, ({ nodeIdArray, model }) => {
      const isRoot = nodeIdArray[0] !== undefined && nodeIdArray[0] === model.getRootId()
      if (this.prefs.get('openPropertiesOnSelect') || isRoot) {
        this.propertygrid?.setVisible(nodeIdArray.length > 0 || this.selectionActive)
      }
    })
    life.listen(VIEWER_STATE_RESTORED_EVENT, () => {
      this.renderoptions?.syncUI()
      this.viewerSettingsPanel?.syncUI?.()
    })
    life.listen(OBJECT_TREE_CREATED_EVENT, ({ model }) => {
      // Selection and visibility act on the first model.
      if (model === this.engine.model) this.showTree()
    })
    life.listen(MODEL_UNLOADED_EVENT, () => {
      const next = this.engine.model?.getData().instanceTree
      if (next && next !== this.modelstructure?.instanceTree) this.showTree()
    })
    life.listen(VIEWER_RESIZE_EVENT, ({ width, height }) => {
      this.resizePanels()
      this.cubrixUi?.cube?.refreshCube()
      this.updateToolbarButtons(width, height)
      // The toolbar may have been made while full screen was about to end.
      this.updateFullscreenButton(this.getScreenMode())
    })
    life.listen(NAVIGATION_MODE_CHANGED_EVENT, () => this.fitToolbar())
  }

  override uninitialize(): void {
    this.releaseInterface()
    this.life.release()
    this.cubrixUi?.uninitialize()
    this.cubrixUi = null
    super.uninitialize()
  }

  /** Makes the viewer ready for another document, together with `tearDown`. */
  override setUp(config: ViewerConfig = {}): void {
    config.startOnInitialize = false
    this.getToolbar(true)
    super.setUp(config)
  }

  /** Extensions are unloaded first, and still find their buttons and panels. */
  override tearDown(): void {
    super.tearDown()
    this.releaseInterface()
    this.progressbar?.setPercent(100)
    this.waiting = 0
  }

  private releaseInterface(): void {
    this.openMenu.close()
    this.scene?.release()
    this.scene = null
    for (const own of [...this.toolButtons.values()]) own.release()
    for (const name of ['modelstructure', 'propertygrid', 'viewerSettingsPanel', 'layersPanel'] as const) {
      setPanel(this, name, null)
    }
    if (this.renderoptions) this.removePanel(this.renderoptions)
    this.renderoptions?.uninitialize()
    this.renderoptions = null
    this.toolbar?.container.remove()
    this.toolbar = this.centerToolBar = null
    Object.assign(this, { navTools: null, modelTools: null, settingsTools: null })
  }

  // --- Loading ----------------------------------------------------------------------------------------------

  /** The first model of a scene decides what the interface is for. One of the other kind adds the tools that it needs. */
  override loadModel(
    url: string,
    options?: ModelLoadOptions | null,
    onSuccess?: () => void,
    onError?: LoadErrorCallback | null,
  ): boolean {
    const tell = onError ?? tellConsole(url)
    const kind = sceneKindOf(url, options)
    if (this.scene && this.scene.kind !== kind && !this.engine.model && this.waiting === 0) {
      const { config } = this
      this.tearDown()
      this.setUp(config)
    }
    let isWaiting = true
    const settle = () => {
      if (isWaiting) this.waiting--
      isWaiting = false
    }
    this.waiting++
    const hasStarted = super.loadModel(
      url,
      options,
      () => {
        settle()
        if (kind !== this.scene?.kind) this.widenScene(kind)
        onSuccess?.()
      },
      (...error) => {
        settle()
        this.progressbar?.setPercent(100)
        tell(...error)
      },
    )
    if (!hasStarted) settle()
    else if (!this.scene) this.openScene(kind)
    return hasStarted
  }

  /** Fills the toolbar, once for each scene. */
  createUI(mode: SceneKind): void {
    if (this.scene) return
    this.getToolbar(true)
    this.initHotkeys()
    this.scene = new SceneInterface(this, mode)
    this.loadExtension(NAV_TOOLS, { mode })
    this.initModelTools(mode)
    if (buildFlags.ENABLE_DEBUG) this.initDebugTools()
    this.scene.isFilled = true
    this.fireEvent(TOOLBAR_CREATED_EVENT)
    this.cubrixUi ??= new CubrixUi(this)
    this.cubrixUi.create()
    this.scene.followChanges()
    this.resize()
    this.fitToolbar()
  }

  isToolbarFilled(): boolean {
    return Boolean(this.scene?.isFilled)
  }

  /** What the toolbar is filled for. */
  getSceneKind(): SceneKind | null {
    return this.scene?.kind ?? null
  }

  /** At once, or when a building has come to the drawing. The answer ends the wait. */
  whenForBuildings(build: () => void): () => void {
    return this.scene?.whenForBuildings(build) ?? (() => {})
  }

  private openScene(kind: SceneKind): void {
    this.createUI(kind)
    if (kind === '3d') {
      this.addBuildingTools()
      return
    }
    for (const id of WALKING) if (this.getExtension(id)) this.unloadExtension(id)
    this.setDefaultNavigationTool(PAN)
    this.setClickToSetCOI(false, false)
    this.displayCubrix(false, false)
    this.addAnalysis('measure')
  }

  /** A building that comes to a drawing can be turned, cut and walked through like any other. */
  private widenScene(kind: SceneKind): void {
    const { scene } = this
    if (!scene) return
    if (kind === '3d') {
      this.unloadExtension(NAV_TOOLS)
      this.loadExtension(NAV_TOOLS, { mode: kind })
      // That for drawings lacks most settings.
      if (this.viewerSettingsPanel instanceof ViewerSettingsPanel) this.setSettingsPanel(null)
    }
    scene.addToolsFor(kind)
    if (kind === '3d') this.addBuildingTools()
    this.fitToolbar()
  }

  private addBuildingTools(): void {
    if (!this.getDefaultNavigationToolName().includes(ORBIT)) this.setDefaultNavigationTool(ORBIT)
    this.loadExtension('Kelvoran.Viewing.Oculus')
    applySceneSettings(this)
    this.addAnalysis('measure')
    this.addAnalysis('section')
    this.scene?.showCubeWhenLoaded()
  }

  private addAnalysis(name: keyof typeof ANALYSIS): void {
    const disabled = this.config?.disabledExtensions as DisabledExtensions | undefined
    if (!disabled?.[name] && !this.getExtension(ANALYSIS[name])) this.loadExtension(ANALYSIS[name])
  }

  private showTree(): void {
    const title = this.config?.defaultModelStructureTitle
    this.engine.model?.getObjectTree((tree) =>
      this.modelstructure?.setModel(tree, typeof title === 'string' ? title : ''),
    )
  }

  // --- Toolbar ----------------------------------------------------------------------------------------------

  getToolbar(create: true): ToolBar
  getToolbar(create?: boolean): ToolBar | null
  getToolbar(create?: boolean): ToolBar | null {
    if (!this.toolbar && create) this.toolbar = makeToolbar(this)
    return this.toolbar
  }

  /** Held keys borrow a tool. They stay until the viewer ends. */
  initHotkeys(_mode?: SceneKind): void {
    for (const [id, held] of Object.entries(HELD_TOOLS)) this.life.add(holdToolByKeys(this, id, held))
  }

  initModelTools(_mode?: SceneKind): void {
    this.scene?.addModelTools()
  }

  initExplodeSlider(): void {
    if (this.scene) addExplodeSlider(this, this.scene.own)
  }

  /** Each button ends what doesn't go with it. This stays for callers of an older interface. */
  initModality(): void {}

  initEscapeHandlers(): void {
    this.life.listen(ESCAPE_EVENT, () => closeOne(this))
  }

  updateFullscreenButton(mode: ScreenModeValue): void {
    this.settingsTools?.fullscreenbutton?.setIcon(fullscreenIcon(this, mode))
  }

  updateToolbarButtons(width: number, _height: number): void {
    showButtonsThatFit(this, width)
    this.centerToolBar?.()
  }

  private fitToolbar(): void {
    this.updateToolbarButtons(this.container.clientWidth, this.container.clientHeight)
  }

  override localize(): void {
    super.localize()
    this.scene?.makeSettingsMenu()
    this.scene?.makeDebugMenu()
  }

  // --- Menus ------------------------------------------------------------------------------------------------

  createViewerOptionsMenu(_mode?: SceneKind): void {
    this.scene?.makeSettingsMenu()
  }

  removeViewerOptionsMenu(_mode?: SceneKind): void {
    this.scene?.settingsMenu.release()
  }

  initDebugTools(): void {
    this.scene?.addDebugTools()
  }

  createDebugSubmenu(button: Button): void {
    this.scene?.makeDebugMenu(button)
  }

  /** Adds the row for statistics to the debug menu, where that lacks it. */
  initModelStats(): void {
    const menu = this.container.querySelector('#toolbar-debugToolSubmenu')
    if (menu && !menu.querySelector(`[data-i18n="${STATISTICS}"]`)) addStatisticsRow(this, menu)
  }

  /** With the name of a preference the row shows that one. */
  addOptionToggle(
    parent: Element,
    key: string,
    initialState: boolean,
    onChange: (checked: boolean) => void,
    saveKey?: string,
  ): HTMLInputElement {
    return addOptionToggle(parent, key, initialState, onChange, this.savedRow(saveKey))
  }

  /** With the name of a preference the list shows that one. */
  addOptionList(
    parent: Element,
    key: string,
    entries: readonly string[],
    initialIndex: number,
    onChange: (index: number) => void,
    saveKey?: string,
  ): HTMLSelectElement {
    return addOptionList(parent, key, entries, initialIndex, onChange, this.savedRow(saveKey))
  }

  private savedRow(name?: string): SavedRow | undefined {
    return name ? { viewer: this, name, add: (release) => this.life.add(release) } : undefined
  }

  readonly addDivider = addDivider

  displayCubrix(display: boolean, updatePrefs?: boolean): void {
    this.cubrixUi?.displayCubrix(display, updatePrefs)
  }

  // --- Panels -----------------------------------------------------------------------------------------------

  setModelStructurePanel(panel: ModelStructurePanel | null): boolean {
    const isSet = setPanel(this, 'modelstructure', panel)
    if (isSet && panel && this.engine?.model?.isObjectTreeCreated()) this.showTree()
    return isSet
  }

  setLayersPanel(panel: LayersPanel | null): boolean {
    if (this.engine?.model && !this.engine.drawing) {
      console.warn('GuiViewer3D.setLayersPanel is not yet implemented for 3D')
      return false
    }
    return setPanel(this, 'layersPanel', panel)
  }

  setPropertyPanel(panel: PropertyPanel | null): boolean {
    return setPanel(this, 'propertygrid', panel)
  }

  setSettingsPanel(panel: SettingsPanel | null): boolean {
    return setPanel(this, 'viewerSettingsPanel', panel)
  }

  getPropertyPanel(createDefault?: boolean): PropertyPanel | null {
    if (!this.propertygrid && createDefault) this.setPropertyPanel(new ViewerPropertyPanel(this))
    return this.propertygrid
  }

  getSettingsPanel(createDefault?: boolean): SettingsPanel | null {
    const modelKind = this.engine?.model && (this.engine.is2d ? '2d' : '3d')
    if (!this.viewerSettingsPanel && createDefault) {
      this.setSettingsPanel(new ViewerSettingsPanel(this, modelKind ?? this.scene?.kind ?? '3d'))
    }
    return this.viewerSettingsPanel
  }

  /** From now on the panel is kept inside the viewer, and Escape closes it. */
  addPanel(panel: DockingPanel): boolean {
    if (this.dockingPanels.includes(panel)) return false
    this.dockingPanels.push(panel)
    panel.addVisibilityListener((isVisible) => isVisible && this.onPanelVisible(panel))
    return true
  }

  removePanel(panel: DockingPanel): boolean {
    const others = this.dockingPanels.filter((other) => other !== panel)
    const isTracked = others.length < this.dockingPanels.length
    this.dockingPanels = others
    return isTracked
  }

  onPanelVisible(panel: DockingPanel): void {
    if (this.removePanel(panel)) this.dockingPanels.unshift(panel)
  }

  resizePanels(options: { dockingPanels?: DockingPanel[]; dimensions?: Partial<PanelArea> } = {}): void {
    const { dockingPanels = this.dockingPanels, dimensions } = options
    const whole = this.getDimensions()
    if (whole) keepPanelsInside(this, dockingPanels, { ...whole, ...dimensions })
  }

  showModelStructurePanel(show: boolean): void {
    if (show && !this.modelstructure) {
      const { docStructureConfig } = (this.config ?? {}) as StructureOptions
      this.setModelStructurePanel(new ViewerModelStructurePanel(this, 'Browser', { docStructureConfig }))
    }
    this.modelstructure?.setVisible(show)
  }

  showLayerManager(show: boolean): void {
    if (show && !this.layersPanel) this.setLayersPanel(new ViewerLayersPanel(this))
    this.layersPanel?.setVisible(show)
  }

  showRenderingOptions(show: boolean): void {
    if (show && !this.renderoptions) {
      this.renderoptions = new RenderOptionsPanel(this)
      this.addPanel(this.renderoptions)
      this.renderoptions.addVisibilityListener((isVisible) => {
        showInButton(this, 'renderingbutton', isVisible)
      })
    }
    this.renderoptions?.setVisible(show)
  }

  /** A visible panel that is shown again finds its place anew. */
  showViewer3dOptions(show: boolean): void {
    const panel = this.getSettingsPanel(show)
    if (show && panel?.isVisible()) panel.setVisible(false)
    panel?.setVisible(show)
  }

  /** A click on an object opens its properties by itself: the button is not needed. */
  setPropertiesOnSelect(onSelect: boolean): void {
    this.settingsTools?.propertiesbutton?.setVisible(!onSelect)
  }
}

/** The ending of the file decides, as for the loader. A page's own loader may read anything. */
export function sceneKindOf(url: string, options?: ModelLoadOptions | null): SceneKind {
  const isDrawing = options?.fileLoader ? url.includes('.q2d') : fileExtension(url) === 'q2d'
  return isDrawing ? '2d' : '3d'
}
