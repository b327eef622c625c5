import { element, outsideLink } from '../foundation/dom'
import { translate } from '../foundation/i18n'
import type { Hint, ShownError } from './parseErrorString'
import './viewer.css'

/** Shows errors in front of the viewer. */
export interface ErrorView {
  /** A list gives one box for all of `reportErrors`. */
  show(container: HTMLElement, imageClass: string, error: ShownError | ShownError[]): void
  /** Closes the newest box; false when none is open. */
  dismiss(): boolean
}

const open: HTMLElement[] = []

/** An error without decoration: a box in the viewer's container with a button that closes it. */
export const plainErrorView: ErrorView = {
  show(container, imageClass, error) {
    const box = element('div', `kelv-plain-error ${imageClass}`)
    box.setAttribute('role', 'alert')
    for (const { title, message, hints } of [error].flat()) {
      box.append(
        element('h1', '', { text: title.trim() }),
        element('p', '', { text: message.trim() }),
        list(hints),
      )
    }
    const button = element('button', '', { text: translate('OK') })
    button.onclick = () => close(box)
    box.append(button)
    container.append(box)
    open.push(box)
  },

  dismiss() {
    const newest = open.at(-1)
    if (newest) close(newest)
    return newest !== undefined
  },
}

function close(box: HTMLElement): void {
  box.remove()
  open.splice(open.indexOf(box), 1)
}

function list(hints: Hint[]): HTMLElement {
  const items = hints.map((hint) => {
    const item = element('li')
    item.append(
      ...hint.map((piece) => (typeof piece === 'string' ? piece : outsideLink(piece.text, piece.href))),
    )
    return item
  })
  return element('ul', '', {}, ...items)
}
