import type { Hint, ShownError } from '../../core/parseErrorString'
import { element, outsideLink } from '../../foundation/dom'
import { translate } from '../../foundation/i18n'
import '../theme.css'
import './messages.css'

export interface AlertRecord {
  /** Title, when there is one. */
  header?: string
  /** May carry a list of files: "<ul>a, b</ul>". */
  msg: string
  hints?: (Hint | string)[]
}

/** Tells of errors in front of the viewer, until the user has read them. All texts are only ever text. */
export const AlertBox = {
  /** For the error handler. */
  show(container: HTMLElement, imageClass: string, error: ShownError | ShownError[]): void {
    if (Array.isArray(error)) AlertBox.displayErrors(container, imageClass, error.map(toRecord))
    else AlertBox.displayError(container, error.message, error.title, imageClass, error.hints)
  },

  /** The open boxes of the page, the latest last. */
  instances: [] as { alertBox: HTMLElement; container: HTMLElement }[],

  displayError(
    container: HTMLElement,
    msg: string,
    title?: string,
    imgClass?: string,
    hints?: (Hint | string)[],
  ): void {
    const texts = element(
      'div',
      'alertBoxMsg',
      {},
      element('div', 'alertBoxTitle', { text: title || translate('Error Occurred') }),
      element('div', 'alertBoxText', { text: msg }),
    )
    if (hints) texts.append(element('div', 'alertBoxContent', {}, hintList(hints)))
    open(container, 'error', imgClass, texts)
  },

  /** One box for all of them. */
  displayErrors(container: HTMLElement, imgClass: string | undefined, errors: AlertRecord[]): void {
    const texts = element('div', 'alertBoxMsg errors')
    for (const { header, msg, hints } of errors) {
      const { msg: text, list } = AlertBox.extractList(msg)
      texts.append(
        element('div', 'alertBoxTitle errors', { text: header || translate('Error') }),
        element('div', 'alertBoxText errors', { text }),
      )
      if (list.length > 0) {
        texts.append(element('div', 'alertBoxContent', {}, AlertBox.generateListElement(list)))
      }
      if (hints) texts.append(hintList(hints))
    }
    open(container, 'errors', imgClass, texts)
  },

  /** Takes the list of files out of a text. What follows it is dropped. */
  extractList(msg: string): { msg: string; list: string[] } {
    const [before, rest] = splitOnce(msg, '<ul>')
    if (rest === undefined) return { msg, list: [] }
    const [files] = splitOnce(rest, '</ul>')
    const list = files.split(', ')
    return { msg: before, list: list.length > 1 ? list : files.split(',') }
  },

  generateListElement(list: string[]): HTMLElement {
    return element('ul', '', {}, ...list.map((text) => element('li', '', { text })))
  },

  /** Closes the box that was opened last; false when none is open. */
  dismiss(): boolean {
    forgetLost()
    const latest = AlertBox.instances.pop()
    latest?.alertBox.remove()
    return latest !== undefined
  },
}

const toRecord = ({ title, message, hints }: ShownError): AlertRecord => ({
  header: title,
  msg: message,
  hints,
})

function open(container: HTMLElement, kind: string, imgClass: string | undefined, texts: HTMLElement): void {
  const ok = element('button', 'alertBoxOK', { key: 'OK' })
  const image = element('div', `alertBoxImage ${imgClass || 'img-item-not-found'}`)
  const alertBox = element('div', `alertBox ${kind}`, {}, image, texts, ok)
  alertBox.setAttribute('role', 'alert')
  ok.addEventListener('click', () => {
    alertBox.remove()
    forgetLost()
  })
  container.append(alertBox)
  AlertBox.instances.push({ alertBox, container })
}

/** Boxes leave the page with their viewer. */
function forgetLost(): void {
  AlertBox.instances = AlertBox.instances.filter(({ alertBox }) => alertBox.isConnected)
}

function hintList(hints: (Hint | string)[]): HTMLElement {
  const shown = element('ul', 'alertBoxContent')
  for (const hint of hints) {
    if (hint.length === 0) continue
    const item = element('li')
    shown.append(item)
    for (const piece of [hint].flat()) {
      if (typeof piece !== 'string') {
        item.append(outsideLink(piece.text, piece.href))
        continue
      }
      const { msg, list } = AlertBox.extractList(piece)
      item.append(msg)
      if (list.length > 0) shown.append(AlertBox.generateListElement(list))
    }
  }
  return shown
}

function splitOnce(text: string, mark: string): [before: string, after?: string] {
  const at = text.indexOf(mark)
  return at < 0 ? [text] : [text.slice(0, at), text.slice(at + mark.length)]
}
