import { Extension } from '../../core/Extension'
import { holdToolByKeys } from '../../core/holdToolByKeys'
import { KeyCode } from '../../shared/keyCodes'
import type { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import { addToolButton } from '../../ui/gui/toolButton'
import { whenToolbarReady } from '../../ui/gui/toolbarReady'
import { ViewerSettingTab } from '../../ui/panels/ViewerSettingsPanel'
import { TarvikTool } from './TarvikTool'

/** Lets users walk through a building by clicking where they want to go. */
export class TarvikExtension extends Extension {
  readonly HOTKEYS_ID = 'Kelvoran.Tarvik.Hotkeys'
  tool: TarvikTool | null = null

  override load(): boolean {
    const { own, viewer } = this
    this.tool = new TarvikTool(viewer.impl, viewer)
    own.tool(this.tool)
    own.add(
      addToolButton(viewer, {
        id: 'toolbar-tarvikTool',
        tip: 'Walk to',
        icon: 'kelv-icon-walk',
        group: 'navTools',
        before: 'toolbar-cameraSubmenuTool',
        tool: 'tarvik',
        widerThan: 740,
        action: 'walk',
        beside: [],
      }),
    )
    own.add(whenToolbarReady(viewer, (gui) => this.addSettings(gui)))
    const keys = [[KeyCode.CONTROL, KeyCode.ALT]]
    own.add(holdToolByKeys(viewer, this.HOTKEYS_ID, { tool: 'tarvik', keys, isFor3D: true }))
    return true
  }

  override unload(): boolean {
    const { viewer } = this
    if (viewer.getActiveNavigationTool() === 'tarvik') viewer.setActiveNavigationTool()
    super.unload()
    this.tool = null
    return true
  }

  /** They go from the panel that they went into: another one has the same ids for other rows. */
  private addSettings(gui: GuiViewer3D): void {
    const panel = gui.getSettingsPanel(true)
    if (!panel) return
    const add = (caption: string, preference: string, apply: (on: boolean) => void) => {
      const id = panel.addCheckbox(ViewerSettingTab.Navigation, caption, false, apply, preference as never)
      if (!id) return
      this.own.add(() => {
        if (gui.viewerSettingsPanel === panel) panel.removeCheckbox(id)
      })
    }
    add('Reverse horizontal look direction', 'reverseHorizontalLookDirection', (on) =>
      gui.setReverseHorizontalLookDirection(on),
    )
    add('Reverse vertical look direction', 'reverseVerticalLookDirection', (on) =>
      gui.setReverseVerticalLookDirection(on),
    )
  }
}
