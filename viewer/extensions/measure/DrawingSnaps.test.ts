import { expect, test } from 'vitest'
import type { Viewer3D } from '../../core/Viewer3D'
import { Matrix4, Vector3 } from '../../foundation/three'
import type { RenderModel } from '../../scene/RenderModel'
import { VertexBufferBuilder } from '../../shared/VertexBufferBuilder'
import { snapInDrawing } from './DrawingSnaps'
import { legsOf } from './legs'
import { MeasuredPair } from './MeasuredPair'
import type { SnapGeometry } from './snaps'

const TILT = Math.PI / 6

const builder = new VertexBufferBuilder()
const ink = [0.1, 0xff000000] as const
builder.addSegment(0, 0, 10, 0, 0, ...ink, 1, 0, 0)
builder.addSegment(0, 1.5, 10, 1.5, 0, ...ink, 1, 0, 2)
// Through angle 0, beside a line, and a whole ellipse.
builder.addArc(20, 0, -Math.PI / 2, Math.PI / 2, 3, 3, 0, ...ink, 2, 0, 0)
builder.addSegment(23.2, -2, 23.2, 2, 0, ...ink, 2, 0, 0)
builder.addArc(40, 0, 0, 2 * Math.PI, 6, 2, TILT, ...ink, 3, 0, 0)
const mesh = builder.toMesh()
const modelAt = (placement: Matrix4) =>
  ({
    getData: () => ({ placement }),
    getUnitString: () => 'm',
    pageToModel() {},
    getFragmentList: () => ({ getVizmesh: () => ({ geometry: mesh }) }),
  }) as unknown as RenderModel
const model = modelAt(new Matrix4())

const onEllipse = (grown: number) =>
  [40 - (2 + grown) * Math.sin(TILT), (2 + grown) * Math.cos(TILT)] as const

function snap(dbId: number, x: number, y: number, vpId: number | null = null) {
  return snapInDrawing({ model, dbId, fragId: [0], intersectPoint: new Vector3(x, y, 5) }, 1, vpId)
}

test.each([
  ['a line', 1, [5, 0.5], 1],
  ['its end', 1, [9.5, 0.5], 0],
  ['beyond its end', 1, [11.5, 0.2], undefined],
  ['an arc above angle 0, rather than a nearer line', 2, [23, 1], 3],
  ['the arc below angle 0', 2, [23, -1], 3],
  ['the side that an arc leaves open', 2, [17, 0], undefined],
  ['a tilted ellipse', 3, onEllipse(0.5), 3],
  ['where the ellipse would be without its tilt', 3, [45.8, 0], undefined],
] as const)('%s', (_name, dbId, [x, y], kind) => {
  expect(snap(dbId, x, y)?.kind).toBe(kind)
})

test('shapes have the numbers that they were drawn with', () => {
  expect(snap(1, 9.5, 0.5)?.geometry).toEqual(new Vector3(10, 0, 5))
  const arc = snap(2, 23, 1)?.geometry as SnapGeometry
  expect([arc.center, arc.radius]).toEqual([new Vector3(20, 0, 5), 3])
  const ellipse = snap(3, ...onEllipse(0))?.geometry as SnapGeometry
  expect([ellipse.center, ellipse.radius]).toEqual([new Vector3(40, 0, 5), undefined])
  const [x, y] = onEllipse(0)
  const nearest = Math.min(...ellipse.vertices.map((point) => point.distanceTo(new Vector3(x, y, 5))))
  expect(nearest).toBeLessThan(1e-5)
})

test('a drawing that was placed in the world is measured there', () => {
  const placement = new Matrix4().makeRotationZ(Math.PI / 2).scale(new Vector3(10, 10, 10))
  placement.setPosition(100, 0, 0)
  const at = (x: number, y: number) => {
    const intersectPoint = new Vector3(x, y, 0).applyMatrix4(placement)
    return snapInDrawing(
      { model: modelAt(placement), dbId: x < 15 ? 1 : 2, fragId: 0, intersectPoint },
      1,
      null,
    )
  }
  const corner = at(9.95, 0)?.geometry as Vector3
  expect(corner.distanceTo(new Vector3(100, 100, 0))).toBeLessThan(1e-4)
  const arc = at(22.95, 0.5)?.geometry as SnapGeometry
  expect([arc.center?.distanceTo(new Vector3(100, 200, 0)), arc.radius]).toEqual([expect.closeTo(0, 4), 30])

  // Its size in the world changes no figure.
  class Picked extends MeasuredPair {
    override first = at(22.95, 0.5)
    override figuresChanged(): void {}
  }
  expect(new Picked({} as Viewer3D).getCircularArcRadius(arc)).toBe('3.000')

  // The parts of a distance run along the edges of the paper.
  const placed = (x: number, y: number) => new Vector3(x, y, 0).applyMatrix4(placement)
  const [along] = legsOf(placed(0, 0), placed(10, 5), new Vector3(0, 0, 1), placement)
  expect([along.axis, along.to.distanceTo(placed(10, 0))]).toEqual(['x', expect.closeTo(0)])
})

test('after a pick in one part of the sheet, no other one counts; 0 is a part too', () => {
  expect(snap(1, 5, 1.2)?.viewport).toBe(2)
  expect(snap(1, 5, 1.2, 0)).toBeNull()
  expect(snap(1, 5, 0.2, 0)?.viewport).toBe(0)
})
