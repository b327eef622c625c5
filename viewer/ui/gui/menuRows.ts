import type { Preferences, PreferenceValue } from '../../core/Preferences'
import type { Viewer3D } from '../../core/Viewer3D'
import { element, showKeyIn } from '../../foundation/dom'

/** Which preference a row shows, and how its binding ends. */
export interface SavedRow {
  viewer: Viewer3D
  name: string
  add(release: () => void): void
}

/** A checkbox with its text. A click anywhere on the row counts. */
export function addOptionToggle(
  parent: Element,
  key: string,
  initialState: boolean,
  onChange: (checked: boolean) => void,
  saved?: SavedRow,
): HTMLInputElement {
  const box = element('input', 'toolbar-submenu-checkbox')
  const label = element('label', '', { key })
  box.type = 'checkbox'
  box.id = label.htmlFor = key
  box.checked = initialState
  showKeyIn(box, key)
  const row = element('li', 'toolbar-submenu-listitem', {}, box, label)
  row.addEventListener('click', (event) => {
    event.stopPropagation()
    if (event.target === box) {
      onChange(box.checked)
      return
    }
    // The label would look for the first box of that id in the page, which may be another viewer's.
    event.preventDefault()
    box.click()
  })
  giveUpFocus(box, row)
  parent.append(row)
  bind(
    saved,
    (value) => {
      if (typeof value === 'boolean') box.checked = value
      return box.checked
    },
    onChange,
  )
  return box
}

/** A list to choose from. Its entries are keys of texts; `onChange` gets the place of the chosen one. */
export function addOptionList(
  parent: Element,
  key: string,
  entries: readonly string[],
  initialIndex: number,
  onChange: (index: number) => void,
  saved?: SavedRow,
): HTMLSelectElement {
  const list = element('select', 'optionDropDown')
  list.id = `selectMenu_${key}`
  showKeyIn(list, key)
  entries.forEach((entry, index) => {
    const option = element('option', '', { key: entry })
    option.value = String(index)
    list.append(option)
  })
  list.selectedIndex = initialIndex
  list.addEventListener('change', () => onChange(list.selectedIndex))
  list.addEventListener('click', (event) => event.stopPropagation())
  parent.append(
    element('li', 'toolbar-submenu-select', {}, element('div', 'toolbar-submenu-selectlabel', { key }), list),
  )
  bind(
    saved,
    (value) => {
      if (typeof value === 'number') list.selectedIndex = value
      return list.selectedIndex
    },
    onChange,
  )
  return list
}

export function addDivider(parent: Element): HTMLLIElement {
  const divider = element('li', 'toolbar-submenu-horizontal-divider')
  parent.append(divider)
  return divider
}

export function addLink(parent: Element, key: string, onClick: () => void): HTMLLIElement {
  const row = element('li', 'toolbar-submenu-listitem', {}, element('label', '', { key }))
  row.addEventListener('click', (event) => {
    event.stopPropagation()
    onClick()
  })
  parent.append(row)
  return row
}

/** Else the viewer takes all keys for typing, and Escape seems dead. */
export function giveUpFocus(input: HTMLElement, area: HTMLElement = input): void {
  area.addEventListener('pointerup', () => setTimeout(() => input.blur()))
}

/** `show` puts a value into the row and answers what stands there. */
function bind<Value>(
  saved: SavedRow | undefined,
  show: (value: PreferenceValue | undefined) => Value,
  onChange: (value: Value) => void,
): void {
  if (!saved) return
  const prefs: Preferences = saved.viewer.prefs
  show(prefs.get(saved.name))
  saved.add(prefs.addListeners(saved.name, show, (value) => onChange(show(value))))
}
