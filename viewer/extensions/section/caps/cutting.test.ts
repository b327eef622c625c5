/*
 * Checks caps by their area, from a model up to the triangles that SectionCaps puts into the
 * scene. objectOf turns plain geometries into fragments of one object, capAreas hands back a
 * function from a plane to an area, and areaIn measures a cap with a sign. One test sweeps planes
 * through solids and compares the sum with the volume. The other lays the plane in a face and asks
 * for the area on either side.
 */
import { expect, test } from 'vitest'
import { makeModel } from '../../../../test/fixtures/makeModel'
import { materialManager } from '../../../../test/fixtures/materialManager'
import { randomNumber, randomVector } from '../../../../test/fixtures/randomCamera'
import type { Viewer3D } from '../../../core/Viewer3D'
import {
  type Box3,
  BoxGeometry,
  type BufferGeometry,
  ExtrudeGeometry,
  LatheGeometry,
  Matrix4,
  type Mesh,
  Plane,
  Quaternion,
  Scene,
  Shape,
  SphereGeometry,
  TorusGeometry,
  Vector2,
  Vector3,
} from '../../../foundation/three'
import { PhongMaterial } from '../../../render/PhongMaterial'
import type { FragmentMesh } from '../../../scene/FragmentMesh'
import { JovBufferGeometry } from '../../../scene/JovBufferGeometry'
import type { RenderModel } from '../../../scene/RenderModel'
import { readVertex, type Vertices, verticesOf } from '../../../scene/VBIntersector'
import { SectionCaps } from './SectionCaps'

const { manager, host } = materialManager()
/**
 * canBeCut asks only whether cutplanes is truthy. An empty list is, so these parts take part in
 * the cut.
 */
const material = Object.assign(new PhongMaterial(), { cutplanes: [] })

/** Tells the area of the caps of one object, whose parts stand in the same place. */
function capAreas(parts: BufferGeometry[], place: Matrix4): (plane: Plane) => number {
  const model = objectOf(parts, place)
  const sceneAfter = new Scene()
  const queue = { getModels: () => [model] }
  const engine = { ...host, sceneAfter, modelQueue: () => queue, matman: () => manager }
  const caps = new SectionCaps({ engine } as unknown as Viewer3D)
  return (plane) => {
    caps.restart(plane)
    caps.work(Infinity)
    // Where no section has been added to the scene, the area is 0.
    const found = sceneAfter.getObjectByName('section')?.children[0].children ?? []
    return found.reduce((sum, cap) => sum + areaIn(plane, cap as Mesh), 0)
  }
}

/** Below 0 for triangles that turn their backs on the removed side. */
function areaIn(plane: Plane, cap: Mesh): number {
  const vertices = verticesOf(cap as unknown as FragmentMesh) as Vertices
  const { indices = [], ranges } = vertices
  const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()]
  let area = 0
  for (const { start, count, index } of ranges) {
    for (let i = start; i < start + count; i += 3) {
      for (const [k, corner] of [a, b, c].entries()) {
        readVertex(vertices, indices[i + k] + index, corner)
        corner.applyMatrix4(cap.matrixWorld)
        if (Math.abs(plane.distanceToPoint(corner)) > 1e-4) throw new Error('A cap lies beside its plane')
      }
      // The cross product has twice the area as its length, and the dot product gives it the sign.
      // sub overwrites b and c, which the next triangle reads anew.
      area += b.sub(a).cross(c.sub(a)).dot(plane.normal) / 2
    }
  }
  return area
}

function objectOf(parts: BufferGeometry[], place: Matrix4): RenderModel {
  // Model boxes are those of a cube in its place, so each part is made to fit into one.
  const fits = parts.map((part) => {
    part.computeBoundingBox()
    const { min, max } = part.boundingBox as Box3
    const size = max.clone().sub(min)
    // Takes a cube of side 1 about the origin to the box of the part. For x from 0 to 2 it scales
    // by 2 and moves by 1, so its inverse takes a corner at 2 to (2 - 1) / 2 = 0.5.
    return new Matrix4().makeScale(size.x, size.y, size.z).setPosition(min.clone().lerp(max, 0.5))
  })
  const made = makeModel(fits.map((fit) => ({ matrix: place.clone().multiply(fit), dbId: 1 })))
  parts.forEach((part, fragId) => {
    const { index, attributes } = part.clone().applyMatrix4(fits[fragId].clone().invert())
    const geometry = Object.assign(new JovBufferGeometry(), {
      vb: attributes.position.array,
      vbstride: 3,
      ib: index?.array ?? Uint16Array.from({ length: attributes.position.count }, (_, vertex) => vertex),
    })
    made.model.getGeometryList().addGeometry(geometry)
    made.model.activateFragment(fragId, { geometry, material })
  })
  // crossedObjects finds nothing in a model without an instance tree.
  made.giveTree()
  return made.model
}

function volumeOf(geometry: BufferGeometry): number {
  const { position } = geometry.toNonIndexed().attributes
  const corner = (i: number) => new Vector3().fromBufferAttribute(position, i)
  let volume = 0
  // Adds up signed tetrahedra from the origin to each triangle. What they cover outside a closed
  // surface cancels out, and the sign of the total depends on the winding.
  for (let i = 0; i < position.count; i += 3) volume += corner(i).dot(corner(i + 1).cross(corner(i + 2))) / 6
  return Math.abs(volume)
}

/** Turned and moved. The model rounds it to 32 bits. */
function randomPlace(): Matrix4 {
  const turn = new Quaternion().setFromUnitVectors(randomVector(1).normalize(), randomVector(1).normalize())
  return new Matrix4().compose(randomVector(100), turn, new Vector3(1, 1, 1))
}

/** From "0,0 1,0 1,1". */
function path(corners: string): Vector2[] {
  return corners.split(' ').map((corner) => new Vector2().fromArray(corner.split(',').map(Number)))
}

test('the caps of a sweep add up to the volume', () => {
  const solids = {
    box: new BoxGeometry(1, 2, 3),
    tube: new LatheGeometry(path('1,0 2,0 2,3 1,3 1,0'), 24),
    sphere: new SphereGeometry(2, 24, 16),
    torus: new TorusGeometry(2, 0.5, 12, 32),
  }
  for (const [name, solid] of Object.entries(solids)) {
    const volume = volumeOf(solid)
    // z rounds to -1, so 1 + z would be 0, while x² + y² is still 1e-18. makePlaneBasis divides 1
    // - z by that instead. Straight down, where both are 0, it makes half a turn.
    const nearlyDown = new Vector3(1e-9, 0, -1).normalize()
    const towards = [new Vector3(0, 0, 1), new Vector3(0, 0, -1), nearlyDown]
    for (let i = 0; i < 6; i++) towards.push(randomVector(1).normalize())
    for (const normal of towards) {
      const place = randomPlace().scale(new Vector3(1, 1 + randomNumber() / 2, 1))
      const areaAt = capAreas([solid], place)
      const center = new Vector3().setFromMatrixPosition(place)
      const step = 0.05
      let sum = 0
      // Slices of 0.05: the areas times the step add up to the volume. The sweep has to reach past
      // the solid at both ends, or the sum falls short.
      for (let way = -5; way < 5; way += step) {
        const plane = new Plane().setFromNormalAndCoplanarPoint(normal, center)
        plane.constant += way
        sum += areaAt(plane) * step
      }
      // The determinant is the factor by which the stretched place enlarges the volume.
      expect(sum / (volume * place.determinant()), `${name} along ${normal.toArray()}`).toBeCloseTo(1, 2)
    }
  }
})

/** Upright walls over an outline in x and z, 1 deep. */
function upright(outline: string, hole?: string): BufferGeometry {
  const shape = new Shape(path(outline))
  if (hole) shape.holes.push(new Shape(path(hole)))
  // The solid is extruded along z from 0 to 1. The quarter turn makes the outline's y the height,
  // and puts the depth at y from -1 to 0.
  return new ExtrudeGeometry(shape, { depth: 1, bevelEnabled: false }).rotateX(Math.PI / 2)
}

/** From one corner to the other. */
function block(x0: number, y0: number, z0: number, x1: number, y1: number, z1: number): BufferGeometry {
  const size = new BoxGeometry(x1 - x0, y1 - y0, z1 - z0)
  return size.translate((x0 + x1) / 2, (y0 + y1) / 2, (z0 + z1) / 2)
}

test('at a face in the plane, the cap closes what lies on the removed side', () => {
  const left = block(0, 0, 0, 2, 1, 3)
  // Mirroring reverses the winding, so these triangles face inwards. The block ends up at x from 2
  // to 4 and shares the face at x = 2.
  const mirrored = left.clone().scale(-1, 1, 1).translate(4, 0, 0)
  // The areas just above and just below z = 1. The sill loses the 3 of its window above: 8 - 3 =
  // 5. The bars have 5 each, and the 1 that they share is missing from both: 10 - 2 = 8.
  const cases: [string, BufferGeometry[], above: number, below: number][] = [
    ['a floor', [block(0, 0, 0, 5, 4, 1)], 0, 20],
    ['a step', [upright('0,0 3,0 3,2 2,2 2,1 0,1')], 1, 3],
    ['a window sill', [upright('0,0 8,0 8,3 0,3', '2,1 2,2 5,2 5,1')], 5, 8],
    ['a wall on its slab', [block(0, 0, 0, 5, 4, 1), block(0, 1, 1, 5, 2, 3)], 5, 20],
    ['touching blocks', [left, mirrored], 4, 4],
    ['blocks of unlike length', [block(0, 0, 0, 2, 4, 3), block(2, 1, 0, 5, 2, 3)], 11, 11],
    // What lies in two solids of one object is left open.
    ['crossing bars', [block(0, 2, 0, 5, 3, 3), block(2, 0, 0, 3, 5, 3)], 8, 8],
  ]
  const places = [new Matrix4(), ...Array.from({ length: 40 }, randomPlace)]
  for (const [name, parts, above, below] of cases) {
    for (const place of places) {
      // The plane moves along with the parts. Rounding may then leave corners of the face on both
      // sides of it, which is what raisePlane allows for.
      const plane = new Plane(new Vector3(0, 0, 1), -1).applyMatrix4(place)
      const areaAt = capAreas(parts, place)
      expect(areaAt(plane), `${name}, from above`).toBeCloseTo(above, 2)
      expect(areaAt(plane.negate()), `${name}, from below`).toBeCloseTo(below, 2)
    }
  }
})
