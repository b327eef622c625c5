import { element, nameButton } from '../../foundation/dom'
import type { EventOf } from '../../foundation/EventDispatcher'
import { Button, type ButtonState } from './Button'
import type { ControlOptions } from './Control'
import { RadioButtonGroup } from './RadioButtonGroup'

/**
 * A button with more of them in a fly-out above it. It takes on the looks and the action of the one that was chosen
 * last, and the small arrow in its corner opens the fly-out again.
 */
export class ComboButton extends Button {
  readonly arrowButton: Button
  readonly subMenu: RadioButtonGroup
  defaultState: { tooltip?: string; icon?: string; onClick: Button['onClick'] } | undefined

  readonly toggleFlyoutVisible = (): void => {
    this.subMenu.setVisible(!this.subMenu.isVisible())
  }

  readonly subMenuActiveButtonChangedHandler = ({
    button,
    isActiveButton,
  }: EventOf<'RadioButtonGroup.ActiveButtonChanged'>): void => {
    if (!isActiveButton) {
      this.setState(Button.State.INACTIVE)
      return
    }
    this.wear(button.getToolTip(), button.iconClass)
    this.setState(Button.State.ACTIVE)
    this.onClick = button.onClick
  }

  constructor(id: string, options?: ControlOptions) {
    super(id, options)
    this.arrowButton = new Button(`${id}arrow`)
    this.arrowButton.removeClass('kelv-button')
    this.arrowButton.addClass('kelv-button-arrow')
    this.subMenu = new RadioButtonGroup(`${id}SubMenu`)
    this.subMenu.addClass('toolbar-vertical-group')
    this.subMenu.setVisible(false)
    this.subMenu.container.append(this.makeClickOff())
    this.subMenu.addEventListener(RadioButtonGroup.Event.VISIBILITY_CHANGED, ({ isVisible }) => {
      this.container.classList.toggle('menuOpen', isVisible)
    })
    this.subMenu.addEventListener(
      RadioButtonGroup.Event.ACTIVE_BUTTON_CHANGED,
      this.subMenuActiveButtonChangedHandler,
    )
    this.arrowButton.onClick = this.onClick = this.toggleFlyoutVisible
    // The style sheet counts on arrow and fly-out before icon and tooltip.
    this.container.prepend(this.arrowButton.container, this.subMenu.container)
  }

  /** A click on the button closes the fly-out before it does anything else. */
  addControl(button: Button): void {
    this.subMenu.addControl(button)
    const { CLICK } = Button.Event
    // Twice would open it again.
    if (!button.hasEventListener(CLICK, this.toggleFlyoutVisible))
      button.addEventListener(CLICK, this.toggleFlyoutVisible)
  }

  /** From now on the button leaves the fly-out open. It stays in there. */
  removeControl(button: Button): void {
    button.removeEventListener(Button.Event.CLICK, this.toggleFlyoutVisible)
  }

  override setToolTip(text: string): boolean {
    nameButton(this.arrowButton.icon, text)
    return super.setToolTip(text)
  }

  override setState(state: ButtonState): boolean {
    if (state === Button.State.INACTIVE) this.subMenu.getActiveButton()?.setState(state)
    return super.setState(state)
  }

  saveAsDefault(): void {
    this.defaultState = {
      tooltip: this.getToolTip() ?? undefined,
      icon: this.iconClass,
      onClick: this.onClick,
    }
  }

  restoreDefault(): void {
    if (!this.defaultState) return
    const { tooltip, icon, onClick } = this.defaultState
    this.wear(tooltip, icon)
    this.onClick = onClick
    this.setState(Button.State.INACTIVE)
  }

  private wear(toolTip?: string | null, iconClass?: string): void {
    if (toolTip) this.setToolTip(toolTip)
    if (iconClass) this.setIcon(iconClass)
  }

  /** Lies over the whole page while the fly-out is open, below its buttons. */
  private makeClickOff(): HTMLElement {
    const clickOff = element('div', 'clickoff')
    clickOff.addEventListener('click', (event) => {
      this.subMenu.setVisible(false)
      event.stopPropagation()
    })
    return clickOff
  }
}
