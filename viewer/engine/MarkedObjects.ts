import type { ViewerMaterial } from '../render/ViewerMaterial'
import { drawingOf } from '../scene/DrawingData'
import type { RenderModel } from '../scene/RenderModel'
import { SELECTION_2D } from './Overlays'
import type { Viewer3DImpl } from './Viewer3DImpl'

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
    private readonly engine: Viewer3DImpl,
    private readonly model: RenderModel,
  ) {
    this.material = engine.matman().init2DSelectionMaterial(model)
    if (!engine.overlays.scenes.has(SELECTION_2D)) engine.overlays.create(SELECTION_2D)
  }

  mark(dbId: number, value: boolean): void {
    const { engine, model, dbIds, counts } = this
    if (dbIds.has(dbId) === value) return
    if (value) dbIds.add(dbId)
    else dbIds.delete(dbId)
    engine.matman().highlightObject2D(dbId, value, model)
    const { dbId2fragId } = drawingOf(model).fragments
    for (const fragId of dbId2fragId.get(dbId) ?? []) {
      const count = (counts.get(fragId) ?? 0) + (value ? 1 : -1)
      counts.set(fragId, count)
      const mesh = engine.getRenderProxy(model, fragId)
      if (count === 0) engine.overlays.deselect(model, fragId)
      else if (mesh) {
        // The mesh is everybody's, and filled anew for whoever asks next.
        mesh.material = this.material
        engine.overlays.select(model, fragId, mesh, SELECTION_2D)
      }
    }
    engine.redrawOverlays()
  }
}
