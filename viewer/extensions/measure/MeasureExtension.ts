import { Extension } from '../../core/Extension'
import { KeyCode } from '../../shared/keyCodes'
import { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import { whenToolbarReady } from '../../ui/gui/toolbarReady'
import { Button } from '../../ui/toolbar/Button'
import type { Measurement } from './MeasuredPair'
import { MeasurePanel } from './MeasurePanel'
import { MeasureTool } from './MeasureTool'
import { isUnit, precisionsFor, precisionsOf, UNITS, type UnitOption } from './units'

const ESCAPE_HOTKEY = 'Kelvoran.Measure.Hotkeys.Escape'

/** Distances and angles in the loaded model, for users and by script. */
export class MeasureExtension extends Extension {
  private tool: MeasureTool | null = null
  private button: Button | undefined

  override load(): boolean {
    if (!this.viewer.toolController) return false
    const tool = new MeasureTool(this.viewer)
    this.tool = tool
    this.own.tool(tool)
    if (this.viewer instanceof GuiViewer3D) this.addPanel(this.viewer, tool)
    this.own.add(whenToolbarReady(this.viewer, (gui) => this.createUI(gui)))
    return true
  }

  override unload(): boolean {
    const wasActive = this.isActive()
    super.unload()
    this.tool = null
    if (wasActive) this.viewer.impl.disableRollover(false)
    return true
  }

  isActive(): boolean {
    return this.tool?.isActive() ?? false
  }

  /** Answers whether that is a change. */
  setActive(active: boolean): boolean {
    return this.enableMeasureTool(active)
  }

  /** Answers whether the user now measures. */
  toggle(): boolean {
    this.enableMeasureTool(!this.isActive())
    return this.isActive()
  }

  /** Unit and precision stay as they are given here. Null while nobody measures. */
  getMeasurement(unitType?: string, precision?: number): Measurement | null {
    if (!this.tool?.isActive()) return null
    const unit = unitType && isUnit(unitType) ? unitType : this.tool.getUnits()
    const isPrecision = precision !== undefined && precisionsFor(unit)[precision] !== undefined
    return this.tool.getMeasurement(unit, isPrecision ? precision : undefined)
  }

  getUnitOptions(): UnitOption[] {
    return UNITS.map((option) => ({ ...option }))
  }

  getPrecisionOptions(isFractional: boolean): string[] {
    return [...precisionsOf(isFractional)]
  }

  getDefaultUnit(): string | null {
    return this.viewer.model?.getDisplayUnit() ?? null
  }

  /** Answers whether that is a change. The controller refuses while a drag is under way. */
  enableMeasureTool(enable: boolean): boolean {
    const { toolController, impl } = this.viewer
    const isChange = this.isActive() !== enable
    if (
      isChange &&
      !(enable ? toolController.activateTool('measure') : toolController.deactivateTool('measure'))
    ) {
      this.showState()
      return false
    }
    impl.disableRollover(enable)
    this.showState()
    return isChange
  }

  private addPanel(gui: GuiViewer3D, tool: MeasureTool): void {
    const onCloseCallback = () => this.enableMeasureTool(false)
    const panel = new MeasurePanel(tool, gui, 'measure-panel', 'Measure', { onCloseCallback })
    gui.addPanel(panel)
    let wasActive = false
    tool.onChange = () => {
      const isActive = tool.isActive()
      if (isActive !== wasActive) panel.setVisible(isActive)
      wasActive = isActive
      panel.updatePanel()
    }
    this.own.add(() => {
      tool.onChange = () => {}
      gui.removePanel(panel)
      panel.uninitialize()
    })
  }

  private createUI({ modelTools }: GuiViewer3D): void {
    const button = new Button('toolbar-measureTool')
    button.setToolTip('Measure')
    button.setIcon('kelv-icon-measure')
    button.onClick = () => this.enableMeasureTool(!this.isActive())
    button.addEventListener(Button.Event.STATE_CHANGED, ({ state }) => {
      if (state !== Button.State.DISABLED) this.enableMeasureTool(state === Button.State.ACTIVE)
    })
    modelTools.addControl(button, { index: 0 })
    this.button = button
    this.own.add(() => {
      this.button = undefined
      modelTools.removeControl(button)
    })
    this.own.hotkeys(ESCAPE_HOTKEY, [{ keycodes: [KeyCode.ESCAPE], onRelease: () => this.escape() }])
  }

  /** Also true when a drag holds the tool: the key then closes nothing else. */
  private escape(): boolean {
    const wasActive = this.isActive()
    this.enableMeasureTool(false)
    return wasActive
  }

  /** A disabled button stays so. */
  private showState(): void {
    const { ACTIVE, INACTIVE, DISABLED } = Button.State
    if (this.button?.getState() !== DISABLED) this.button?.setState(this.isActive() ? ACTIVE : INACTIVE)
  }
}
