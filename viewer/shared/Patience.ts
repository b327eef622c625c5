/**
 * Waits for a sign of life. It counts the seconds that it was awake for, so that a page that was busy and a phone that
 * wakes up in a pocket don't take their own sleep for silence.
 */
export class Patience {
  /** Whole seconds since the last sign. */
  waited = 0
  private readonly timer: ReturnType<typeof setInterval>

  constructor(seconds: number, whenOver: () => void) {
    this.timer = setInterval(() => {
      if (++this.waited < seconds) return
      this.end()
      whenOver()
    }, 1000)
  }

  renew(): void {
    this.waited = 0
  }

  end(): void {
    clearInterval(this.timer)
  }
}
