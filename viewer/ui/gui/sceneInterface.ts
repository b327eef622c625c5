import { Belongings } from '../../core/Belongings'
import { buildFlags } from '../../foundation/buildFlags'
import { GEOMETRY_LOADED_EVENT, RESET_EVENT } from '../../shared/eventNames'
import { Button } from '../toolbar/Button'
import { ControlGroup } from '../toolbar/ControlGroup'
import { createDebugMenu } from './debugMenu'
import type { GuiViewer3D, SceneKind } from './GuiViewer3D'
import { centreToolbar } from './layout'
import { createSettingsMenu } from './settingsMenu'
import { addSettingsButton } from './toolbar'

/** What fills the toolbar for the models of one scene. All of it goes with `release`. */
export class SceneInterface {
  readonly own: Belongings
  // They are made anew after a change of language.
  readonly settingsMenu: Belongings
  readonly debugMenu: Belongings
  /** All buttons of the viewer itself are there. */
  isFilled = false
  private settingsButton: Button | undefined
  private debugButton: Button | undefined

  constructor(
    private readonly gui: GuiViewer3D,
    readonly kind: SceneKind,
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
    this.settingsButton = addSettingsButton(gui, { id: 'settingsTool', tip: 'Settings', icon: 'settings' })
    gui.createViewerOptionsMenu(kind)
    if (buildFlags.ENABLE_DEBUG && kind === '3d') this.addRenderingButton()
    this.addFullscreenButton()
    this.own.listen(RESET_EVENT, () => this.reset())
  }

  addDebugTools(): void {
    const group = new ControlGroup('debugTools')
    this.debugButton = new Button('toolbar-debugTool')
    this.debugButton.setIcon('kelv-icon-bug')
    group.addControl(this.debugButton)
    this.gui.toolbar?.addControl(group)
    this.gui.createDebugSubmenu(this.debugButton)
  }

  /** From now on the toolbar follows each change by itself. Until then each button would cost a layout. */
  followChanges(): void {
    const { gui, own } = this
    gui.centerToolBar = () => centreToolbar(gui)
    const fit = () => gui.updateToolbarButtons(gui.container.clientWidth, gui.container.clientHeight)
    gui.toolbar?.addEventListener(ControlGroup.Event.SIZE_CHANGED, fit, own)
  }

  /** The cube comes when all geometry is in, unless the scene has gone by then. */
  showCubeWhenLoaded(): void {
    const { gui } = this
    const wait = new Belongings(gui)
    this.own.add(() => wait.release())
    wait.listen(GEOMETRY_LOADED_EVENT, () => {
      wait.release()
      gui.displayCubrix(Boolean(gui.prefs.get('cubrix')))
    })
  }

  makeSettingsMenu(): void {
    this.settingsMenu.release()
    if (this.settingsButton) createSettingsMenu(this.gui, this.kind, this.settingsButton, this.settingsMenu)
  }

  makeDebugMenu(button = this.debugButton): void {
    this.debugMenu.release()
    if (button) createDebugMenu(this.gui, button, this.debugMenu)
  }

  release(): void {
    for (const own of [this.settingsMenu, this.debugMenu, this.own]) own.release()
  }

  private addStructureButton(): void {
    const { gui } = this
    addSettingsButton(gui, {
      id: 'modelStructureTool',
      tip: 'Model browser',
      icon: 'structure',
      name: 'structurebutton',
      onClick: () => gui.showModelStructurePanel(!gui.modelstructure?.isVisible()),
    })
  }

  private addLayersButton(): void {
    const { gui } = this
    addSettingsButton(gui, {
      id: 'layersTool',
      tip: 'Layer Manager',
      icon: 'layers',
      name: 'layerButton',
      onClick: () => gui.showLayerManager(!gui.layersPanel?.isVisible()),
    })
  }

  private addPropertiesButton(): void {
    const { gui } = this
    const button = addSettingsButton(gui, {
      id: 'propertiesTool',
      tip: 'Properties',
      icon: 'properties',
      name: 'propertiesbutton',
      onClick: () => {
        const panel = gui.getPropertyPanel(true)
        panel?.setVisible(!panel.isVisible())
      },
    })
    button.setVisible(!gui.prefs.get('openPropertiesOnSelect'))
  }

  private addRenderingButton(): void {
    const { gui } = this
    addSettingsButton(gui, {
      id: 'renderOptionsTool',
      tip: 'Rendering options',
      icon: 'settings-render',
      onClick: () => gui.showRenderingOptions(!gui.renderoptions?.isVisible()),
    })
  }

  private addFullscreenButton(): void {
    const { gui } = this
    if (!gui.canChangeScreenMode()) return
    addSettingsButton(gui, {
      id: 'fullscreenTool',
      tip: 'Full screen',
      icon: 'fullscreen',
      name: 'fullscreenbutton',
      onClick: () => gui.nextScreenMode(),
    })
    gui.updateFullscreenButton(gui.getScreenMode())
  }

  private reset(): void {
    const { gui } = this
    if (!gui.model) return
    if (this.kind === '3d') gui.explode(0)
    if (gui.explodeSlider) gui.explodeSlider.value = '0'
    gui.showAll()
  }
}
