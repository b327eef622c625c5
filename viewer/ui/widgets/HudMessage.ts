import { element, nameButton } from '../../foundation/dom'
import '../theme.css'
import './messages.css'

/** Keys of texts; a default stands in for a missing text. */
export interface HudMessageSpecs {
  msgTitleKey: string
  msgTitleDefaultValue?: string
  messageKey: string
  messageDefaultValue?: string
  buttonText?: string
  checkboxChecked?: boolean
}

type Callback = (event: Event) => void

/** One message at a time over the viewer. */
export const HudMessage = {
  instances: [] as { hudMessage: HTMLElement; container: HTMLElement }[],

  /** While a message is open, another one is dropped. Each callback adds what calls it: a cross, a button, a checkbox. */
  displayMessage(
    container: HTMLElement,
    specs: HudMessageSpecs,
    closeCB?: Callback,
    buttonCB?: Callback,
    checkboxCB?: Callback,
  ): void {
    forgetLost()
    if (HudMessage.instances.length > 0) return
    const { msgTitleKey, msgTitleDefaultValue, messageKey, messageDefaultValue } = specs
    const hudMessage = element('div', 'hud')
    hudMessage.append(element('div', 'hudTitle', { key: msgTitleKey, text: msgTitleDefaultValue }))
    if (closeCB) {
      const close = element('div', 'hudClose', { text: '\u00d7' })
      nameButton(close, 'Close')
      close.addEventListener('click', (event) => {
        HudMessage.dismiss()
        closeCB(event)
      })
      hudMessage.append(close)
    }
    hudMessage.append(element('div', 'hudMessage', { key: messageKey, text: messageDefaultValue }))
    if (buttonCB) {
      const button = element('button', 'hudButton', { key: specs.buttonText })
      button.addEventListener('click', buttonCB)
      hudMessage.append(button)
    }
    if (checkboxCB) hudMessage.append(checkboxRow(specs.checkboxChecked, checkboxCB))
    container.append(hudMessage)
    HudMessage.instances.push({ hudMessage, container })
  },

  /** False when there is no message. */
  dismiss(): boolean {
    forgetLost()
    const open = HudMessage.instances.pop()
    open?.hudMessage.remove()
    return open !== undefined
  },
}

/** A message leaves the page with its viewer. */
function forgetLost(): void {
  HudMessage.instances = HudMessage.instances.filter(({ hudMessage }) => hudMessage.isConnected)
}

function checkboxRow(checked = false, onChange: Callback): HTMLElement {
  const checkbox = element('input', 'hudCheckbox')
  Object.assign(checkbox, { type: 'checkbox', id: 'hudCheckbox', checked })
  checkbox.addEventListener('change', onChange)
  const label = element('label', '', { key: 'Do not show this message again' })
  label.htmlFor = checkbox.id
  return element('div', 'hudCheckboxRow', {}, checkbox, label)
}
