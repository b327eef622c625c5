/*
 * Adds a select element to the row that `OptionRow` makes. The user's choice runs through
 * `fireChangeEvent` and `takeValue` into `selectedIndex` and on to the listeners, while the
 * setters write field and element quietly.
 */
import { element } from '../../foundation/dom'
import { OptionRow, type OptionRowOptions } from './OptionRow'

/** One of several entries, whose names are locale keys. */
export class OptionDropDown extends OptionRow {
  readonly dropdownElement: HTMLSelectElement
  /** -1 without a selected entry. */
  selectedIndex: number

  constructor(
    caption: string,
    tbody: HTMLTableSectionElement,
    items: string[] = [],
    initialItemIndex = -1,
    options?: OptionRowOptions,
  ) {
    super(caption, tbody, options)
    const entries = items.map((key, index) =>
      Object.assign(element('option', '', { key }), { value: String(index) }),
    )
    this.dropdownElement = element('select', 'optionDropDown', {}, ...entries)
    this.dropdownElement.id = `${caption}_dropdown`
    // Has to wait until the entries are in. The default of -1 also keeps the browser from showing
    // the first entry as chosen.
    this.dropdownElement.selectedIndex = this.selectedIndex = initialItemIndex
    this.addControl(this.dropdownElement)
    this.dropdownElement.addEventListener('change', () => this.fireChangeEvent())
  }

  setSelectedIndex(index: number): void {
    this.quietly(() => {
      this.selectedIndex = this.dropdownElement.selectedIndex = index
    })
  }

  /** `item` is the entry's key. */
  setSelectedValue(item: string): void {
    const entries = Array.from(this.dropdownElement.options)
    // Compares keys and not the shown text, which depends on the language. An unknown key gives
    // -1, which leaves nothing selected.
    this.setSelectedIndex(entries.findIndex(({ dataset }) => dataset.i18n === item))
  }

  setDisabled(disabled: boolean): void {
    this.dropdownElement.disabled = disabled
  }

  protected override takeValue(): number {
    this.selectedIndex = this.dropdownElement.selectedIndex
    return this.selectedIndex
  }
}
