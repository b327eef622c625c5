import type { Viewer3D } from '../../core/Viewer3D'
import { WHOLE_VIEW } from '../../navigation/fitBox'

/** Of the view: as much is free as long as no panel takes a half or a side. */
const BESIDE_TOOLBAR = 0.75

/** What lies in the middle of the view, under the crosshair. */
export function aimedObject({ engine }: Viewer3D) {
  return engine.hitTestViewport({ x: 0, y: 0 })
}

/** Selects it or lets go of it. Aiming at nothing lets go of everything. */
export function toggleAimedObject(viewer: Viewer3D): void {
  const hit = aimedObject(viewer)
  if (!hit) viewer.clearSelection()
  else if (hit.dbId !== undefined) viewer.engine.selector.toggleSelection(hit.dbId, hit.model)
}

/** The whole model, as it was when it was opened. */
export function goHome(viewer: Viewer3D): void {
  viewer.navigation.setRequestHomeView(true)
  showWhole(viewer)
}

export function showWhole(viewer: Viewer3D): void {
  viewer.showAll()
  viewer.clearSelection()
  viewer.explode(0)
}

/** Marks an object in place with all that lies below it, or takes the marks away. */
export function markWhole({ engine }: Viewer3D, node: number, on: boolean): void {
  const { model } = engine
  model?.enumObjectFragments(node, true, (part) => engine.highlightFragment(model, part, on, true))
}

/**
 * For panels that open by themselves, and may cover the model that has just come. A view that somebody has chosen for it
 * stays.
 */
export function showBesidePanels(viewer: Viewer3D): void {
  const { left, right, top, bottom } = viewer.navigation.freePart() ?? WHOLE_VIEW
  const isCovered = (right - left) * (bottom - top) < BESIDE_TOOLBAR
  if (isCovered && viewer.engine.fileView.isShown()) viewer.fitToView()
}
