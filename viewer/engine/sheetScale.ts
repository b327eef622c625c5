import type { Model } from '../foundation/Model'
import { Box2, Vector2 } from '../foundation/three'
import { metresPer } from '../foundation/units'

/**
 * World units in one unit of a drawing's paper, so that what is drawn on it is as large as in the building: a plan in
 * 1:100 has its sheet a hundred times as large. The largest part of the sheet counts; one without any keeps the size of
 * its paper.
 */
export function scaleBeside(building: Model, sheet: Model): number {
  const { clips = [], viewports = [] } = sheet.getData() ?? {}
  let largest = 0
  let scale = 1
  for (let vpId = 1; vpId < viewports.length; vpId++) {
    const { points } = clips[vpId] || { points: [] }
    const size = sizeOf(points)
    if (vpId > 1 && size <= largest) continue
    largest = size
    const [x, y] = sheet.getPageToModelTransform(vpId).elements
    scale = Math.hypot(x, y) || 1
  }
  return (scale * metresPer(sheet.getUnitString())) / building.getUnitScale()
}

function sizeOf(points: ArrayLike<number>): number {
  const box = new Box2()
  for (let i = 0; i + 1 < points.length; i += 2) box.expandByPoint(new Vector2(points[i], points[i + 1]))
  const { x, y } = box.getSize(new Vector2())
  return x * y
}
