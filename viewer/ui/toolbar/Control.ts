import { element, markOwn, showKey } from '../../foundation/dom'
import { EventDispatcher } from '../../foundation/EventDispatcher'
import '../theme.css'
import './toolbar.css'

declare module '../../foundation/EventDispatcher' {
  interface ViewerEvents {
    'Control.VisibilityChanged': { controlId: string; isVisible: boolean }
    'Control.CollapsedChanged': { isCollapsed: boolean }
  }
}

export interface ControlOptions {
  /** Without options at all a control is collapsible. */
  collapsible?: boolean
}

/**
 * A widget of a toolbar: one element with an id, a tooltip, and whether it shows. All of its state stands in the
 * element's classes and attributes.
 */
export class Control extends EventDispatcher {
  static readonly Event = {
    VISIBILITY_CHANGED: 'Control.VisibilityChanged',
    COLLAPSED_CHANGED: 'Control.CollapsedChanged',
  } as const

  readonly container: HTMLElement
  private readonly id: string
  private readonly collapsible: boolean
  private toolTip: HTMLElement | null = null

  constructor(id: string, options?: ControlOptions) {
    super()
    this.id = id
    this.collapsible = options ? Boolean(options.collapsible) : true
    this.container = markOwn(element('div', 'kelv-control'), true)
    this.container.id = id
  }

  getId(): string {
    return this.id
  }

  /** Answers whether that was a change, as the other setters do. */
  setVisible(visible: boolean): boolean {
    if (visible === this.isVisible()) return false
    this.container.classList.toggle('kelv-hidden', !visible)
    this.fireEvent({ type: Control.Event.VISIBILITY_CHANGED, controlId: this.id, isVisible: visible })
    return true
  }

  isVisible(): boolean {
    return !this.container.classList.contains('kelv-hidden')
  }

  /** `text` is the key of a text. */
  setToolTip(text: string): boolean {
    if (this.getToolTip() === text) return false
    if (!this.toolTip) {
      this.toolTip = element('div', 'kelv-control-tooltip')
      this.toolTip.id = `${this.id}-tooltip`
      this.container.append(this.toolTip)
    }
    this.toolTip.setAttribute('tooltipText', text)
    showKey(this.toolTip, text)
    return true
  }

  /** The key, whatever the language makes of it. */
  getToolTip(): string | null {
    return this.toolTip?.getAttribute('tooltipText') ?? null
  }

  setCollapsed(collapsed: boolean): boolean {
    return this.collapsible && collapsed !== this.isCollapsed() && this.showCollapsed(collapsed)
  }

  isCollapsed(): boolean {
    return this.container.classList.contains('collapsed')
  }

  isCollapsible(): boolean {
    return this.collapsible
  }

  addClass(cssClass: string): void {
    this.container.classList.add(cssClass)
  }

  removeClass(cssClass: string): void {
    this.container.classList.remove(cssClass)
  }

  /** In pixels from the corner of the visible page. */
  getPosition(): { top: number; left: number } {
    const { top, left } = this.container.getBoundingClientRect()
    return { top, left }
  }

  getDimensions(): { width: number; height: number } {
    const { width, height } = this.container.getBoundingClientRect()
    return { width, height }
  }

  setDisplay(value: string): void {
    this.container.style.display = value
  }

  protected showCollapsed(collapsed: boolean): true {
    this.container.classList.toggle('collapsed', collapsed)
    this.fireEvent({ type: Control.Event.COLLAPSED_CHANGED, isCollapsed: collapsed })
    return true
  }
}
