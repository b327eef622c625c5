import type { ViewerMaterial } from '../../render/ViewerMaterial'
import type { FrameHost } from './FrameHost'
import type { Outcome } from './Steps'

/** Pictures of a building that is there, after which occlusion and the ground don't wait for a rest any longer. */
const MOST_BUSY = 100

/**
 * Draws once with each program that will come into use: drivers finish a program only at its first draw. Nothing of it is
 * seen.
 */
export class Rehearsal {
  /** Occlusion and the ground. The first picture of a building doesn't wait for them. */
  private effects: 'missing' | 'linking' | 'ready' = 'missing'
  private busyFrames = 0
  private readonly materials: ViewerMaterial[] = []

  constructor(private readonly engine: FrameHost) {}

  get hasEffects(): boolean {
    return this.effects === 'ready'
  }

  /** In a frame that has something else to draw. Answers whether that has gone on for too long. */
  putOff(): boolean {
    return !this.engine.isLoading && ++this.busyFrames > MOST_BUSY
  }

  /** Answers whether they are ready. What has been shown until now lacks them. */
  tryEffects(isUrgent = false): boolean {
    const { engine } = this
    if (this.hasEffects) return true
    if (this.effects === 'missing') {
      engine.renderer().prepareEffects()
      engine.ground.shadow.prepare()
      this.effects = 'linking'
    }
    if (!isUrgent && engine.glrenderer().isLinking()) return false
    this.effects = 'ready'
    engine.renderer().rehearse()
    engine.ground.rehearse()
    // The screen is empty now.
    for (const thing of ['ground', 'details', 'rest'] as const) engine.changes.count(thing)
    return true
  }

  /** These must not show anything. */
  add(materials: readonly ViewerMaterial[]): void {
    this.materials.push(...materials)
    this.engine.changes.count('programs')
  }

  drawNext(): Outcome {
    const { engine, materials } = this
    const batch = engine.modelQueue().getGeomScenes().find(Boolean)
    if (materials.length === 0 || !batch) return 'same'
    if (engine.glrenderer().isLinking()) return 'waiting'
    batch.overrideMaterial = materials.pop() ?? null
    engine.renderer().rehearse(batch)
    batch.overrideMaterial = null
    return 'waiting'
  }
}
