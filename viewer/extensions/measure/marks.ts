import { Vector3 } from '../../foundation/three'
import { angleVectorToVector } from './directions'

/** What is drawn to explain a measurement. */
export type Mark =
  /** The measured length, with its parts along the axes if `axes` is set. */
  | { kind: 'dimension'; from: Vector3; to: Vector3; axes: boolean }
  | { kind: 'dashed'; from: Vector3; to: Vector3 }
  | { kind: 'square'; centre: Vector3; normal: Vector3; side: number }
  /** Runs from `start` counter-clockwise about `normal`. The angle is in degrees. */
  | { kind: 'sector'; apex: Vector3; start: Vector3; normal: Vector3; angle: number }

/** What two picks give. World coordinates, degrees. */
export type PairResult = { marks: Mark[] } & ({ ends: [Vector3, Vector3] } | { angle: number })

export function dimension(from: Vector3, to: Vector3, axes = true): Mark {
  return { kind: 'dimension', from, to, axes }
}

export function dashed(from: Vector3, to: Vector3): Mark {
  return { kind: 'dashed', from, to }
}

/** Prolongs a straight edge to a foot that lies beyond one of its ends. */
export function prolonged([start, end]: [Vector3, Vector3], foot: Vector3): Mark[] {
  const along = new Vector3().subVectors(end, start)
  const position = new Vector3().subVectors(foot, start).dot(along) / along.dot(along)
  if (position < 0) return [dashed(start, foot)]
  return position > 1 ? [dashed(end, foot)] : []
}

/** A part of a flat face's plane, centred where the face was picked and large enough for the foot of something. */
export function planeAround(centre: Vector3, normal: Vector3, foot: Vector3): Mark[] {
  const side = 2 * foot.distanceTo(centre)
  return side > 0 ? [{ kind: 'square', centre, normal, side }] : []
}

/**
 * The angle at the apex between two arms, as large as the first of them. When the given angle is the supplement of
 * that between the arms, the sector runs from the second arm to the other side of the first one.
 */
export function sector(
  apex: Vector3,
  first: Vector3,
  second: Vector3,
  normal: Vector3,
  angle: number,
): Mark[] {
  const toFirst = new Vector3().subVectors(first, apex)
  const toSecond = new Vector3().subVectors(second, apex)
  const radius = toFirst.length()
  if (radius === 0 || toSecond.lengthSq() === 0 || normal.lengthSq() === 0) return []
  const between = angleVectorToVector(toFirst, toSecond)
  const isSupplement = Math.abs(180 - between - angle) < Math.abs(between - angle)
  const isFirstBefore = new Vector3().crossVectors(toFirst, toSecond).dot(normal) >= 0
  const start = isFirstBefore === isSupplement ? toSecond : toFirst
  return [{ kind: 'sector', apex, start: start.setLength(radius).add(apex), normal, angle }]
}
