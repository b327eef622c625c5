import { Vector3 } from '../../foundation/three'
import { angleVectorToVector, isParallel } from './directions'
import { dashed, dimension, type PairResult, planeAround, prolonged, sector } from './marks'
import {
  intersectPointLineToPlane,
  nearestPointInPointToLine,
  nearestPointInPointToPlane,
  nearestPointInPointToPlanes,
} from './nearest'
import { nearestOfTrees, PieceTree } from './PieceTree'
import { endsOf, isFace, type Pick, type SnapGeometry } from './snaps'

/**
 * Measures two picks against each other. Null when one of them has nothing to measure, such as an edge without
 * length. `unitScale` is the length of a unit of the coordinates in metres.
 */
export type Measure = (first: Pick, second: Pick, unitScale: number) => PairResult | null

type Ends = [Vector3, Vector3]

/** How much the components of two directions may differ in parallel things. */
const PARALLEL = 0.01
/** How much higher than the other end one end of an edge may lie over a parallel face, in metres. */
const LEVEL = 0.01

const shape = (pick: Pick) => pick.geometry as SnapGeometry

/** A circle is measured through its centre. */
const place = ({ geometry }: Pick) => (geometry instanceof Vector3 ? geometry : (geometry.center as Vector3))

export const pointToPointMeasure: Measure = (first, second) => {
  const ends: Ends = [place(first), place(second)]
  return { ends, marks: [dimension(...ends)] }
}

// --- A point and something straight or flat: the distance runs to the line or plane without ends ------------

/** Drawn where the edge was picked. */
export const pointToEdgeMeasure: Measure = (first, second) => {
  const point = place(first)
  const ends = endsOf(shape(second))
  if (!ends) return null
  const foot = nearestPointInPointToLine(point, ...ends)
  const footOfPick = nearestPointInPointToLine(second.at, ...ends)
  const beside = point.clone().add(footOfPick).sub(foot)
  return { ends: [point, foot], marks: [dimension(beside, footOfPick), dashed(point, beside)] }
}

export const edgeToPointMeasure: Measure = (first, second) => {
  const point = place(second)
  const ends = endsOf(shape(first))
  if (!ends) return null
  const foot = nearestPointInPointToLine(point, ...ends)
  return { ends: [point, foot], marks: [dimension(point, foot), ...prolonged(ends, foot)] }
}

/** Drawn where the face was picked. */
export const pointToFaceMeasure: Measure = (first, second) => {
  const point = place(first)
  const foot = nearestPointInPointToPlane(point, ...planeOf(second))
  const above = second.at.clone().add(point).sub(foot)
  return { ends: [point, foot], marks: [dimension(second.at, above), dashed(point, above)] }
}

export const faceToPointMeasure: Measure = (first, second) => {
  const point = place(second)
  const [, normal] = planeOf(first)
  const foot = nearestPointInPointToPlane(point, ...planeOf(first))
  return {
    ends: [point, foot],
    marks: [...planeAround(first.at, normal, foot), dimension(point, foot)],
  }
}

// --- Two things that are straight or flat: a distance when they are parallel, else the angle between them ---

/** The distance starts at that end of the second edge which is nearer to its pick. */
export const edgeToEdgeMeasure: Measure = (first, second) => {
  const [p1, p2] = endsOf(shape(second)) ?? []
  const other = endsOf(shape(first))
  if (!p1 || !p2 || !other) return null
  const direction = new Vector3().subVectors(p1, p2).normalize()
  const otherDirection = new Vector3().subVectors(...other).normalize()
  if (isParallel(direction, otherDirection, PARALLEL)) {
    const end = p1.distanceTo(second.at) <= p2.distanceTo(second.at) ? p1 : p2
    const foot = nearestPointInPointToLine(end, ...other)
    return { ends: [end, foot], marks: [dimension(end, foot), ...prolonged(other, foot)] }
  }
  const angle = angleVectorToVector(direction, otherDirection)
  const [apex, near, far] = nearestEnds([p1, p2], other)
  const arm = nearestPointInPointToLine(second.at, p1, p2)
  const otherArm = apex.clone().add(far).sub(near)
  const normal = new Vector3()
    .subVectors(apex === p1 ? p2 : p1, apex)
    .cross(new Vector3().subVectors(far, near))
    .normalize()
  return { angle, marks: sector(apex, arm, otherArm, normal, angle) }
}

/** The angle is that between the halves of the two planes which hold the picks. */
export const faceToFaceMeasure: Measure = (first, second) => {
  const n1 = first.normal as Vector3
  const n2 = second.normal as Vector3
  if (isParallel(n1, n2, PARALLEL)) {
    const height = (n1.dot(first.at) - n1.dot(second.at)) / n1.dot(n2)
    const foot = second.at.clone().addScaledVector(n2, height)
    return {
      ends: [second.at, foot],
      marks: [...planeAround(first.at, n1, foot), dimension(second.at, foot, false)],
    }
  }
  const apex = nearestPointInPointToPlanes(first.at, first.at, n1, second.at, n2)
  const otherFoot = nearestPointInPointToPlanes(second.at, first.at, n1, second.at, n2)
  const otherArm = second.at.clone().sub(otherFoot).add(apex)
  const angle = angleVectorToVector(
    new Vector3().subVectors(first.at, apex),
    new Vector3().subVectors(otherArm, apex),
  )
  const normal = new Vector3().crossVectors(n1, n2).normalize()
  return { angle, marks: sector(apex, first.at, otherArm, normal, angle) }
}

export const faceToEdgeMeasure: Measure = (face, edge, unitScale) => {
  const ends = endsFrom(face.at, edge)
  if (!ends) return null
  if (!isLevel(ends, face.normal as Vector3, unitScale)) return edgeOverFace(face, edge, ends)
  const beside = nearestPointInPointToLine(edge.at, ...ends)
  const { marks } = faceToPointMeasure(face, { ...edge, geometry: beside }, unitScale) as PairResult
  return { ends: [ends[0], nearestPointInPointToPlane(ends[0], ...planeOf(face))], marks }
}

/** A distance is drawn where the face was picked, with the edge moved there. */
export const edgeToFaceMeasure: Measure = (edge, face, unitScale) => {
  const ends = endsFrom(face.at, edge)
  if (!ends) return null
  if (!isLevel(ends, face.normal as Vector3, unitScale)) return edgeOverFace(face, edge, ends)
  const foot = nearestPointInPointToPlane(ends[0], ...planeOf(face))
  const [near, far] = ends.map((end) => end.clone().add(face.at).sub(foot))
  return { ends: [ends[0], foot], marks: [dimension(near, face.at), dashed(near, far)] }
}

function edgeOverFace(face: Pick, edge: Pick, [near, far]: Ends): PairResult {
  const [onPlane, normal] = planeOf(face)
  const direction = new Vector3().subVectors(far, near)
  const toNormal = angleVectorToVector(direction, normal)
  const angle = Math.abs(90 - toNormal)
  const apex = intersectPointLineToPlane(onPlane, normal, near, far)
  const arm = nearestPointInPointToLine(edge.at, near, far)
  // Below an upright edge any line on the face will do: the one towards the pick.
  const isUpright = 90 - angle < UPRIGHT
  const onFace = nearestPointInPointToPlane(isUpright ? face.at : arm, onPlane, normal)
  const axis = direction.cross(new Vector3().subVectors(onFace, apex)).normalize()
  return { angle, marks: sector(apex, arm, onFace, axis, angle) }
}

/** Degrees that an upright edge may lean. */
const UPRIGHT = 1e-4

// --- Something round: the distance between the nearest points, wherever they are ----------------------------

export const nearestMeasure: Measure = (first, second) => {
  const pair = nearestOf(first, second)
  if (!pair) return null
  const ends: Ends = [pair.first.clone(), pair.second.clone()]
  return { ends, marks: [dimension(...ends)] }
}

/** The same from the second pick to the first. */
export const nearestMeasureBack: Measure = (first, second, unitScale) =>
  nearestMeasure(second, first, unitScale)

/** The end of a circle's radius next to the pick. */
export function nearestVertexInVertexToEdge(vertex: Vector3, { vertices }: SnapGeometry): Vector3 | null {
  const points = new PieceTree(vertices, 1)
  return nearestOfTrees(new PieceTree([vertex], 1), points)?.second ?? null
}

const trees = new WeakMap<SnapGeometry, PieceTree>()
/** The latest result for a geometry: while the pointer stays on the other one, nothing is searched again. */
const results = new WeakMap<SnapGeometry, { other: SnapGeometry; pair: ReturnType<typeof nearestOfTrees> }>()

function nearestOf(first: Pick, second: Pick): ReturnType<typeof nearestOfTrees> {
  const search = () => nearestOfTrees(treeOf(first), treeOf(second))
  if (isPlace(first) || isPlace(second)) return search()
  const known = results.get(shape(first))
  if (known?.other === second.geometry) return known.pair
  const pair = search()
  results.set(shape(first), { other: shape(second), pair })
  return pair
}

function treeOf(pick: Pick): PieceTree {
  if (isPlace(pick)) return new PieceTree([place(pick)], 1)
  const geometry = shape(pick)
  const known = trees.get(geometry)
  if (known) return known
  const tree = new PieceTree(geometry.vertices, isFace(pick.kind) ? 3 : 2)
  trees.set(geometry, tree)
  return tree
}

const isPlace = ({ geometry }: Pick) => geometry instanceof Vector3 || geometry.center !== undefined

// ------------------------------------------------------------------------------------------------------------

function planeOf(face: Pick): [Vector3, Vector3] {
  return [shape(face).vertices[0], face.normal as Vector3]
}

/** The edge's ends, beginning with the one that is nearer to a point. */
function endsFrom(point: Vector3, edge: Pick): Ends | null {
  const ends = endsOf(shape(edge))
  if (ends && ends[0].distanceTo(point) >= ends[1].distanceTo(point)) ends.reverse()
  return ends
}

/** Of a short edge, one tenth of the length may be height. */
function isLevel([start, end]: Ends, normal: Vector3, unitScale: number): boolean {
  const along = new Vector3().subVectors(end, start)
  const height = Math.abs(along.dot(normal))
  return height * unitScale <= LEVEL && height <= along.length() / 10
}

/** Where the edges come nearest to each other: an end of the first, and the second from its end there. */
function nearestEnds(ends: Ends, other: Ends): [Vector3, Vector3, Vector3] {
  const distances = ends.flatMap((end) => other.map((point) => end.distanceTo(point)))
  const least = Math.min(...distances)
  const isOnly = distances.filter((distance) => distance === least).length === 1
  const nearest = isOnly ? distances.indexOf(least) : 3
  return [ends[nearest >> 1], other[nearest & 1], other[1 - (nearest & 1)]]
}
