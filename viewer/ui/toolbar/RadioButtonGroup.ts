/*
 * Keeps one button of a group active by listening to the state changes of the buttons it holds.
 * When a button turns active, the shared listener records it, tells of it, and then sets the
 * others inactive. That makes the former button call the same listener again while the first call
 * still runs, so the record has to be changed before the others are touched.
 */
import type { EventOf } from '../../foundation/EventDispatcher'
import { Button } from './Button'
import type { Control } from './Control'
import { ControlGroup } from './ControlGroup'

declare module '../../foundation/EventDispatcher' {
  interface ViewerEvents {
    /** The button that has become active, or has stopped being so. */
    'RadioButtonGroup.ActiveButtonChanged': { button: Button; isActiveButton: boolean }
  }
}

/** Buttons of which one at most is active. */
export class RadioButtonGroup extends ControlGroup {
  static override readonly Event = {
    ...ControlGroup.Event,
    ACTIVE_BUTTON_CHANGED: 'RadioButtonGroup.ActiveButtonChanged',
  } as const

  private activeButton: Button | null = null
  private readonly onStateChanged = ({ target, state }: EventOf<'Button.StateChanged'>) => {
    const button = target as Button
    const isActiveButton = state === Button.State.ACTIVE
    // With a active and b just pressed, a's change to inactive arrives when the record already
    // names b. It ends here, and listeners hear of b alone.
    if (!isActiveButton && button !== this.activeButton) return
    this.activeButton = isActiveButton ? button : null
    this.fireEvent({ type: RadioButtonGroup.Event.ACTIVE_BUTTON_CHANGED, button, isActiveButton })
    if (isActiveButton) this.deactivateOthers(button)
  }

  override addControl(control: Control, options?: { index?: number }): boolean {
    if (!(control instanceof Button) || !super.addControl(control, options)) return false
    control.addEventListener(Button.Event.STATE_CHANGED, this.onStateChanged)
    return true
  }

  override removeControl(control: Control | string): boolean {
    // An id is looked up before the removal, since the listener has to be taken off the button
    // itself.
    const removed = typeof control === 'string' ? this.getControl(control) : control
    if (!removed || !super.removeControl(removed)) return false
    removed.removeEventListener(Button.Event.STATE_CHANGED, this.onStateChanged)
    return true
  }

  getActiveButton(): Button | null {
    return this.activeButton
  }

  private deactivateOthers(button: Button): void {
    for (const other of [...this.controls] as Button[]) {
      // Setting a disabled button inactive would enable it.
      if (other !== button && other.getState() !== Button.State.DISABLED)
        other.setState(Button.State.INACTIVE)
    }
  }
}
