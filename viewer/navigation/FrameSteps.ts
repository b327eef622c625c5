/** Runs one animation at a time. While there is none, no display frame is asked for. */
export class FrameSteps {
  #frame = 0
  #run = 0

  /**
   * Takes the first step at once and one more in every display frame, until a step answers false. Steps are told
   * the milliseconds since the one before.
   */
  start(step: (milliseconds: number) => boolean): void {
    this.stop()
    const run = this.#run
    let last = performance.now()
    const next = () => {
      const now = performance.now()
      const goesOn = step(now - last)
      last = now
      if (goesOn && run === this.#run) this.#frame = requestAnimationFrame(next)
    }
    next()
  }

  stop(): void {
    this.#run++
    if (this.#frame) cancelAnimationFrame(this.#frame)
    this.#frame = 0
  }
}
