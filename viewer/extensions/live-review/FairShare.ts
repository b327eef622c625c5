/**
 * Does what others ask for, at once and as often as they ask, but never for more than half of the time: the page needs
 * the rest for its user. What comes meanwhile waits, and is done together.
 */
export class FairShare {
  private freeAt = 0
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly work: () => void) {}

  ask(): void {
    if (this.timer !== undefined) return
    const wait = this.freeAt - performance.now()
    if (wait <= 0) this.run()
    else this.timer = setTimeout(() => this.run(), wait)
  }

  end(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }

  private run(): void {
    this.end()
    const begin = performance.now()
    try {
      this.work()
    } finally {
      const end = performance.now()
      this.freeAt = end + (end - begin)
    }
  }
}
