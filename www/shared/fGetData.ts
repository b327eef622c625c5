import { type ActionName, actions, type ReplyOf } from './actions'
import { showToast } from './dialogs'
import { runtime } from './runtime/runtime'
import { serverUlr } from './settings'

/** Milliseconds that a reply may take, its body included. */
const TIME_OUT = 1000

/** A missing value is sent as an empty text. */
export type Fields = Record<string, string | number | null | undefined>

/** Asks the API server. Answers null after a failure, which the user has been told of by then. */
export async function fGetData<Name extends ActionName>(
  action: Name,
  fields: Fields = {},
): Promise<ReplyOf<Name> | null> {
  try {
    const { status, text } = await runtime.get(requestAddress(action, fields), TIME_OUT)
    if (status < 200 || status > 299) showToast(`服务器错误（${status}）`)
    else return readReply<ReplyOf<Name>>(text)
  } catch (failure) {
    // The failure's own text may name the address, which can hold a password.
    showToast((failure as Error | undefined)?.name === 'TimeoutError' ? '请求超时' : '网络连接失败')
  }
  return null
}

function requestAddress(action: ActionName, fields: Fields): string {
  const query = Object.entries({ action, ...fields }).map(
    ([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(value ?? '')}`,
  )
  return `${serverUlr}${actions[action].path}?${query.join('&')}`
}

function readReply<Reply>(text: string): Reply | null {
  try {
    const reply: unknown = JSON.parse(text)
    if (typeof reply === 'object' && reply !== null) return reply as Reply
  } catch {}
  showToast('数据格式错误')
  return null
}
