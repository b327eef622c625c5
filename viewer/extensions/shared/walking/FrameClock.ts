/** Seconds. A page that slept goes on from where it was. */
const LONGEST_STEP = 1

/** Measures the steps of whatever moves with the frames. */
export class FrameClock {
  private last: number | undefined

  /** The next step begins now, and takes no time. */
  restart(): void {
    this.last = undefined
  }

  /** Seconds since the last reading. */
  read(): number {
    const now = performance.now()
    const seconds = (now - (this.last ?? now)) / 1000
    this.last = now
    return Math.min(seconds, LONGEST_STEP)
  }
}
