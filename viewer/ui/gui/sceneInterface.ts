/*
 * Fills the toolbar with the buttons and menus that suit the models of a scene, and keeps track of
 * what has to go with them. addModelTools comes first, because it makes the settings button on
 * which makeSettingsMenu depends. When a model of the other kind joins, addToolsFor adds what is
 * lacking and, for a building, runs what was waiting for one. The listeners hang on three separate
 * owners, so that either menu can be replaced while the rest stays.
 */
import { Belongings } from '../../core/Belongings'
import { buildFlags } from '../../foundation/buildFlags'
import { nameButton } from '../../foundation/dom'
import { hasFullscreen } from '../../foundation/fullscreen'
import { ScreenMode } from '../../foundation/ScreenModeDelegate'
import { GEOMETRY_LOADED_EVENT, RESET_EVENT, TOOL_CHANGE_EVENT } from '../../shared/eventNames'
import type { Button } from '../toolbar/Button'
import { ControlGroup } from '../toolbar/ControlGroup'
import { createDebugMenu, STATISTICS } from './debugMenu'
import type { GuiViewer3D, SceneKind } from './GuiViewer3D'
import { centreToolbar } from './layout'
import { createSettingsMenu } from './settingsMenu'
import { placeButton } from './toolButton'
import { addSettingsButton, PROPERTIES_BUTTON, ROOM_FOR_DEVELOPERS } from './toolbar'

/** What fills the toolbar for the models of one scene. All of it goes with `release`. */
export class SceneInterface {
  /**
   * Lives as long as the scene, unlike the two menus below, which are released each time they are
   * rebuilt.
   */
  readonly own: Belongings
  // They are made anew after a change of language.
  readonly settingsMenu: Belongings
  readonly debugMenu: Belongings
  /** All buttons of the viewer itself are there. */
  isFilled = false
  /** For whoever has something for buildings, while there is none. */
  private readonly waiting = new Set<() => void>()
  /**
   * Kept for rebuilding the menu on the same button. While it is undefined, makeSettingsMenu only
   * releases.
   */
  private settingsButton: Button | undefined
  private debugButton: Button | undefined

  constructor(
    private readonly gui: GuiViewer3D,
    /** Buildings come before drawings that lie in them. */
    public kind: SceneKind,
  ) {
    this.own = new Belongings(gui)
    this.settingsMenu = new Belongings(gui)
    this.debugMenu = new Belongings(gui)
  }

  addModelTools(): void {
    const { gui, kind } = this
    if (kind === '3d') {
      this.addStructureButton()
      gui.initExplodeSlider()
    } else {
      this.addLayersButton()
    }
    this.addPropertiesButton()
    this.settingsButton = addSettingsButton(gui, {
      id: 'toolbar-settingsTool',
      tip: 'Settings',
      icon: 'kelv-icon-settings',
    })
    gui.createViewerOptionsMenu(kind)
    if (buildFlags.ENABLE_DEBUG && kind === '3d') this.addRenderingButton()
    this.addFullscreenButton()
    this.own.listen(RESET_EVENT, () => this.reset())
  }

  /** A model of the other kind has joined the scene. Its buttons come beside those that are there. */
  addToolsFor(kind: SceneKind): void {
    // A drawing that joins a building leaves the kind at 3d, so the building's tools keep their
    // precedence. The check for the layer button prevents a second one when more drawings follow.
    const { gui } = this
    if (kind === '2d') {
      if (!gui.settingsTools.layerButton) this.addLayersButton(PROPERTIES_BUTTON)
      return
    }
    // Set before the settings menu is rebuilt, because the menu reads the kind and has its rows
    // for light and lines only with 3d.
    this.kind = kind
    this.addStructureButton('toolbar-layersTool')
    gui.initExplodeSlider()
    if (buildFlags.ENABLE_DEBUG) this.addRenderingButton('toolbar-fullscreenTool')
    this.makeSettingsMenu()
    // Each waiting function runs once: the set is emptied afterwards, and later callers find the
    // kind at 3d and build at once.
    for (const build of this.waiting) build()
    this.waiting.clear()
  }

  /** At once, or with the first building. The answer ends the wait. */
  whenForBuildings(build: () => void): () => void {
    if (this.kind === '3d') build()
    else this.waiting.add(build)
    // Harmless after the building has come, since deleting what isn't in the set does nothing.
    return () => this.waiting.delete(build)
  }

  addDebugTools(): void {
    const group = 'debugTools'
    // The group has to be in the toolbar before the button that names it as its place.
    this.gui.toolbar?.addControl(new ControlGroup(group))
    this.debugButton = placeButton(this.gui, {
      id: 'toolbar-debugTool',
      icon: 'kelv-icon-bug',
      group,
      widerThan: ROOM_FOR_DEVELOPERS,
    })
    nameButton(this.debugButton.icon, STATISTICS)
    this.gui.createDebugSubmenu(this.debugButton)
  }

  /** From now on the toolbar follows each change by itself. Until then each button would cost a layout. */
  followChanges(): void {
    const { gui, own } = this
    gui.centerToolBar = () => centreToolbar(gui)
    // Reads the container's size at the time of the event, so nobody has to pass in a width.
    const fit = () => gui.updateToolbarButtons(gui.container.clientWidth, gui.container.clientHeight)
    gui.toolbar?.addEventListener(ControlGroup.Event.SIZE_CHANGED, fit, own)
    own.listen(TOOL_CHANGE_EVENT, fit)
  }

  /** The cube comes when all geometry is in, unless the scene has gone by then. */
  showCubeWhenLoaded(): void {
    const { gui } = this
    // An owner of its own lets the first event end the listening without releasing anything else
    // of the scene. It is also tied to the scene, so a scene that goes early takes the wait along.
    const wait = new Belongings(gui)
    this.own.add(() => wait.release())
    wait.listen(GEOMETRY_LOADED_EVENT, () => {
      wait.release()
      gui.displayCubrix(Boolean(gui.prefs.get('cubrix')))
    })
  }

  makeSettingsMenu(): void {
    // Releasing first removes the old menu from the button; otherwise each change of language
    // would add another.
    this.settingsMenu.release()
    if (this.settingsButton) createSettingsMenu(this.gui, this.kind, this.settingsButton, this.settingsMenu)
  }

  makeDebugMenu(button = this.debugButton): void {
    this.debugMenu.release()
    if (button) createDebugMenu(this.gui, button, this.debugMenu)
  }

  release(): void {
    // The menus go before the rest, because releasing an open settings menu still closes it
    // through its button.
    for (const own of [this.settingsMenu, this.debugMenu, this.own]) own.release()
  }

  private addStructureButton(before?: string): void {
    const { gui } = this
    // With no panel yet the question yields undefined, and its negation asks for the panel to be
    // shown.
    const onClick = () => gui.showModelStructurePanel(!gui.modelstructure?.isVisible())
    addSettingsButton(
      gui,
      {
        id: 'toolbar-modelStructureTool',
        tip: 'Model browser',
        icon: 'kelv-icon-structure',
        before,
        onClick,
      },
      'structurebutton',
    )
  }

  private addLayersButton(before?: string): void {
    const { gui } = this
    const onClick = () => gui.showLayerManager(!gui.layersPanel?.isVisible())
    addSettingsButton(
      gui,
      { id: 'toolbar-layersTool', tip: 'Layer Manager', icon: 'kelv-icon-layers', before, onClick },
      'layerButton',
    )
  }

  private addPropertiesButton(): void {
    const { gui } = this
    const onClick = () => {
      const panel = gui.getPropertyPanel(true)
      panel?.setVisible(!panel.isVisible())
    }
    const button = addSettingsButton(
      gui,
      { id: PROPERTIES_BUTTON, tip: 'Properties', icon: 'kelv-icon-properties', onClick },
      'propertiesbutton',
    )
    // Hidden while a selection opens the properties by itself, as the preference says.
    button.setVisible(!gui.prefs.get('openPropertiesOnSelect'))
  }

  private addRenderingButton(before?: string): void {
    const { gui } = this
    const onClick = () => gui.showRenderingOptions(!gui.renderoptions?.isVisible())
    addSettingsButton(
      gui,
      {
        id: 'toolbar-renderOptionsTool',
        tip: 'Rendering options',
        icon: 'kelv-icon-settings-render',
        before,
        widerThan: ROOM_FOR_DEVELOPERS,
        onClick,
      },
      'renderingbutton',
    )
  }

  private addFullscreenButton(): void {
    const { gui } = this
    // Filling the browser window is enough for the button to make sense where real full screen
    // doesn't exist.
    const hasLarger = hasFullscreen() || gui.isScreenModeSupported(ScreenMode.kFullBrowser)
    if (!gui.canChangeScreenMode() || !hasLarger) return
    const onClick = () => {
      gui.nextScreenMode()
    }
    addSettingsButton(
      gui,
      {
        id: 'toolbar-fullscreenTool',
        tip: 'Full screen',
        icon: 'kelv-icon-fullscreen',
        onClick,
        isLasting: true,
      },
      'fullscreenbutton',
    )
    // The viewer may already be enlarged when the button is made, so it takes over the present
    // mode.
    gui.updateFullscreenButton(gui.getScreenMode())
  }

  private reset(): void {
    const { gui } = this
    if (!gui.engine.model) return
    // Only buildings can be exploded. Showing everything again applies to both kinds.
    if (this.kind === '3d') gui.explode(0)
    gui.showAll()
  }
}
