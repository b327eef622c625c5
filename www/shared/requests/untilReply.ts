/** Milliseconds from one question to the next. */
const PAUSE = 3000

/** Asks until a reply comes: after a change whose own reply was lost, only the server knows what holds. */
export async function untilReply<Reply>(ask: () => Promise<Reply | null>): Promise<Reply> {
  for (;;) {
    const reply = await ask()
    if (reply) return reply
    await pause()
  }
}

/** Ends at once when the line comes back. */
export function pause(): Promise<void> {
  return new Promise((resolve) => {
    const goOn = () => {
      clearTimeout(timer)
      removeEventListener('online', goOn)
      resolve()
    }
    const timer = setTimeout(goOn, PAUSE)
    addEventListener('online', goOn)
  })
}
