import { stderr } from '../foundation/stderr'

/** Adds up how long the phases of a load take. */
export class LoadTimer {
  /** Milliseconds. */
  total = 0
  private phaseStart = 0

  start(): void {
    this.phaseStart = performance.now()
  }

  closePhase(title: string): void {
    const now = performance.now()
    this.total += now - this.phaseStart
    stderr(title + (now - this.phaseStart))
    this.phaseStart = now
  }
}
