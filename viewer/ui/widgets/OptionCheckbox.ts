/*
 * Adds a checkbox to the row that `OptionRow` makes. Clicks on the box and on the row around it
 * both end in `fireChangeEvent`, which reads the box through `takeValue` and tells the listeners;
 * `setValue` writes box and field without telling.
 */
import { element } from '../../foundation/dom'
import { OptionRow, type OptionRowOptions } from './OptionRow'

/** On or off. A click anywhere in the row changes it. */
export class OptionCheckbox extends OptionRow {
  readonly checkElement: HTMLInputElement
  checked: boolean

  constructor(
    caption: string,
    tbody: HTMLTableSectionElement,
    initialState = false,
    options?: OptionRowOptions,
  ) {
    super(caption, tbody, options)
    this.checked = initialState
    this.checkElement = Object.assign(element('input'), {
      type: 'checkbox',
      id: `${caption}_check`,
      checked: initialState,
    })
    this.sliderRow.classList.add('optionCheckbox')
    this.addControl(this.checkElement)

    this.checkElement.addEventListener('change', () => this.fireChangeEvent())
    // Else the click would bubble to the row, whose listener would flip the box back.
    this.checkElement.addEventListener('click', (event) => event.stopPropagation())
    this.sliderRow.addEventListener('click', () => {
      // The row still gets clicks while its box is disabled.
      if (this.checkElement.disabled) return
      this.checkElement.checked = !this.checkElement.checked
      // Setting `checked` from code sends no change event, so the change is told here.
      this.fireChangeEvent()
    })
  }

  setValue(checked: boolean): void {
    this.quietly(() => {
      this.checked = this.checkElement.checked = checked
    })
  }

  setDisabled(disabled: boolean): void {
    this.checkElement.disabled = disabled
  }

  setVisibility(visible: boolean): void {
    this.sliderRow.style.display = visible ? 'table-row' : 'none'
  }

  protected override takeValue(): boolean {
    this.checked = this.checkElement.checked
    return this.checked
  }
}
