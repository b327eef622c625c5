import 'vant/es/popup/index.css'
import 'vant/es/toast/index.css'
import { Toast } from 'vant'
import { h } from 'vue'
import { lockPage } from '../wayBack/layers'
import { openLayer } from '../wayBack/openLayer'

/** Milliseconds that nobody notices. */
const UNNOTICED = 300

/** Says for as long as it takes that something is being sent. The back key waits for it, as for an upload. */
export function saySending<Reply>(sending: Promise<Reply>): Promise<Reply> {
  return whileWaiting(sending, () => {
    const unlock = lockPage()
    const hide = say('正在提交...')
    return () => {
      unlock()
      hide()
    }
  })
}

/** Says for as long as it takes what else the user waits for. */
export function sayWaiting<Reply>(reply: Promise<Reply>, message: string): Promise<Reply> {
  return whileWaiting(reply, () => say(message))
}

function say(message: string): () => void {
  return openLayer(() => h(Toast, { show: true, message, duration: 0, position: 'top', role: 'status' }))
}

/** Calls `begin` once somebody notices that they wait, and what it answers when the reply is there. */
async function whileWaiting<Reply>(reply: Promise<Reply>, begin: () => () => void): Promise<Reply> {
  let end = () => {}
  const timer = setTimeout(() => {
    end = begin()
  }, UNNOTICED)
  try {
    return await reply
  } finally {
    clearTimeout(timer)
    end()
  }
}
