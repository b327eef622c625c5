import type { Vector3 } from '../../foundation/three'

/** What a pointer snaps to. The numbers are known to host pages. */
export const SNAP_VERTEX = 0
export const SNAP_EDGE = 1
export const SNAP_FACE = 2
/** A circle or an arc, measured through its centre. */
export const SNAP_CIRCULARARC = 3
export const SNAP_CURVEDEDGE = 4
export const SNAP_CURVEDFACE = 5
export type SnapKind = 0 | 1 | 2 | 3 | 4 | 5

export function isFace(kind: SnapKind): boolean {
  return kind === SNAP_FACE || kind === SNAP_CURVEDFACE
}

/** Metres for lengths, and a plain number for the components of unit vectors. */
export const SNAP_PRECISION = 0.001

/** An edge or a face in world coordinates, or in those of a drawing's paper. */
export interface SnapGeometry {
  /** Two points for each straight piece of an edge, three for each triangle of a face. */
  vertices: Vector3[]
  /** Of a face that the model file names. */
  faceId?: number
  fragId?: number
  /** Of an arc. One that belongs to an ellipse has no radius. */
  center?: Vector3
  radius?: number
}

/** One of the two things that are measured. */
export interface Pick {
  kind: SnapKind
  geometry: Vector3 | SnapGeometry
  /** Where the pointer met it. */
  at: Vector3
  /** Of a flat face, with length 1. */
  normal?: Vector3
}

/**
 * The points of an edge that end one piece and begin no other. A straight edge has two of them, a closed one has
 * none.
 */
export function getEndPointsInEdge({ vertices }: SnapGeometry): Vector3[] {
  const counts = new Map<string, number>()
  const keys = vertices.map(({ x, y, z }) => `${x} ${y} ${z}`)
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1)
  return vertices.filter((_, i) => counts.get(keys[i]) === 1)
}

/** Both ends of a straight edge, also of one whose pieces overlap or leave gaps. */
export function endsOf(edge: SnapGeometry): [Vector3, Vector3] | null {
  const ends = getEndPointsInEdge(edge)
  if (ends.length === 2) return [ends[0], ends[1]]
  const start = farthestFrom(edge.vertices[0], edge.vertices)
  const end = start && farthestFrom(start, edge.vertices)
  return start && end && !start.equals(end) ? [start, end] : null
}

function farthestFrom(from: Vector3 | undefined, points: Vector3[]): Vector3 | undefined {
  if (!from) return undefined
  let farthest = from
  for (const point of points) {
    if (point.distanceToSquared(from) > farthest.distanceToSquared(from)) farthest = point
  }
  return farthest
}
