/** Milliseconds from one question to the next as long as the reply is not the one that is hoped for. */
const PAUSE = 3000

/** Ends at once when the line comes back. */
export function pause(milliseconds = PAUSE): Promise<void> {
  return new Promise((resolve) => {
    const goOn = () => {
      clearTimeout(timer)
      removeEventListener('online', goOn)
      resolve()
    }
    const timer = setTimeout(goOn, milliseconds)
    addEventListener('online', goOn)
  })
}
