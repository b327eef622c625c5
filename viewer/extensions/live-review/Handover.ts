import type { SharedView } from './payloads'

/** Milliseconds in which a camera may still be on its way. */
const ON_THE_WAY = 500

/**
 * Brings the views together after this user has lost control. His camera may have gone on a little, so that once all rest
 * it goes where the other one's is. And when two turn at once, their cameras cross on the way, and each sees what the
 * other one has left: then the one whose id comes last tells all where he looks now.
 */
export class Handover {
  private view: SharedView | null = null
  private mustTell = false
  /** Runs while this user's camera may be on its way. After a long frame, what came meanwhile is heard before it ends. */
  private telling: ReturnType<typeof setTimeout> | undefined
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly settle: (view: SharedView, mustTell: boolean) => void) {}

  /** Others will hear of this user's camera. */
  told(): void {
    clearTimeout(this.telling)
    this.telling = setTimeout(() => {
      this.telling = undefined
    }, ON_THE_WAY)
  }

  begin(comesLast: boolean): void {
    this.mustTell = comesLast && this.telling !== undefined
    this.wait()
  }

  follow(view: SharedView): void {
    this.view = view
    this.moved()
  }

  moved(): void {
    if (this.timer) this.wait()
  }

  end(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }

  private wait(): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => {
      this.end()
      if (this.view) this.settle(this.view, this.mustTell)
    }, ON_THE_WAY)
  }
}
