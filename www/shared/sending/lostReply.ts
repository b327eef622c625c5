import { showToast } from '../dialogs/dialogs'
import type { ActionName, Reply } from '../requests/actions'
import { type Fields, fGetData } from '../requests/fGetData'
import { pause } from '../requests/pause'
import { sayWaiting } from '../requests/saySending'

/** A change whose reply is missing. */
export interface Sent {
  /** Milliseconds since 1970, as below. */
  time: number
  /** When the server is asked then, or later, and doesn't have it, it never will. */
  provenFrom?: number
}

/** Asks the server whether it has carried out the change. Answers nothing when no reply comes. */
type Look = () => Promise<boolean | undefined>

/**
 * Milliseconds from its sending to `provenFrom`: a busy server takes its time. And what got stuck on a dead line can still
 * arrive when the line is back. Phones try again after pauses that double, so that takes at most as long again as the line
 * was dead.
 */
const SOONEST = 10_000
const LATEST = 120_000

/** Asks until it is certain whether the server has carried out the change. */
export async function findOut(sent: Sent, look: Look): Promise<boolean> {
  for (;;) {
    const asked = Date.now()
    const isDone = await look()
    if (isDone) return true
    if (isDone === false) {
      const silence = Date.now() - sent.time
      sent.provenFrom ??= sent.time + Math.min(Math.max(2 * silence, SOONEST), LATEST)
      if (asked >= sent.provenFrom) return false
    }
    await pause()
  }
}

/** Sends a change. When only its reply is lost, `look` finds that out, and it is a success all the same. */
export function sendSurely(action: ActionName, fields: Fields, look: Look): Promise<Reply | null> {
  const time = Date.now()
  return sendChange(action, fields, async () => {
    const isDone = await sayWaiting(findOut({ time }, look), '没有收到回复，正在确认是否已提交...')
    if (!isDone) showToast('没有提交成功，请重新提交', { long: true })
    return isDone
  })
}

/** `isDone` tells what became of a change without a reply, unless it can't have left the phone. */
export async function sendChange(
  action: ActionName,
  fields: Fields,
  isDone: () => Promise<boolean>,
): Promise<Reply | null> {
  const wasOffline = !navigator.onLine
  const reply = await fGetData(action, fields, showToast)
  if (reply || (wasOffline && !navigator.onLine)) return reply
  return (await isDone()) ? { success: true } : null
}
