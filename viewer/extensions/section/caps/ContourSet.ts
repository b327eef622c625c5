import { stderr } from '../../../foundation/stderr'
import { type Box3, Vector2 } from '../../../foundation/three'
import { type Edge, makePointId } from './Edge'

/** The stretches of one object's cut, put together: `snapEdges`, then `sanitizeEdges`, then `stitchContours`. */
export class ContourSet {
  /** In the plane's coordinates. */
  readonly pts: Vector2[] = []
  readonly idmap = new Map<string, number>()
  /** The points by the column and row of a grid. */
  readonly xymap = new Map<number, Map<number, number>>()
  /** Numbers of points. A closed contour ends with its first point again. */
  contours: number[][] = []
  /** A cell of the grid is a millionth of the cut wide. */
  readonly scale: number

  constructor(
    public edges: Edge[],
    readonly bbox: Box3,
  ) {
    this.scale = 1e6 / bbox.min.distanceTo(bbox.max)
  }

  /** Merges the ends that belong together. */
  snapEdges(): void {
    for (const edge of this.edges) {
      edge.p1 = this.getPointIndex(edge.pt1.x, edge.pt1.y, edge.eid1)
      edge.p2 = this.getPointIndex(edge.pt2.x, edge.pt2.y, edge.eid2)
    }
  }

  getPointIndex(px: number, py: number, eid: string): number {
    const known = this.idmap.get(eid)
    if (known !== undefined) return known
    const column = (px * this.scale) | 0
    const row = (py * this.scale) | 0
    const rows = this.xymap.get(column) ?? new Map<number, number>()
    const near = rows.get(row)
    if (near !== undefined) return near
    const index = this.pts.push(new Vector2(px, py)) - 1
    this.idmap.set(eid, index)
    this.xymap.set(column, rows.set(row, index))
    return index
  }

  /** Drops what has no length, and what a mesh has twice. Two meshes that touch each keep their edge. */
  sanitizeEdges(): void {
    const seen = new Set<string>()
    this.edges = this.edges.filter(({ p1, p2, meshId }) => {
      const id = makePointId(p1, p2, meshId)
      if (p1 === p2 || seen.has(id)) return false
      seen.add(id)
      return true
    })
  }

  /** Chains the edges to contours. */
  stitchContours(): void {
    const neighbours = this.pts.map((): number[] => [])
    const isOpen = new Uint8Array(this.pts.length)
    for (const { p1, p2 } of this.edges) {
      isOpen[p1] ^= 1
      isOpen[p2] ^= 1
      // Two meshes that touch both have it.
      if (neighbours[p1].includes(p2)) continue
      neighbours[p1].push(p2)
      neighbours[p2].push(p1)
    }
    if (isOpen.includes(1)) stderr('Incomplete edge table')
    this.contours = joinPieces(walkAll(neighbours), this.pts.length)
  }
}

/** Takes each step between neighbours once. Empties the lists. */
function walkAll(neighbours: number[][]): number[][] {
  const walks: number[][] = []
  // Ends of open pieces are the last to start from.
  for (const least of [2, 1]) {
    for (let start = 0; start < neighbours.length; start++) {
      while (neighbours[start].length >= least) walks.push(walk(neighbours, start))
    }
  }
  return walks
}

function walk(neighbours: number[][], start: number): number[] {
  const way = [start]
  let from = start
  for (let to = neighbours[from].shift(); to !== undefined; to = neighbours[from].shift()) {
    neighbours[to].splice(neighbours[to].indexOf(from), 1)
    way.push(to)
    from = to
  }
  return way
}

/** Makes one of two open pieces wherever no third one ends. */
function joinPieces(pieces: number[][], pointCount: number): number[][] {
  const endsAt = Array.from({ length: pointCount }, (): number[] => [])
  pieces.forEach((piece, number) => {
    if (isClosed(piece)) return
    endsAt[piece[0]].push(number)
    endsAt[piece[piece.length - 1]].push(number)
  })
  for (let point = 0; point < pointCount; point++) {
    if (endsAt[point].length !== 2) continue
    const [first, second] = endsAt[point].sort((a, b) => a - b)
    const other = pieces[second]
    const farEnd = other[0] === point ? other[other.length - 1] : other[0]
    pieces[first] = joinAt(point, pieces[first], other)
    pieces[second] = []
    endsAt[point] = []
    endsAt[farEnd] = endsAt[farEnd].map((number) => (number === second ? first : number))
    if (!isClosed(pieces[first])) continue
    endsAt[farEnd] = endsAt[farEnd].filter((number) => number !== first)
    // Two others may be left there.
    point = Math.min(point, farEnd - 1)
  }
  return pieces.filter(({ length }) => length > 0)
}

function joinAt(point: number, a: number[], b: number[]): number[] {
  if (a[0] === point && b[0] !== point) return [...b.slice(0, -1), ...a]
  const before = a[0] === point ? [...a].reverse() : a
  const after = b[0] === point ? b : [...b].reverse()
  return [...before.slice(0, -1), ...after]
}

function isClosed(piece: readonly number[]): boolean {
  return piece[0] === piece[piece.length - 1]
}
