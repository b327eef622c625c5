import type { Viewer3DImpl } from '../engine/Viewer3DImpl'

/** None before the viewer has started. */
interface Asked {
  impl?: Pick<Viewer3DImpl, 'model' | 'drawing'>
}

/** Warns and answers true for a drawing: the operation is not meant for it. One that lies in a building refuses nothing. */
export function refuseDrawing(
  { impl }: Asked,
  operation: string,
  reason = 'is not applicable to 2D',
  model = impl?.model,
): boolean {
  const isDrawing = Boolean(model?.is2d())
  if (isDrawing) console.warn(`Viewer3D.${operation} ${reason}`)
  return isDrawing
}

/** Warns and answers true when there are only buildings, and the operation is meant for drawings. */
export function refuseModel(
  { impl }: Asked,
  operation: string,
  reason = 'is not yet implemented for 3D',
): boolean {
  const isModel = Boolean(impl?.model && !impl.drawing)
  if (isModel) console.warn(`Viewer3D.${operation} ${reason}`)
  return isModel
}
