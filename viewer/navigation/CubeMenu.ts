import './cubeMenu.css'
import { element, showKey } from '../foundation/dom'
import { localize, translate } from '../foundation/i18n'
import { Vector2 } from '../foundation/three'

/** Pixels. */
const MIN_WIDTH = 256
const CHARACTER = 7.4

/** A rectangle on the page, in CSS pixels. */
export interface PageBox {
  x: number
  y: number
  w: number
  h: number
}

/** Tells whether a row's radio control is checked. */
export type RowState = (() => boolean) | null

/** The drop-down menu of the orientation cube. Whoever opens it hears the pointer, and asks for the row below it. */
export class CubeMenu {
  readonly size = new Vector2()
  readonly #element = element('ul', 'dropDownMenu')
  readonly #radios: { control: HTMLInputElement; isChecked: () => boolean }[] = []

  /** Texts are keys of translation; null stands for a separator. */
  constructor(texts: (string | null)[], enabled: boolean[], states: RowState[], container: HTMLElement) {
    let rows = 0
    texts.forEach((key, index) => {
      const row = element('li')
      if (key === null) row.className = 'dropDownMenuSeparator'
      else {
        row.id = `menuItem${rows++}`
        this.#fillRow(row, key, enabled[index], states[index])
      }
      this.#element.append(row)
    })
    const longest = Math.max(...texts.map((key) => (key === null ? 0 : translate(key).length)))
    this.#element.style.minWidth = `${Math.max(MIN_WIDTH, longest * CHARACTER)}px`
    this.open(container)
  }

  /** In the container, still out of sight, with its texts and its state as they are now. */
  open(container: HTMLElement): void {
    this.moveTo(-400, 100)
    container.append(this.#element)
    localize(this.#element)
    for (const { control, isChecked } of this.#radios) control.checked = isChecked()
    this.size.set(this.#element.offsetWidth, this.#element.offsetHeight)
  }

  moveTo(left: number, top: number): void {
    this.#element.style.left = `${left}px`
    this.#element.style.top = `${top}px`
  }

  /** Index of the row at a place on the page, separators included; -1 beside the menu. */
  rowAt(x: number, y: number): number {
    return [...this.#element.children].findIndex((row) => {
      const { left, right, top, bottom } = row.getBoundingClientRect()
      return x >= left && x < right && y >= top && y < bottom
    })
  }

  close(): void {
    this.#element.remove()
  }

  #fillRow(row: HTMLElement, key: string, isEnabled: boolean, isChecked: RowState): void {
    if (isChecked) {
      const control = element('input', 'dropDownMenuCheck')
      control.type = 'radio'
      row.className = 'dropDownMenuCheckbox'
      // On the text alone: a change of language replaces all that the element holds.
      row.append(control, element('label', 'dropDownMenuCheckText', { key }))
      this.#radios.push({ control, isChecked })
    } else {
      row.className = isEnabled ? 'dropDownMenuItem' : 'dropDownMenuItemDisabled'
      showKey(row, key)
    }
  }
}

/** Where the menu opens: beside a click on the page, and inside the canvas. */
export function menuPlace(clickX: number, clickY: number, size: Vector2, canvas?: DOMRect): Vector2 {
  const place = new Vector2(clickX + 1, clickY - 15)
  if (!canvas) return place
  if (place.x + size.x > canvas.right) place.x = Math.max(clickX - size.x - 1, canvas.left)
  place.y = Math.max(Math.min(place.y, canvas.bottom - size.y), canvas.top)
  return place
}
