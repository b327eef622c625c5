/*
 * Checks the three steps from loose edges to contours, each by itself. Merging starts from
 * coordinates and vertex ids. Dropping and chaining start from point numbers written straight into
 * the edges, so they do not depend on how ends were merged.
 */
import { expect, test } from 'vitest'
import { Box3, Vector2, Vector3 } from '../../../foundation/three'
import { ContourSet } from './ContourSet'
import { Edge } from './Edge'

/** From (x, 0) to (9, 9). The first end lies at the vertex `id`. */
const edgeFrom = (x: number, id: number, meshId = 1) =>
  new Edge(new Vector3(x, 0, 0), new Vector3(9, 9, 0), id, id, 99, 99, meshId)

/** Its grid has cells 1 wide. */
const extent = new Box3(new Vector3(), new Vector3(6e5, 8e5, 0))

test('ends that belong together become one point', () => {
  // The numbers are those of the near ends. Point 1 is the far end that the edges of a case share,
  // so the next new point is 2. Cells are cut off towards zero: -0.4 and 0.6 fall into cell 0, 1.4
  // into cell 1. An end merged by its cell does not get its id recorded, so vertex 6 still makes a
  // point of its own at 1.4.
  const cases: [string, [x: number, id: number][], points: number[]][] = [
    [
      'the same vertex at two places',
      [
        [0.6, 5],
        [1.4, 5],
      ],
      [0, 0],
    ],
    [
      'two vertices in one cell, the second then farther off',
      [
        [0.6, 5],
        [0.7, 6],
        [1.4, 6],
      ],
      [0, 0, 2],
    ],
    [
      'both sides of zero',
      [
        [-0.4, 5],
        [0.4, 6],
      ],
      [0, 0],
    ],
    [
      'two cells',
      [
        [0.6, 5],
        [1.4, 6],
      ],
      [0, 2],
    ],
  ]
  for (const [name, ends, points] of cases) {
    const set = new ContourSet(
      ends.map(([x, id]) => edgeFrom(x, id)),
      extent,
    )
    set.snapEdges()
    expect(
      set.edges.map(({ p1 }) => p1),
      name,
    ).toEqual(points)
    // The first end to arrive fixes the place; later ones do not move it.
    expect(set.pts[0].x, name).toBe(ends[0][0])
  }
})

/** Edges between numbered points, as `snapEdges` leaves them. */
function snapped(pairs: string, meshIds: number[] = []): ContourSet {
  const edges = pairs.split(' ').map((pair, i) => {
    const edge = edgeFrom(0, 0, meshIds[i] ?? 1)
    const [p1, p2] = pair.split('-').map(Number)
    return Object.assign(edge, { p1, p2 })
  })
  const set = new ContourSet(edges, extent)
  // Chaining asks only how many points there are, not where they lie.
  for (let i = 0; i < 10; i++) set.pts.push(new Vector2(i, i * i))
  return set
}

test('what a mesh has twice is dropped, and what has no length', () => {
  const set = snapped('3-5 2-2 5-3 3-5 5-3', [1, 1, 1, 2, 2])
  set.sanitizeEdges()
  expect(set.edges.map(({ p1, p2, meshId }) => [p1, p2, meshId])).toEqual([
    [3, 5, 1],
    [3, 5, 2],
  ])
})

test('edges are stitched to contours', () => {
  // biome-ignore format: a table
  const cases: [edges: string, contours: string][] = [
    ['0-1 1-2 2-3 3-0', '01230'],
    ['2-3 0-3 1-2 0-1', '03210'],
    ['0-1 1-2 2-3', '0123'],
    ['1-3 2-0 3-0', '2031'],
    // Three ends meet.
    ['0-1 1-2 1-3', '10 12 13'],
    ['4-5 5-6 6-4 1-2 2-3 3-1', '1231 4564'],
    // One loop through a shared point.
    ['0-1 1-2 2-0 0-3 3-4 4-0', '0120340'],
    // Two triangles side by side: each edge once.
    ['0-1 1-2 2-0 1-2 2-3 3-1', '0120 132'],
  ]
  for (const [edges, contours] of cases) {
    const set = snapped(edges)
    set.stitchContours()
    // Numbers have one digit here, so a contour reads as a string. Its start and direction count,
    // too.
    expect(set.contours.map((contour) => contour.join('')).join(' '), edges).toBe(contours)
  }
})
