/*
 * Builds a small box in the page that either asks for a name or shows an address to copy. Its
 * element id is the only record that it is open, so any instance can find or close it. Agreeing
 * removes the box and runs the callback, while closing it only removes it.
 */
import { element, nameButton, showKeyIn } from '../../foundation/dom'
import { runtime } from '../../foundation/runtime'
import { LONGEST_NAME } from '../shared/messages'
import { setUserName } from '../shared/userName'
import { invitationAddress } from './invitation'
import { whenEntered } from './whenEntered'
import './liveReview.css'

const ID = 'collabBox'

/** Asks for the user's name before a review, or shows the address that invites others. The page has one at a time. */
export class CollabPromptBox {
  static isOpen(): boolean {
    return document.getElementById(ID) !== null
  }

  static close(): void {
    document.getElementById(ID)?.remove()
  }

  /** Titles are locale keys. The callback runs when the user agrees. */
  start(
    container: HTMLElement | null,
    callback: () => void,
    titleText: string,
    buttonText = '',
    isInviteWindow = false,
  ): void {
    // A second call is dropped without a word, and its callback never runs.
    if (!container || CollabPromptBox.isOpen()) return
    const input = element('input', 'collabBoxInputText')
    // Only names are limited in length; an address may be longer.
    if (!isInviteWindow) input.maxLength = LONGEST_NAME
    const asked = isInviteWindow ? 'Review URL' : 'Enter your name'
    showKeyIn(input, asked)
    const closer = element('div', 'collabBoxClose', { text: '\u00d7' })
    nameButton(closer, 'Close')
    const box = element(
      'div',
      'collabBox',
      {},
      element('div', 'collabBoxTitle', { key: titleText }),
      element('div', 'collabBoxText', { key: asked }),
      element('div', 'collabBoxInputContainer', {}, input),
      closer,
    )
    box.id = ID
    const agree = () => {
      // The box goes first, so the callback can already open the next one.
      box.remove()
      callback()
    }
    closer.addEventListener('click', () => box.remove())
    whenEntered(input, () => {
      if (!isInviteWindow) setUserName(input.value)
      agree()
    })
    if (isInviteWindow) {
      input.readOnly = true
      input.value = invitationAddress(location.href, runtime.docItemId)
      box.append(element('div', 'collabBoxText', { key: 'Copy and send this URL to invite others' }))
    } else {
      const button = element('button', 'collabBoxOK', { key: buttonText })
      button.addEventListener('click', () => {
        // A blank name isn't stored, yet the callback still runs.
        if (input.value.trim()) setUserName(input.value)
        agree()
      })
      box.append(button)
    }
    container.append(box)
    // Focus works only once the box is in the page. Selecting the text lets users copy the address
    // or type over the field at once.
    input.focus()
    input.select()
  }
}
