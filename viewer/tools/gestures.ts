import Hammer from 'hammerjs'
import { MathUtils } from '../foundation/three'
import { PRESS_TIME, Taps } from './Taps'

/** What fingers on the drawing area do. Positions and ways are in CSS pixels of the page. */
export interface GestureEvent {
  /** "singletap", "press", ...; a lasting gesture adds "start", "move" or "end": "dragstart", "pinchmove". */
  type: string
  /** What the first finger went down on. */
  target: Element
  /** Middle of the fingers. */
  center: { x: number; y: number }
  /** Where it was when the last of them went down. */
  start: { x: number; y: number }
  pointers: readonly { clientX: number; clientY: number }[]
  /** Tells a finger from a mouse where both come to one function. */
  pointerType: 'touch'
  /** Way of the middle since the gesture's start. */
  deltaX: number
  deltaY: number
  /** Spread of two fingers, as a multiple of the first. */
  scale: number
  /** Turn of two fingers since they went down, in degrees from -180 to 180. */
  rotation: number
  /** An "...end" that came because another finger or the phone took over: the fingers may go on. */
  interrupted?: boolean
  /** First finger, for those who treat a tap like a click. */
  clientX?: number
  clientY?: number
  preventDefault(): void
}

export interface TouchWatch {
  /** No further gesture until all fingers are up. */
  stop(): void
  /** Two-finger pan, pinch and rotation end for good. */
  dropTwoFinger(): void
  dispose(): void
}

const LASTING = ['drag', 'drag3', 'pan', 'pinch', 'rotate']
const TWO_FINGER = ['pan', 'pinch', 'rotate']
/** Two fingers pinch when their spread has changed by this share, and twist when they have turned by these degrees. */
const PINCH = 0.05
const TWIST = 7

/** The library's notes on the present touch, from the first finger down to the last one up. */
interface Session {
  /** The gesture that holds all others off. */
  curRecognizer: Recognizer | null
  /** The fingers from which spread and turn are counted. */
  firstMultiple: unknown
}
type Manager = HammerManager & { session: Session }
interface PressRecognizer extends Recognizer {
  options: { threshold: number }
  state: number
  emit(input?: HammerInput): void
}

/** Hands on every gesture, tap and press on the element. */
export function watchTouches(element: HTMLElement, hand: (event: GestureEvent) => void): TouchWatch {
  const manager = recognizeAll(element)
  /** The lasting gesture under way: its latest event, and how far the fingers had come when it started. */
  let running: { name: string; last: GestureEvent; startX: number; startY: number } | null = null
  let pressed = false

  const measure = measureWith(manager)
  const taps = new Taps((type, input) => hand(gestureOf(type, input)), isPinchOrTwist)
  pressOnlyStillFingers(manager)
  manager.on('hammer.input', (input) => {
    measure(input)
    taps.follow(input)
    if (!pressed || !input.isFinal) return
    pressed = false
    hand(gestureOf('pressup', input))
  })
  manager.on('press', (input) => {
    pressed = true
    taps.press()
    hand(gestureOf('press', input))
  })

  for (const name of LASTING) {
    manager.on(`${name}start`, (input) => {
      const last = gestureOf(input.type, input)
      running = { name, last, startX: last.deltaX, startY: last.deltaY }
      goOn(last)
    })
    manager.on(`${name}move`, (input) => {
      if (running?.name === name) goOn(gestureOf(input.type, input))
    })
    manager.on(`${name}end`, (input) => {
      if (running?.name === name) goOn(gestureOf(input.type, input))
      running = null
    })
    manager.on(`${name}cancel`, () => {
      if (running?.name === name) interrupt()
    })
  }

  function goOn(event: GestureEvent): void {
    if (!running) return
    event.deltaX -= running.startX
    event.deltaY -= running.startY
    running.last = event
    hand(event)
  }

  function interrupt(): void {
    if (!running) return
    const { name, last } = running
    running = null
    // Else no other gesture could begin before all fingers are up.
    manager.session.curRecognizer = null
    hand({ ...last, type: `${name}end`, interrupted: true })
  }

  return {
    stop: () => manager.stop(true),
    dropTwoFinger() {
      if (running && TWO_FINGER.includes(running.name)) interrupt()
      for (const name of TWO_FINGER) manager.remove(name)
    },
    dispose() {
      taps.dispose()
      manager.destroy()
      element.style.touchAction = ''
    },
  }
}

/**
 * Hands on double taps and long presses alone: the fingers still scroll what they touch, and the browser makes clicks
 * of their taps. Goes with the element.
 */
export function watchTaps(element: HTMLElement, hand: (event: GestureEvent) => void): void {
  const manager = new Hammer.Manager(element, {
    inputClass: Hammer.TouchInput as unknown as HammerInput,
    touchAction: 'manipulation',
    recognizers: [[Hammer.Press, { event: 'press', time: PRESS_TIME }]],
  }) as Manager
  const measure = measureWith(manager)
  const taps = new Taps((type, input) => {
    if (type === 'doubletap') hand(gestureOf(type, input))
  })
  pressOnlyStillFingers(manager)
  let pressed = false
  manager.on('hammer.input', (input) => {
    measure(input)
    taps.follow(input)
    if (input.isFirst) pressed = false
    // Else the finger, as it goes up, would click what the press has opened below it.
    if (pressed && input.isFinal && input.srcEvent.cancelable) input.srcEvent.preventDefault()
  })
  manager.on('press', (input) => {
    pressed = true
    taps.press()
    hand(gestureOf('press', input))
  })
}

function recognizeAll(element: HTMLElement): Manager {
  return new Hammer.Manager(element, {
    // Its type says instance where the class is meant.
    inputClass: Hammer.TouchInput as unknown as HammerInput,
    recognizers: [
      [Hammer.Pan, { event: 'drag' }],
      [Hammer.Press, { event: 'press', time: PRESS_TIME }],
      [Hammer.Pan, { event: 'drag3', pointers: 3, threshold: 15 }],
      [Hammer.Pan, { event: 'pan', pointers: 2, threshold: 20 }],
      [Hammer.Pinch, { event: 'pinch', threshold: PINCH }],
      [Hammer.Rotate, { event: 'rotate', threshold: TWIST }],
    ],
  }) as Manager
}

/** Pinches and twists about a still middle are no taps, also where nobody listens for them. */
function isPinchOrTwist({ scale, rotation }: HammerInput): boolean {
  return Math.abs(scale - 1) > PINCH || Math.abs(rotation) > TWIST
}

/**
 * Puts the measures of an input right before the gestures are recognised from it: ways count from the last change in
 * the number of fingers, a turn across level fingers is a small one, and time is the finger's, not that of a page which
 * was busy drawing.
 */
function measureWith(manager: Manager): (input: HammerInput) => void {
  let fingers = 0
  let origin = { x: 0, y: 0 }
  let began = 0
  return (input) => {
    input.timeStamp = performance.timeOrigin + input.srcEvent.timeStamp
    if (input.isFirst) began = input.timeStamp
    input.deltaTime = input.timeStamp - began
    const lifting = (input.eventType & (Hammer.INPUT_END | Hammer.INPUT_CANCEL)) !== 0
    if (input.isFirst || input.pointers.length !== fingers) origin = { ...input.center }
    input.deltaX = input.center.x - origin.x
    input.deltaY = input.center.y - origin.y
    input.distance = Math.hypot(input.deltaX, input.deltaY)
    // Else a drag straight up or down would wait for some movement to the side.
    input.direction = Hammer.DIRECTION_ALL
    input.rotation = MathUtils.euclideanModulo(input.rotation + 180, 360) - 180
    fingers = lifting ? 0 : input.pointers.length
    if (lifting) manager.session.firstMultiple = null
  }
}

/**
 * When the time of a press is over, a page that is busy drawing may not have heard yet that the finger has moved on.
 * The next frame tells.
 */
function pressOnlyStillFingers(manager: Manager): void {
  let latest: HammerInput
  manager.on('hammer.input', (input) => {
    latest = input
  })
  const press = manager.get('press') as PressRecognizer
  const emit = press.emit.bind(press)
  press.emit = (input) => {
    // With an input it is about the end of a press.
    if (input) return emit(input)
    const touch = manager.session
    requestAnimationFrame(() => {
      const { isFinal, distance, pointers } = latest
      if (isFinal || manager.session !== touch || pointers.length > 1 || distance >= press.options.threshold)
        return
      press.state = Hammer.STATE_RECOGNIZED
      emit()
    })
  }
}

function gestureOf(type: string, input: HammerInput): GestureEvent {
  const { target, center, pointers, deltaX, deltaY, scale, rotation, srcEvent } = input
  return {
    type,
    target,
    center,
    start: { x: center.x - deltaX, y: center.y - deltaY },
    pointers,
    pointerType: 'touch',
    deltaX,
    deltaY,
    scale,
    rotation,
    preventDefault() {
      if (srcEvent.cancelable) srcEvent.preventDefault()
    },
  }
}
