/*
 * Compares the search for nearest points with slower ways to the same distance. Single pieces are
 * checked against a reference that projects back and forth between them, and whole pipes of
 * triangles, searched through trees, against trying every pair with `offerPieces`. The second test
 * thus relies on what the first one checks.
 */
import { expect, test } from 'vitest'
import { randomNumber, randomVector } from '../../../test/fixtures/randomCamera'
import { Line3, Matrix4, Triangle, Vector3 } from '../../foundation/three'
import { NearestPair, offerPieces } from './nearest'
import { nearestOfTrees, PieceTree } from './PieceTree'

/** The nearest point of a piece, as the 3D library finds it. */
function project(point: Vector3, piece: Vector3[]): Vector3 {
  const [a, b, c] = piece
  // A line without length would make `Line3` divide zero by zero, so coinciding corners are taken
  // as a point first.
  if (!b || (a.equals(b) && (!c || b.equals(c)))) return a.clone()
  if (!c) return new Line3(a, b).closestPointToPoint(point, true, new Vector3())
  return new Triangle(a, b, c).closestPointToPoint(point, new Vector3())
}

/** Goes from one piece to the other and back until nothing changes. */
function distanceByProjection(a: Vector3[], b: Vector3[]): number {
  let point = a[0]
  let other = point
  // Both points stay on their pieces, so stopping early can give too long a distance but, apart
  // from rounding, never one that is too short.
  for (let round = 0; round < 20_000; round++) {
    other = project(point, b)
    const next = project(other, a)
    if (next.distanceToSquared(point) === 0) break
    point = next
  }
  return point.distanceTo(other)
}

/** Some are parallel to the first, some go through it, some have no length. */
function otherPiece(a: Vector3[], size: number, corners: number): Vector3[] {
  const b = Array.from({ length: corners }, () => randomVector(size))
  const chance = Math.abs(randomNumber())
  if (chance < 0.2) b.fill(b[0])
  else if (chance < 0.5) {
    const step = randomVector(size)
    // Corners repeat where `b` has more of them than `a`: from a segment to a triangle, the third
    // is the first again, which leaves no area.
    for (let i = 0; i < corners; i++) b[i] = a[i % a.length].clone().add(step)
  } else if (chance < 0.7) {
    const inside = a.reduce((sum, corner) => sum.add(corner), new Vector3()).divideScalar(a.length)
    // Makes `inside` the midpoint between the first and the last corner, so a segment or triangle
    // passes through the middle of `a` and the distance is 0.
    b[corners - 1] = inside.clone().multiplyScalar(2).sub(b[0])
  }
  return b
}

test('points, segments and triangles of any size find their nearest points', () => {
  for (const size of [0.01, 1, 1000]) {
    for (let round = 0; round < 1500; round++) {
      // Nine rounds go through the nine pairings of point, segment and triangle.
      const a = Array.from({ length: 1 + (round % 3) }, () => randomVector(size))
      const b = otherPiece(a, size, 1 + (Math.floor(round / 3) % 3))
      const best = new NearestPair()
      offerPieces(best, a, 0, a.length, b, 0, b.length)
      const found = Math.sqrt(best.squared)
      // The reference comes from above, and slowly where pieces are nearly parallel.
      const expected = distanceByProjection(a, b)
      expect(found / size).toBeLessThanOrEqual(expected / size + 1e-7)
      expect(found / size).toBeGreaterThan(expected / size - 2e-3)
      // A point on its piece projects onto itself, which rules out a short distance between points
      // that lie elsewhere.
      expect(project(best.first, a).distanceTo(best.first) / size).toBeLessThan(1e-7)
      expect(project(best.second, b).distanceTo(best.second) / size).toBeLessThan(1e-7)
    }
  }
})

/** Triangles of a pipe that bends by so many radians on its way; 0 gives a straight one. */
function pipe(bend: number, radius: number, sides: number, rings: number): Vector3[] {
  const at = (ring: number, side: number) => {
    const turn = (2 * Math.PI * side) / sides
    const around = new Vector3(radius * Math.cos(turn), radius * Math.sin(turn), 0)
    if (bend === 0) return around.setZ((3 * ring) / rings)
    const angle = (bend * ring) / rings
    // The ring's centre lies 2 from the y axis before the turn, so the bent pipe follows an arc of
    // radius 2.
    return around.add(new Vector3(2, 0, 0)).applyMatrix4(new Matrix4().makeRotationY(angle))
  }
  const triangles: Vector3[] = []
  for (let ring = 0; ring < rings; ring++) {
    for (let side = 0; side < sides; side++) {
      const [a, b] = [at(ring, side), at(ring, side + 1)]
      const [c, d] = [at(ring + 1, side), at(ring + 1, side + 1)]
      triangles.push(a, b, c, b, d, c)
    }
  }
  return triangles
}

test('curved faces find the nearest of all their triangles', () => {
  for (let round = 0; round < 24; round++) {
    const [a, b] = [0, 1].map((which) => {
      const bend = (round + which) % 2 === 0 ? 0 : 2 * randomNumber()
      const placement = new Matrix4().makeRotationAxis(randomVector(1).normalize(), 3 * randomNumber())
      placement.setPosition(randomVector(round % 4 === 0 ? 0.5 : 4))
      return pipe(bend, 0.2 + 0.1 * randomNumber(), 9, 7).map((corner) => corner.applyMatrix4(placement))
    })
    const all = new NearestPair()
    for (let i = 0; i < a.length; i += 3) {
      for (let j = 0; j < b.length; j += 3) offerPieces(all, a, i, 3, b, j, 3)
    }
    const found = nearestOfTrees(new PieceTree(a, 3), new PieceTree(b, 3))
    // Each pipe has 126 triangles, so this is the least of 15,876 pairs, and the trees must match
    // it to the last bit.
    expect(found?.squared).toBe(all.squared)
    expect(found?.first.distanceToSquared(found.second)).toBeCloseTo(all.squared, 12)
  }
})
