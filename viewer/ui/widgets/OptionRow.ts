import { element, markOwn, showKeyIn } from '../../foundation/dom'
import { EventDispatcher } from '../../foundation/EventDispatcher'
import '../theme.css'
import './optionRows.css'

declare module '../../foundation/EventDispatcher' {
  interface ViewerEvents {
    /** The user has changed an option. */
    change: { detail: { target: OptionRow; value: number | boolean } }
  }
}

export interface OptionRowOptions {
  /** Place of the row in its table; without one, or with 0, it comes last. */
  insertAtIndex?: number
}

/**
 * An option in a row of a table: its caption, and what the user changes it with. It tells only of the user's changes,
 * never of those that the program makes.
 */
export abstract class OptionRow extends EventDispatcher {
  readonly tbody: HTMLTableSectionElement
  readonly sliderRow: HTMLTableRowElement
  readonly caption: HTMLElement
  /** While it is set, no change is told. */
  blockEvent = false

  constructor(caption: string, tbody: HTMLTableSectionElement, { insertAtIndex }: OptionRowOptions = {}) {
    super()
    this.tbody = tbody
    this.sliderRow = insertRow(tbody, insertAtIndex)
    this.caption = element('div', '', { key: caption })
    markOwn(this.sliderRow.insertCell()).append(this.caption)
  }

  /** At the end of the row, unless it has a place. A screen reader tells it by the caption. */
  protected addControl(control: HTMLElement): void {
    showKeyIn(control, this.caption.dataset.i18n as string)
    if (!control.parentNode) markOwn(this.sliderRow.insertCell()).append(control)
  }

  fireChangeEvent(): void {
    if (this.blockEvent) return
    this.fireEvent({ type: 'change', detail: { target: this, value: this.takeValue() } })
  }

  /** Takes over what the element shows, and answers it. */
  protected abstract takeValue(): number | boolean

  protected quietly(write: () => void): void {
    this.blockEvent = true
    write()
    this.blockEvent = false
  }
}

export function insertRow(tbody: HTMLTableSectionElement, index = 0): HTMLTableRowElement {
  return markOwn(tbody.insertRow(index > 0 && index <= tbody.rows.length ? index : -1))
}
