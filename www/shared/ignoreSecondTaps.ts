/** Milliseconds that a finger is up between two taps that were meant as one, and CSS pixels that it moves meanwhile. */
const PAUSE = 200
const SLOP = 16

interface Tap {
  /** Milliseconds since 1970. */
  time: number
  x: number
  y: number
  /** Absent when it hit the page before this one. */
  target?: EventTarget | null
}

/** Between two pages. */
const KEY = 'lastTap'

/**
 * People tap twice. The second tap is meant for what they saw, and not for what the first one has put under their
 * finger: it would close a box again that has just opened, save a record before it was changed, or go back twice.
 */
export function ignoreSecondTaps(): void {
  let first: Tap | undefined
  let isSecond = false
  const timeOf = ({ timeStamp }: Event) => performance.timeOrigin + timeStamp
  const takeOver = () => {
    first = JSON.parse(sessionStorage.getItem(KEY) ?? 'null') ?? undefined
  }
  takeOver()
  addEventListener('pageshow', ({ persisted }) => persisted && takeOver())

  const listen = <Name extends 'pointerdown' | 'touchstart' | 'touchend' | 'click' | 'input'>(
    name: Name,
    hear: (event: WindowEventMap[Name]) => void,
  ) => addEventListener(name, hear, { capture: true })

  listen('pointerdown', (event) => {
    const time = timeOf(event)
    isSecond =
      !!first &&
      first.target !== event.target &&
      time - first.time < PAUSE &&
      Math.hypot(event.clientX - first.x, event.clientY - first.y) < SLOP
    // The next one may follow this one as closely.
    first = isSecond && first ? { ...first, time } : undefined
  })
  listen('click', (event) => {
    if (isSecond && event.isTrusted) {
      event.preventDefault()
      event.stopPropagation()
      isSecond = false
    }
    // A tap on a label comes as two clicks, the second one on the label's field.
    first ??= { time: timeOf(event), x: event.clientX, y: event.clientY, target: event.target }
    // It may lead to another page.
    sessionStorage.setItem(KEY, JSON.stringify({ ...first, target: undefined }))
  })
  // Whoever types in between taps once, and once again.
  listen('input', () => {
    first = undefined
    sessionStorage.removeItem(KEY)
  })
  for (const name of ['touchstart', 'touchend'] as const) {
    listen(name, (event) => isSecond && event.stopPropagation())
  }
}
