import 'vant/es/loading/index.css'
import 'vant/es/overlay/index.css'
import 'vant/es/popup/index.css'
import 'vant/es/button/index.css'
import 'vant/es/dialog/index.css'
import 'vant/es/toast/index.css'
import {
  closeDialog,
  type DialogOptions,
  showDialog,
  showToast as showKitToast,
  type ToastOptions,
} from 'vant'
import type { HTMLAttributes } from 'vue'
import { addLayer } from '../wayBack/layers'

/** Milliseconds for a closed dialog to leave the screen, so that the next one is seen to be another. */
const LEAVING = 300

/** Settles when the last dialog has gone. The kit has one dialog, and a second call would replace its text. */
let previous: Promise<unknown> = Promise.resolve()

let isOpen = false

/** Stands for a message that a server has left out. */
const NO_MESSAGE = '操作失败'

export function showToast(message: string | undefined, { long = false } = {}): void {
  const options: ToastOptions & HTMLAttributes = {
    message: message || NO_MESSAGE,
    duration: long ? 3500 : 2000,
    // A dialog's text and its buttons stand in the middle.
    position: isOpen ? 'top' : 'middle',
    wordBreak: 'break-word',
    // To a screen reader the kit's own would be a dialog.
    role: 'status',
  }
  showKitToast(options)
}

/** Resolves when the user has dismissed it. A page that is to change then must wait for that. */
export async function showAlert(message: string | undefined, title?: string): Promise<void> {
  await openDialog({ message: message || NO_MESSAGE, title })
}

export interface Question {
  title?: string
  message: string
  /** Labels of the two buttons; "no" stands left. */
  no: string
  yes: string
}

/** Answers nothing when the user has gone back instead: most take that for a "no". */
export function showConfirm({ title, message, no, yes }: Question): Promise<boolean | undefined> {
  return openDialog({ title, message, showCancelButton: true, cancelButtonText: no, confirmButtonText: yes })
}

/** Waits its turn, then answers whether the user agreed, as above. */
export function openDialog(options: DialogOptions): Promise<boolean | undefined> {
  const answer = previous.then(() => ask(options))
  previous = answer.then(() => new Promise((resolve) => setTimeout(resolve, LEAVING)))
  return answer
}

/** Dialogs that are asked for meanwhile show after it. */
export function holdDialogs(work: Promise<unknown>): void {
  previous = Promise.allSettled([previous, work])
}

/** The back key dismisses it. The kit must not hear it too, and leave it to the page then. */
function ask(options: DialogOptions): Promise<boolean | undefined> {
  return new Promise((resolve) => {
    isOpen = true
    const finish = (agreed?: boolean) => {
      isOpen = false
      removeLayer()
      resolve(agreed)
    }
    const removeLayer = addLayer(() => {
      closeDialog()
      finish()
    })
    // The kit takes a text for the id of an element with that text.
    const name = { 'aria-label': options.title || String(options.message), 'aria-labelledby': undefined }
    showDialog({ closeOnPopstate: false, keyboardEnabled: false, ...name, ...options }).then(
      () => finish(true),
      () => finish(false),
    )
  })
}
