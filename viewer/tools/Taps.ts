import Hammer from 'hammerjs'

/** CSS pixels that one finger and two may slip. One that slips farther drags. */
const SLIP = [0, 10, 6]
/** Between two taps that belong together: CSS pixels, and milliseconds from one to the next. */
const APART = [0, 30, 40]
const INTERVAL = 300
/** Milliseconds until one finger that rests presses, and two tap no more. */
export const PRESS_TIME = 500

export type TapType = 'singletap' | 'singletap2' | 'doubletap' | 'doubletap2'

/**
 * Finds taps: touches that have become nothing else until the last finger is up. That of one finger is told as soon as
 * it can't be the first of two; all count by the time of the finger, however late the page hears of them.
 */
export class Taps {
  /** The touch at hand with all its fingers, while it may be a tap. */
  private touch: HammerInput | null = null
  private first: HammerInput | null = null
  private isPressed = false
  private timer = 0

  constructor(
    private readonly hand: (type: TapType, input: HammerInput) => void,
    private readonly isGesture: (input: HammerInput) => boolean = () => false,
  ) {}

  follow(input: HammerInput): void {
    const { first } = this
    const { isFirst, isFinal, eventType, maxPointers, pointers, distance, deltaTime, timeStamp } = input
    if (isFirst) {
      if (first && timeStamp - first.timeStamp >= INTERVAL) this.settle()
      // The next touch decides.
      clearTimeout(this.timer)
      this.touch = input
      this.isPressed = false
    }
    const isLong = deltaTime > PRESS_TIME && (this.isPressed || maxPointers === 2)
    const isOver = isLong || eventType === Hammer.INPUT_CANCEL
    if (isOver || !(distance <= SLIP[maxPointers]) || this.isGesture(input)) this.drop()
    if (this.touch && pointers.length === maxPointers) this.touch = input
    if (isFinal) this.end()
  }

  /** A page that is busy may take a quick tap for a press at first. */
  press(): void {
    this.isPressed = true
    this.settle()
  }

  /** The touch has become something else. */
  private drop(): void {
    this.touch = null
    this.settle()
  }

  dispose(): void {
    clearTimeout(this.timer)
  }

  private end(): void {
    const { first, touch } = this
    this.touch = null
    if (!touch) return
    const fingers = touch.maxPointers
    if (first?.maxPointers === fingers && distanceBetween(first, touch) <= APART[fingers]) {
      this.first = null
      this.hand(fingers === 1 ? 'doubletap' : 'doubletap2', touch)
      return
    }
    this.settle()
    this.first = touch
    if (fingers === 1) this.timer = window.setTimeout(() => this.settle(), INTERVAL)
    else this.hand('singletap2', touch)
  }

  private settle(): void {
    const { first } = this
    this.first = null
    clearTimeout(this.timer)
    if (first?.maxPointers === 1) this.hand('singletap', first)
  }
}

function distanceBetween({ center: a }: HammerInput, { center: b }: HammerInput): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}
