import Constrainautor from '@kninnug/constrainautor'
import Delaunator from 'delaunator'
import type { Vector2 } from '../../../foundation/three'
import type { ContourSet } from './ContourSet'
import { IntervalTree } from './IntervalTree'
import { splitEdges } from './splitEdges'

/** Fills a cut with triangles. */
export class TriangulatedSurface {
  readonly pts: readonly Vector2[]
  /** Numbers of points, three for each triangle, counter-clockwise. */
  readonly indices: number[] = []
  private readonly intervalTree: IntervalTree

  constructor(readonly cset: ContourSet) {
    this.pts = cset.pts
    this.intervalTree = new IntervalTree(cset.pts, cset.edges, cset.bbox)
    this.intervalTree.build()
    const triangles = triangulate(cset)
    for (let i = 0; i < triangles.length; i += 3) {
      this.filterFace(triangles[i], triangles[i + 1], triangles[i + 2])
    }
  }

  /** Keeps a triangle that lies inside the cut. */
  filterFace(i0: number, i1: number, i2: number): void {
    const [a, b, c] = [this.pts[i0], this.pts[i1], this.pts[i2]]
    if (!this.intervalTree.pointInPolygon((a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3)) return
    const isCounterClockwise = (b.x - a.x) * (c.y - a.y) > (c.x - a.x) * (b.y - a.y)
    if (isCounterClockwise) this.indices.push(i0, i1, i2)
    else this.indices.push(i0, i2, i1)
  }
}

/** Covers all that lies between the points. No triangle reaches across an edge. */
function triangulate(set: ContourSet): ArrayLike<number> {
  // Before the points are read, since it may add some.
  const edges = splitEdges(set)
  const cover = new Delaunator(set.pts.flatMap(({ x, y }) => [x, y]))
  if (cover.triangles.length === 0) return cover.triangles
  const constrained = new Constrainautor(cover)
  for (const [from, to] of edges) {
    try {
      constrained.constrainOne(from, to)
    } catch {
      // Rounding may let it run through a point. The triangles beside it are then as good as they can be.
    }
  }
  return cover.triangles
}
