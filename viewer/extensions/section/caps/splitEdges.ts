import { Box2, Vector2 } from '../../../foundation/three'
import type { ContourSet } from './ContourSet'

interface Stretch {
  p1: number
  p2: number
  /** Points on the way, where it meets others. */
  stops: number[]
  box: Box2
}

const way = new Vector2()
const offset = new Vector2()

/**
 * The edges of a cut, as pairs of points, in pieces that meet at their ends only. Solids of one object may touch and
 * overlap: a corner of one then lies on an edge of the other, or two edges cross, which gives the set a new point.
 */
export function splitEdges(set: ContourSet): [number, number][] {
  const { min, max } = set.bbox
  const axis = max.x - min.x > max.y - min.y ? 'x' : 'y'
  const stretches = set.edges
    .map(({ p1, p2 }): Stretch => {
      const box = new Box2().expandByPoint(set.pts[p1]).expandByPoint(set.pts[p2])
      return { p1, p2, stops: [], box: box.expandByScalar(0.5 / set.scale) }
    })
    .sort((a, b) => a.box.min[axis] - b.box.min[axis])
  for (let i = 0; i < stretches.length; i++) {
    const { box } = stretches[i]
    for (let k = i + 1; k < stretches.length && stretches[k].box.min[axis] <= box.max[axis]; k++) {
      if (box.intersectsBox(stretches[k].box)) meet(set, stretches[i], stretches[k])
    }
  }
  return stretches.flatMap((stretch) => piecesOf(stretch, set.pts))
}

function meet(set: ContourSet, a: Stretch, b: Stretch): void {
  // Both ends are asked, since a stretch may lie on the other.
  const touchingA = [b.p1, b.p2].filter((point) => touch(set, a, point))
  const touchingB = [a.p1, a.p2].filter((point) => touch(set, b, point))
  if (touchingA.length + touchingB.length > 0) return
  const [a1, a2, b1, b2] = [a.p1, a.p2, b.p1, b.p2].map((point) => set.pts[point])
  const before = sideOf(a1, a2, b1)
  const behind = sideOf(a1, a2, b2)
  if (before > 0 === behind > 0 || sideOf(b1, b2, a1) > 0 === sideOf(b1, b2, a2) > 0) return
  const { x, y } = offset.lerpVectors(b1, b2, before / (before - behind))
  const crossing = set.getPointIndex(x, y, `${a.p1}-${a.p2} ${b.p1}-${b.p2}`)
  a.stops.push(crossing)
  b.stops.push(crossing)
}

/** True for an end of the stretch too. Nearer than a cell of the set's grid is on it. */
function touch({ pts, scale }: ContourSet, { p1, p2, stops }: Stretch, point: number): boolean {
  if (point === p1 || point === p2) return true
  way.subVectors(pts[p2], pts[p1])
  offset.subVectors(pts[point], pts[p1])
  const share = offset.dot(way) / way.lengthSq()
  if (share <= 0 || share >= 1 || Math.abs(way.cross(offset)) * scale > way.length()) return false
  stops.push(point)
  return true
}

/** Above 0 on the left. */
function sideOf(from: Vector2, to: Vector2, point: Vector2): number {
  return (to.x - from.x) * (point.y - from.y) - (to.y - from.y) * (point.x - from.x)
}

function piecesOf({ p1, p2, stops }: Stretch, pts: readonly Vector2[]): [number, number][] {
  const start = pts[p1]
  stops.sort((a, b) => start.distanceToSquared(pts[a]) - start.distanceToSquared(pts[b]))
  const points = [p1, ...stops, p2]
  return points
    .slice(1)
    .map((to, i): [number, number] => [points[i], to])
    .filter(([from, to]) => from !== to)
}
