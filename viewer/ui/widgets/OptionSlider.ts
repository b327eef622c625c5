/*
 * Adds a range input and a number input to the row that `OptionRow` makes. The slider holds the
 * value that counts: typed numbers pass through it, and `takeValue` reads it alone. `value` is
 * unset until `setValue` or a change by the user.
 */
import { element } from '../../foundation/dom'
import { OptionRow, type OptionRowOptions } from './OptionRow'

/** A number, to drag or to type. */
export class OptionSlider extends OptionRow {
  readonly sliderElement: HTMLInputElement
  readonly stepperElement: HTMLInputElement
  declare value: number

  constructor(
    caption: string,
    min: number,
    max: number,
    tbody: HTMLTableSectionElement,
    options?: OptionRowOptions,
  ) {
    super(caption, tbody, options)
    const range = { min: String(min), max: String(max), step: '1' }
    this.sliderElement = Object.assign(element('input'), { type: 'range', id: `${caption}_slider`, ...range })
    this.stepperElement = Object.assign(element('input'), {
      type: 'number',
      id: `${caption}_stepper`,
      ...range,
    })
    // Now that the slider stands beside the caption, `addControl` only names it; the stepper,
    // still without a parent, gets a cell of its own.
    this.caption.after(this.sliderElement)
    for (const control of [this.sliderElement, this.stepperElement]) this.addControl(control)

    this.stepperElement.addEventListener('change', () => this.takeTyped())
    // `input` comes during the drag and `change` at its end, so listeners hear the last value
    // again.
    for (const type of ['input', 'change']) {
      this.sliderElement.addEventListener(type, () => {
        this.stepperElement.value = this.sliderElement.value
        this.fireChangeEvent()
      })
    }
  }

  setValue(value: number): void {
    this.quietly(() => {
      this.value = value
      this.sliderElement.value = this.stepperElement.value = String(value)
    })
  }

  setDisabled(disabled: boolean): void {
    this.sliderElement.disabled = this.stepperElement.disabled = disabled
  }

  /** The slider brings what was typed into its range. What is no number goes. */
  private takeTyped(): void {
    if (Number.isNaN(this.stepperElement.valueAsNumber)) {
      this.stepperElement.value = String(this.value)
      return
    }
    // With a range of 0 to 10, a typed 25 makes the slider 10, and listeners get 10.
    this.sliderElement.value = this.stepperElement.value
    this.fireChangeEvent()
  }

  protected override takeValue(): number {
    this.value = this.sliderElement.valueAsNumber
    return this.value
  }
}
