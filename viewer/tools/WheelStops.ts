/** Wheel units of one notch. */
const STOP = 3
/** Milliseconds. Input that is older has stopped; when it has lasted longer, the wheel is turning on and on. */
const PAUSE = 100

/** Makes whole notches of what mouse wheels and trackpads send, so that the least movement counts as one. */
export class WheelStops {
  private units = 0
  private first: number | undefined
  private latest = 0
  private isTurning = false

  get waiting(): boolean {
    return this.units !== 0
  }

  add(units: number): void {
    const now = performance.now()
    this.units += units
    this.first ??= now
    this.latest = now
  }

  /** Notches that are due now, with a fraction for what is more than one. */
  take(): number {
    if (this.first === undefined) return 0
    const now = performance.now()
    if (now - this.latest > PAUSE) {
      const rest = this.takeRounded()
      this.first = undefined
      this.isTurning = false
      return rest
    }
    if (now - this.first <= PAUSE) return 0
    if (this.isTurning) return Math.abs(this.units) >= STOP ? this.takeRounded() : 0
    this.isTurning = true
    return this.takeRounded()
  }

  private takeRounded(): number {
    const { units } = this
    this.units = 0
    return units === 0 ? 0 : (Math.sign(units) * Math.max(Math.abs(units), STOP)) / STOP
  }
}
