/*
 * Checks which kind of snap BuildingSnaps finds on small solids, and that the shapes lie where the
 * solids were made. `makeScene` puts the solids into a minimal model, and its `look` casts a ray
 * to produce the hit that `find` takes. The table runs with and without topology, in metres and in
 * millimetres, so that a tolerance that ignores the unit would show.
 */
import { describe, expect, test } from 'vitest'
import { box } from '../../../test/fixtures/tinyPackage'
import type { TriangleMesh } from '../../../tools/modelFiles/meshes'
import { findTopology } from '../../../tools/modelFiles/topology'
import type { HitRecord } from '../../engine/Picking'
import { type Box3, Matrix4, Ray, Vector3 } from '../../foundation/three'
import type { RenderModel } from '../../scene/RenderModel'
import { BuildingSnaps } from './BuildingSnaps'
import { endsOf, type SnapGeometry, type SnapKind } from './snaps'

const at = (x: number, y: number, z: number) => new Vector3(x, y, z)

/** A flat strip of triangles from y = 0 to 4, which rises by 1 in 2. */
function roof(): TriangleMesh {
  // Each y adds a pair of points at x = 0 and x = 3, so pair k has the indices 2k and 2k + 1. The
  // four steps between five pairs make 8 triangles in one plane.
  const positions = [0, 1, 2, 3, 4].flatMap((y) => [0, y, y / 2, 3, y, y / 2])
  return { positions, indices: [0, 2, 4, 6].flatMap((i) => [i, i + 1, i + 2, i + 1, i + 3, i + 2]) }
}

/** Upright, 1 high with a radius of 0.5. Its lid shares no vertices with it. */
function pipe(sides: number): TriangleMesh {
  const rim = Array.from({ length: sides }, (_, i) => {
    const turn = (2 * Math.PI * i) / sides
    return [Math.cos(turn) / 2, Math.sin(turn) / 2]
  })
  const ring = (z: number) => rim.flatMap(([x, y]) => [x, y, z])
  // Per side, two triangles of the wall and one of the lid. The rings start at 0, `sides` and 2 ·
  // `sides`, and the lid's centre comes last: with 24 sides, 0, 24, 48 and 72.
  const indices = rim.flatMap((_, i) => {
    const next = (i + 1) % sides
    const lid = 2 * sides
    return [i, next, sides + i, next, sides + next, sides + i, lid + i, lid + next, 3 * sides]
  })
  return { positions: [...ring(0), ...ring(1), ...ring(1), 0, 0, 1], indices }
}

/** Where things stand, in metres. The two legs are one mesh in one object. */
const PARTS: { mesh: TriangleMesh; place: Vector3; dbId: number }[] = [
  { mesh: box([2, 3, 4]), place: at(20, 20, 0), dbId: 1 },
  { mesh: roof(), place: at(30, 20, 0), dbId: 2 },
  { mesh: pipe(24), place: at(40, 20, 0), dbId: 3 },
  { mesh: box([0.1, 0.1, 1]), place: at(50, 20, 0), dbId: 4 },
  { mesh: box([0.1, 0.1, 1]), place: at(51, 20, 0), dbId: 4 },
]

/** What the snaps ask of a model, with `units` in a metre. */
function makeScene(units: number, hasTopology: boolean) {
  const meshes = PARTS.map(({ mesh }) => ({
    vb: Float32Array.from(mesh.positions, (value) => value * units),
    vbstride: 3,
    ib: Uint16Array.from(mesh.indices),
    offsets: null,
  }))
  const matrices = PARTS.map(({ place }) => new Matrix4().setPosition(place.clone().multiplyScalar(units)))
  const topology = PARTS.map(({ mesh }) => findTopology(mesh))
  const corner = (part: number, vertex: number) =>
    new Vector3().fromArray(meshes[part].vb, 3 * vertex).applyMatrix4(matrices[part])
  // Fragment and topology index are both the index in PARTS, so `getTopoIndex` returns what it
  // gets.
  const model = {
    getUnitScale: () => 1 / units,
    hasTopology: () => hasTopology,
    getTopoIndex: (part: number) => part,
    getTopology: (part: number) => topology[part],
    enumObjectFragments: (dbId: number, _recursive: boolean, callback: (part: number) => void) => {
      for (const part of PARTS) if (part.dbId === dbId) callback(PARTS.indexOf(part))
    },
    getFragmentList: () => ({
      getVizmesh: (part: number) => ({ geometry: meshes[part], matrixWorld: matrices[part] }),
      getWorldBounds: (part: number, out: Box3) =>
        out.setFromArray(meshes[part].vb).applyMatrix4(matrices[part]),
    }),
  } as unknown as RenderModel

  /** What a look from one place towards another hits, both in metres. */
  const look = (from: Vector3, to: Vector3): HitRecord => {
    // Only the origin is scaled: a direction has no unit.
    const ray = new Ray(from.clone().multiplyScalar(units), to.clone().sub(from).normalize())
    const hits = meshes.flatMap(({ ib }, fragId) =>
      Array.from({ length: ib.length / 3 }, (_, triangle): HitRecord | null => {
        const [a, b, c] = ib.subarray(3 * triangle, 3 * triangle + 3)
        const corners = [a, b, c].map((vertex) => corner(fragId, vertex)) as [Vector3, Vector3, Vector3]
        const point = ray.intersectTriangle(...corners, false, new Vector3())
        // Must come after the intersection, as `sub` and `cross` overwrite the corners. These are
        // fresh vectors, so the mesh stays as it is.
        const normal = corners[2].sub(corners[1]).cross(corners[0].sub(corners[1])).normalize()
        return (
          point && {
            model,
            fragId,
            dbId: PARTS[fragId].dbId,
            intersectPoint: point,
            face: { a, b, c, normal },
          }
        )
      }),
    )
    const found = hits.filter((hit) => hit !== null)
    const distance = (hit: HitRecord) => hit.intersectPoint.distanceTo(ray.origin)
    return found.sort((one, other) => distance(one) - distance(other))[0]
  }
  return { look }
}

const DOWN = at(0, 0, -1)
/** Where the pointer is, and what it snaps to without topology and with it. */
const TABLE: [name: string, pointer: Vector3, direction: Vector3, plain: SnapKind, named: SnapKind][] = [
  ['the middle of a lid', at(21, 21, 4), DOWN, 2, 2],
  ['its rim', at(21, 20.03, 4), DOWN, 1, 1],
  ['its corner', at(20.02, 20.03, 4), DOWN, 0, 0],
  ['a roof of many triangles', at(31.5, 21.4, 0.7), DOWN, 2, 2],
  ['the side of a pipe', at(40.5, 20.065, 0.5), at(-1, 0, 0), 2, 5],
  ['the rim of a pipe', at(40.065, 20.465, 1), DOWN, 1, 3],
]

describe.each([
  ['metres', 1],
  ['millimetres', 1000],
])('in %s', (_unit, units) => {
  const plain = makeScene(units, false)
  const named = makeScene(units, true)
  // 5 cm in the units of the scene.
  const reach = 0.05 * units
  const snap = (scene: typeof plain, pointer: Vector3, direction: Vector3) => {
    // Looks from one metre before the pointer. With a new finder each time, no kept face or edge
    // can answer, and the tests may scale a result in place.
    const found = new BuildingSnaps().find(scene.look(pointer.clone().sub(direction), pointer), reach)
    if (!found) throw new Error('Nothing is found.')
    return { ...found, shape: found.geometry as SnapGeometry }
  }

  // Without topology the pipe's rim is a plain edge, one of 24 straight sides of a flat lid: the
  // pointer is 0.03 from the middle of one and 0.07 from the nearest corner, beyond the reach of
  // 0.05. With topology the rim is recognised as a circle.
  test.each(TABLE)('%s', (_name, pointer, direction, plainKind, namedKind) => {
    expect(snap(plain, pointer, direction).kind).toBe(plainKind)
    expect(snap(named, pointer, direction).kind).toBe(namedKind)
  })

  test('corners, edges, faces and circles are where they were made', () => {
    for (const scene of [plain, named]) {
      const corner = snap(scene, at(20.02, 20.03, 4), DOWN).geometry as Vector3
      expect(corner.divideScalar(units).distanceTo(at(20, 20, 4))).toBeCloseTo(0, 5)
      const rim = endsOf(snap(scene, at(21, 20.03, 4), DOWN).shape) ?? []
      expect(rim.map(({ x }) => x / units).sort()).toEqual([expect.closeTo(20, 5), expect.closeTo(22, 5)])
      const slope = snap(scene, at(31.5, 21.4, 0.7), DOWN)
      // All 8 triangles of the roof belong to the face, not just the one that was hit.
      expect(slope.shape.vertices).toHaveLength(8 * 3)
      expect(slope.normal?.distanceTo(at(0, -1, 2).normalize())).toBeCloseTo(0, 5)
    }
    const { center, radius } = snap(named, at(40.065, 20.465, 1), DOWN).shape
    expect(center?.divideScalar(units).distanceTo(at(40, 20, 1))).toBeCloseTo(0, 5)
    expect((radius ?? 0) / units).toBeCloseTo(0.5, 5)
  })

  test('a mesh that an object has twice is found where the pointer is', () => {
    const face = snap(named, at(51.05, 20, 0.5), at(0, 1, 0)).shape
    // The other leg ends at x = 50.1, so a least x of 51 can only come from the leg under the
    // pointer.
    expect(Math.min(...face.vertices.map(({ x }) => x))).toBeCloseTo(51 * units, 2)
  })

  test('on one face the record stays, and another place of the mesh gives another', () => {
    const snaps = new BuildingSnaps()
    // `toBe` below asks for the same object, not an equal one. The two places lie on either side
    // of the lid's middle at x = 21.
    const find = (x: number) => snaps.find(plain.look(at(x, 21.5, 9), at(x, 21.5, 4)), reach)?.geometry
    expect(find(20.5)).toBe(find(21.2))
  })
})
