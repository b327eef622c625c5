import { expect, test } from 'vitest'
import { randomNumber, randomVector } from '../../../../test/fixtures/randomCamera'
import {
  Box3,
  BoxGeometry,
  type BufferGeometry,
  ExtrudeGeometry,
  LatheGeometry,
  Matrix4,
  Plane,
  Quaternion,
  Shape,
  SphereGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from '../../../foundation/three'
import type { FragmentMesh } from '../../../scene/FragmentList'
import { ContourSet } from './ContourSet'
import type { Edge } from './Edge'
import {
  convertToPlaneCoords,
  intersectBoxPlane,
  intersectMeshPlane,
  makePlaneBasis,
  raisePlane,
} from './intersector'
import { TriangulatedSurface } from './TriangulatedSurface'

/** What closes the cut of one object, whose parts stand in the same place. */
function capArea(plane: Plane, parts: BufferGeometry[], place: Matrix4): number {
  const edges: Edge[] = []
  parts.forEach((geometry, fragId) => {
    geometry.computeBoundingBox()
    const box = (geometry.boundingBox as Box3).clone().applyMatrix4(place)
    const raised = raisePlane(plane, box, new Plane())
    const mesh = { geometry, fragId, matrixWorld: place } as unknown as FragmentMesh
    if (intersectBoxPlane(raised, box)) intersectMeshPlane(raised, mesh, edges)
  })
  const extent = new Box3()
  convertToPlaneCoords(makePlaneBasis(plane), edges, extent)
  const set = new ContourSet(edges, extent)
  set.snapEdges()
  set.sanitizeEdges()
  const { pts, indices } = new TriangulatedSurface(set)
  let area = 0
  for (let i = 0; i < indices.length; i += 3) {
    const [a, b, c] = [pts[indices[i]], pts[indices[i + 1]], pts[indices[i + 2]]]
    // Below 0 when clockwise: such a triangle wouldn't be seen.
    area += ((b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y)) / 2
  }
  return area
}

function volumeOf(geometry: BufferGeometry): number {
  const { position } = geometry.toNonIndexed().attributes
  const corner = (i: number) => new Vector3().fromBufferAttribute(position, i)
  let volume = 0
  for (let i = 0; i < position.count; i += 3) volume += corner(i).dot(corner(i + 1).cross(corner(i + 2))) / 6
  return Math.abs(volume)
}

/** Turned and moved, and rounded as a package keeps it. */
function randomPlace(): Matrix4 {
  const turn = new Quaternion().setFromUnitVectors(randomVector(1).normalize(), randomVector(1).normalize())
  const place = new Matrix4().compose(randomVector(100), turn, new Vector3(1, 1, 1))
  return place.fromArray(new Float32Array(place.elements))
}

test('the caps of a sweep add up to the volume', () => {
  const ring = [1, 0, 2, 0, 2, 3, 1, 3, 1, 0]
  const profile = [0, 2, 4, 6, 8].map((i) => new Vector2(ring[i], ring[i + 1]))
  const solids = {
    box: new BoxGeometry(1, 2, 3),
    tube: new LatheGeometry(profile, 24),
    sphere: new SphereGeometry(2, 24, 16),
    torus: new TorusGeometry(2, 0.5, 12, 32),
  }
  for (const [name, solid] of Object.entries(solids)) {
    const volume = volumeOf(solid)
    const towards = [new Vector3(0, 0, 1), new Vector3(0, 0, -1), new Vector3(1, 0, 0)]
    for (let i = 0; i < 6; i++) towards.push(randomVector(1).normalize())
    for (const normal of towards) {
      const place = randomPlace().scale(new Vector3(1, 1 + randomNumber() / 2, 1))
      const center = new Vector3().setFromMatrixPosition(place)
      const step = 0.05
      let sum = 0
      for (let way = -5; way < 5; way += step) {
        const plane = new Plane().setFromNormalAndCoplanarPoint(normal, center)
        plane.constant += way
        sum += capArea(plane, [solid], place) * step
      }
      expect(sum / (volume * place.determinant()), `${name} along ${normal.toArray()}`).toBeCloseTo(1, 2)
    }
  }
})

/** Upright walls over an outline in x and z, 1 deep. */
function upright(outline: number[][], hole: number[][] = []): BufferGeometry {
  const shape = new Shape(outline.map(([x, z]) => new Vector2(x, z)))
  if (hole.length > 0) shape.holes.push(new Shape(hole.map(([x, z]) => new Vector2(x, z))))
  return new ExtrudeGeometry(shape, { depth: 1, bevelEnabled: false }).rotateX(Math.PI / 2)
}

/** From one corner to the other. */
function block(x0: number, y0: number, z0: number, x1: number, y1: number, z1: number): BufferGeometry {
  const size = new BoxGeometry(x1 - x0, y1 - y0, z1 - z0)
  return size.translate((x0 + x1) / 2, (y0 + y1) / 2, (z0 + z1) / 2)
}

test('at a face in the plane, the cap closes what lies on the removed side', () => {
  const wall = [
    [0, 0],
    [8, 0],
    [8, 3],
    [0, 3],
  ]
  const left = block(0, 0, 0, 2, 1, 3)
  const mirrored = left.clone().scale(-1, 1, 1).translate(4, 0, 0)
  const window = [
    [2, 1],
    [2, 2],
    [5, 2],
    [5, 1],
  ]
  // biome-ignore format: a table
  const cases: [string, BufferGeometry[], above: number, below: number][] = [
    ['a floor', [block(0, 0, 0, 5, 4, 1)], 0, 20],
    ['a step', [upright([[0, 0], [3, 0], [3, 2], [2, 2], [2, 1], [0, 1]])], 1, 3],
    ['a window sill', [upright(wall, window)], 5, 8],
    ['a wall on its slab', [block(0, 0, 0, 5, 4, 1), block(0, 1, 1, 5, 2, 3)], 5, 20],
    ['touching blocks', [left, mirrored], 4, 4],
    ['blocks of unlike length', [block(0, 0, 0, 2, 4, 3), block(2, 1, 0, 5, 2, 3)], 11, 11],
    // What lies in two solids of one object is left open.
    ['crossing bars', [block(0, 2, 0, 5, 3, 3), block(2, 0, 0, 3, 5, 3)], 8, 8],
  ]
  const places = [new Matrix4(), ...Array.from({ length: 40 }, randomPlace)]
  for (const [name, parts, above, below] of cases) {
    for (const place of places) {
      const plane = new Plane(new Vector3(0, 0, 1), -1).applyMatrix4(place)
      expect(capArea(plane, parts, place), `${name}, from above`).toBeCloseTo(above, 2)
      expect(capArea(plane.negate(), parts, place), `${name}, from below`).toBeCloseTo(below, 2)
    }
  }
})

test('the basis of a plane turns it flat', () => {
  const normals = [
    new Vector3(0, 0, 1),
    new Vector3(0, 0, -1),
    new Vector3(1e-9, 0, -1).normalize(),
    ...Array.from({ length: 20 }, () => randomVector(1).normalize()),
  ]
  for (const normal of normals) {
    const plane = new Plane(normal, 7)
    const basis = makePlaneBasis(plane)
    expect(basis.determinant()).toBeCloseTo(1, 12)
    expect(
      normal
        .clone()
        .transformDirection(basis)
        .distanceTo(new Vector3(0, 0, 1)),
    ).toBeLessThan(1e-12)
    expect(
      randomVector(9).projectOnPlane(normal).addScaledVector(normal, -7).applyMatrix4(basis).z,
    ).toBeCloseTo(0, 12)
  }
  const corner = new Vector3(-5, 2, 3).applyMatrix4(makePlaneBasis(new Plane(new Vector3(1, 0, 0), 5)))
  expect(corner.distanceTo(new Vector3(-3, 2, 0))).toBe(0)
})
