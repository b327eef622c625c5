import 'vant/es/popup/index.css'
import 'vant/es/toast/index.css'
import { Toast } from 'vant'
import { h } from 'vue'
import { openLayer } from '../wayBack/openLayer'

/** Milliseconds that nobody notices. */
const UNNOTICED = 300

/** Says for as long as it takes that something is being sent, or what else the user waits for. */
export async function saySending<Reply>(sending: Promise<Reply>, message = '正在提交...'): Promise<Reply> {
  let close = () => {}
  const timer = setTimeout(() => {
    close = openLayer(() => h(Toast, { show: true, message, duration: 0, position: 'top', role: 'status' }))
  }, UNNOTICED)
  try {
    return await sending
  } finally {
    clearTimeout(timer)
    close()
  }
}
