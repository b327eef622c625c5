import { RENDER_FINISHED, RENDER_HIDDEN, RENDER_HIGHLIGHTED, RENDER_NORMAL } from '../../scene/flags'
import type { RenderBatch } from '../../scene/RenderBatch'
import type { FrameHost } from './FrameHost'

/**
 * Draws all models once, in portions: first the highlighted parts, then the others, then the ghosts of hidden ones. A
 * pass needs the queue for itself until it is done.
 */
export class ModelPass {
  private phase: number = RENDER_FINISHED

  constructor(private readonly engine: FrameHost) {}

  get isDone(): boolean {
    return this.phase === RENDER_FINISHED
  }

  /** `isNew`: nothing of the picture is there yet. */
  begin(isNew: boolean): void {
    const queue = this.engine.modelQueue()
    if (queue.isEmpty()) this.phase = RENDER_FINISHED
    else this.start(queue.hasHighlighted() ? RENDER_HIGHLIGHTED : RENDER_NORMAL, isNew)
  }

  /** Something else is drawn now. */
  end(): void {
    this.phase = RENDER_FINISHED
  }

  drawSome(triangles: number): void {
    const { engine } = this
    const queue = engine.modelQueue()
    let left = triangles
    while (!this.isDone && left > 0) {
      left = queue.renderSome((batch) => this.draw(batch), left)
      engine.renderer().finishBatches?.()
      if (queue.isDone()) this.startNext()
      else break
    }
  }

  private startNext(): void {
    const { engine, phase } = this
    const hasGhosts = engine.showGhosting && !engine.modelQueue().areAllVisible()
    if (phase === RENDER_HIGHLIGHTED) this.start(RENDER_NORMAL)
    else if (phase === RENDER_NORMAL && hasGhosts) this.start(RENDER_HIDDEN)
    else this.phase = RENDER_FINISHED
  }

  private start(phase: number, isNew = false): void {
    const { engine } = this
    this.phase = phase
    engine.modelQueue().reset(engine.renderer().cullCamera ?? engine.camera, phase, isNew)
  }

  private draw(batch: RenderBatch): void {
    const { engine, phase } = this
    const context = engine.renderer()
    if (phase === RENDER_HIDDEN) {
      batch.overrideMaterial = engine.fadeMaterial
      context.renderGhosts(batch)
    } else {
      if (phase === RENDER_HIGHLIGHTED) batch.overrideMaterial = engine.highlightMaterial
      context.renderScenePart(batch, true, phase === RENDER_NORMAL, context.settings.idbuffer)
    }
    batch.overrideMaterial = null
  }
}
