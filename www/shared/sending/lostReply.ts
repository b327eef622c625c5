import { showAlert, showToast } from '../dialogs/dialogs'
import { quote } from '../dialogs/quote'
import type { ActionName, Reply } from '../requests/actions'
import { type Fields, fGetData, type TellFailure } from '../requests/fGetData'
import { pause } from '../requests/pause'
import { sayWaiting } from '../requests/saySending'

/** A change whose reply is missing. */
export interface Sent {
  /** Milliseconds since 1970, as below. */
  time: number
  /** When the server is asked then, or later, and doesn't have it, it never will. */
  provenFrom?: number
  /** When the server was first asked and answered with an error or a refusal. */
  unclearFrom?: number
}

/** What became of a change. "unclear" when the server answers, but doesn't tell. */
export type Finding = 'stored' | 'missing' | 'unclear'

/** Asks the server what became of the change. Answers nothing when no reply comes. */
export type Look = () => Promise<Finding | undefined>

/**
 * Milliseconds from its sending to `provenFrom`: a busy server takes its time. And what got stuck on a dead line can still
 * arrive when the line is back. Phones try again after pauses that double, so that takes at most as long again as the line
 * was dead.
 */
const SOONEST = 10_000
const LATEST = 120_000

/** Milliseconds from `unclearFrom` until the user has to decide: a server that begins anew is back by then. */
const PATIENCE = 60_000

export const UNCLEAR = '无法确认是否已提交，请核实后再重新提交'

const NEWS = { stored: '提交成功', missing: '没有提交成功，请重新提交', unclear: UNCLEAR }

/** In words for the user, who may be elsewhere by then. */
export function newsOf(name: string | number | null | undefined, finding: Finding): string {
  return quote(name) + NEWS[finding]
}

/** Some browsers send a request again when its connection breaks, and the server stores both. */
export function tellDoubled(name: string | number | null | undefined): Promise<void> {
  return showAlert(`列表中有两条相同的${quote(name)}，可能因网络中断重复提交，请核实`)
}

/** For whoever has an answer of the server. */
export function provenFrom(sent: Sent): number {
  const silence = Date.now() - sent.time
  sent.provenFrom ??= sent.time + Math.min(Math.max(2 * silence, SOONEST), LATEST)
  return sent.provenFrom
}

/** Asks until it is certain whether the server has carried out the change, or that it won't tell. */
export async function findOut(sent: Sent, look: Look): Promise<Finding> {
  for (;;) {
    const asked = Date.now()
    const finding = await look()
    if (finding === 'stored') return finding
    if (finding === 'missing' && asked >= provenFrom(sent)) return finding
    if (finding === 'unclear') {
      sent.unclearFrom ??= asked
      if (asked >= sent.unclearFrom + PATIENCE) return finding
    }
    await pause()
  }
}

/** Asks a question whose reply tells whether a change is stored. */
export async function lookInReply<Answer extends Reply>(
  ask: (tell: TellFailure) => Promise<Answer | null>,
  isStored: (reply: Answer) => boolean,
): Promise<Finding | undefined> {
  let hasAnswered = false
  const reply = await ask((_, byServer) => {
    hasAnswered = byServer
  })
  if (reply && reply.success !== false) return isStored(reply) ? 'stored' : 'missing'
  return reply || hasAnswered ? 'unclear' : undefined
}

/**
 * Sends a change. When only its reply is lost, `look` finds that out, and it is a success all the same. So it is when the
 * browser has sent it twice, and the server refuses what it has carried out already.
 */
export async function sendSurely(action: ActionName, fields: Fields, look: Look): Promise<Reply | null> {
  const time = Date.now()
  const reply = await sendChange(action, fields, async () => {
    const finding = await sayWaiting(findOut({ time }, look), '没有收到回复，正在确认是否已提交...')
    if (finding !== 'stored') {
      showToast(NEWS[finding], { long: true })
    }
    return finding === 'stored'
  })
  return reply?.success === false && (await look()) === 'stored' ? { success: true } : reply
}

/** `isDone` tells what became of a change without a reply, unless it can't have left the phone. */
export async function sendChange(
  action: ActionName,
  fields: Fields,
  isDone: () => Promise<boolean>,
): Promise<Reply | null> {
  const wasOffline = !navigator.onLine
  const reply = await fGetData(action, fields, (failure) => showToast(failure))
  if (reply || (wasOffline && !navigator.onLine)) return reply
  return (await isDone()) ? { success: true } : null
}
