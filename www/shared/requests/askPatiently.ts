import { PATIENCE } from '../runtime/endAfter'
import type { HttpReply } from '../runtime/phone'
import { runtime } from '../runtime/runtime'

/** Milliseconds without an answer after which a question is asked again. */
const SECOND_TRY = 1000

const LATE = Symbol('late')

/**
 * Asks for what changes nothing on the server. A phone's radio that has gone to sleep needs seconds for the first request,
 * and a bad line loses some: the question is soon asked a second time beside the first, and the earlier answer counts.
 *
 * Browsers have few connections for each server, and what a dead line has swallowed keeps one. So a question ends with its
 * page, and answers nothing then.
 */
export async function askPatiently(address: string): Promise<HttpReply | undefined> {
  const unwanted = new AbortController()
  const ask = (timeout: number) => runtime.get(address, timeout, false, unwanted.signal)
  let isLeft = false
  const leave = () => {
    isLeft = true
    unwanted.abort()
  }
  addEventListener('pagehide', leave)
  try {
    const first = ask(PATIENCE)
    const late = new Promise<typeof LATE>((resolve) => setTimeout(resolve, SECOND_TRY, LATE))
    const early = await Promise.race([first, late])
    if (early !== LATE) return early
    return await Promise.any([first, ask(PATIENCE - SECOND_TRY)]).catch(() => first)
  } catch (failure) {
    if (isLeft) return undefined
    throw failure
  } finally {
    removeEventListener('pagehide', leave)
    unwanted.abort()
  }
}
