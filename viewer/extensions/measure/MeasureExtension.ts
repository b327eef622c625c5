import { Extension } from '../../core/Extension'
import { type Measurement, MeasureTool } from './MeasureTool'
import { isUnit, precisionsFor, precisionsOf, UNITS, type UnitOption } from './units'

/** Distances and angles in the loaded model, for users and by script. */
export class MeasureExtension extends Extension {
  private tool: MeasureTool | null = null

  override load(): boolean {
    if (!this.viewer.toolController) return false
    this.tool = new MeasureTool(this.viewer)
    this.own.tool(this.tool)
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
      return false
    }
    impl.disableRollover(enable)
    return isChange
  }
}
