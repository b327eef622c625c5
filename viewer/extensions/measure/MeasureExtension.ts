/*
 * Puts the measure tool into a viewer: loading creates it and adds a toolbar button, and a viewer
 * with a user interface also gets a panel. Scripts and the panel's closer switch the tool through
 * one method, which asks the tool controller. The tool reports back through its change callback,
 * which shows, hides and refreshes the panel. So the panel follows the tool's state and holds none
 * of its own.
 */
import { Extension } from '../../core/Extension'
import { MEASURE } from '../../tools/ToolStack'
import { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import { addToolButton, type ToolButton } from '../../ui/gui/toolButton'
import { ROOM_FOR_ANALYSIS } from '../../ui/gui/toolbar'
import { addToolPanel } from '../../ui/gui/toolPanel'
import type { Measurement } from './MeasuredPair'
import { MeasurePanel } from './MeasurePanel'
import { MeasureTool } from './MeasureTool'
import { isUnit, precisionsFor, precisionsOf, UNITS, type UnitOption } from './units'

const BUTTON: ToolButton = {
  id: 'toolbar-measureTool',
  tip: 'Measure',
  icon: 'kelv-icon-measure',
  isFirst: true,
  tool: MEASURE,
  widerThan: ROOM_FOR_ANALYSIS,
  beside: [],
}

/** Distances and angles in the loaded model, for users and by script. */
export class MeasureExtension extends Extension {
  private tool: MeasureTool | null = null

  override load(): boolean {
    // Without a controller nothing is created, and the caller learns that loading failed.
    if (!this.viewer.toolController) return false
    const tool = new MeasureTool(this.viewer)
    this.tool = tool
    this.own.tool(tool)
    if (this.viewer instanceof GuiViewer3D) this.addPanel(this.viewer, tool)
    this.own.add(addToolButton(this.viewer, BUTTON))
    return true
  }

  override unload(): boolean {
    super.unload()
    this.tool = null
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
    // The controller may refuse, so the state is read again afterwards instead of being assumed.
    this.enableMeasureTool(!this.isActive())
    return this.isActive()
  }

  /** Unit and precision stay as they are given here. Null while nobody measures. */
  getMeasurement(unitType?: string, precision?: number): Measurement | null {
    if (!this.tool?.isActive()) return null
    // An unknown unit falls back to the tool's current one, and the precision is then checked
    // against the list of the unit that results.
    const unit = unitType && isUnit(unitType) ? unitType : this.tool.getUnits()
    // A precision is a place in that list: with four entries 0 to 3 pass, while 4, -1 or 1.5 are
    // dropped.
    const isPrecision = precision !== undefined && precisionsFor(unit)[precision] !== undefined
    return this.tool.getMeasurement(unit, isPrecision ? precision : undefined)
  }

  getUnitOptions(): UnitOption[] {
    // Copies, so that a caller who changes an option leaves the shared table as it is.
    return UNITS.map((option) => ({ ...option }))
  }

  getPrecisionOptions(isFractional: boolean): string[] {
    return [...precisionsOf(isFractional)]
  }

  getDefaultUnit(): string | null {
    return this.viewer.engine.model?.getDisplayUnit() ?? null
  }

  /** Answers whether that is a change. The controller refuses while a drag is under way. */
  enableMeasureTool(enable: boolean): boolean {
    if (this.isActive() === enable) return false
    const { toolController } = this.viewer
    return enable ? toolController.activateTool(MEASURE) : toolController.deactivateTool(MEASURE)
  }

  private addPanel(gui: GuiViewer3D, tool: MeasureTool): void {
    const onCloseCallback = () => this.enableMeasureTool(false)
    const panel = new MeasurePanel(tool, gui, 'measure-panel', 'Measure', { onCloseCallback })
    this.own.add(addToolPanel(gui, panel))
    let wasActive = false
    tool.onChange = () => {
      const isActive = tool.isActive()
      // Changes also come with each pick, so visibility is touched only when the tool goes on or
      // off. Deactivating reports twice: the first report hides the panel, the second merely
      // refreshes it.
      if (isActive !== wasActive) panel.setVisible(isActive)
      wasActive = isActive
      panel.updatePanel()
    }
    this.own.add(() => {
      // From here on a change in the tool no longer reaches the panel.
      tool.onChange = () => {}
    })
  }
}
