/*
 * Draws closed rings on a view as triangles, slanting lines or dots, and clips them at a line of
 * constant x. A ring's last corner joins its first without being repeated. Only `fill` depends on
 * the direction of the rings; `hatch` and `strew` go by whether the number of crossings is odd or
 * even, which leaves holes empty whichever way they run.
 */
import { ShapeUtils, Vector2 } from 'three'
import type { Flat } from '../buildings/Solid'
import { random } from '../buildings/textures'
import type { Ink, View } from './Sheet'
import type { Ring } from './section'

/** Fills rings; those that run clockwise are holes. */
export function fill(view: View, ink: Ink, rings: readonly Ring[]): void {
  for (const outline of rings.filter((ring) => areaOf(ring) > 0)) {
    const holes = rings.filter((ring) => areaOf(ring) < 0 && isInside([outline], ring[0]))
    const [contour, ...inner] = [outline, ...holes].map((ring) => ring.map(([x, y]) => new Vector2(x, y)))
    const triangles = ShapeUtils.triangulateShape(contour, inner)
    // The triangles are indices into the outline and its holes laid end to end, so the corners
    // must be passed in that same order.
    view.area(ink, [outline, ...holes].flat(), triangles.flat())
  }
}

/** Lines that climb at 45 degrees between the rings, so many units apart. */
export function hatch(view: View, ink: Ink, rings: readonly Ring[], distance: number): void {
  const turned = rings.map((ring) => ring.map(([x, y]): Flat => [(x + y) / 2, (y - x) / 2]))
  const rows = turned.flat().map(([, v]) => v)
  // Equal v means equal y - x. A step of s in v shifts the line by s times √2, so a distance of 2
  // needs a step of 1.414.
  const step = distance / Math.SQRT2
  for (let row = Math.ceil(Math.min(...rows) / step); row * step < Math.max(...rows); row++) {
    const v = row * step
    const crossings = turned.flatMap((ring) =>
      ring.flatMap(([u0, v0], i) => {
        const [u1, v1] = ring[(i + 1) % ring.length]
        // A corner exactly on the row counts as below it, so each ring is crossed an even number
        // of times and the crossings pair up. Level edges drop out before the division.
        return v0 > v === v1 > v ? [] : [u0 + ((v - v0) / (v1 - v0)) * (u1 - u0)]
      }),
    )
    crossings.sort((a, b) => a - b)
    for (let i = 0; i + 1 < crossings.length; i += 2) {
      const [from, to] = [crossings[i], crossings[i + 1]]
      view.line(ink, [from - v, from + v], [to - v, to + v])
    }
  }
}

/** Dots at random places between the rings, so many on a square unit. */
export function strew(view: View, ink: Ink, rings: readonly Ring[], density: number): void {
  const [x0, y0, x1, y1] = boundsOf(rings)
  // Counted for the whole bounding box, since places outside the rings are dropped: 4 by 3 units
  // at density 2 make 24 tries.
  const count = Math.round((x1 - x0) * (y1 - y0) * density)
  for (let i = 0; i < count; i++) {
    const place: Flat = [x0 + random(i) * (x1 - x0), y0 + random(i, 1) * (y1 - y0)]
    if (isInside(rings, place)) view.dot(ink, place)
  }
}

/** What lies west of x. */
export function westOf(x: number, rings: readonly Ring[]): Ring[] {
  const cut = rings.map((ring) =>
    ring.flatMap((corner, i): Flat[] => {
      const next = ring[(i + 1) % ring.length]
      const kept = corner[0] <= x ? [corner] : []
      // Only an edge that changes sides gets a new corner. Cut at x = 1, the rectangle (0,0) (4,0)
      // (4,2) (0,2) becomes (0,0) (1,0) (1,2) (0,2), still in its old direction.
      if (corner[0] <= x === next[0] <= x) return kept
      const share = (x - corner[0]) / (next[0] - corner[0])
      return [...kept, [x, corner[1] + share * (next[1] - corner[1])]]
    }),
  )
  return cut.filter((ring) => ring.length > 2)
}

function isInside(rings: readonly Ring[], [x, y]: Flat): boolean {
  const crossings = rings.flatMap((ring) =>
    ring.filter(([x0, y0], i) => {
      const [x1, y1] = ring[(i + 1) % ring.length]
      return y0 > y !== y1 > y && x < x0 + ((y - y0) / (y1 - y0)) * (x1 - x0)
    }),
  )
  return crossings.length % 2 === 1
}

function boundsOf(rings: readonly Ring[]): [number, number, number, number] {
  const [xs, ys] = [0, 1].map((axis) => rings.flat().map((corner) => corner[axis]))
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
}

function areaOf(ring: Ring): number {
  return ShapeUtils.area(ring.map(([x, y]) => new Vector2(x, y)))
}
