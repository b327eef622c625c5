import { vi } from 'vitest'
import { cdp } from 'vitest/browser'

/** Real input, as the browser gets it from a screen, a mouse and a keyboard. Places are CSS pixels of the window. */

interface Finger {
  id: number
  x: number
  y: number
}

/** Events in which fingers glide to a place. */
const GLIDE = 5

/** Milliseconds between two events of a touch, whatever time a busy machine takes to hand them on. */
const STEP = 10

let fingers: Finger[] = []
/** When the fingers did what they are told next, in milliseconds since 1970. */
let fingerTime = 0

/**
 * Moves fingers on the screen, step by step with "|" between them: "100,300 200,300" puts or moves two fingers there,
 * "-" stands for one that is up, "> 150,300" glides, "wait 500" holds still, "up" lifts all, and with "cancel" the
 * phone takes the touch over. The fingers stay where the last step leaves them.
 */
export async function touch(steps: string): Promise<void> {
  fingerTime = Math.max(fingerTime, Date.now())
  for (const step of steps.split('|').map((text) => text.trim())) {
    const [word, ...rest] = step.split(' ')
    if (word === 'wait') await hold(Number(rest[0]))
    else if (word === 'up') await putFingers([])
    else if (word === '>') await glide(places(rest))
    else if (word !== 'cancel') await putFingers(places(step.split(' ')))
    else await cancelTouch()
  }
}

/** By the test's own clock if it has one. What that brings may come with the next frame. */
async function hold(milliseconds: number): Promise<void> {
  fingerTime += milliseconds
  if (vi.isFakeTimers()) vi.advanceTimersByTime(milliseconds)
  else await new Promise((done) => setTimeout(done, milliseconds))
  await new Promise(requestAnimationFrame)
}

/** Two taps that belong together, also where a busy machine hands the second on late. */
export async function doubleTap(place: string): Promise<void> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await touch(`${place} | up | ${place} | up`)
  vi.runOnlyPendingTimers()
  vi.useRealTimers()
}

function places(texts: string[]): Finger[] {
  return texts.flatMap((text, id) => {
    const [x, y] = text.split(',').map(Number)
    return x !== undefined && y !== undefined ? [{ id, x, y }] : []
  })
}

async function glide(to: Finger[]): Promise<void> {
  const from = fingers
  for (let i = 1; i <= GLIDE; i++) {
    const between = (a: number, b: number) => a + ((b - a) * i) / GLIDE
    await putFingers(
      to.map(({ id, x, y }) => {
        const start = from.find((finger) => finger.id === id) ?? { x, y }
        return { id, x: between(start.x, x), y: between(start.y, y) }
      }),
    )
  }
}

async function putFingers(next: Finger[]): Promise<void> {
  const lifted = fingers.filter(({ id }) => next.every((finger) => finger.id !== id))
  const landed = next.length > fingers.length - lifted.length
  fingers = next
  if (lifted.length > 0) await tellTouch('touchEnd', lifted)
  if (next.length > 0) await tellTouch(landed ? 'touchStart' : 'touchMove', next)
}

/** The browser answers before the page has heard of it. */
async function cancelTouch(): Promise<void> {
  const heard = new Promise<void>((done) => {
    const hear = (event: TouchEvent) => {
      if (event.touches.length > 0) return
      window.removeEventListener('touchcancel', hear, true)
      done()
    }
    // Before anybody who keeps it for himself.
    window.addEventListener('touchcancel', hear, true)
  })
  fingers = []
  await tellTouch('touchCancel', [])
  await heard
}

async function tellTouch(
  type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
  touchPoints: Finger[],
): Promise<void> {
  fingerTime += STEP
  await cdp().send('Input.dispatchTouchEvent', { type, touchPoints, timestamp: fingerTime / 1000 })
}

const SHIFT = 8
const BUTTON_BITS = { none: 0, left: 1, right: 2, middle: 4 }

export interface MouseState {
  button?: 'left' | 'middle' | 'right'
  shift?: boolean
}

export const mouse = {
  /** With a button it is a drag. */
  move: (x: number, y: number, state?: MouseState) => tellMouse('mouseMoved', x, y, state),
  press: (x: number, y: number, state?: MouseState) =>
    tellMouse('mousePressed', x, y, { button: 'left', ...state }),
  release: (x: number, y: number, state?: MouseState) =>
    tellMouse('mouseReleased', x, y, { button: 'left', ...state }),
  /** Pixels of scrolling, positive towards the user. */
  wheel: (x: number, y: number, deltaY: number) => tellMouse('mouseWheel', x, y, {}, { deltaX: 0, deltaY }),

  async drag(from: [number, number], to: [number, number], state: MouseState = {}): Promise<void> {
    await mouse.move(...from, { shift: state.shift })
    await mouse.press(...from, state)
    await mouse.move((from[0] + to[0]) / 2, (from[1] + to[1]) / 2, { button: 'left', ...state })
    await mouse.move(...to, { button: 'left', ...state })
    await mouse.release(...to, state)
  },
}

async function tellMouse(
  type: 'mouseMoved' | 'mousePressed' | 'mouseReleased' | 'mouseWheel',
  x: number,
  y: number,
  { button = undefined, shift = false }: MouseState = {},
  wheel = {},
): Promise<void> {
  await cdp().send('Input.dispatchMouseEvent', {
    type,
    x,
    y,
    button: button ?? 'none',
    buttons: type === 'mouseReleased' ? 0 : BUTTON_BITS[button ?? 'none'],
    clickCount: type === 'mousePressed' || type === 'mouseReleased' ? 1 : 0,
    modifiers: shift ? SHIFT : 0,
    ...wheel,
  })
}
