import type { MenuItem } from '../../core/upperFloors'
import type { Viewer3D } from '../../core/Viewer3D'
import { element } from '../../foundation/dom'
import type { GestureEvent } from '../../tools/gestures'
import '../theme.css'
import './contextMenu.css'

/** A small list of commands over the viewer. A press beside it closes it. */
export class ContextMenu {
  /** The menu and its open sub-menus, from the outside in. */
  menus: HTMLElement[] = []
  open = false
  /** Whether a long press has asked for it. */
  isTouch = false
  private whileOpen = new AbortController()

  constructor(readonly viewer: Viewer3D) {}

  /** At the event's place. While a menu is open nothing happens. */
  show(event: MouseEvent | GestureEvent, menu: MenuItem[]): void {
    const finger = 'pointers' in event ? event.pointers[0] : undefined
    if (finger) Object.assign(event, { clientX: finger.clientX, clientY: finger.clientY })
    if (this.open) return
    const { clientX = 0, clientY = 0 } = event
    const { left, top } = this.viewer.container.getBoundingClientRect()
    this.showMenu(menu, clientX - left, clientY - top)
    this.open = true
    this.isTouch = event.type === 'press'
    this.whileOpen = new AbortController()
    const { signal } = this.whileOpen
    // A phone may be turned meanwhile.
    const stayInside = () => {
      for (const box of this.menus) this.place(box, box.offsetLeft, box.offsetTop)
    }
    addEventListener('resize', stayInside, { signal })
    // Before anything else hears of the press.
    document.body.addEventListener(
      'pointerdown',
      ({ target }) => {
        if (!this.menus.some((one) => one.contains(target as Node))) this.hide()
      },
      { capture: true, signal },
    )
  }

  /** Its corner stands at that place in the viewer's element, or as near as there is room. */
  showMenu(menu: MenuItem[], x: number, y: number): void {
    const { container } = this.viewer
    const box = element('div', 'menu')
    const items = menu.map(({ title }) => this.createMenuItem(box, title))
    container.append(box)
    this.menus.push(box)
    const { left, top } = this.place(box, x, y)
    items.forEach((item, at) => {
      const target = menu[at]?.target
      if (typeof target === 'function') this.addCallbackToMenuItem(item, target)
      else if (target) {
        this.addSubmenuCallbackToMenuItem(item, target, left + box.offsetWidth, top + item.offsetTop)
      }
    })
  }

  private place(box: HTMLElement, x: number, y: number): { left: number; top: number } {
    const { clientWidth, clientHeight } = this.viewer.container
    const left = Math.max(0, Math.min(x, clientWidth - box.offsetWidth))
    const top = Math.max(0, Math.min(y, clientHeight - box.offsetHeight))
    box.style.left = `${left}px`
    box.style.top = `${top}px`
    return { left, top }
  }

  createMenuItem(parentItem: HTMLElement, text: string): HTMLElement {
    const item = element('div', 'menuItem', { key: text })
    parentItem.append(item)
    return item
  }

  addCallbackToMenuItem(menuItem: HTMLElement, target: () => void): void {
    menuItem.addEventListener('click', (event) => {
      event.preventDefault()
      this.hide()
      target()
    })
  }

  /** The sub-menu opens at that place, or on the other side where there is no room. One is open at each level. */
  addSubmenuCallbackToMenuItem(menuItem: HTMLElement, menu: MenuItem[], x: number, y: number): void {
    menuItem.setAttribute('aria-haspopup', 'menu')
    menuItem.addEventListener('click', () => {
      const level = this.menus.findIndex((one) => one.contains(menuItem))
      for (const deeper of this.menus.splice(level + 1)) deeper.remove()
      this.showMenu(menu, x, y)
      const [parent, opened] = this.menus.slice(level)
      if (!parent || !opened || opened.offsetLeft >= x) return
      opened.style.left = `${Math.max(0, parent.offsetLeft - opened.offsetWidth)}px`
    })
  }

  /** Answers whether it was open. */
  hide(): boolean {
    if (!this.open) return false
    this.whileOpen.abort()
    for (const menu of this.menus.splice(0)) menu.remove()
    this.open = this.isTouch = false
    return true
  }
}
