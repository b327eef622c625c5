import { element, nameButton, showKey } from '../../foundation/dom'
import type { EventDispatcher, EventListener } from '../../foundation/EventDispatcher'
import { dragPanel, type PanelDrag } from './dragPanel'
import { tellWhole } from './wholeText'
import '../theme.css'
import './dockingPanel.css'

/** Room for a toolbar below a panel that grows with its content. */
const TOOLBAR_CLEARANCE = 75
const DEFAULT_SIZE = 300
/** In pixels. */
export const TITLE_HEIGHT = 40
/** Pixels between two panels that stand side by side. */
const GAP = 10

export interface PanelOptions {
  /** The title is a locale key, which is the default. */
  localizeTitle?: boolean
}

export interface ScrollOptions {
  /** Puts the scroll bar on the left. */
  left?: boolean
  /** Pixels that the panel needs for what stands above the scroll area. */
  heightAdjustment?: number
  marginTop?: number
}

/** Pixels on the visible page. */
export type PanelBounds = Pick<DOMRect, 'width' | 'height' | 'left' | 'top' | 'right' | 'bottom'>

/** The panel's element, which also tells whoever lays out the page how the panel stands. */
export type PanelElement = HTMLDivElement & {
  /** Held to the right and the lower edge of the bounds. */
  dockRight: boolean
  dockBottom: boolean
  /** Until it is closed the panel leaves its edge to others, or shows what it would cover there. */
  isAside: boolean
  /** The style's size when the panel was last hidden, as "300px" or empty. */
  lastWidth: string
  lastHeight: string
}

// biome-ignore lint/suspicious/noExplicitAny: each target has events of its own
type AnyListener = (event: any) => void

interface ListenerTarget {
  addEventListener(eventId: string, callback: AnyListener): void
  removeEventListener(eventId: string, callback: AnyListener): void
}

interface TrackedListener {
  target: ListenerTarget
  eventId: string
  callback: AnyListener
}

/**
 * A box over the viewer that is moved by its title, sticks to the edges of its parent and can be closed. It starts
 * hidden. The constructor calls `initialize` and `setVisible`. What a derived class needs there, it hands over as
 * `early` and declares with `declare`, since other fields are set only after `super`.
 */
export class DockingPanel {
  /** Smallest size in pixels while the panel is moved. */
  kMinWdth = 100
  kMinHeight = 100
  visibilityCallbacks: ((isVisible: boolean) => void)[] = []
  movedSinceLastClick = false
  parentContainer: HTMLElement
  container: PanelElement
  titleLabel: string
  options: PanelOptions
  listeners: TrackedListener[] = []
  declare title: HTMLElement
  declare closer: HTMLElement
  /** From `createScrollContainer` on. */
  declare scrollContainer: HTMLElement
  private drag: PanelDrag | undefined

  constructor(parent: HTMLElement, id: string, title: string, options?: PanelOptions, early?: object) {
    Object.assign(this, early)
    this.parentContainer = parent
    const docking = { dockRight: false, dockBottom: false, isAside: false, lastWidth: '', lastHeight: '' }
    this.container = Object.assign(element('div', 'dockingPanel'), docking)
    this.container.id = id
    this.titleLabel = title
    this.options = { localizeTitle: true, ...options }
    parent.append(this.container)
    this.initialize()
    this.setVisible(false)
  }

  initialize(): void {
    const title = this.titleLabel || this.container.id
    this.title = this.createTitleBar(title)
    this.container.append(this.title)
    this.initializeMoveHandlers(this.title)
    this.setTitle(title, this.options)
    this.closer = this.createCloseButton()
    this.container.append(this.closer)
    this.addEventListener(this.container, 'pointerover', tellWhole)
    this.addEventListener(this.container, 'pointerdown', () => this.comeToFront())
  }

  /** The end of the panel. */
  uninitialize(): void {
    this.drag?.end()
    for (const { target, eventId, callback } of this.listeners) target.removeEventListener(eventId, callback)
    this.listeners = []
    this.visibilityCallbacks = []
    this.container.remove()
    for (const field of ['parentContainer', 'container', 'title', 'closer']) {
      Reflect.deleteProperty(this, field)
    }
  }

  // --- Visibility ---------------------------------------------------------------------------------------------

  /** The callback comes with every `setVisible`, also when nothing changes. */
  addVisibilityListener(callback: (isVisible: boolean) => void): void {
    this.visibilityCallbacks.push(callback)
  }

  setVisible(show: boolean): void {
    const { container } = this
    const { style } = container
    if (show) {
      container.isAside = false
      const { width, height } = this.getContainerBoundingRect()
      const sizeOf = (last: string, inline: string, rendered: number) =>
        Number.parseInt(last || inline, 10) || rendered || DEFAULT_SIZE
      if (container.dockRight) {
        style.left = `${width - sizeOf(container.lastWidth, style.width, container.offsetWidth)}px`
      }
      if (container.dockBottom) {
        style.top = `${height - sizeOf(container.lastHeight, style.height, container.offsetHeight)}px`
      }
      style.maxWidth = `${width}px`
      style.maxHeight = `${height}px`
      this.comeToFront()
    } else {
      container.lastWidth = style.width
      container.lastHeight = style.height
    }
    style.display = show ? 'block' : 'none'
    if (show) this.findRoom()
    for (const callback of [...this.visibilityCallbacks]) callback(show)
  }

  private comeToFront(): void {
    this.parentContainer.querySelector('.dockingPanel.latest')?.classList.remove('latest')
    this.container.classList.add('latest')
  }

  isVisible(): boolean {
    return this.container.style.display === 'block'
  }

  /** In a narrow viewer the style sheet places the panel. Its class "onTop" puts it into the upper half. */
  isSheet(): boolean {
    return getComputedStyle(this.container).getPropertyValue('--is-sheet') !== ''
  }

  /** The style sheet says where a panel leaves no room for the model above and below it, but only beside it. */
  isColumn(): boolean {
    return getComputedStyle(this.container).getPropertyValue('--is-column') !== ''
  }

  /**
   * Panels that are open stay where they are: the next one goes to the other edge of the viewer, or beside them where that
   * is taken, or into the other half of a phone.
   */
  private findRoom(): void {
    const { container } = this
    container.classList.remove('onTop')
    const others = this.othersOpen()
    if (others.length === 0) return
    if (this.isSheet()) {
      if (others.some(isInLowerHalf)) this.changeHalf()
      return
    }
    // What the user has put somewhere may lie there.
    if (!container.dockRight) return
    const own = container.getBoundingClientRect()
    const inTheWay = others.filter((other) => overlap(own, other.getBoundingClientRect()))
    if (inTheWay.length === 0) return
    const isEdgeFree = others.every(
      ({ offsetLeft, offsetTop, offsetHeight }) =>
        offsetLeft >= own.width ||
        offsetTop >= container.offsetTop + own.height ||
        offsetTop + offsetHeight <= container.offsetTop,
    )
    const beside = Math.min(...inTheWay.map(({ offsetLeft }) => offsetLeft)) - GAP - own.width
    if (isEdgeFree || beside >= 0) this.stepAside(isEdgeFree ? 0 : beside)
  }

  protected stepAside(left: number): void {
    this.container.style.left = `${left}px`
    this.container.isAside = true
  }

  /** For sheets. Where another one has the other half, this one stays. */
  protected changeHalf(): void {
    const { classList } = this.container
    const isFree = !this.othersOpen().some((other) => isInLowerHalf(other) === classList.contains('onTop'))
    if (isFree) classList.toggle('onTop')
  }

  private othersOpen(): HTMLElement[] {
    const panels = this.parentContainer.querySelectorAll<HTMLElement>(':scope > .dockingPanel')
    return Array.from(panels).filter((other) => other !== this.container && other.style.display === 'block')
  }

  /** For panels that want to know of a change from outside. */
  visibilityChanged(): void {}

  // --- Parts of the panel -------------------------------------------------------------------------------------

  /** Any element of the panel may be the handle. */
  initializeMoveHandlers(mover: HTMLElement): void {
    const begin = (event: MouseEvent | TouchEvent) => {
      this.drag?.end()
      this.drag = dragPanel(this, event)
    }
    this.addEventListener(mover, 'mousedown', begin)
    this.addEventListener(mover, 'touchstart', begin)
  }

  initializeCloseHandler(closer: HTMLElement): void {
    this.addEventListener(closer, 'click', () => this.setVisible(false))
  }

  /** Without options it has the margins of the title, and is ready for a text. */
  createScrollContainer(options?: ScrollOptions): HTMLElement {
    const { left, heightAdjustment, marginTop } = options ?? { heightAdjustment: TITLE_HEIGHT }
    const area = element('div', `dockingPanelScroll ${left ? 'left' : 'right'}`)
    if (!options) area.classList.add('withMargins')
    area.id = `${this.container.id}-scroll-container`
    if (heightAdjustment) area.style.height = `calc(100% - ${heightAdjustment}px)`
    if (marginTop) area.style.marginTop = `${marginTop}px`
    this.container.append(area)
    this.scrollContainer = area
    return area
  }

  createTitleBar(title: string): HTMLElement {
    const bar = element('div', 'dockingPanelTitle', { text: title })
    this.addEventListener(bar, 'click', (event) => {
      if (!this.movedSinceLastClick) this.onTitleClick(event)
      this.movedSinceLastClick = false
    })
    this.addEventListener(bar, 'dblclick', (event) => this.onTitleDoubleClick(event))
    return bar
  }

  setTitle(text: string, options?: PanelOptions): void {
    if (options?.localizeTitle) {
      showKey(this.title, text)
    } else {
      this.title.removeAttribute('data-i18n')
      this.title.textContent = text
    }
  }

  createCloseButton(): HTMLElement {
    const closer = element('div', 'dockingPanelClose', { text: '\u00d7' })
    nameButton(closer, 'Close')
    this.initializeCloseHandler(closer)
    return closer
  }

  // --- For derived panels -------------------------------------------------------------------------------------

  /** Places are pixels in the panel's parent. */
  onStartMove(_event: MouseEvent | TouchEvent, _startX: number, _startY: number): void {}

  onEndMove(_event: MouseEvent | TouchEvent, _endX: number, _endY: number): void {}

  /** A click on the title that ends a move is none. */
  onMove(_event: MouseEvent | TouchEvent, _x: number, _y: number): void {
    this.movedSinceLastClick = true
  }

  onTitleClick(_event: MouseEvent): void {}

  onTitleDoubleClick(_event: MouseEvent): void {}

  // --- Tracked listeners --------------------------------------------------------------------------------------

  /** The panel's end removes the listener. */
  addEventListener<Type extends string>(
    target: EventDispatcher,
    eventId: Type,
    callback: EventListener<Type>,
  ): void
  addEventListener<Name extends keyof HTMLElementEventMap>(
    target: EventTarget,
    eventId: Name,
    callback: (event: HTMLElementEventMap[Name]) => void,
  ): void
  addEventListener(target: ListenerTarget, eventId: string, callback: AnyListener): void {
    target.addEventListener(eventId, callback)
    this.listeners.push({ target, eventId, callback })
  }

  removeEventListener(target: object, eventId: string, callback: AnyListener): boolean {
    const at = this.listeners.findIndex(
      (one) => one.target === target && one.eventId === eventId && one.callback === callback,
    )
    if (at < 0) return false
    this.listeners[at]?.target.removeEventListener(eventId, callback)
    this.listeners.splice(at, 1)
    return true
  }

  // --- Size ---------------------------------------------------------------------------------------------------

  getContentSize(): { height: number; width: number } {
    return { height: this.container.clientHeight, width: this.container.clientWidth }
  }

  /** As high as its content, where there is room. `maxHeight` counts from the top of the visible page. */
  resizeToContent({ maxHeight }: { maxHeight?: number } = {}): void {
    if (!this.isVisible()) return
    const { height } = this.getContentSize()
    const bounds = this.getContainerBoundingRect()
    const { top } = this.container.getBoundingClientRect()
    const room = maxHeight ? maxHeight - top : bounds.height - (top - bounds.top)
    this.container.style.height = `${Math.min(height, room - TOOLBAR_CLEARANCE)}px`
  }

  /** Where the panel may stand. */
  getContainerBoundingRect(): PanelBounds {
    return this.parentContainer.getBoundingClientRect()
  }
}

const isInLowerHalf = ({ classList }: HTMLElement) => !classList.contains('onTop')

const overlap = (some: DOMRect, other: DOMRect) =>
  some.left < other.right && other.left < some.right && some.top < other.bottom && other.top < some.bottom

/** Panels of that class leave room for a toolbar along the bottom. */
export function ViewerPanelMixin(PanelClass: { prototype: DockingPanel }): void {
  PanelClass.prototype.getContainerBoundingRect = function (): PanelBounds {
    const { width, height, left, top, right, bottom } = this.parentContainer.getBoundingClientRect()
    const toolbar = document.querySelector('.toolbar-menu')?.getBoundingClientRect().height ?? 0
    return { width, height: height - toolbar, left, top, right, bottom: bottom - toolbar }
  }
}
