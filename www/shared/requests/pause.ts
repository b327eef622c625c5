/** Milliseconds from one question to the next as long as no reply comes, or not the one that is hoped for. */
const PAUSE = 3000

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
