/*
 * Checks ray hits against the three library, against brute-force sampling and against small scenes
 * with known answers. The random tests build the same shape twice, once as a plain library
 * geometry and once in the viewer's interleaved layout, and send one ray at both. They also count
 * the hits, because two empty results would agree as well. The last test goes through visibility,
 * switching off, highlighting and cut planes on one model, where each step builds on the state
 * left by the one before.
 */
import { expect, test } from 'vitest'
import { boxAt, makeWholeModel } from '../../test/fixtures/makeModel'
import {
  BackSide,
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  FrontSide,
  Group,
  LineBasicMaterial,
  LineSegments,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  Quaternion,
  Raycaster,
  Vector3,
  Vector4,
} from '../foundation/three'
import type { FragmentMesh } from './FragmentMesh'
import { JovBufferGeometry } from './JovBufferGeometry'
import { PickRay } from './PickRay'
import type { SceneMaterial } from './SceneMaterial'
import { type RayHit, VBIntersector } from './VBIntersector'

const random = (size: number) => (Math.random() - 0.5) * size
const randomPoint = (size: number) => new Vector3(random(size), random(size), random(size))

/** The same corners for the library, and for the viewer: interleaved and in two ranges, which count from 0 each. */
function corners(count: number) {
  const positions = Array.from({ length: count }, () => randomPoint(10))
  const stock = new BufferGeometry()
  stock.setAttribute(
    'position',
    new Float32BufferAttribute(
      positions.flatMap((point) => [...point]),
      3,
    ),
  )
  const half = count / 2
  const own = new JovBufferGeometry()
  own.vbstride = 5
  // Each vertex takes five floats, of which the last two are NaN. Code that ignored the stride
  // would read NaN as a coordinate instead of going wrong unnoticed.
  own.vb = Float32Array.from(positions.flatMap((point) => [...point, NaN, NaN]))
  // With 60 corners, entry 30 holds 0 again and means vertex 30, through the index of the second
  // range. Half the count must be a multiple of 3 for triangles and of 2 for lines, or a shape
  // would be split between the ranges.
  own.ib = Uint16Array.from({ length: count }, (_, i) => i % half)
  own.offsets = [
    { start: 0, count: half, index: 0 },
    { start: half, count: half, index: half },
  ]
  return { stock, own: own as unknown as BufferGeometry }
}

function randomRay(): PickRay {
  // The eye lies up to 30 from the middle on each axis and the aim up to 4. The near and far
  // limits below fall within such distances, so they are tested too.
  const eye = randomPoint(60)
  const ray = new PickRay(eye, randomPoint(8).sub(eye).normalize())
  ray.near = 10
  ray.far = 40
  return ray
}

/**
 * Sorts the given array itself.
 */
const nearestFirst = (hits: RayHit[]) => hits.sort((a, b) => a.distance - b.distance)

test.each([
  ['front', FrontSide],
  ['back', BackSide],
  ['double', DoubleSide],
])('triangles seen from their %s side are hit where the library hits them', (_, side) => {
  let found = 0
  for (let round = 0; round < 100; round++) {
    const { stock, own } = corners(60)
    const material = new MeshBasicMaterial({ side })
    const [expected, mesh] = [new Mesh(stock, material), new Mesh(own, material)]
    // Every other one is mirrored.
    const size = new Vector3(1 + Math.random(), 0.5, round % 2 ? 2 : -2)
    // A negative z scale turns the winding round, so front and back must be told apart with the
    // mirroring in mind.
    const turn = new Quaternion(random(2), random(2), random(2), random(2)).normalize()
    // The world matrix is set directly and equally on both; position and scale of the objects stay
    // at their defaults.
    for (const { matrixWorld } of [expected, mesh]) matrixWorld.compose(new Vector3(1, 2, 3), turn, size)
    const ray = randomRay()
    const hits: RayHit[] = []
    VBIntersector.rayCast(mesh as unknown as FragmentMesh, ray, hits)
    const wanted = ray.intersectObject(expected)
    found += wanted.length
    expect(hits).toHaveLength(wanted.length)
    nearestFirst(hits).forEach(({ distance, point, face }, i) => {
      // Three digits mean a difference below 0.0005.
      expect(distance).toBeCloseTo(wanted[i].distance, 3)
      expect(point.distanceTo(wanted[i].point)).toBeLessThan(1e-3)
      // Corners are numbered through the whole geometry, not within a range: index 2 of the second
      // range must be reported as 32.
      expect(face?.a).toBe(wanted[i].face?.a)
      // Two unit vectors have a dot product of 1 only if they point the same way, so a flipped
      // normal fails.
      expect(face?.normal.dot(wanted[i].face?.normal as Vector3)).toBeCloseTo(1, 4)
    })
  }
  expect(found).toBeGreaterThan(50)
})

test('lines are hit where the library hits them', () => {
  let found = 0
  for (let round = 0; round < 100; round++) {
    const { stock, own } = corners(40)
    const lines = new LineSegments(stock, new LineBasicMaterial())
    const mesh = Object.assign(new Mesh(own), { isLine: true }) as unknown as FragmentMesh
    for (const { matrixWorld } of [lines, mesh]) matrixWorld.makeScale(2, 2, 2).setPosition(1, 2, 3)
    const ray = randomRay()
    // A reach of 2 world units at every distance, as the library's threshold below.
    ray.lineReach = { atOrigin: 2, growth: 0 }
    const hits: RayHit[] = []
    VBIntersector.rayCast(mesh, ray, hits)
    const library = new Raycaster(ray.ray.origin, ray.ray.direction, ray.near, ray.far)
    // The library turns world units into the line's own.
    lines.scale.setScalar(2)
    // The library divides by the mean scale, 2 / 2 = 1 in the line's own units, which the world
    // matrix makes 2 again. Without the scale set above, it would reach twice as far.
    library.params.Line.threshold = 2
    const wanted = library.intersectObject(lines)
    found += wanted.length
    expect(hits).toHaveLength(wanted.length)
    nearestFirst(hits).forEach(({ distance, point }, i) => {
      expect(distance).toBeCloseTo(wanted[i].distance, 3)
      expect(point.distanceTo(wanted[i].point)).toBeLessThan(1e-3)
    })
  }
  expect(found).toBeGreaterThan(50)
})

test('a line is hit by as many pixels as the ray reaches, whatever the units of the model', () => {
  // The size of a pixel at distance 1, for a 45° view divided into 1000: 2 · 0.4142 / 1000, about
  // 0.00083.
  const pixel = (2 * Math.tan(Math.PI / 8)) / 1000
  const end = new Vector3()
  let near = 0
  for (let round = 0; round < 2000; round++) {
    const unit = 10 ** (round % 5)
    // About half of the ends lie behind the eye.
    const ends = [randomPoint(unit), randomPoint(unit)]
    // Squeezes the ends towards the axis of the ray; otherwise hardly a line would pass within a
    // few pixels of it.
    for (const each of ends) each.set(each.x * 0.02, each.y * 0.02, each.z)
    const line = Object.assign(new LineSegments(new BufferGeometry().setFromPoints(ends)), { fragId: 1 })
    const ray = new PickRay(new Vector3(), new Vector3(0, 0, -1))
    // The reach grows from nothing at the eye to about 0.83 at distance 100, which is 10 pixels
    // anywhere.
    ray.lineReach = { atOrigin: 0, growth: 10 * pixel }
    const hits: RayHit[] = []
    VBIntersector.intersectObject(line, ray, hits)

    let nearest = Infinity
    // Walks along the line in small steps for the least distance from the axis in pixels, leaving
    // out points behind the eye or almost at it. If none is in front, it stays Infinity and no hit
    // is expected.
    for (let share = 0; share <= 1; share += 0.0005) {
      end.lerpVectors(ends[0], ends[1], share)
      if (end.z < -0.001 * unit) nearest = Math.min(nearest, Math.hypot(end.x, end.y) / -end.z / pixel)
    }
    // Sampling can step over the true minimum, so cases within half a pixel of the limit are not
    // judged.
    if (Math.abs(nearest - 10) < 0.5) continue
    if (nearest < 10) near++
    expect(hits).toHaveLength(nearest < 10 ? 1 : 0)
    if (hits[0])
      expect(Math.hypot(hits[0].point.x, hits[0].point.y) / -hits[0].point.z / pixel).toBeLessThan(10)
  }
  expect(near).toBeGreaterThan(50)
})

test('a group is searched with all below it, the nearest hit first', () => {
  const group = new Group()
  for (const z of [-8, -2, -5]) {
    const { stock } = corners(6)
    // Counter-clockwise as seen from the eye, so the default front side is hit. The ray passes
    // through (0, 0) inside it.
    stock.setAttribute('position', new Float32BufferAttribute([-1, -1, 0, 1, -1, 0, 0, 1, 0], 3))
    const mesh = new Mesh(stock, new MeshBasicMaterial())
    mesh.matrixWorld.makeTranslation(0, 0, z)
    // The z value serves as a label by which a hit tells its mesh.
    group.add(Object.assign(mesh, { model: z }))
  }
  const hits: RayHit[] = []
  const ray = new PickRay(new Vector3(), new Vector3(0, 0, -1))
  // Without the last argument the children are not searched, and the group has no shape of its
  // own.
  VBIntersector.intersectObject(group, ray, hits)
  expect(hits).toEqual([])
  VBIntersector.intersectObject(group, ray, hits, true)
  expect(hits.map(({ distance, model }) => [distance, model])).toEqual([
    [2, -2],
    [5, -5],
    [8, -8],
  ])
})

test('what is hidden, off or cut away lets the ray through, and what is highlighted does not', () => {
  // Five boxes in a row along the ray: fragments 0 to 4 belong to objects 1 to 5.
  const model = makeWholeModel([1, 2, 3, 4, 5].map((z) => ({ matrix: boxAt(0, 0, -10 * z) })))
  const frags = model.getFragmentList()
  const ray = new PickRay(new Vector3(), new Vector3(0, 0, -1))
  const hit = () => model.rayIntersect(ray)?.dbId
  expect(hit()).toBe(1)
  model.setVisibility(0, false)
  expect(hit()).toBe(2)
  frags.setFragOff(1, true)
  expect(hit()).toBe(3)
  model.setHighlighted(2, true)
  expect(hit()).toBe(3)
  model.setVisibility(2, false)
  expect(hit()).toBe(4)
  const material = frags.getMaterial(3) as SceneMaterial
  // Cuts away everything above z = -45.
  material.cutplanes = [new Vector4(0, 0, 1, 45)]
  expect(hit()).toBe(5)
  // The search is limited to objects 1 and 2, of which one is hidden and the other off.
  expect(model.rayIntersect(ray, false, [1, 2])).toBeNull()
  expect(frags.getVizmesh(3)?.matrixWorld).toEqual(new Matrix4().makeTranslation(0, 0, -40))
})
