import type { Fence } from '../../render/gl/Fence'
import type { FrameBudget } from './FrameBudget'
import type { FrameHost } from './FrameHost'
import { ModelPass } from './ModelPass'
import type { Outcome, Turn } from './Steps'

/** Milliseconds without a change after which the view counts as resting. */
const RESTS = 150
/** And before which all of it has to be drawn, for the battery's sake. A slow device has a part of the pictures by then. */
const ENDS = 450
/** Milliseconds for a picture above which all the others would keep the device busy for too long. */
const TOO_SLOW = 2000

/**
 * Draws a picture that is whole a few more times while nothing changes. The context shows the mean of all: what is
 * thinner than a pixel has no gaps then. A large model takes many frames for it, and whatever changes ends it.
 */
export class Refinement {
  private readonly pass: ModelPass
  /** When the picture came to rest, in the time of frames. */
  private since = 0
  /** Behind the last picture, which was handed over at that time. */
  private fence: Fence | undefined
  private handedOver = 0
  /** Milliseconds that the GPU took for it. */
  private pictureTime = 0

  constructor(
    private readonly engine: FrameHost,
    private readonly budget: FrameBudget,
  ) {
    this.pass = new ModelPass(engine)
  }

  goOn({ changed, timeStamp }: Turn): Outcome {
    const { pass, budget } = this
    if (changed.size > 0) {
      pass.end()
      this.since = timeStamp
      this.watchGpu(timeStamp)
    }
    const calm = timeStamp - this.since
    const isFree = this.isGpuFree(timeStamp)
    // One that is begun is finished, or the model's queue would stay in the middle of it.
    const isLate = pass.isDone && calm + (isFree ? this.pictureTime : 0) >= ENDS
    if (isLate || this.pictureTime >= TOO_SLOW) return 'same'
    if (!isFree || calm < RESTS) return 'waiting'
    const isAtWork = this.drawSome(budget.triangles)
    if (pass.isDone) this.watchGpu(timeStamp)
    return isAtWork ? 'growing' : 'same'
  }

  /** For a picture that somebody keeps: it is to look the same on every device. */
  finish(): void {
    while (this.pictureTime < TOO_SLOW && this.drawSome(Infinity));
  }

  private watchGpu(timeStamp: number): void {
    this.fence = this.engine.glrenderer().setFence()
    this.handedOver = timeStamp
  }

  private isGpuFree(timeStamp: number): boolean {
    if (!this.fence) return true
    if (!this.fence.isPassed()) return false
    this.fence = undefined
    this.pictureTime = timeStamp - this.handedOver
    return true
  }

  /** Answers whether there was something to draw. */
  private drawSome(triangles: number): boolean {
    const { engine } = this
    return !engine.isLoading && engine.renderer().refine((isNew) => this.drawAgain(isNew, triangles))
  }

  /** Answers whether all is there. */
  private drawAgain(isNew: boolean, triangles: number): boolean {
    const { engine, pass } = this
    const context = engine.renderer()
    if (isNew) {
      context.beginScene(engine.scene, engine.camera, engine.lights, true, 'refining')
      engine.ground.drawAgain()
      pass.begin(false)
    }
    pass.drawSome(triangles)
    if (pass.isDone) context.renderScenePart(engine.sceneAfter, true, true, false)
    return pass.isDone
  }
}
