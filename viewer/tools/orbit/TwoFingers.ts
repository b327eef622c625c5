import { MathUtils } from '../../foundation/three'
import type { GestureEvent } from '../gestures'

/** A larger turn between two events, in radians, is a mistake of the screen. */
const LARGEST_TURN = 1

/** Spread and turn of two fingers, gathered between updates. */
export class TwoFingers {
  /** Pixels between the fingers, now and when the camera last followed. */
  private spread = 0
  private usedSpread = 0
  private rotation = 0
  private turned = 0

  begin(event: GestureEvent): void {
    this.spread = spreadOf(event)
    this.rotation = event.rotation
    this.drop()
  }

  /** What was gathered moves nothing. */
  drop(): void {
    this.usedSpread = this.spread
    this.turned = 0
  }

  follow(event: GestureEvent): void {
    this.spread = spreadOf(event)
    const turn = MathUtils.degToRad(event.rotation - this.rotation)
    if (Math.abs(turn) <= LARGEST_TURN) this.turned += turn
    this.rotation = event.rotation
  }

  get moved(): boolean {
    return this.spread !== this.usedSpread || this.turned !== 0
  }

  /** How far off everything must come to grow with the fingers, as a multiple of where it is. */
  useSpread(): number {
    const ratio = this.usedSpread / this.spread
    this.usedSpread = this.spread
    return Number.isFinite(ratio) && ratio > 0 ? ratio : 1
  }

  /** Radians, clockwise on the screen. */
  useTurn(): number {
    const { turned } = this
    this.turned = 0
    return turned
  }
}

function spreadOf({ pointers: [a, b] }: GestureEvent): number {
  return a && b ? Math.hypot(a.clientX - b.clientX, a.clientY - b.clientY) : 0
}
