import type { HttpReply } from '../runtime/phone'
import { runtime } from '../runtime/runtime'

/** Milliseconds that an answer may take, its body included. */
const TIME_OUT = 10_000
/** Milliseconds without an answer after which a question is asked again. */
const SECOND_TRY = 1000

const LATE = Symbol('late')

/**
 * Asks for what changes nothing on the server. A phone's radio that has gone to sleep needs seconds for the first request,
 * and a bad line loses some: the question is soon asked a second time beside the first, and the earlier answer counts.
 */
export async function askPatiently(address: string): Promise<HttpReply> {
  const first = runtime.get(address, TIME_OUT)
  const late = new Promise<typeof LATE>((resolve) => setTimeout(resolve, SECOND_TRY, LATE))
  const early = await Promise.race([first, late])
  if (early !== LATE) return early
  const second = runtime.get(address, TIME_OUT - SECOND_TRY)
  return Promise.any([first, second]).catch(() => first)
}
