/** Every step of a picture is drawn through this, so that somebody can look on. One for each renderer. */
export class StepWatch {
  /** For whoever measures: draws a step by calling `draw`, and may wait for the GPU. */
  measure: ((name: string, draw: () => void) => void) | undefined

  run(name: string, draw: () => void): void {
    if (this.measure) this.measure(name, draw)
    else draw()
  }
}
