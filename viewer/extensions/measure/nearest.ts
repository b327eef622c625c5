import { Vector3 } from '../../foundation/three'

/** The two nearest points found so far, one on each of two shapes. */
export class NearestPair {
  squared = Number.POSITIVE_INFINITY
  readonly first = new Vector3()
  readonly second = new Vector3()

  offer(first: Vector3, second: Vector3): void {
    const squared = first.distanceToSquared(second)
    if (!(squared < this.squared)) return
    this.squared = squared
    this.first.copy(first)
    this.second.copy(second)
  }
}

/** Where along the line the point's foot lies: 0 at the start, 1 at the end. */
function footAlong(point: Vector3, start: Vector3, end: Vector3): number {
  const dx = end.x - start.x
  const dy = end.y - start.y
  const dz = end.z - start.z
  const squared = dx * dx + dy * dy + dz * dz
  if (squared === 0) return 0
  return ((point.x - start.x) * dx + (point.y - start.y) * dy + (point.z - start.z) * dz) / squared
}

/** The foot of the point on the line without ends. A line without length is its start. */
export function nearestPointInPointToLine(
  point: Vector3,
  start: Vector3,
  end: Vector3,
  out = new Vector3(),
): Vector3 {
  return out.lerpVectors(start, end, footAlong(point, start, end))
}

export function nearestPointInPointToSegment(
  point: Vector3,
  start: Vector3,
  end: Vector3,
  out = new Vector3(),
): Vector3 {
  return out.lerpVectors(start, end, clamp(footAlong(point, start, end)))
}

/** The normal has length 1. */
export function nearestPointInPointToPlane(point: Vector3, onPlane: Vector3, normal: Vector3): Vector3 {
  const height = normal.dot(point) - normal.dot(onPlane)
  return point.clone().addScaledVector(normal, -height)
}

/** The foot of a point on the line where two planes meet. Both normals have length 1. */
export function nearestPointInPointToPlanes(
  point: Vector3,
  p1: Vector3,
  n1: Vector3,
  p2: Vector3,
  n2: Vector3,
): Vector3 {
  const d1 = n1.dot(p1) - n1.dot(point)
  const d2 = n2.dot(p2) - n2.dot(point)
  const cosine = n1.dot(n2)
  const squaredSine = 1 - cosine * cosine
  return point
    .clone()
    .addScaledVector(n1, (d1 - cosine * d2) / squaredSine)
    .addScaledVector(n2, (d2 - cosine * d1) / squaredSine)
}

/** Where the line through two points meets a plane. It must not run along the plane. */
export function intersectPointLineToPlane(
  onPlane: Vector3,
  normal: Vector3,
  start: Vector3,
  end: Vector3,
): Vector3 {
  const toStart = normal.dot(start) - normal.dot(onPlane)
  const toEnd = normal.dot(end) - normal.dot(onPlane)
  return new Vector3().lerpVectors(start, end, toStart / (toStart - toEnd))
}

/**
 * A point, a straight piece or a triangle: as many corners of a list as `size` says, from `at` on. Whatever these
 * shapes do, one of the pairs below is the nearest: a corner with its foot in a triangle, two sides, or the place
 * where a side goes through a triangle.
 */
export function offerPieces(
  best: NearestPair,
  a: readonly Vector3[],
  atA: number,
  sizeA: number,
  b: readonly Vector3[],
  atB: number,
  sizeB: number,
): void {
  for (const [fromA, toA] of SIDES[sizeA]) {
    for (const [fromB, toB] of SIDES[sizeB]) {
      offerSegments(best, a[atA + fromA], a[atA + toA], b[atB + fromB], b[atB + toB])
    }
  }
  if (sizeB === 3 && planeOf(b[atB], b[atB + 1], b[atB + 2])) {
    for (let i = 0; i < sizeA; i++) if (footInTriangle(a[atA + i], b[atB])) best.offer(a[atA + i], foot)
    for (const [from, to] of SIDES[sizeA]) {
      if (crossesTriangle(a[atA + from], a[atA + to], b[atB])) best.offer(foot, foot)
    }
  }
  if (sizeA === 3 && planeOf(a[atA], a[atA + 1], a[atA + 2])) {
    for (let i = 0; i < sizeB; i++) if (footInTriangle(b[atB + i], a[atA])) best.offer(foot, b[atB + i])
    for (const [from, to] of SIDES[sizeB]) {
      if (crossesTriangle(b[atB + from], b[atB + to], a[atA])) best.offer(foot, foot)
    }
  }
}

/** By the number of corners. */
const SIDES: readonly (readonly (readonly [number, number])[])[] = [
  [],
  [[0, 0]],
  [[0, 1]],
  [
    [0, 1],
    [1, 2],
    [2, 0],
  ],
]

/** Squared sine of the angle below which two pieces count as parallel. */
const PARALLEL = 1e-14

const u = new Vector3()
const v = new Vector3()
const w = new Vector3()
const onFirst = new Vector3()
const onSecond = new Vector3()

function offerSegments(best: NearestPair, p1: Vector3, p2: Vector3, p3: Vector3, p4: Vector3): void {
  u.subVectors(p2, p1)
  v.subVectors(p4, p3)
  w.subVectors(p1, p3)
  const a = u.dot(u)
  const b = u.dot(v)
  const c = v.dot(v)
  const d = u.dot(w)
  const e = v.dot(w)
  const D = a * c - b * b
  let s = D > PARALLEL * a * c ? clamp((b * e - c * d) / D) : 0
  let t = c > 0 ? (b * s + e) / c : 0
  if (t < 0 || t > 1 || c === 0) {
    t = clamp(t)
    s = a > 0 ? clamp((b * t - d) / a) : 0
  }
  best.offer(onFirst.copy(p1).addScaledVector(u, s), onSecond.copy(p3).addScaledVector(v, t))
}

// The triangle that the next two functions are asked about: two sides, their cross product and its square.
const ab = new Vector3()
const ac = new Vector3()
const normal = new Vector3()
let normalSquared = 0
const foot = new Vector3()

/** False for a triangle without area. */
function planeOf(a: Vector3, b: Vector3, c: Vector3): boolean {
  ab.subVectors(b, a)
  ac.subVectors(c, a)
  normal.crossVectors(ab, ac)
  normalSquared = normal.dot(normal)
  return normalSquared > 0
}

/** Puts the point's foot on the triangle's plane into `foot`, and answers whether it lies within the triangle. */
function footInTriangle(point: Vector3, a: Vector3): boolean {
  w.subVectors(point, a)
  const toB = v.crossVectors(w, ac).dot(normal) / normalSquared
  const toC = v.crossVectors(ab, w).dot(normal) / normalSquared
  if (!(toB >= 0 && toC >= 0 && toB + toC <= 1)) return false
  foot.copy(a).addScaledVector(ab, toB).addScaledVector(ac, toC)
  return true
}

/** The same for the place where a piece goes through the plane, if it does. */
function crossesTriangle(start: Vector3, end: Vector3, a: Vector3): boolean {
  const before = normal.dot(w.subVectors(start, a))
  const after = normal.dot(w.subVectors(end, a))
  if (before === after || before > 0 === after > 0) return false
  return footInTriangle(u.lerpVectors(start, end, before / (before - after)), a)
}

function clamp(value: number): number {
  return Math.min(Math.max(value, 0), 1)
}
