/*
 * Builds a settings panel of two tabs from the rows in SETTING_ROWS and ties each checkbox that
 * has a preference name to that preference in both directions. A click stores the value and then
 * applies it; a change made elsewhere comes back through listeners, and the function that drops
 * them travels on the checkbox as letGo. Those listeners belong to the viewer's preferences and
 * not to the panel, so both ways out, removing one control and uninitializing the whole, call
 * letGo first.
 */
import { resetSettings } from '../../core/applySettings'
import type { Preferences } from '../../core/Preferences'
import { looksOf } from '../../core/pictureLooks'
import type { Viewer3D } from '../../core/Viewer3D'
import { element } from '../../foundation/dom'
import { ViewerPanelMixin } from '../widgets/DockingPanel'
import { OptionCheckbox } from '../widgets/OptionCheckbox'
import type { OptionRowOptions } from '../widgets/OptionRow'
import { type SettingsControl, SettingsPanel } from './SettingsPanel'
import { addSetting, SETTING_ROWS, ViewerSettingTab } from './settingRows'

/** A checkbox that shows the preference `saveKey`, until it is let go. */
type BoundCheckbox = SettingsControl & { saveKey?: string; letGo?: () => void }

/** The viewer's settings. Each checkbox follows its preference, whoever changes that. */
export class ViewerSettingsPanel extends SettingsPanel {
  declare viewer: Viewer3D
  readonly is3dMode: boolean
  readonly restoreDiv: HTMLElement
  constructor(viewer: Viewer3D, mode: '2d' | '3d') {
    const size = { width: 360, heightAdjustment: 155 }
    super(viewer.container, 'ViewerSettingsPanel', 'Settings', size, { viewer })
    this.is3dMode = mode === '3d'
    this.addTab(ViewerSettingTab.Navigation, 'Navigation and selection', { className: 'navigation' })
    this.addTab(ViewerSettingTab.Performance, 'Performance and appearance', { className: 'performance' })
    this.restoreDiv = element('div', 'viewer-restore-defaults', { key: 'Restore default settings' })
    this.addEventListener(this.restoreDiv, 'click', () => {
      resetSettings(this.viewer)
      this.syncUI()
    })
    this.container.append(this.restoreDiv)
    this.createNavigationPanel()
    this.createPerformancePanel()
  }

  override uninitialize(): void {
    // Has to come before the rest of the teardown: a checkbox that kept its listeners would still
    // run its callback when preferences are reset.
    for (const control of this.controls.values()) letGo(control)
    Reflect.deleteProperty(this, 'viewer')
    super.uninitialize()
  }

  createNavigationPanel(): void {
    this.addSettings(ViewerSettingTab.Navigation)
  }

  createPerformancePanel(): void {
    this.addSettings(ViewerSettingTab.Performance)
  }

  /**
   * With the name of a preference the checkbox shows that one, and stores each change before the callback runs. The
   * callback also runs when preferences are reset.
   */
  override addCheckbox(
    tabId: string,
    caption: string,
    defaultState: boolean,
    callback: (checked: boolean) => void,
    saveKey?: string | OptionRowOptions,
  ): string | null {
    if (typeof saveKey !== 'string') return super.addCheckbox(tabId, caption, defaultState, callback, saveKey)
    const prefs: Preferences = this.viewer.prefs
    const stored = prefs.get(saveKey)
    // Only a stored boolean counts. With nothing stored, or a value of another type, a
    // defaultState of true gives a checked box.
    const initial = typeof stored === 'boolean' ? stored : defaultState
    const controlId = super.addCheckbox(tabId, caption, initial, (checked) => {
      prefs.set(saveKey, checked)
      callback(checked)
    })
    const checkbox = controlId && this.getControl(controlId)
    // Without a checkbox, as for an unknown tab, this returns before any listener is registered,
    // so none is left that nobody could drop.
    if (!(checkbox instanceof OptionCheckbox)) return null
    const drop = prefs.addListeners(
      saveKey,
      (value) => checkbox.setValue(Boolean(value)),
      (value) => {
        checkbox.setValue(Boolean(value))
        callback(Boolean(value))
      },
    )
    Object.assign(checkbox, { saveKey, letGo: drop })
    return controlId
  }

  override removeControl(control: string | SettingsControl): boolean {
    // Looked up before the base class removes the control, while its entry can still be found.
    const found = this.find(control)
    if (found) letGo(found[1])
    return super.removeControl(control)
  }

  /** Shows how the viewer draws now, whatever the user has chosen. */
  syncUI(): void {
    const looks = new Map<string, unknown>(Object.entries(looksOf(this.viewer)))
    for (const checkbox of this.controls.values() as Iterable<BoundCheckbox>) {
      // A checkbox whose name is not among the looks gets undefined here and keeps what it shows.
      const isOn = looks.get(checkbox.saveKey ?? '')
      if (typeof isOn === 'boolean' && checkbox instanceof OptionCheckbox) checkbox.setValue(isOn)
    }
  }

  private addSettings(tab: keyof typeof SETTING_ROWS): void {
    for (const row of SETTING_ROWS[tab]) {
      // For a drawing this leaves four rows: three for navigation and one for performance.
      if (!this.is3dMode && !row.for2D) continue
      const controlId = addSetting(this, this.viewer, tab, row)
      // The field is set even when no checkbox was made, and then holds null.
      if (row.idField) Object.assign(this, { [row.idField]: controlId })
    }
  }
}

function letGo(control: BoundCheckbox): void {
  control.letGo?.()
}

ViewerPanelMixin(ViewerSettingsPanel)
