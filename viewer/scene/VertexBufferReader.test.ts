/*
 * Builds small meshes with the builder and reads their shapes back object by object, so that
 * writing and reading are checked against each other. The arc cases also pin down how start and
 * end angles are normalised. The last two tests look at the builder alone: its running bounds,
 * compared with points sampled along random arcs, and its vertex count after unusable input.
 */
import { expect, test } from 'vitest'
import { VertexBufferBuilder } from '../shared/VertexBufferBuilder'
import { VertexBufferReader } from './VertexBufferReader'

const TAU = 2 * Math.PI
const BLACK = 0xff000000

/** Everything of one object, each shape as a list of its numbers. */
function shapesOf(builder: VertexBufferBuilder, dbId: number): number[][] {
  const shapes: number[][] = []
  // One callback serves all four events, so only the count of numbers tells the shapes apart: 3
  // for a triangle vertex, 5 for a segment, 6 for a circular arc, 8 for an elliptical one.
  const keep = (...shape: number[]) => shapes.push(shape)
  const listener = { onLineSegment: keep, onCircularArc: keep, onEllipticalArc: keep, onTriangleVertex: keep }
  new VertexBufferReader(builder.toMesh()).enumGeomsForObject(dbId, listener)
  return shapes
}

test('what was built is found again, object by object', () => {
  const builder = new VertexBufferBuilder()
  builder.addSegment(1, 1, 1, 3, 0, 0.5, BLACK, 5, 70_000, 3, 300)
  for (const [x, y] of [
    [0, 0],
    [4, 0],
    [0, 4],
  ])
    builder.addVertexPolytriangle(x, y, BLACK, 5, 1, 2)
  // The segment took vertices 0 to 3, so the offset 4 turns 0, 1, 2 into 4, 5, 6.
  builder.addIndices([0, 1, 2], 4)
  builder.addTexturedQuad(0, 0, 4, 2, Math.PI / 2, BLACK, 5, 1)
  builder.addTriangleGeom(0, 0, 1, 0, 0, 1, BLACK, 5, 1)
  builder.addArc(0, 0, 0, 0, 2, 2, 0.3, 1, BLACK, -1, 1)
  builder.addArc(1, 2, 1, 2, 4, 3, 0.5, 1, BLACK, 6, 1)

  const mesh = builder.toMesh()
  // In rising order, although object 5 was built first.
  expect([...mesh.dbIds]).toEqual([-1, 5, 6])
  expect([...mesh.indices.subarray(0, 9)]).toEqual([0, 1, 3, 0, 3, 2, 4, 5, 6])
  const reader = new VertexBufferReader(mesh)
  expect([reader.getLayerIndexAt(0), reader.getViewportIndexAt(0)]).toEqual([70_000 & 0xffff, 3])
  // Only the low byte of the segment's 300 is kept: 300 - 256 = 44.
  expect(reader.getVertexFlagsAt(2)).toBe((44 << 16) | (1 << 8) | 2)

  // The textured quad and the single triangle also belong to object 5, but reach no callback.
  expect(shapesOf(builder, 5)).toEqual([
    [1, 1, expect.closeTo(1, 6), expect.closeTo(3, 6), 3],
    [0, 0, 2],
    [4, 0, 2],
    [0, 4, 2],
  ])
  // Equal angles make a whole circle, without round ends; with equal radii the tilt of 0.3 is
  // dropped.
  expect(shapesOf(builder, -1)).toEqual([[0, 0, 0, Math.fround(TAU), 2, 0]])
  // A round end, the other one, and the arc.
  expect(shapesOf(builder, 6).map((shape) => shape.length)).toEqual([5, 5, 8])
  expect(shapesOf(builder, 9)).toEqual([])
})

test.each([
  ['a door', -Math.PI / 2, 0, 1.5 * Math.PI, TAU],
  ['through angle 0', 5, 7, 5, 7 - TAU],
  ['turned too far', 7, 8, 7 - TAU, 8 - TAU],
  ['nearly whole', 0.0004, 6.2828, 0, TAU],
  ['whole from elsewhere', 1, 1 + TAU, 0, TAU],
  ['whole and backwards', TAU, 0, 0, TAU],
])('%s', (_, start, end, repairedStart, repairedEnd) => {
  const builder = new VertexBufferBuilder()
  builder.addArc(0, 0, start, end, 1, 1, 0, 1, BLACK, 1, 0)
  // The round ends come before their arc, so the last shape is the arc.
  const arc = shapesOf(builder, 1).at(-1)!
  expect(arc[2]).toBeCloseTo(repairedStart, 5)
  expect(arc[3]).toBeCloseTo(repairedEnd, 5)
})

test('bounds hold every point of an arc, and no more', () => {
  for (let round = 0; round < 200; round++) {
    const [cx, cy, start, end, major, minor, tilt] = [10, 10, 12, 12, 5, 5, 7].map(
      (reach) => (Math.random() - 0.5) * 2 * reach,
    )
    // Odd rounds test circles, even ones ellipses.
    const radii = [Math.abs(major), round % 2 ? Math.abs(major) : Math.abs(minor)]
    const builder = new VertexBufferBuilder()
    builder.addArc(cx, cy, start, end, radii[0], radii[1], tilt, 1, BLACK, 1, 0)

    // The remainder keeps its sign: from 1 to -2 gives -3, which becomes about 3.28 below.
    let sweep = (end - start) % TAU
    // An arc that ends where it began, but for a file's imprecision, is whole.
    if (end - start >= TAU || Math.abs(end - start + TAU) <= 1e-3) sweep = TAU
    else if (sweep < 0) sweep += TAU
    const xs: number[] = []
    const ys: number[] = []
    for (let step = 0; step <= 400; step++) {
      const angle = start + (sweep * step) / 400
      const [along, across] = [radii[0] * Math.cos(angle), radii[1] * Math.sin(angle)]
      xs.push(cx + along * Math.cos(tilt) - across * Math.sin(tilt))
      ys.push(cy + along * Math.sin(tilt) + across * Math.cos(tilt))
    }
    const bounds = [builder.minx, builder.miny, builder.maxx, builder.maxy]
    const measured = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
    for (const side of bounds.keys()) expect(Math.abs(bounds[side] - measured[side])).toBeLessThan(0.01)
  }
})

test('a shape with a number that is not finite is left out', () => {
  const builder = new VertexBufferBuilder()
  builder.addSegment(0, 0, NaN, 0, 0, 1, BLACK, 1, 0)
  // Finite as a double, but beyond the 32-bit float range of about 3.4e38.
  builder.addSegment(1e300, 0, -1e300, 0, 0, 1, BLACK, 1, 0)
  builder.addArc(0, 0, 0, Infinity, 1, 1, 0, 1, BLACK, 1, 0)
  expect(builder.vcount).toBe(0)
})
