import { type Box3, MathUtils, Vector3 } from '../foundation/three'

/** Heights of the view, as multiples of one that shows the whole sheet. Below the first, pixels are lost in rounding. */
const NEAREST = 1e-4
const FARTHEST = 3

const size = new Vector3()

/** Keeps the height of a view, in world units, within what shows something of the sheet. */
export function limitHeight(height: number, sheet: Box3 | null, aspect: number): number {
  if (!sheet || sheet.isEmpty()) return height
  const { x, y } = sheet.getSize(size)
  const whole = Math.max(y, x / aspect)
  return whole > 0 ? MathUtils.clamp(height, NEAREST * whole, FARTHEST * whole) : height
}
