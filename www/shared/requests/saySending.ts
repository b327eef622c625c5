import 'vant/es/popup/index.css'
import 'vant/es/toast/index.css'
import { Toast } from 'vant'
import { h } from 'vue'
import { openLayer } from '../wayBack/openLayer'

/** Milliseconds that nobody notices. */
const UNNOTICED = 300

/** Says that something is being sent for as long as that takes. */
export async function saySending<Reply>(sending: Promise<Reply>): Promise<Reply> {
  let close = () => {}
  const timer = setTimeout(() => {
    close = openLayer(() => h(Toast, { show: true, message: '正在提交...', duration: 0, position: 'top' }))
  }, UNNOTICED)
  try {
    return await sending
  } finally {
    clearTimeout(timer)
    close()
  }
}
