import type { ViewerMaterial } from '../render/ViewerMaterial'
import { drawingOf } from '../scene/DrawingData'
import type { RenderModel } from '../scene/RenderModel'
import { type Overlays, SELECTION_2D } from './Overlays'
import type { Stage } from './Stage'

/**
 * The selected objects of a drawing. A mesh with any of them is drawn once more, with a material that leaves out the
 * others.
 */
export class MarkedObjects {
  private readonly material: ViewerMaterial
  private readonly dbIds = new Set<number>()
  /** How many of the objects each mesh holds. */
  private readonly counts = new Map<number, number>()

  constructor(
    private readonly engine: Pick<Stage, 'matman' | 'changes'>,
    private readonly overlays: Overlays,
    private readonly model: RenderModel,
  ) {
    this.material = engine.matman().init2DSelectionMaterial(model)
    if (!overlays.scenes.has(SELECTION_2D)) overlays.create(SELECTION_2D)
  }

  mark(dbId: number, value: boolean): void {
    const { engine, overlays, model, dbIds, counts } = this
    if (dbIds.has(dbId) === value) return
    if (value) dbIds.add(dbId)
    else dbIds.delete(dbId)
    engine.matman().highlightObject2D(dbId, value, model)
    const { dbId2fragId } = drawingOf(model).fragments
    for (const fragId of dbId2fragId.get(dbId) ?? []) {
      const count = (counts.get(fragId) ?? 0) + (value ? 1 : -1)
      counts.set(fragId, count)
      const mesh = model.getFragmentList().getVizmesh(fragId)
      if (count === 0) overlays.deselect(model, fragId)
      else if (mesh) {
        // The mesh is everybody's, and filled anew for whoever asks next.
        mesh.material = this.material
        overlays.select(model, fragId, mesh, SELECTION_2D)
      }
    }
    engine.changes.count('overlays')
  }
}
