import { JovMatrix4 } from '../shared/JovMatrix4'
import type { PageDimensions } from '../shared/modelPackage'

/** Of a viewport's matrix, parts that are smaller than this share of the largest count as 0. */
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
  return usable ? layFlat(pageToModel) : new JovMatrix4(true)
}

/**
 * Some viewports list their axes in another order, which leaves zeros on the diagonal, and some have no depth. Their
 * scale may be small: a site plan's is 1:2000.
 */
function repairViewportMatrix(viewport: ArrayLike<number>): number[] {
  const columns = [0, 4, 8, 12].map((at) => Array.from(viewport).slice(at, at + 4))
  const least = TOLERANCE * Math.max(...columns.slice(0, 3).flatMap(([x, y]) => [Math.abs(x), Math.abs(y)]))
  const swap = (a: number, b: number) => {
    ;[columns[a], columns[b]] = [columns[b], columns[a]]
  }
  if (Math.abs(columns[0][0]) < least) swap(0, Math.abs(columns[1][0]) > least ? 1 : 2)
  if (Math.abs(columns[1][1]) < least) swap(1, 2)
  if (columns.every((column) => column[2] === 0)) {
    const [[x0, y0], [x1, y1], [x2, y2]] = columns
    const depth = [x1 * y2 - x2 * y1, x2 * y0 - x0 * y2, x0 * y1 - x1 * y0]
    for (const [i, part] of depth.entries()) columns[i][2] = part
  }
  return columns.flat()
}

/**
 * Lengths are measured by x and y alone. A section at an angle to the model's axes, or a view from a corner, has a third
 * part: there x and y run along the edges of the paper instead.
 */
function layFlat(pageToModel: JovMatrix4): JovMatrix4 {
  const e = pageToModel.elements
  const along = Math.hypot(e[0], e[1], e[2])
  if (Math.max(Math.abs(e[2]), Math.abs(e[6])) < TOLERANCE * along) return pageToModel
  const skew = (e[0] * e[4] + e[1] * e[5] + e[2] * e[6]) / along
  const up = Math.sqrt(Math.hypot(e[4], e[5], e[6]) ** 2 - skew ** 2)
  return pageToModel.set(along, skew, 0, e[12], 0, up, 0, e[13], 0, 0, 1, 0, 0, 0, 0, 1)
}
