import Constrainautor from '@kninnug/constrainautor'
import Delaunator from 'delaunator'
import type { Vector2 } from '../../../foundation/three'
import type { ContourSet } from './ContourSet'
import { IntervalTree } from './IntervalTree'

/** Fills a cut with triangles. */
export class TriangulatedSurface {
  readonly pts: Vector2[]
  /** Numbers of points, three for each triangle, counter-clockwise. */
  readonly indices: number[] = []
  readonly intervalTree: IntervalTree

  constructor(readonly cset: ContourSet) {
    this.pts = cset.pts
    this.intervalTree = new IntervalTree(cset.pts, cset.edges, cset.bbox)
    this.intervalTree.build()
    const triangles = this.triangulate()
    for (let i = 0; i < triangles.length; i += 3) {
      this.filterFace(triangles[i], triangles[i + 1], triangles[i + 2])
    }
  }

  /** Covers all that lies between the points, without a triangle across an edge. */
  private triangulate(): ArrayLike<number> {
    const all = Delaunator.from(
      this.pts,
      ({ x }) => x,
      ({ y }) => y,
    )
    if (all.triangles.length === 0) return all.triangles
    const constrained = new Constrainautor(all)
    for (const { p1, p2 } of this.cset.edges) {
      try {
        constrained.constrainOne(p1, p2)
      } catch {
        // It crosses another one, or runs through a point. The triangles beside it are as good as they can be.
      }
    }
    return all.triangles
  }

  /** Keeps a triangle that lies inside. */
  filterFace(i0: number, i1: number, i2: number): void {
    const { pts } = this
    const [a, b, c] = [pts[i0], pts[i1], pts[i2]]
    if (!this.intervalTree.pointInPolygon((a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3)) return
    const isCounterClockwise = (b.x - a.x) * (c.y - a.y) > (c.x - a.x) * (b.y - a.y)
    if (isCounterClockwise) this.indices.push(i0, i1, i2)
    else this.indices.push(i0, i2, i1)
  }
}
