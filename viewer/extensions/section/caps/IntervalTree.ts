import { Box2, type Box3, Vector2 } from '../../../foundation/three'
import type { Edge } from './Edge'

class IntervalNode {
  left?: IntervalNode
  right?: IntervalNode
  /** Numbers of those edges that fit into neither half. */
  node_edges: number[] = []

  constructor(readonly bbox = new Box2()) {}
}

/** Tells whether a point lies inside a cut. The edges are sorted by height, so that only those beside it are seen. */
export class IntervalTree {
  root = new IntervalNode()
  /** Whether an odd number of edges has been crossed so far. */
  pipResult = false

  constructor(
    readonly pts: readonly Vector2[],
    readonly edges: readonly Edge[],
    readonly bbox: Box3,
  ) {}

  build(): void {
    const { min, max } = this.bbox
    this.root = new IntervalNode(new Box2(new Vector2(min.x, min.y), new Vector2(max.x, max.y)))
    this.root.node_edges = this.edges.map((_, edge) => edge)
    this.splitNode(this.root)
  }

  splitNode(node: IntervalNode): void {
    const { min, max } = node.bbox
    if (min.y >= max.y || node.node_edges.length < 3) return
    const split = (min.y + max.y) / 2
    const left = new IntervalNode()
    const right = new IntervalNode()
    node.node_edges = node.node_edges.filter((edge) => {
      const a = this.pts[this.edges[edge].p1]
      const b = this.pts[this.edges[edge].p2]
      const half = Math.max(a.y, b.y) < split ? left : Math.min(a.y, b.y) > split ? right : undefined
      half?.node_edges.push(edge)
      half?.bbox.expandByPoint(a).expandByPoint(b)
      return !half
    })
    if (left.node_edges.length > 0) {
      node.left = left
      this.splitNode(left)
    }
    if (right.node_edges.length > 0) {
      node.right = right
      this.splitNode(right)
    }
  }

  /** By the even-odd rule: what is enclosed twice lies outside. */
  pointInPolygon(x: number, y: number): boolean {
    this.pipResult = false
    this.pointInPolygonRec(this.root, x, y)
    return this.pipResult
  }

  pointInPolygonRec({ bbox, node_edges, left, right }: IntervalNode, x: number, y: number): void {
    if (!(y >= bbox.min.y && y <= bbox.max.y)) return
    for (const edge of node_edges) {
      const { p1, p2 } = this.edges[edge]
      if (isCrossed(this.pts[p1], this.pts[p2], x, y)) this.pipResult = !this.pipResult
    }
    if (left) this.pointInPolygonRec(left, x, y)
    if (right) this.pointInPolygonRec(right, x, y)
  }
}

/** By a ray towards +x. An end at its very height counts as above it. */
function isCrossed(from: Vector2, to: Vector2, x: number, y: number): boolean {
  const endsAbove = to.y >= y
  if (from.y >= y === endsAbove) return false
  return (to.y - y) * (from.x - to.x) >= (to.x - x) * (from.y - to.y) === endsAbove
}
