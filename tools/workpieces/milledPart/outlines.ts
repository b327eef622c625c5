import { type Flat, Solid } from '../../buildings/Solid'
import type { LineSet } from '../../modelFiles/meshes'
import type { Point } from '../../modelFiles/transforms'

const SIDES_OF_CORNER = 18
/** Of whatever is round. */
export const SIDES = 48

/** Around the origin. With a larger `grown` it lies that much further out, corner by corner. */
export function roundedRectangle(width: number, depth: number, radius: number, grown = 0): Flat[] {
  const [x, y, r] = [width / 2 - radius, depth / 2 - radius, radius + grown]
  const corners: Flat[] = [
    [x, y],
    [-x, y],
    [-x, -y],
    [x, -y],
  ]
  return corners.flatMap(([cx, cy], quarter) =>
    Array.from({ length: SIDES_OF_CORNER + 1 }, (_, i): Flat => {
      const angle = (Math.PI / 2) * (quarter + i / SIDES_OF_CORNER)
      return [cx + r * Math.cos(angle), cy + r * Math.sin(angle)]
    }),
  )
}

export function circle([x, y]: Flat, radius: number): Flat[] {
  return Array.from({ length: SIDES }, (_, i): Flat => {
    const angle = (2 * Math.PI * i) / SIDES
    return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)]
  })
}

export interface Level {
  ring: readonly Flat[]
  height: number
}

/** Walls from level to level, whose rings have equally many corners. Those of a pocket look inwards. */
export function walls(levels: readonly Level[], isPocket = false): Solid {
  const solid = new Solid()
  const side = isPocket ? -1 : 1
  levels.slice(1).forEach((upper, i) => {
    const lower = levels[i]
    lower.ring.forEach(([x, y], corner) => {
      const next = (corner + 1) % lower.ring.length
      const [nextX, nextY] = lower.ring[next]
      const [length, rise] = [Math.hypot(nextX - x, nextY - y), upper.height - lower.height]
      if (length === 0) return
      // How far the upper edge lies outside the lower one.
      const [outX, outY] = [(nextY - y) / length, (x - nextX) / length]
      const [aboveX, aboveY] = upper.ring[corner]
      const lean = (aboveX - x) * outX + (aboveY - y) * outY
      solid.face(
        [
          [x, y, lower.height],
          [nextX, nextY, lower.height],
          [...upper.ring[next], upper.height],
          [aboveX, aboveY, upper.height],
        ],
        [side * rise * outX, side * rise * outY, -side * lean],
      )
    })
  })
  return solid
}

/** All rings as closed lines. */
export function edges(levels: readonly Level[]): LineSet {
  return lines(levels.map(({ ring, height }) => [...ring, ring[0]].map(([x, y]): Point => [x, y, height])))
}

export function lines(ways: readonly (readonly Point[])[]): LineSet {
  let next = 0
  return { positions: ways.flat(2), polylines: ways.map((way) => way.map(() => next++)) }
}
