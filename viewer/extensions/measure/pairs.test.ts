/*
 * Checks `measurePair` with picks made by hand: which pairs give a distance and which an angle,
 * how the angle is drawn, where nearly parallel things stop counting as parallel, and when circles
 * count as concentric. Small helpers build the picks and read the results. The readers of distance
 * and angle answer NaN for a result of the other sort, and the comparisons fail on it.
 */
import { describe, expect, test } from 'vitest'
import { Vector3 } from '../../foundation/three'
import type { Mark, PairResult } from './marks'
import { measurePair, radiusOfConcentric } from './pairs'
import type { Pick, SnapGeometry, SnapKind } from './snaps'

const at = (x: number, y: number, z: number) => new Vector3(x, y, z)
/**
 * `normalize` changes the vector that is passed in. The plane functions need length 1, so a
 * slanted normal like (0, 1, 1) may be given as it is.
 */
const pick = (kind: SnapKind, place: Vector3, geometry: Vector3 | SnapGeometry, normal?: Vector3): Pick => ({
  kind,
  at: place,
  geometry,
  normal: normal?.normalize(),
})
const edge = (start: Vector3, end: Vector3, place = start.clone().lerp(end, 0.5)) =>
  pick(1, place, { vertices: [start, end] })
/**
 * The measures take a plane from the first corner and the normal, so three equal corners will do.
 * As a triangle this face is just a point.
 */
const face = (normal: Vector3, place: Vector3) => pick(2, place, { vertices: [place, place, place] }, normal)

const distanceOf = (result: PairResult | null) =>
  result && 'ends' in result ? result.ends[0].distanceTo(result.ends[1]) : Number.NaN
const angleOf = (result: PairResult | null) => (result && 'angle' in result ? result.angle : Number.NaN)
const sectorOf = (result: PairResult | null) =>
  result?.marks.find((mark): mark is Extract<Mark, { kind: 'sector' }> => mark.kind === 'sector')

test('every pair of kinds gives a distance or an angle, the same in both orders', () => {
  const arc = (x: number, z: number) => {
    const vertices = [at(x, 1, z), at(x + 1, 0, z), at(x + 1, 0, z), at(x, -1, z)]
    return pick(3, at(x + 1, 0, z), { vertices, center: at(x, 0, z), radius: 1 })
  }
  const slope = [at(0, 5, 5), at(1, 5, 5), at(0, 6, 6), at(1, 5, 5), at(2, 6, 5), at(0, 6, 6)]
  const firsts = [
    pick(0, at(0, 0, 0), at(0, 0, 0)),
    edge(at(1, 0, 0), at(1, 4, 0)),
    face(at(0, 0, 1), at(3, 3, -1)),
    arc(-4, 0),
    pick(4, at(0, 5, 0), { vertices: [at(0, 5, 0), at(1, 5, 0), at(1, 5, 0), at(2, 6, 0)] }),
    pick(5, at(0, 5, 5), { vertices: slope }),
  ]
  const seconds = [
    pick(0, at(0, 0, 2), at(0, 0, 2)),
    edge(at(1, 0, 2), at(4, 0, 4)),
    face(at(0, 1, 1), at(0, 8, 0)),
    arc(-4, 3),
    pick(4, at(0, 5, 3), { vertices: [at(0, 5, 3), at(1, 7, 3), at(1, 7, 3), at(2, 8, 3)] }),
    pick(5, at(0, 5, 9), { vertices: slope.map((corner) => corner.clone().setZ(corner.z + 4)) }),
  ]
  const kinds = firsts.map((first) =>
    seconds.map((second) => {
      const result = measurePair(first, second, 1)
      const back = measurePair(second, first, 1)
      if (result && 'angle' in result) {
        expect(angleOf(back)).toBeCloseTo(result.angle, 9)
        return 'angle'
      }
      expect(distanceOf(result)).toBeGreaterThan(0)
      expect(distanceOf(back)).toBeCloseTo(distanceOf(result), 9)
      return 'distance'
    }),
  )
  const distances = Array(6).fill('distance')
  // An edge or a face against another gives an angle here because none of these pairs is parallel;
  // a parallel one would give a distance.
  const flat = ['distance', 'angle', 'angle', 'distance', 'distance', 'distance']
  expect(kinds).toEqual([distances, flat, flat, distances, distances, distances])
})

describe('angles', () => {
  const ends = [at(0, 0, 0), at(0.5, Math.sqrt(0.75), 0)]
  const flat = at(0, 0, 1)
  const second = edge(at(0, 0, 0), at(1, 0, 0))
  const upright = edge(at(0, 0, 0), at(0, 0, 2))

  // Each row holds two picks, the angle in degrees and a point on each arm. The stored direction
  // of an edge matters: the same two lines give 60 degrees, or 120 when the first edge is turned
  // round. The short edge rises just 2 mm, but that is more than a tenth of its length, so it does
  // not count as level.
  test.each([
    ['of two edges', edge(ends[0], ends[1]), second, 60, at(0.5, 0, 0), ends[1]],
    ['of edges that are stored head to tail', edge(ends[1], ends[0]), second, 120, ends[1], at(-1, 0, 0)],
    ['of two faces', face(flat, at(1, 0, 0)), face(at(-1, 0, 1), at(1, 0, 1)), 45, at(1, 0, 0), at(1, 0, 1)],
    [
      'of faces beyond their line',
      face(flat, at(-1, 0, 0)),
      face(at(-1, 0, 1), at(1, 0, 1)),
      135,
      at(1, 0, 1),
      at(-1, 0, 0),
    ],
    ['of a face and an upright edge', face(flat, at(1, 0, 0)), upright, 90, at(0, 0, 1), at(1, 0, 0)],
    [
      'of a face and a short edge',
      face(flat, at(1, 0, 0)),
      edge(at(0, 0, 1), at(0.002, 0, 1.002)),
      45,
      at(0, 0, 1),
      at(1, 0, 0),
    ],
  ])('%s', (_name, first, other, angle, start, end) => {
    const result = measurePair(first, other, 1)
    expect(angleOf(result)).toBeCloseTo(angle, 6)
    const mark = sectorOf(result)
    if (!mark) throw new Error('No angle is drawn.')
    const arms = [start, end].map((point) => point.clone().sub(mark.apex).normalize())
    const from = mark.start.clone().sub(mark.apex).normalize()
    // Turning the start by the angle must reach the other arm, so a normal pointing the wrong way
    // fails even when the number is right.
    const to = from.clone().applyAxisAngle(mark.normal, (mark.angle * Math.PI) / 180)
    const [first_, last] = from.distanceTo(arms[0]) < from.distanceTo(arms[1]) ? arms : arms.reverse()
    expect(from.distanceTo(first_)).toBeCloseTo(0, 6)
    expect(to.distanceTo(last)).toBeCloseTo(0, 6)
  })
})

describe('parallel things have a distance', () => {
  const floor = face(at(0, 0, 1), at(2, 0, 0))
  const leaning = (length: number, unit: number) => {
    // Half a degree lifts the end of 1 m by 0.0087 m, within the 0.01 m allowed, but that of 10 m
    // by 0.087 m.
    const height = length * Math.sin((0.5 * Math.PI) / 180)
    return edge(at(0, 0, unit), at(length * unit, 0, unit + height * unit))
  }
  test.each([
    ['edge 0.5 degrees off a face', floor, leaning(1, 1), 1, 1],
    ['the same in millimetres', floor, leaning(1, 1000), 0.001, 1000],
    ['faces', floor, face(at(0, 0, -1), at(0, 5, 3)), 1, 3],
    ['edges, in opposite directions', edge(at(0, 0, 0), at(1, 0, 0)), edge(at(9, 0, 2), at(5, 0, 2)), 1, 2],
  ])('%s', (_name, first, second, unitScale, distance) => {
    // One digit allows 0.05, which the first case needs: the end nearer to the face's pick is the
    // raised one, at 1.0087.
    expect(distanceOf(measurePair(first, second, unitScale))).toBeCloseTo(distance, 1)
  })

  test('but not a long edge with the same slope, nor a short upright one', () => {
    expect(angleOf(measurePair(floor, leaning(10, 1), 1))).toBeCloseTo(0.5, 3)
    // The upright edge stays below the limit in metres, yet its height is its whole length.
    expect(angleOf(measurePair(edge(at(0, 0, 0), at(0, 0, 0.005)), floor, 1))).toBeCloseTo(90, 6)
  })
})

test('a circle around the centre of the first one gives its radius', () => {
  const circle = (radius: number, centre: Vector3) => {
    const points = Array.from({ length: 9 }, (_, i) =>
      at(radius * Math.cos((i * Math.PI) / 4), radius * Math.sin((i * Math.PI) / 4), 0),
    )
    // `slice` shifts the list by one, so `points[i]` is the corner before `point`: nine points
    // give eight pieces.
    const vertices = points.slice(1).flatMap((point, i) => [points[i], point])
    return pick(3, at(0, radius, 0), { vertices, center: centre, radius })
  }
  const first = circle(1, at(0, 0, 0))
  // Centres 0.0004 m apart count as one, and the second pick becomes a point of its circle, 2 from
  // the first centre.
  const second = radiusOfConcentric(first, circle(2, at(0.0004, 0, 0)), 1)
  expect(second.kind).toBe(0)
  expect(distanceOf(measurePair(first, second, 1))).toBeCloseTo(2, 9)
  const beside = circle(2, at(0.4, 0, 0))
  // Centres 0.4 m apart do not, and the pick comes back as the same object.
  expect(radiusOfConcentric(first, beside, 1)).toBe(beside)
})
