import 'vant/es/popup/index.css'
import 'vant/es/toast/index.css'
import { Toast } from 'vant'
import { h } from 'vue'
import { lockPage } from '../wayBack/layers'
import { openLayer } from '../wayBack/openLayer'

/** Milliseconds that nobody notices. */
const UNNOTICED = 300

/** Says for as long as it takes what the user waits for. The back key waits for a change, as for an upload. */
export async function sayWaiting<Reply>(
  reply: Promise<Reply>,
  message: string,
  isChange = false,
): Promise<Reply> {
  let end = () => {}
  const timer = setTimeout(() => {
    const unlock = isChange ? lockPage() : undefined
    const hide = openLayer(() =>
      h(Toast, { show: true, message, duration: 0, position: 'top', role: 'status' }),
    )
    end = () => {
      unlock?.()
      hide()
    }
  }, UNNOTICED)
  try {
    return await reply
  } finally {
    clearTimeout(timer)
    end()
  }
}
