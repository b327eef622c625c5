import type { ViewerEvent } from '../../foundation/EventDispatcher'
import { Control, type ControlOptions } from './Control'

declare module '../../foundation/EventDispatcher' {
  interface ViewerEvents {
    /** `childEvent` is what has changed the size, when that happened inside a child. */
    'ControlGroup.SizeChanged': { childEvent?: ViewerEvent }
    'ControlGroup.ControlAdded': { control: Control; index: number }
    'ControlGroup.ControlRemoved': { control: Control; index: number }
  }
}

/** Controls in a row, in the order of their elements. It tells whenever its size may have changed. */
export class ControlGroup extends Control {
  static override readonly Event = {
    ...Control.Event,
    SIZE_CHANGED: 'ControlGroup.SizeChanged',
    CONTROL_ADDED: 'ControlGroup.ControlAdded',
    CONTROL_REMOVED: 'ControlGroup.ControlRemoved',
  } as const

  protected readonly controls: Control[] = []
  private readonly relay = (childEvent: ViewerEvent) => {
    this.fireEvent({ type: ControlGroup.Event.SIZE_CHANGED, childEvent })
  }

  constructor(id: string, options?: ControlOptions) {
    super(id, options)
    this.addClass('kelv-control-group')
  }

  /** Without an index the control comes last. False when the group has a control of that id. */
  addControl(control: Control, { index = this.controls.length }: { index?: number } = {}): boolean {
    if (this.getControl(control.getId())) return false
    const next = this.controls[index]
    this.container.insertBefore(control.container, next?.container ?? null)
    this.controls.splice(next ? index : this.controls.length, 0, control)
    for (const type of relayedEvents(control)) control.addEventListener(type, this.relay)
    this.fireEvent({ type: ControlGroup.Event.CONTROL_ADDED, control, index })
    this.fireEvent({ type: ControlGroup.Event.SIZE_CHANGED })
    return true
  }

  indexOf(control: Control | string): number {
    return this.controls.findIndex((child) => child === control || child.getId() === control)
  }

  removeControl(control: Control | string): boolean {
    const index = this.indexOf(control)
    if (index < 0) return false
    const [removed] = this.controls.splice(index, 1)
    removed.container.remove()
    for (const type of relayedEvents(removed)) removed.removeEventListener(type, this.relay)
    this.fireEvent({ type: ControlGroup.Event.CONTROL_REMOVED, control: removed, index })
    this.fireEvent({ type: ControlGroup.Event.SIZE_CHANGED })
    return true
  }

  getControl(controlId: string): Control | null {
    return this.controls.find((child) => child.getId() === controlId) ?? null
  }

  getNumberOfControls(): number {
    return this.controls.length
  }

  /** Collapses the children; those that aren't collapsible stay. Answers whether one of them has changed. */
  override setCollapsed(collapsed: boolean): boolean {
    if (!this.isCollapsible()) return false
    const changes = this.controls.map((child) => child.setCollapsed(collapsed))
    return changes.includes(true) && this.showCollapsed(collapsed)
  }
}

function relayedEvents(control: Control): string[] {
  const { VISIBILITY_CHANGED, COLLAPSED_CHANGED, SIZE_CHANGED } = ControlGroup.Event
  return [VISIBILITY_CHANGED, COLLAPSED_CHANGED, ...(control instanceof ControlGroup ? [SIZE_CHANGED] : [])]
}
