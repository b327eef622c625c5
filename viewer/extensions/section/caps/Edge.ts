import type { Vector3 } from '../../../foundation/three'

/** One stretch of a cut: where the plane crosses one triangle. */
export class Edge {
  /** Numbers of the two ends among the points of a `ContourSet`. */
  p1 = -1
  p2 = -1
  /** Where each end was found. Equal ids mean the same point. */
  readonly eid1: string
  readonly eid2: string

  /** Each end lies on the side of the mesh between two vertices, given by their numbers. */
  constructor(
    readonly pt1: Vector3,
    readonly pt2: Vector3,
    id1From: number,
    id1To: number,
    id2From: number,
    id2To: number,
    readonly meshId: number,
  ) {
    this.eid1 = makePointId(id1From, id1To, meshId)
    this.eid2 = makePointId(id2From, id2To, meshId)
  }
}

/** The same in both directions. */
export function makePointId(from: number, to: number, meshId: number): string {
  return from < to ? `${meshId}:${from}:${to}` : `${meshId}:${to}:${from}`
}
