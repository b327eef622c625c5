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

/** The same for operations on the layers of drawings, while a 3D model is loaded. */
export function refuseModel({ model }: { model: Model | null }, operation: string): boolean {
  const is3D = Boolean(model && !model.is2d())
  if (is3D) console.warn(`Viewer3D.${operation} is not yet implemented for 3D`)
  return is3D
}
