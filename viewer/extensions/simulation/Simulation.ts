/*
 * Connects a model's study with the viewer: once the model is loaded, its object tree goes to the
 * gallery panel, which sorts it and uses the methods further down to show results, looks and
 * trees. Clean-ups are kept in two places. Those in `own` last as long as the extension, those in
 * `ofModel` only as long as the current model, so buttons can be reused while the setup panel and
 * the borrowed looks start anew with each model.
 */
import { Belongings } from '../../core/Belongings'
import { Extension } from '../../core/Extension'
import type { ViewerStateRecord } from '../../core/ViewerState'
import type { Model } from '../../foundation/Model'
import { GEOMETRY_LOADED_EVENT, MODEL_ROOT_LOADED_EVENT, MODEL_UNLOADED_EVENT } from '../../shared/eventNames'
import { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import { addToolButton, type Switch, type ToolButton } from '../../ui/gui/toolButton'
import { PROPERTIES_BUTTON } from '../../ui/gui/toolbar'
import { addToolPanel } from '../../ui/gui/toolPanel'
import type { StructureOptions } from '../../ui/panels/ModelStructurePanel'
import type { Button } from '../../ui/toolbar/Button'
import { BorrowedLooks } from '../shared/BorrowedLooks'
import { GalleryPanel } from './GalleryPanel'
import { SimModelStructurePanel } from './SimModelStructurePanel'
import { SimSetupPanel } from './SimSetupPanel'
import type { SimulationDef } from './SimulationDef'

/** "Photo Booth" lights all sides evenly: the colours of a plot stay those of its scale. */
const LIGHT_PRESET = 4

const RESULTS_BUTTON: ToolButton = {
  id: 'toolbar-simulation',
  tip: 'Simulation Results',
  icon: 'toolbar-simulationIcon',
  group: 'settingsTools',
  before: PROPERTIES_BUTTON,
}

const SETUP_BUTTON: ToolButton = {
  id: 'toolbar-simulation-setup',
  tip: 'Simulation Setup',
  icon: 'toolbar-simulationSetupIcon',
  group: 'settingsTools',
  isFirst: true,
}

interface SimulationOptions extends StructureOptions {
  /** The model browser leaves out what belongs to the simulation. */
  useModelPanel?: boolean
  /** A tree of loads and constraints, and its button. */
  useSetupPanel?: boolean
}

/** Shows the strength or vibration study that a model brings along. */
export class Simulation extends Extension {
  galleryPanel: GalleryPanel | null = null
  simButton: Button | null = null
  simSetupButton: Button | null = null
  simSetupPanel: SimSetupPanel | null = null
  modelStructurePanel: SimModelStructurePanel | null = null
  /**
   * Read once at construction; options changed later have no effect on it.
   */
  readonly useModelPanel: boolean = this.settings.useModelPanel ?? true
  readonly useSetupPanel: boolean = this.settings.useSetupPanel ?? true
  private model: Model | null = null
  /** What goes with the model. */
  private readonly ofModel = new Belongings(this.viewer)
  private looks: BorrowedLooks | null = null
  /**
   * Does nothing until the button exists, so a panel can report its visibility at any time.
   */
  private showSetupState = () => {}

  private get settings(): SimulationOptions {
    return this.options ?? {}
  }

  override load(): boolean {
    const { own, viewer } = this
    // The casts to GuiViewer3D further down rely on this check.
    if (!(viewer instanceof GuiViewer3D)) {
      console.warn('The simulation extension needs a viewer with an interface.')
      return false
    }
    const gallery = new GalleryPanel(viewer)
    this.galleryPanel = gallery
    const onMade = (button: Button) => {
      this.simButton = button
    }
    own.add(addToolPanel(viewer, gallery, { ...RESULTS_BUTTON, onMade }))
    // Unloading the extension also ends what belongs to the model, even if that is still open.
    own.add(() => this.ofModel.release())

    if (viewer.engine.model?.isLoadDone()) {
      // Catches the models that come after this one. For the model at hand a repeated call has no
      // effect.
      own.listen(MODEL_ROOT_LOADED_EVENT, () => this.initIfLoaded())
      this.initIfLoaded()
      return true
    }
    // A separate set, so that this listener can be dropped alone after its first event. Being tied
    // to `own` as well, it also ends if the extension is unloaded while waiting.
    const wait = new Belongings(viewer)
    own.add(() => wait.release())
    wait.listen(GEOMETRY_LOADED_EVENT, () => {
      wait.release()
      this.initIfLoaded()
    })
    return true
  }

  override unload(): boolean {
    // Comes first, because the clean-up of the model browser still compares with
    // `modelStructurePanel`. Were that null already, the viewer would keep the panel.
    super.unload()
    this.galleryPanel = this.modelStructurePanel = null
    this.simButton = this.simSetupButton = null
    return true
  }

  /** A saved view brings looks of its own. */
  override restoreState(_viewerState: ViewerStateRecord, _immediate?: boolean): boolean {
    this.looks?.showAgain()
    return true
  }

  simData(): SimulationDef | null {
    return this.galleryPanel?.simDef ?? null
  }

  private initIfLoaded(): void {
    const { ofModel, viewer } = this
    // Further ones join it, and have no part in what is shown and hidden.
    const { model } = viewer.engine
    if (!model || model.is2d() || model === this.model) return
    this.model = model
    // Lets the same model in again later, which the check above would otherwise turn away.
    ofModel.add(() => {
      this.model = null
    })
    ofModel.listen(MODEL_UNLOADED_EVENT, (event) => {
      if (event.model === model) this.leaveModel()
    })
    // Taken before the question is asked: by the time the tree arrives, the model may be gone and
    // `ofModel` may already serve the next one. A late answer is then dropped.
    const { signal } = ofModel
    model.getObjectTree((tree) => {
      if (!signal.aborted) this.galleryPanel?.initModel(tree, this)
    })
  }

  /** Its results would be taken for those of the next one. */
  private leaveModel(): void {
    // Gives back the looks and forgets the model and its setup panel. The buttons are not part of
    // this, so they are hidden separately.
    this.ofModel.release()
    this.showResultsDlg(false)
    this.simSetupButton?.setVisible(false)
  }

  // --- For the gallery panel, which knows when there is something to show -------------------------------------

  showResultsDlg(show: boolean): void {
    this.simButton?.setVisible(show)
    this.galleryPanel?.setVisible(show)
  }

  applySettings(): void {
    const { ofModel, viewer } = this
    // A repeated call for the same model uses the same object, and the next model gets a new one.
    if (!this.looks) {
      this.looks = new BorrowedLooks(viewer, ofModel)
      ofModel.add(() => {
        this.looks = null
      })
    }
    this.looks.show(LIGHT_PRESET)
  }

  /** The trees leave out objects by their kind, so they come when all are sorted. */
  initPanels(): void {
    if (this.useModelPanel) this.initModelBrowser()
    if (this.useSetupPanel) this.initSetupPanel()
  }

  initModelBrowser(): void {
    const { galleryPanel, own, settings } = this
    const viewer = this.viewer as GuiViewer3D
    const panel = new SimModelStructurePanel(this, 'Simulation Model Structure Loading', settings)
    panel.setGallery(galleryPanel)
    // Has to be read before the exchange, after which the viewer holds the new panel.
    const isOpen = viewer.modelstructure?.isVisible() ?? false
    viewer.setModelStructurePanel(panel)
    if (isOpen) panel.setVisible(true)
    // Added only with the first panel, hence before the field is set below. It reads the field
    // when it runs, so it covers later panels too.
    if (!this.modelStructurePanel) {
      own.add(() => {
        // A panel that someone else has set in the meantime stays.
        if (viewer.modelstructure === this.modelStructurePanel) viewer.setModelStructurePanel(null)
      })
    }
    this.modelStructurePanel = panel
  }

  initSetupPanel(): void {
    const { galleryPanel, ofModel, own, settings } = this
    const viewer = this.viewer as GuiViewer3D
    const panel = new SimSetupPanel(this, 'Simulation Setup Loading', settings)
    panel.setGallery(galleryPanel)
    panel.setModel(galleryPanel?.instanceTree ?? null)
    // Looks the function up at each call, because the button that supplies it may come after the
    // panel.
    panel.addVisibilityListener(() => this.showSetupState())
    this.simSetupPanel = panel
    ofModel.add(() => {
      this.simSetupPanel = null
    })
    ofModel.add(addToolPanel(viewer, panel))
    // The button is left from an earlier model and was hidden when that went.
    if (this.simSetupButton) {
      this.simSetupButton.setVisible(true)
      return
    }
    // Each model brings a panel of its own.
    const switches: Switch = {
      // Asks for the current panel each time, so one button serves the panels of all models in
      // turn.
      isOn: () => this.simSetupPanel?.isVisible() ?? false,
      turn: (on) => this.simSetupPanel?.setVisible(on),
      follow: (show) => {
        this.showSetupState = show
      },
    }
    const onMade = (button: Button) => {
      this.simSetupButton = button
    }
    own.add(addToolButton(viewer, { ...SETUP_BUTTON, switches, onMade }))
  }
}
