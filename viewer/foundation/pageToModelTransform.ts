import { JovMatrix4 } from '../shared/JovMatrix4'
import type { PageDimensions } from '../shared/modelPackage'

/** Elements of a viewport's matrix below this count as 0. */
const TOLERANCE = 1e-3

/** From paper coordinates to the model coordinates of a viewport; the identity where there is no such way. */
export function pageToModelTransform(page: PageDimensions = {}, viewport: ArrayLike<number>): JovMatrix4 {
  const { logical_offset_x: x = 0, logical_offset_y: y = 0 } = page
  const scaleX = (page.logical_width ?? Number.NaN) / (page.page_width ?? Number.NaN)
  const scaleY = (page.logical_height ?? Number.NaN) / (page.page_height ?? Number.NaN)
  const pageToLogical = new JovMatrix4(true).set(scaleX, 0, 0, x, 0, scaleY, 0, y, 0, 0, 1, 0, 0, 0, 0, 1)
  const modelToLogical = new JovMatrix4(true).fromArray(repairViewportMatrix(viewport))
  const pageToModel = new JovMatrix4(true).getInverse(modelToLogical).multiply(pageToLogical)

  const { elements } = pageToModel
  const usable = elements.every(Number.isFinite) && elements.some((element) => element !== 0)
  return usable ? pageToModel : new JovMatrix4(true)
}

/** Some viewports list their axes in another order, which leaves zeros on the diagonal. */
function repairViewportMatrix(viewport: ArrayLike<number>): number[] {
  const columns = [0, 4, 8, 12].map((at) => Array.from(viewport).slice(at, at + 4))
  const swap = (a: number, b: number) => {
    ;[columns[a], columns[b]] = [columns[b], columns[a]]
  }
  if (Math.abs(columns[0][0]) < TOLERANCE) swap(0, Math.abs(columns[1][0]) > TOLERANCE ? 1 : 2)
  if (Math.abs(columns[1][1]) < TOLERANCE) swap(1, 2)
  return columns.flat()
}
