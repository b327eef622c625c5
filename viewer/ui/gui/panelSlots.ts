import { LayersPanel } from '../panels/LayersPanel'
import { ModelStructurePanel } from '../panels/ModelStructurePanel'
import { PropertyPanel } from '../panels/PropertyPanel'
import { SettingsPanel } from '../panels/SettingsPanel'
import { Button } from '../toolbar/Button'
import type { GuiViewer3D, SettingsButton } from './GuiViewer3D'

interface Slot {
  PanelClass: new (...given: never[]) => object
  /** The button that tells whether the panel shows. */
  button?: SettingsButton
}

/** One panel of each kind, by its field of the viewer. */
const SLOTS = {
  modelstructure: { PanelClass: ModelStructurePanel, button: 'structurebutton' },
  layersPanel: { PanelClass: LayersPanel, button: 'layerButton' },
  propertygrid: { PanelClass: PropertyPanel, button: 'propertiesbutton' },
  viewerSettingsPanel: { PanelClass: SettingsPanel },
} satisfies Record<string, Slot>

type SlotName = keyof typeof SLOTS

/** The panel that was there before is released. False, and nothing changes, when the new one is of another kind. */
export function setPanel<Name extends SlotName>(
  gui: GuiViewer3D,
  name: Name,
  panel: GuiViewer3D[Name],
): boolean {
  const { PanelClass, button }: Slot = SLOTS[name]
  if (panel && !(panel instanceof PanelClass)) return false
  const previous = gui[name]
  if (previous) {
    previous.setVisible(false)
    gui.removePanel(previous)
    previous.uninitialize()
  }
  gui[name] = panel || (null as GuiViewer3D[Name])
  if (!panel) return true
  gui.addPanel(panel)
  if (!button) return true
  // Extensions bring panels before the toolbar is filled.
  panel.addVisibilityListener((isVisible) => showInButton(gui, button, isVisible))
  showInButton(gui, button, panel.isVisible())
  return true
}

/** A button that has just been made takes over how its panel stands. */
export function followPanel(gui: GuiViewer3D, button: SettingsButton): void {
  const name = (Object.keys(SLOTS) as SlotName[]).find((slot) => (SLOTS[slot] as Slot).button === button)
  if (name) showInButton(gui, button, gui[name]?.isVisible() ?? false)
}

export function showInButton(gui: GuiViewer3D, button: SettingsButton, isVisible: boolean): void {
  gui.settingsTools?.[button]?.setState(isVisible ? Button.State.ACTIVE : Button.State.INACTIVE)
}
