import type { ViewerMaterial } from '../../render/ViewerMaterial'
import type { Viewer3DImpl } from '../Viewer3DImpl'
import type { Outcome } from './Steps'

/**
 * Draws a part of the model once with each material that will come into use: drivers finish a program only at its first
 * draw. The materials must not show anything.
 */
export class Rehearsal {
  private readonly materials: ViewerMaterial[] = []

  constructor(private readonly engine: Viewer3DImpl) {}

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
