import { showToast } from '../dialogs/dialogs'
import { withoutLastBlank } from '../forms/numbers'
import type { HttpReply } from '../runtime/phone'
import { runtime } from '../runtime/runtime'
import { serverUlr } from '../settings'
import { type ActionName, actions, addsEntry, onlyReads, type ReplyOf, readReply } from './actions'
import { askPatiently } from './askPatiently'
import { noteChange } from './changes'
import { sayWaiting } from './sayWaiting'

/**
 * Milliseconds that the reply to a change may take, its body included. Nobody can tell whether one that has taken too long
 * was carried out, and people would make it again.
 */
const TIME_OUT = 15_000

/** Hears why there is no reply, in words for the user, and whether it was the server that failed. */
export type TellFailure = (failure: string, hasAnswered: boolean) => void

/** A missing value is sent as an empty text. */
export type Fields = Record<string, string | number | null | undefined>

/**
 * Asks the API server. Answers null after a failure, which `tell` has been told of by then: by default the user, who also
 * sees that they wait.
 */
export async function fGetData<Name extends ActionName>(
  action: Name,
  fields: Fields = {},
  tell?: TellFailure,
): Promise<ReplyOf<Name> | null> {
  const say: TellFailure = tell ?? ((failure) => showToast(failure))
  try {
    const answer = await send(action, requestAddress(action, fields), !tell)
    if (!answer) {
      // Nothing to say: a page that somebody comes back to asks again.
      tell?.('', false)
      return null
    }
    const { status, text } = answer
    const reply = readReply(action, text)
    const failure = `服务器错误（${status}）`
    // The server has carried out nothing.
    const isRefused = status >= 400 && status < 500 && !onlyReads(action)
    if (isRefused) return { success: false, message: failure } as ReplyOf<Name>
    if (status < 200 || status > 299) say(failure, true)
    else if (reply) return reply
    else say('数据格式错误', true)
  } catch (failure) {
    // The failure's own text may name the address, which can hold a password.
    say((failure as Error | undefined)?.name === 'TimeoutError' ? '请求超时' : '网络连接失败', false)
  }
  return null
}

/** Answers nothing when the page was left before a question was answered. */
function send(action: ActionName, address: string, saySo: boolean): Promise<HttpReply | undefined> {
  if (!onlyReads(action)) {
    const reply = noteChange(runtime.get(address, TIME_OUT, addsEntry(action)))
    return sayWaiting(reply, '正在提交...', true)
  }
  const answer = askPatiently(address)
  return saySo ? sayWaiting(answer, '正在加载...') : answer
}

function requestAddress(action: ActionName, fields: Fields): string {
  const query = Object.entries({ action, ...fields }).map(
    ([name, value]) =>
      `${encodeURIComponent(name)}=${encodeURIComponent(withoutLastBlank(String(value ?? '')))}`,
  )
  return `${serverUlr}${actions[action].path}?${query.join('&')}`
}
