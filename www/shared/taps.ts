/** Milliseconds in which the second one of two quick taps comes. */
const DOUBLE_TAP = 300

/** CSS pixels that a finger may slip in a tap, or from one to the next. */
const SLOP = 20

/**
 * People tap twice, and mean what was there before. So for a moment something invisible lies over what has just come, or over
 * the `place` that was tapped. That begins now, or when an event's clock said `since`.
 */
export function takeSecondTap(place = 'none', since?: number): void {
  const cover = document.createElement('div')
  // Older browsers know no `inset`.
  cover.style.cssText = `position: fixed; top: 0; left: 0; width: 100%; height: 100%; z-index: 99999; clip-path: ${place}`
  // What has the focus keeps it, and the keyboard stays open.
  cover.addEventListener('mousedown', (event) => event.preventDefault())
  document.documentElement.append(cover)
  const rest = cover.animate({}, DOUBLE_TAP)
  if (since !== undefined) rest.startTime = since
  rest.onfinish = () => cover.remove()
}

/** When the page came, as events count: a new one has been on its way since the tap that asked for it. */
let arrival = 0
takeSecondTap('none', arrival)
addEventListener('pageshow', ({ persisted, timeStamp }) => {
  if (!persisted) return
  arrival = timeStamp
  takeSecondTap('none', arrival)
})

let down: PointerEvent | undefined
const press = (event: PointerEvent) => {
  down = event
}

/** What the finger came down on gets the tap, even if it has moved since, or a box has come: leaving a field can do both. */
function tap(event: MouseEvent): void {
  const { clientX: x, clientY: y, timeStamp, target } = event
  const pressed = (down?.target as Element | undefined)?.closest<HTMLElement>('a, button, label, input')
  if (!down || !pressed || Math.hypot(x - down.clientX, y - down.clientY) > SLOP) return
  // A label's click is followed by its field's.
  down = undefined
  if (!pressed.matches('input')) takeSecondTap(`circle(${SLOP}px at ${x}px ${y}px)`)
  // A busy phone hands a tap on when the page has long been there.
  const isSecond = timeStamp - arrival < DOUBLE_TAP
  if (!isSecond && (pressed.contains(target as Node) || !pressed.isConnected)) return
  event.stopImmediatePropagation()
  event.preventDefault()
  if (!isSecond) pressed.click()
}
addEventListener('pointerdown', press, true)
addEventListener('click', tap, true)
