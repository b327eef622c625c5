import type { Vector3 } from '../../foundation/three'
import { NearestPair, offerPieces } from './nearest'

/** Pieces that are compared one by one. */
const LEAF = 4

interface Node {
  /** Lowest and highest x, y and z. */
  box: Float64Array
  from: number
  to: number
  halves?: [Node, Node]
}

/** Points, straight pieces or triangles, sorted into boxes within boxes. */
export class PieceTree {
  /** First corners of the pieces. */
  readonly order: Int32Array
  readonly root: Node | null

  /** `size`: corners of a piece, from 1 to 3. */
  constructor(
    readonly vertices: readonly Vector3[],
    readonly size: number,
  ) {
    const count = Math.floor(vertices.length / size)
    this.order = Int32Array.from({ length: count }, (_, piece) => piece * size)
    this.root = count > 0 ? this.build(0, count) : null
  }

  private build(from: number, to: number): Node {
    const box = new Float64Array([Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity])
    for (let i = from; i < to; i++) {
      for (let corner = 0; corner < this.size; corner++) {
        grow(box, this.vertices[this.order[i] + corner])
      }
    }
    if (to - from <= LEAF) return { box, from, to }
    const middle = this.divide(box, from, to)
    return { box, from, to, halves: [this.build(from, middle), this.build(middle, to)] }
  }

  /** Brings those with a low centre to the front, along the box's longest side. */
  private divide(box: Float64Array, from: number, to: number): number {
    const sides = [box[3] - box[0], box[4] - box[1], box[5] - box[2]]
    const axis = sides.indexOf(Math.max(...sides))
    const limit = ((box[axis] + box[axis + 3]) / 2) * this.size
    const { order } = this
    let middle = from
    for (let i = from; i < to; i++) {
      const piece = order[i]
      if (this.sum(piece, AXES[axis]) >= limit) continue
      order[i] = order[middle]
      order[middle++] = piece
    }
    return middle === from || middle === to ? (from + to) >> 1 : middle
  }

  private sum(piece: number, axis: 'x' | 'y' | 'z'): number {
    let sum = 0
    for (let corner = 0; corner < this.size; corner++) sum += this.vertices[piece + corner][axis]
    return sum
  }
}

const AXES = ['x', 'y', 'z'] as const

/** The nearest points of all pieces; null when one side has none. */
export function nearestOfTrees(a: PieceTree, b: PieceTree): NearestPair | null {
  if (!a.root || !b.root) return null
  const best = new NearestPair()
  descend(best, a, a.root, b, b.root)
  return best.squared < Number.POSITIVE_INFINITY ? best : null
}

/** Divides the larger of the two boxes, and looks into its nearer half first. */
function descend(best: NearestPair, a: PieceTree, nodeA: Node, b: PieceTree, nodeB: Node): void {
  if (!nodeA.halves && !nodeB.halves) {
    for (let i = nodeA.from; i < nodeA.to; i++) {
      for (let j = nodeB.from; j < nodeB.to; j++) {
        offerPieces(best, a.vertices, a.order[i], a.size, b.vertices, b.order[j], b.size)
      }
    }
    return
  }
  const isFirst = nodeA.halves && (!nodeB.halves || extent(nodeA.box) >= extent(nodeB.box))
  const [low, high] = (isFirst ? nodeA.halves : nodeB.halves) as [Node, Node]
  const other = (isFirst ? nodeB : nodeA).box
  const toLow = squaredGap(low.box, other)
  const toHigh = squaredGap(high.box, other)
  const order = toLow <= toHigh ? [low, high] : [high, low]
  for (const half of order) {
    if ((half === low ? toLow : toHigh) >= best.squared) continue
    if (isFirst) descend(best, a, half, b, nodeB)
    else descend(best, a, nodeA, b, half)
  }
}

function grow(box: Float64Array, { x, y, z }: Vector3): void {
  if (x < box[0]) box[0] = x
  if (y < box[1]) box[1] = y
  if (z < box[2]) box[2] = z
  if (x > box[3]) box[3] = x
  if (y > box[4]) box[4] = y
  if (z > box[5]) box[5] = z
}

function extent(box: Float64Array): number {
  return Math.max(box[3] - box[0], box[4] - box[1], box[5] - box[2])
}

/** 0 for boxes that touch. */
function squaredGap(a: Float64Array, b: Float64Array): number {
  let squared = 0
  for (let axis = 0; axis < 3; axis++) {
    const gap = Math.max(a[axis] - b[axis + 3], b[axis] - a[axis + 3], 0)
    squared += gap * gap
  }
  return squared
}
