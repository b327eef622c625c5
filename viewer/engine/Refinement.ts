import { ModelPass } from './ModelPass'
import type { Viewer3DImpl } from './Viewer3DImpl'

/** Milliseconds without a change after which the view counts as resting. */
const RESTS = 150
/** And before which all of it has to be drawn, for the battery's sake. A slow device has a part of the pictures by then. */
const ENDS = 480
/** Milliseconds for a picture above which all the others would keep the device busy for too long. */
const TOO_SLOW = 2000

/**
 * Draws a picture that is whole a few more times while nothing changes. The context shows the mean of all: what is
 * thinner than a pixel has no gaps then. A large model takes many frames for it, and whatever changes ends it.
 */
export class Refinement {
  private readonly pass: ModelPass
  /** Milliseconds that the last whole picture took. */
  pictureTime = Infinity
  private lastChange = 0
  /** A picture that is begun is finished, or the model's queue would stay in the middle of it. */
  private isBegun = false

  constructor(private readonly engine: Viewer3DImpl) {
    this.pass = new ModelPass(engine)
  }

  /** The picture has something new. */
  pause(timeStamp: number): void {
    this.lastChange = timeStamp
    this.isBegun = false
  }

  /** Answers whether it is at work: then the picture is to be shown, or the GPU would fall behind unnoticed. */
  goOn(timeStamp: number, triangles: number): boolean {
    const calm = timeStamp - this.lastChange
    const hasTime = this.isBegun || calm + this.pictureTime < ENDS
    return calm >= RESTS && hasTime && this.drawSome(triangles)
  }

  /** For a picture that somebody keeps: it is to look the same on every device. */
  finish(): void {
    while (this.drawSome(Infinity));
  }

  private drawSome(triangles: number): boolean {
    const { engine } = this
    if (engine.isLoading || !engine.ground.isSettled() || this.pictureTime >= TOO_SLOW) return false
    return engine.renderer().refine((isNew) => this.drawAgain(isNew, triangles))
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
    this.isBegun = !pass.isDone
    if (pass.isDone) context.renderScenePart(engine.sceneAfter, true, true, false)
    return pass.isDone
  }
}
