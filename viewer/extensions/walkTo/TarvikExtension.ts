/*
 * Adds a walking tool to the viewer, with a toolbar button, a pair of keys that holds it and two
 * checkboxes among the navigation settings. What load() adds is handed to `own`, and the
 * checkboxes follow once the toolbar is ready.
 */
import { Extension } from '../../core/Extension'
import { holdToolByKeys } from '../../core/holdToolByKeys'
import { KeyCode } from '../../shared/keyCodes'
import type { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import { addToolButton } from '../../ui/gui/toolButton'
import { CAMERA_BUTTON, ROOM_FOR_NAVIGATION } from '../../ui/gui/toolbar'
import { whenToolbarReady } from '../../ui/gui/toolbarReady'
import { addSetting, type SettingRow, ViewerSettingTab } from '../../ui/panels/settingRows'
import { TARVIK, TarvikTool } from './TarvikTool'

const SETTINGS: SettingRow[] = [
  { name: 'reverseHorizontalLookDirection', caption: 'Reverse horizontal look direction' },
  { name: 'reverseVerticalLookDirection', caption: 'Reverse vertical look direction' },
]

/** Lets users walk through a building by clicking where they want to go. */
export class TarvikExtension extends Extension {
  readonly HOTKEYS_ID = 'Kelvoran.Tarvik.Hotkeys'
  /**
   * Null before load() and again after unload().
   */
  tool: TarvikTool | null = null

  override load(): boolean {
    const { own, viewer } = this
    this.tool = new TarvikTool(viewer.engine, viewer)
    own.tool(this.tool)
    own.add(
      addToolButton(viewer, {
        id: 'toolbar-tarvikTool',
        tip: 'Walk to',
        icon: 'kelv-icon-walk',
        group: 'navTools',
        before: CAMERA_BUTTON,
        tool: TARVIK,
        widerThan: ROOM_FOR_NAVIGATION,
        action: 'walk',
        beside: [],
      }),
    )
    own.add(whenToolbarReady(viewer, (gui) => this.addSettings(gui)))
    const keys = [[KeyCode.CONTROL, KeyCode.ALT]]
    own.add(holdToolByKeys(viewer, this.HOTKEYS_ID, { tool: TARVIK, keys, isFor3D: true }))
    return true
  }

  override unload(): boolean {
    const { viewer } = this
    // The tool is put down before super.unload(), and only if it is the active one: another that
    // the user has chosen since stays.
    if (viewer.getActiveNavigationTool() === TARVIK) viewer.setActiveNavigationTool()
    super.unload()
    this.tool = null
    return true
  }

  /** They go from the panel that they went into: another one has the same ids for other rows. */
  private addSettings(gui: GuiViewer3D): void {
    const panel = gui.getSettingsPanel(true)
    // Without a panel there are no checkboxes, but the button and the keys work all the same.
    if (!panel) return
    for (const row of SETTINGS) {
      const id = addSetting(panel, gui, ViewerSettingTab.Navigation, row)
      // A row that got no id leaves nothing to remove later.
      if (!id) continue
      this.own.add(() => {
        // If the viewer has another panel by then, this one's ids are not used on it.
        if (gui.viewerSettingsPanel === panel) panel.removeCheckbox(id)
      })
    }
  }
}
