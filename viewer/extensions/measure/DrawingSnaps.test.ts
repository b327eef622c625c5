/*
 * Checks what a pointer on a drawing snaps to: corners, lines and arcs, by their kind, their shape
 * and their part of the sheet. Sheets are drawn with VertexBufferBuilder and wrapped by `modelOf`
 * into an object with the few methods that snapping asks for. The first tests share one sheet and,
 * through `snap`, a reach of 1; those on dashes, walls and columns draw their own and use reaches
 * of 10 and 20.
 */
import { expect, test } from 'vitest'
import type { Viewer3D } from '../../core/Viewer3D'
import { Matrix4, Vector3 } from '../../foundation/three'
import { meshToGeometry } from '../../scene/meshToGeometry'
import type { RenderModel } from '../../scene/RenderModel'
import { VertexBufferBuilder } from '../../shared/VertexBufferBuilder'
import { AREA_BORDER, LETTER_BORDER } from '../../shared/vertexLayout2D'
import { snapInDrawing } from './DrawingSnaps'
import { legsOf } from './legs'
import { MeasuredPair } from './MeasuredPair'
import type { SnapGeometry } from './snaps'

const TILT = Math.PI / 6

const builder = new VertexBufferBuilder()
const ink = [0.1, 0xff000000] as const
builder.addSegment(0, 0, 10, 0, 0, ...ink, 1, 0, 0)
// The last number is the part of the sheet: 2 here, 0 for the line at y = 0.
builder.addSegment(0, 1.5, 10, 1.5, 0, ...ink, 1, 0, 2)
// Through angle 0, beside a line, and a whole ellipse.
builder.addArc(20, 0, -Math.PI / 2, Math.PI / 2, 3, 3, 0, ...ink, 2, 0, 0)
// From (23, 1) this line is 0.2 away and the arc √10 − 3, about 0.16, so the arc is nearer by
// little.
builder.addSegment(23.2, -2, 23.2, 2, 0, ...ink, 2, 0, 0)
builder.addArc(40, 0, 0, 2 * Math.PI, 6, 2, TILT, ...ink, 3, 0, 0)
const model = modelOf(builder)

function modelOf(sheet: VertexBufferBuilder, placement = new Matrix4()): RenderModel {
  const mesh = meshToGeometry(sheet.toMesh(), true)
  return {
    getData: () => ({ placement }),
    getUnitString: () => 'm',
    pageToModel() {},
    getFragmentList: () => ({ getCount: () => 1, getGeometry: () => mesh }),
  } as unknown as RenderModel
}

/**
 * The end of the short half-axis, moved outwards by `grown`. With 0 it is about (39, 1.73).
 */
const onEllipse = (grown: number) =>
  [40 - (2 + grown) * Math.sin(TILT), (2 + grown) * Math.cos(TILT)] as const

/**
 * The height of 5 has to come back in the results, although the sheet itself is flat.
 */
function snap(x: number, y: number, vpId: number | null = null) {
  return snapInDrawing({ model, intersectPoint: new Vector3(x, y, 5) }, 1, vpId)
}

test.each([
  ['a line', [5, 0.5], 1],
  ['its end', [9.5, 0.5], 0],
  ['beyond its end', [11.5, 0.2], undefined],
  ['an arc above angle 0, rather than a line that is farther away', [23, 1], 3],
  ['the arc below angle 0', [23, -1], 3],
  ['the side that an arc leaves open', [17, 0], undefined],
  ['a tilted ellipse', onEllipse(0.5), 3],
  ['where the ellipse would be without its tilt', [45.8, 0], undefined],
] as const)('%s', (_name, [x, y], kind) => {
  expect(snap(x, y)?.kind).toBe(kind)
})

test('shapes have the numbers that they were drawn with', () => {
  expect(snap(9.5, 0.5)?.geometry).toEqual(new Vector3(10, 0, 5))
  const arc = snap(23, 1)?.geometry as SnapGeometry
  expect([arc.center, arc.radius]).toEqual([new Vector3(20, 0, 5), 3])
  const ellipse = snap(...onEllipse(0))?.geometry as SnapGeometry
  expect([ellipse.center, ellipse.radius]).toEqual([new Vector3(40, 0, 5), undefined])
  const [x, y] = onEllipse(0)
  const nearest = Math.min(...ellipse.vertices.map((point) => point.distanceTo(new Vector3(x, y, 5))))
  expect(nearest).toBeLessThan(1e-5)
})

test('a drawing that was placed in the world is measured there', () => {
  // Carries (x, y) on the paper to (100 − 10y, 10x): the line's end (10, 0) to (100, 100), the
  // arc's centre (20, 0) to (100, 200). A reach of 1 in the world is only 0.1 on the paper.
  const placement = new Matrix4().makeRotationZ(Math.PI / 2).scale(new Vector3(10, 10, 10))
  placement.setPosition(100, 0, 0)
  const at = (x: number, y: number) => {
    const intersectPoint = new Vector3(x, y, 0).applyMatrix4(placement)
    return snapInDrawing({ model: modelOf(builder, placement), intersectPoint }, 1, null)
  }
  const corner = at(9.97, 0)?.geometry as Vector3
  expect(corner.distanceTo(new Vector3(100, 100, 0))).toBeLessThan(1e-4)
  const arc = at(22.95, 0.5)?.geometry as SnapGeometry
  expect([arc.center?.distanceTo(new Vector3(100, 200, 0)), arc.radius]).toEqual([expect.closeTo(0, 4), 30])

  // Its size in the world changes no figure.
  class Picked extends MeasuredPair {
    /**
     * Gives the tool its pick directly, without a pointer or a real viewer.
     */
    override first = at(22.95, 0.5)
    override figuresChanged(): void {}
  }
  expect(new Picked({} as Viewer3D).getCircularArcRadius(arc)).toBe('3.000')

  // The parts of a distance run along the edges of the paper.
  const placed = (x: number, y: number) => new Vector3(x, y, 0).applyMatrix4(placement)
  // The first leg is the paper's x, though in the world it runs along y, from (100, 0) to (100,
  // 100).
  const [along] = legsOf(placed(0, 0), placed(10, 5), new Vector3(0, 0, 1), placement)
  expect([along.axis, along.to.distanceTo(placed(10, 0))]).toEqual(['x', expect.closeTo(0)])
})

test('after a pick in one part of the sheet, no other one counts; 0 is a part too', () => {
  expect(snap(5, 1.2)?.viewport).toBe(2)
  // The line in part 0 is 1.2 away, beyond the reach, and the nearer one is in part 2.
  expect(snap(5, 1.2, 0)).toBeNull()
  expect(snap(5, 0.2, 0)?.viewport).toBe(0)
})

test.each([
  ['on an axis, the end of a dash', [20.5, 1], 1],
  ['on an axis, its own end', [-0.5, 1], 0],
  ['on an axis, the corner of a wall beside it', [50, 1], 1],
  ['on an axis, the corner of a column that it passes', [58, 0], 1],
  ['between an axis and a corner', [50, 6], 0],
  ['along a wall, near its corner', [57, 10.5], 0],
  ['along a wall, away from its corner', [66, 10.5], 1],
  ['beside an axis, the gap between two dashes', [21, 7], 1],
  ['the end of a wall before a door', [9.5, 40], 0],
] as const)('a finger that is %s', (_name, [x, y], kind) => {
  const sheet = new VertexBufferBuilder()
  const line = (from: [number, number], to: [number, number], dbId: number) =>
    sheet.addSegment(...from, ...to, 0, ...ink, dbId, 0, 0)
  // A dashed axis: 20 long, a gap of 2, 1 long, a gap of 2. All pieces share one object, which is
  // how an end at a gap is told from the end of the axis.
  for (let at = 0; at < 100; at += 25) {
    line([at, 0], [at + 20, 0], 1)
    line([at + 22, 0], [at + 23, 0], 1)
  }
  line([52, 10], [90, 10], 2)
  line([52, 10], [52, 60], 2)
  line([64, 3], [70, 3], 5)
  line([64, 3], [64, 8], 5)
  line([-50, 40], [10, 40], 3)
  // Another object than the wall before it, so the end at x = 10 remains an end, although the door
  // of 15 is narrower than the reach.
  line([25, 40], [45, 40], 4)
  const drawn = modelOf(sheet)
  // With a reach of 20, being on a line means within 3, and a corner along that line wins up to 10
  // away: (57, 10.5) is 5 from the corner at (52, 10), (66, 10.5) is 14.
  const found = snapInDrawing({ model: drawn, intersectPoint: new Vector3(x, y, 0) }, 20, null)
  expect(found?.kind).toBe(kind)
})

/** The corner of a column at the origin, with its outline, hatches, a letter over it and the corner of a room below it. */
function columnOverRoom(): RenderModel {
  const sheet = new VertexBufferBuilder()
  const area = (places: [number, number][], color: number, dbId: number, border: number) => {
    const first = sheet.vcount
    for (const [x, y] of places) sheet.addVertexPolytriangle(x, y, color, dbId, 0)
    sheet.addIndices([0, 1, 2, 0, 2, 3], first)
    places.forEach(([x, y], i) => {
      sheet.addSegment(x, y, ...places[(i + 1) % 4], 0, border, color, dbId, 0)
    })
  }
  const square = (x: number, y: number, size: number): [number, number][] => [
    [x, y],
    [x + size, y],
    [x + size, y + size],
    [x, y + size],
  ]
  area(square(-2, -2, 90), 0xffcceeff, 1, AREA_BORDER)
  // Painted after the room, so that it hides the room's corner at (-2, -2).
  area(square(-40, -40, 40), 0xff333333, 2, AREA_BORDER)
  // Diagonals at 45 degrees. The first ends at (0, -1), close beside the corner that is wanted.
  for (let x = -39; x < 0; x += 3) sheet.addSegment(x, -40, 0, -40 - x, 0, 0.1, 0xff000000, 2, 0)
  for (const [i, [x, y]] of square(-40, -40, 40).entries()) {
    sheet.addSegment(x, y, ...square(-40, -40, 40)[(i + 1) % 4], 0, 0.35, 0xff000000, 2, 0)
  }
  area(square(3, -1, 1.5), 0xff000000, 1, LETTER_BORDER)
  area(square(-1, -0.5, 1.5), 0xff000000, 1, LETTER_BORDER)
  return modelOf(sheet)
}

test('from all around a corner it is that corner, whatever is drawn over, under and beside it', () => {
  const column = columnOverRoom()
  // 6 of 20 and 4 of 10 are below half the reach, so the corner wins even when the pointer is on a
  // line that leads to it.
  for (const [away, reach] of [
    [6, 20],
    [4, 10],
  ]) {
    for (let i = 0; i < 16; i++) {
      const [x, y] = [Math.cos((i * Math.PI) / 8), Math.sin((i * Math.PI) / 8)].map((part) => part * away)
      const snap = snapInDrawing({ model: column, intersectPoint: new Vector3(x, y, 0) }, reach, null)
      expect(snap?.geometry, `from ${x}, ${y}`).toMatchObject({
        x: expect.closeTo(0, 4),
        y: expect.closeTo(0, 4),
      })
    }
  }
})
