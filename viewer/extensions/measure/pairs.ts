import type { PairResult } from './marks'
import {
  edgeToEdgeMeasure,
  edgeToFaceMeasure,
  edgeToPointMeasure,
  faceToEdgeMeasure,
  faceToFaceMeasure,
  faceToPointMeasure,
  type Measure,
  nearestMeasure as nearest,
  nearestMeasureBack as nearestBack,
  nearestVertexInVertexToEdge,
  pointToEdgeMeasure,
  pointToFaceMeasure,
  pointToPointMeasure,
} from './measures'
import { type Pick, SNAP_CIRCULARARC, SNAP_PRECISION, SNAP_VERTEX, type SnapGeometry } from './snaps'

// biome-ignore format: a table
/** By the kind of the first pick, then of the second, in the order of their numbers. */
const PAIRS: readonly (readonly Measure[])[] = [
  // vertex            edge                face                circle              curved edge  curved face
  [pointToPointMeasure, pointToEdgeMeasure, pointToFaceMeasure, pointToPointMeasure, nearest,     nearestBack],
  [edgeToPointMeasure,  edgeToEdgeMeasure,  edgeToFaceMeasure,  edgeToPointMeasure,  nearestBack, nearest],
  [faceToPointMeasure,  faceToEdgeMeasure,  faceToFaceMeasure,  faceToPointMeasure,  nearestBack, nearest],
  [pointToPointMeasure, pointToEdgeMeasure, pointToFaceMeasure, pointToPointMeasure, nearest,     nearestBack],
  [nearestBack,         nearest,            nearest,            nearestBack,         nearest,     nearest],
  [nearest,             nearestBack,        nearest,            nearest,             nearestBack, nearest],
]

export function measurePair(first: Pick, second: Pick, unitScale: number): PairResult | null {
  return PAIRS[first.kind][second.kind](first, second, unitScale)
}

/**
 * The second of two circles around one centre gives its radius: the point of it that is nearest to the pointer takes
 * its place. Every other pick stays what it is.
 */
export function radiusOfConcentric(first: Pick, second: Pick, unitScale: number): Pick {
  if (first.kind !== SNAP_CIRCULARARC || second.kind !== SNAP_CIRCULARARC) return second
  const { center } = first.geometry as SnapGeometry
  const circle = second.geometry as SnapGeometry
  if (!center || !circle.center || center.distanceTo(circle.center) * unitScale > SNAP_PRECISION)
    return second
  const vertex = nearestVertexInVertexToEdge(second.at, circle)
  return vertex ? { ...second, kind: SNAP_VERTEX, geometry: vertex } : second
}
