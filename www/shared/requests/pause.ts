/** Milliseconds until a question without an answer is asked again, at first and at most: each time it is twice as long. */
const SOON = 3000
const LATE = 12_000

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
