/** Milliseconds until a question without an answer is asked again: each time twice as long, up to half a minute. */
const SOON = 3000
const LATE = 30_000

/** Answers what waits between one try and the next. It ends at once when the line is back, and goes on while nobody looks. */
export function growingPause(): () => Promise<void> {
  let milliseconds = SOON
  return async () => {
    do await lineOr(milliseconds)
    while (document.hidden)
    milliseconds = Math.min(2 * milliseconds, LATE)
  }
}

function lineOr(milliseconds: number): Promise<void> {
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
