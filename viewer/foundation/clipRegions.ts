import type { Clip2D } from '../shared/drawing'

interface Point {
  x: number
  y: number
}

/** An area of a drawing's paper. Contours inside others are holes. */
export interface ClipRegion {
  /** Each a list of places in `points`. */
  contours: number[][]
  points: Point[]
}

export function regionOf(clip: Clip2D | 0 | undefined): ClipRegion {
  if (!clip) return { contours: [], points: [] }
  let next = 0
  const contours = clip.contourCounts.map((count) => Array.from({ length: count }, () => next++))
  const points = Array.from({ length: next }, (_, k) => ({
    x: clip.points[2 * k],
    y: clip.points[2 * k + 1],
  }))
  return { contours, points }
}

/** Even-odd test over all contours. */
export function pointInPolygon(x: number, y: number, contours: number[][], points: Point[]): boolean {
  return contours.filter((contour) => pointInContour(x, y, contour, points)).length % 2 === 1
}

/** Counts crossings of a ray towards +x. A vertex at the ray's height counts as above it, so each counts once. */
function pointInContour(x: number, y: number, contour: number[], points: Point[]): boolean {
  let inside = false
  let a = points[contour[contour.length - 1]]
  for (const place of contour) {
    const b = points[place]
    const above = b.y >= y
    if (a.y >= y !== above && (b.y - y) * (a.x - b.x) >= (b.x - x) * (a.y - b.y) === above) inside = !inside
    a = b
  }
  return inside
}
