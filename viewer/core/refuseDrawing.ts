import type { Model } from '../foundation/Model'

/** Warns and answers true when a drawing is loaded, for which the operation is not meant. */
export function refuseDrawing(
  { model }: { model: Model | null },
  operation: string,
  reason = 'is not applicable to 2D',
): boolean {
  const isDrawing = Boolean(model?.is2d())
  if (isDrawing) console.warn(`Viewer3D.${operation} ${reason}`)
  return isDrawing
}

/** Warns and answers true when a 3D model is loaded and the operation is meant for drawings. */
export function refuseModel(
  { model }: { model: Model | null },
  operation: string,
  reason = 'is not yet implemented for 3D',
): boolean {
  const isModel = model !== null && !model.is2d()
  if (isModel) console.warn(`Viewer3D.${operation} ${reason}`)
  return isModel
}
