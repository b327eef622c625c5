interface DrawnStep {
  name: string
  /** What had changed, for a step that didn't only go on. */
  changed: readonly string[]
}

/** Every step of a picture is drawn through this, so that somebody can look on. One for each renderer. */
export class StepWatch {
  /** Those of the last frame that showed something new. */
  drawn: readonly DrawnStep[] = []
  /** For whoever measures: draws a step by calling `draw`, and may wait for the GPU. */
  measure: ((name: string, draw: () => void) => void) | undefined
  private frame: DrawnStep[] | undefined

  beginFrame(): void {
    this.frame = []
  }

  endFrame(isShown: boolean): void {
    if (this.frame && isShown) this.drawn = this.frame
    this.frame = undefined
  }

  run(name: string, draw: () => void, changed: readonly string[] = []): void {
    this.frame?.push({ name, changed })
    if (this.measure) this.measure(name, draw)
    else draw()
  }
}
