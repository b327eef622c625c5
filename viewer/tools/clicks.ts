import type { CanvasPoint } from '../shared/screenSpaces'

/** Canvas pixels, along each axis, that a press may stray and still be a click. */
const CLICK_SLOP = 2
const DOUBLE_CLICK_DELAY = 500

export function isClickApart(a: CanvasPoint, b: CanvasPoint): boolean {
  return Math.abs(a.x - b.x) > CLICK_SLOP || Math.abs(a.y - b.y) > CLICK_SLOP
}

/** Finds the double clicks of buttons for which the browser reports none. */
export class PressCounter {
  private count = 0
  private last: { at: CanvasPoint; time: number } | null = null

  /** `time` in milliseconds. */
  press(at: CanvasPoint, time: number): void {
    const follows =
      this.last !== null && time - this.last.time < DOUBLE_CLICK_DELAY && !isClickApart(at, this.last.at)
    if (follows && this.count === 1) {
      this.count = 2
    } else {
      this.count = 1
      this.last = { at, time }
    }
  }

  /** True once for each second press. */
  takeDouble(): boolean {
    if (this.count !== 2) return false
    this.count = 0
    this.last = null
    return true
  }
}
