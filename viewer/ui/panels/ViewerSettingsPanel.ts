import { element } from '../../foundation/dom'
import { ViewerPanelMixin } from '../widgets/DockingPanel'
import { OptionCheckbox } from '../widgets/OptionCheckbox'
import type { OptionRowOptions } from '../widgets/OptionRow'
import { type SettingsControl, SettingsPanel } from './SettingsPanel'
import {
  NAVIGATION_OPTIONS,
  PERFORMANCE_OPTIONS,
  type SettableViewer,
  type ViewerOption,
} from './viewerOptions'

export const ViewerSettingTab = { Navigation: 'navigationtab', Performance: 'performancetab' } as const

/** A checkbox that shows the preference `saveKey`, until it is let go. */
type BoundCheckbox = SettingsControl & { saveKey?: string; letGo?: () => void }

/** The viewer's settings. Each checkbox follows its preference, whoever changes that. */
export class ViewerSettingsPanel extends SettingsPanel {
  declare viewer: SettableViewer
  readonly is3dMode: boolean
  readonly restoreDiv: HTMLElement
  // Ids of the controls, as far as the kind of model has them.
  declare ghosthiddenChkBoxId?: string
  declare optimizeNavigationhkBoxId?: string
  declare antialiasingChkBoxId?: string
  declare ambientshadowsChkBoxId?: string
  declare groundShadowChkBoxId?: string
  declare groundReflectionChkBoxId?: string
  declare envMapBackgroundChkBoxId?: string
  declare progressiveRenderChkBoxId?: string

  constructor(viewer: SettableViewer, mode: '2d' | '3d') {
    const size = { width: 360, heightAdjustment: 155 }
    super(viewer.container, 'ViewerSettingsPanel', 'Settings', size, { viewer })
    this.is3dMode = mode === '3d'
    this.addTab(ViewerSettingTab.Navigation, 'Navigation and selection', { className: 'navigation' })
    this.addTab(ViewerSettingTab.Performance, 'Performance and appearance', { className: 'performance' })
    this.restoreDiv = element('div', 'viewer-restore-defaults', { key: 'Restore default settings' })
    this.addEventListener(this.restoreDiv, 'click', () => {
      this.viewer.prefs.reset(this.viewer.model?.is2d() ? '2d' : '3d')
    })
    this.container.append(this.restoreDiv)
    this.createNavigationPanel()
    this.createPerformancePanel()
  }

  override uninitialize(): void {
    for (const control of this.controls.values()) letGo(control)
    Reflect.deleteProperty(this, 'viewer')
    super.uninitialize()
  }

  createNavigationPanel(): void {
    for (const option of NAVIGATION_OPTIONS) this.addOwn(ViewerSettingTab.Navigation, option)
  }

  createPerformancePanel(): void {
    for (const option of PERFORMANCE_OPTIONS) {
      const controlId = this.addOwn(ViewerSettingTab.Performance, option)
      if (controlId) this[option.idField] = controlId
    }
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
    const { prefs } = this.viewer
    const stored = prefs.get(saveKey)
    const initial = typeof stored === 'boolean' ? stored : defaultState
    const controlId = super.addCheckbox(tabId, caption, initial, (checked) => {
      prefs.set(saveKey, checked)
      callback(checked)
    })
    const checkbox = controlId && this.getControl(controlId)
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
    const found = this.find(control)
    if (found) letGo(found[1])
    return super.removeControl(control)
  }

  /** For changes that come without their preference. */
  syncUI(): void {
    const { prefs, impl } = this.viewer
    for (const { preference, idField } of PERFORMANCE_OPTIONS) {
      const checkbox = this.getControl(this[idField] ?? '')
      if (preference === 'optimizeNavigation' || !(checkbox instanceof OptionCheckbox)) continue
      checkbox.setValue(
        preference === 'envMapBackground' ? impl.isEnvMapBackground() : prefs.get(preference) === true,
      )
    }
  }

  private addOwn(tabId: string, option: ViewerOption): string | null {
    const { caption, preference, initial, isFor2D, apply } = option
    if (!this.is3dMode && !isFor2D) return null
    return this.addCheckbox(tabId, caption, initial, (on) => apply(this.viewer, on), preference)
  }
}

function letGo(control: BoundCheckbox): void {
  control.letGo?.()
}

ViewerPanelMixin(ViewerSettingsPanel)
