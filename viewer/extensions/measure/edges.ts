import { Vector3 } from '../../foundation/three'
import { isParallel } from './directions'
import { nearestPointInPointToSegment } from './nearest'
import { SNAP_CIRCULARARC, SNAP_CURVEDEDGE, SNAP_EDGE, SNAP_PRECISION, type SnapGeometry } from './snaps'

const foot = new Vector3()

/** The piece that is nearest to a point: the place of its first end in the list, and its distance. */
export function nearestPiece(pieces: readonly Vector3[], point: Vector3): { at: number; distance: number } {
  const nearest = { at: -1, distance: Number.POSITIVE_INFINITY }
  for (let at = 0; at + 1 < pieces.length; at += 2) {
    const distance = point.distanceTo(nearestPointInPointToSegment(point, pieces[at], pieces[at + 1], foot))
    if (distance < nearest.distance) Object.assign(nearest, { at, distance })
  }
  return nearest
}

/** The border of a flat face, two points a piece, and the straight edges in it. */
export class Outline {
  private readonly piecesAt = new Map<string, number[]>()
  private readonly edges = new Map<number, SnapGeometry>()

  constructor(readonly pieces: readonly Vector3[]) {
    pieces.forEach((point, i) => {
      const key = keyOf(point)
      const known = this.piecesAt.get(key)
      if (known) known.push(i - (i % 2))
      else this.piecesAt.set(key, [i - (i % 2)])
    })
  }

  /** The piece with all that prolong it in a straight line. The same record for each of them. */
  edgeAt(at: number): SnapGeometry {
    const known = this.edges.get(at)
    if (known) return known
    const { pieces } = this
    const direction = directionOf(pieces, at)
    const found = new Set([at])
    for (const piece of found) {
      for (const end of [pieces[piece], pieces[piece + 1]]) {
        for (const other of this.piecesAt.get(keyOf(end)) ?? []) {
          if (isParallel(directionOf(pieces, other), direction, SNAP_PRECISION)) found.add(other)
        }
      }
    }
    const edge = { vertices: [...found].flatMap((piece) => [pieces[piece], pieces[piece + 1]]) }
    for (const piece of found) this.edges.set(piece, edge)
    return edge
  }
}

const keyOf = ({ x, y, z }: Vector3) => `${x} ${y} ${z}`

/** What an edge of the model file is, with the centre of a circle. World coordinates. */
export function classifyEdge(
  edge: SnapGeometry,
  unitScale: number,
): { kind: typeof SNAP_EDGE | typeof SNAP_CURVEDEDGE | typeof SNAP_CIRCULARARC; center?: Vector3 } {
  const center = centreOfCircle(edge, SNAP_PRECISION / unitScale)
  if (center) return { kind: SNAP_CIRCULARARC, center }
  return { kind: edgeIsCurved(edge) ? SNAP_CURVEDEDGE : SNAP_EDGE }
}

/** Null for an edge that is no closed circle. One of four pieces or less is a polygon. */
function centreOfCircle({ vertices }: SnapGeometry, tolerance: number): Vector3 | null {
  const count = vertices.length / 2
  if (count <= 4 || !isClosed(vertices)) return null
  const starts = vertices.filter((_, i) => i % 2 === 0)
  const centre = starts.reduce((sum, point) => sum.add(point), new Vector3()).divideScalar(count)
  const radius = centre.distanceTo(starts[0])
  const isRound = starts.every((point) => Math.abs(centre.distanceTo(point) - radius) <= tolerance)
  return isRound ? centre : null
}

function edgeIsCurved({ vertices }: SnapGeometry): boolean {
  if (vertices.length <= 2) return false
  if (isClosed(vertices)) return true
  let first: Vector3 | undefined
  for (let at = 0; at < vertices.length; at += 2) {
    const direction = directionOf(vertices, at)
    if (direction.lengthSq() === 0) continue
    first ??= direction
    if (!isParallel(direction, first, SNAP_PRECISION)) return true
  }
  return false
}

function isClosed(vertices: readonly Vector3[]): boolean {
  return vertices[0].equals(vertices[vertices.length - 1])
}

function directionOf(pieces: readonly Vector3[], at: number): Vector3 {
  return new Vector3().subVectors(pieces[at], pieces[at + 1]).normalize()
}
