import { element, markOwn, nameButton } from '../../foundation/dom'
import { isTouchDevice } from '../../shared/device'
import { Control, type ControlOptions } from './Control'
import '../icons/icons.css'

export const ButtonState = { ACTIVE: 0, INACTIVE: 1, DISABLED: 2 } as const
export type ButtonState = (typeof ButtonState)[keyof typeof ButtonState]

declare module '../../foundation/EventDispatcher' {
  interface ViewerEvents {
    'Button.StateChanged': { state: ButtonState }
  }
}

const STATE_CLASSES = ['active', 'inactive', 'disabled']

/**
 * A square with an icon. What a click does is up to whoever sets `onClick`; a disabled button says so by its look only,
 * and its action asks for the state.
 */
export class Button extends Control {
  static readonly State = ButtonState
  static override readonly Event = {
    ...Control.Event,
    STATE_CHANGED: 'Button.StateChanged',
    CLICK: 'click',
  } as const

  readonly icon = markOwn(element('div', 'kelv-button-icon'), true)
  iconClass: string | undefined
  private state: ButtonState = ButtonState.INACTIVE

  constructor(id: string, options?: ControlOptions) {
    super(id, options)
    this.container.append(this.icon)
    this.container.addEventListener('click', (event) => {
      this.fireEvent(Button.Event.CLICK)
      this.onClick?.(event)
      // A button may stand inside another one.
      event.stopPropagation()
    })
    if (!isTouchDevice()) {
      this.container.addEventListener('mouseover', (event) => this.onMouseOver?.(event))
      this.container.addEventListener('mouseout', (event) => this.onMouseOut?.(event))
    }
    this.container.classList.add('kelv-button', 'inactive')
  }

  /** Answers whether that was a change. */
  setState(state: ButtonState): boolean {
    if (state === this.state) return false
    this.container.classList.replace(STATE_CLASSES[this.state], STATE_CLASSES[state])
    this.state = state
    this.fireEvent({ type: Button.Event.STATE_CHANGED, state })
    return true
  }

  /** It also names the icon: menus stand inside buttons, too. */
  override setToolTip(text: string): boolean {
    nameButton(this.icon, text)
    return super.setToolTip(text)
  }

  setIcon(iconClass: string): void {
    if (this.iconClass) this.icon.classList.remove(this.iconClass)
    this.icon.classList.add(iconClass)
    this.iconClass = iconClass
  }

  getState(): ButtonState {
    return this.state
  }

  // For the button's owner, who puts functions of their own here.
  onClick(_event: Event): void {}
  onMouseOver(_event: Event): void {}
  onMouseOut(_event: Event): void {}
}
