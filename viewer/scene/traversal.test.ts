/*
 * Builds models out of boxes, draws or probes them, and compares the outcome with an expectation
 * worked out from the same parts. `drawn` aims a frustum and the model's iterator at a camera and
 * then empties the iterator, so one call stands for one whole picture. Changes such as hiding,
 * fading, highlighting or moving stay in the model between pictures, so the order of calls within
 * a test matters. Where places are random, the expectation comes from a plainer second method, and
 * a counter makes sure that enough relevant cases came up.
 */
import { describe, expect, test } from 'vitest'
import { boxAt, GLASS, makeModel, makeWholeModel, type Part } from '../../test/fixtures/makeModel'
import {
  Box3,
  type Camera,
  Frustum,
  Matrix4,
  PerspectiveCamera,
  Quaternion,
  Vector3,
} from '../foundation/three'
import { FrustumIntersector, OUTSIDE } from './FrustumIntersector'
import { RENDER_HIDDEN, RENDER_HIGHLIGHTED, RENDER_NORMAL } from './flags'
import { fragmentsPerBatch } from './ModelIteratorLinear'
import type { RenderModel } from './RenderModel'
import { RenderScene } from './RenderScene'

/**
 * Evenly spread around zero: `random(150)` lies from -75 up to, but not including, 75.
 */
const random = (size: number) => (Math.random() - 0.5) * size

function cameraAt(eye: Vector3, target = new Vector3()): Camera {
  const camera = new PerspectiveCamera(45, 1.5, 0.5, 300)
  camera.position.copy(eye)
  camera.lookAt(target)
  // No renderer runs here to do this. Without it the inverse world matrix would not follow the new
  // position and rotation, and frustums would be taken from the wrong place.
  camera.updateMatrixWorld()
  return camera
}

/** Fragments in the order in which they would be drawn. */
function drawn(model: RenderModel, camera: Camera, pass: number = RENDER_NORMAL): number[] {
  const frustum = new FrustumIntersector()
  frustum.reset(camera)
  model.resetIterator(camera, frustum, pass, true)
  const order: number[] = []
  // A batch may hold parts that are not shown in this pass, so the ids come from `forEachShown`
  // and not from the batch's range.
  for (let batch = model.nextBatch(); batch; batch = model.nextBatch()) {
    batch.forEachShown((fragId) => order.push(fragId))
  }
  return order
}

/**
 * Sorts a copy, since the callers still need the drawing order. The comparison is needed because
 * the default one would put 10 before 2.
 */
const sorted = (ids: number[]) => [...ids].sort((a, b) => a - b)

test('every visible fragment in view is drawn once, glass last, however the camera went', () => {
  const randomEye = () => new Vector3(random(150), random(150), random(150))
  const overview = new Vector3(0, 0, 200)
  for (let round = 0; round < 10; round++) {
    const parts: Part[] = Array.from({ length: 600 }, () => ({
      matrix: boxAt(random(100), random(100), random(100), 1 + Math.random() * 4),
      isGlass: Math.random() < 0.2,
    }))
    const model = makeWholeModel(parts)
    const frags = model.getFragmentList()
    // The overview comes twice in a row and again after a jump, so what is left over from an
    // earlier view would show. Each step also hides one more fragment, and these stay hidden for
    // the rest of the round.
    for (const eye of [randomEye(), overview, overview, randomEye(), overview]) {
      frags.setVisibility(Math.floor(Math.random() * 600), false)
      const camera = cameraAt(eye, new Vector3(random(20), 0, 0))
      const frustum = new FrustumIntersector()
      frustum.reset(camera)
      // The expectation asks each fragment by itself, without any tree. An empty array drops the
      // fragment from the result of `flatMap`.
      const inView = parts.flatMap((_, fragId) => {
        const box = new Box3()
        frags.getWorldBounds(fragId, box)
        return frags.isFragVisible(fragId) && frustum.intersectsBox(box) !== OUTSIDE ? fragId : []
      })
      const order = drawn(model, camera)
      const seen = new Set(order)
      expect(order).toHaveLength(seen.size)
      // Checked in one direction: nothing in view may be missing, but fragments outside the view
      // may be drawn along with their batch.
      expect(inView.filter((fragId) => !seen.has(fragId))).toEqual([])
      expect(order.filter((fragId) => !frags.isFragVisible(fragId))).toEqual([])
      // Gives -1 when no glass was drawn, and then there is no order to check.
      const firstGlass = order.findIndex((fragId) => parts[fragId].isGlass)
      if (firstGlass >= 0) expect(order.slice(firstGlass).every((fragId) => parts[fragId].isGlass)).toBe(true)
    }
    // The parts lie around the origin, and this camera at z = 200 looks on towards z = 400, so
    // they are all behind it.
    expect(drawn(model, cameraAt(overview, new Vector3(0, 0, 400)))).toEqual([])
  }
})

test('a faded part comes after all others, once, and in its place again when it is whole', () => {
  // Fragment 3, at x = 6, is the one glass part. Faded parts must come even after it.
  const parts = [0, 2, 4, 6, 8].map((x) => ({ matrix: boxAt(x, 0, 0), isGlass: x === 6 }))
  const model = makeWholeModel(parts)
  const camera = cameraAt(new Vector3(4, 0, 30))
  const before = drawn(model, camera)
  // In the second round fragment 1 is still faded when it is faded again. That must not make it
  // appear twice.
  for (let picture = 0; picture < 2; picture++) {
    model.setFaded([1, 2], true)
    const order = drawn(model, camera)
    expect([sorted(order), sorted(order.slice(-2))]).toEqual([sorted(before), [1, 2]])
    model.setFaded([2], false)
    expect(drawn(model, camera).at(-1)).toBe(1)
    // Fragment 1 is still faded here, and must be found in the highlighted pass all the same.
    model.setHighlighted(1, true)
    expect(drawn(model, camera, RENDER_HIGHLIGHTED)).toEqual([1])
    model.setHighlighted(1, false)
  }
  model.setFaded([1], false)
  // Compares the exact order and not just the set: fading must leave no trace in the sequence.
  expect(drawn(model, camera)).toEqual(before)
})

test('a box called outside holds no visible point', () => {
  const frustum = new FrustumIntersector()
  const reference = new Frustum()
  let outside = 0
  for (let round = 0; round < 2000; round++) {
    const camera = cameraAt(new Vector3(random(50), random(50), random(50)))
    frustum.reset(camera)
    // Three's own frustum, from projection times inverse world matrix, serves as the independent
    // judge.
    reference.setFromProjectionMatrix(
      new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse),
    )
    const box = new Box3().setFromCenterAndSize(
      new Vector3(random(80), random(80), random(80)),
      new Vector3(Math.random() * 20, Math.random() * 20, Math.random() * 20),
    )
    // Only the answer "outside" is put to the proof. A box that is kept although it can't be seen
    // costs time but loses nothing.
    if (frustum.intersectsBox(box) !== OUTSIDE) continue
    outside++
    const point = new Vector3(Math.random(), Math.random(), Math.random())
    // Scales a random point to the size of the box and shifts it to its lower corner: with a
    // minimum of 10, a size of 4 and a random 0.5 it lands at 12.
    expect(reference.containsPoint(point.multiply(box.getSize(new Vector3())).add(box.min))).toBe(false)
  }
  // Without this the loop could pass by skipping every box.
  expect(outside).toBeGreaterThan(100)
})

describe.each([
  ['x', new Vector3(1, 0, 0)],
  ['y', new Vector3(0, 1, 0)],
  ['z', new Vector3(0, 0, 1)],
])('panes along %s', (_, axis) => {
  // The panes stand at -100 to 99. Seen from +150, fragment 0 is farthest, about 250 away, so the
  // ids must rise; from -150 it is fragment 199, and they must fall. Both distances are within the
  // camera's far plane of 300.
  test.each([1, -1])('come back to front, seen from %d', (from) => {
    const parts = Array.from({ length: 200 }, (_, i) => {
      const at = axis.clone().multiplyScalar(i - 100)
      return { matrix: boxAt(at.x, at.y, at.z, 0.5), isGlass: true }
    })
    // The small offset keeps the eye off the axis. Along y the view would otherwise be parallel to
    // the camera's up direction.
    const eye = axis
      .clone()
      .multiplyScalar(from * 150)
      .add(new Vector3(0.1, 0.2, 0.3))
    const order = drawn(makeWholeModel(parts), cameraAt(eye))
    const rising = Array.from({ length: 200 }, (_, i) => i)
    expect(order).toEqual(from > 0 ? rising : rising.reverse())
  })
})

test('what is highlighted, hidden or moved is found in its pass, and what arrives late is not lost', () => {
  const parts = Array.from({ length: 400 }, (_, i) => ({ matrix: boxAt(i % 20, Math.floor(i / 20), 0, 0.5) }))
  const made = makeModel(parts)
  const { model } = made
  const camera = cameraAt(new Vector3(10, 10, 60), new Vector3(10, 10, 0))
  for (let i = 0; i < 200; i++) made.giveGeometry(i)
  made.giveBvh()
  // Fragment 7 is among the 200 with geometry, so 199 remain to be drawn, and 399 once the other
  // half has arrived.
  model.setVisibility(7, false)
  expect(drawn(model, camera)).toHaveLength(199)
  // Read right after a picture in which half of the parts had no geometry yet.
  expect(Array.from(model.geomPacksMissingLastFrame())).toEqual([0])
  for (let i = 200; i < 400; i++) made.giveGeometry(i)
  expect(drawn(model, camera)).toHaveLength(399)
  expect(drawn(model, camera, RENDER_HIDDEN)).toEqual([7])

  model.setHighlighted(33, true)
  expect(drawn(model, camera, RENDER_HIGHLIGHTED)).toEqual([33])
  // A highlighted part changes its pass, so it must leave the normal one or it would be drawn
  // twice.
  expect(drawn(model, camera)).not.toContain(33)
  model.setHighlighted(33, false)
  expect(model.hasHighlighted()).toBe(false)

  made.finish()
  const away = new Vector3(1000, 0, 0)
  // Fragment 5 starts at x = 5, so the shift takes it to 1005, where the next camera looks.
  model.getFragmentList().updateAnimTransform(5, null, null, away)
  // The move went through the fragment list and not through the model, so the flag is set by hand
  // before bounds are asked for.
  model.visibleBoundsDirty = true
  expect(drawn(model, cameraAt(new Vector3(1005, 0, 10), new Vector3(1005, 0, 0)))).toContain(5)
  expect(model.getVisibleBounds().max.x).toBeGreaterThan(1000)
})

// In the first tree 11 holds 1 and 10, and 10 holds 2 and 3, so groups are nested. The second has
// a single level, and in the third case the tree is taken away before the scene gets the model.
test.each([
  ['in groups', { 10: [2, 3], 11: [1, 10] }],
  ['below one object', { 10: [1, 2, 3] }],
  ['without a tree', undefined],
])('explode moves parts away from the middle and back: %s', (_, groups) => {
  const parts = [boxAt(-5, 0, 0), boxAt(5, 0, 0), boxAt(5, 0, 4)].map((matrix) => ({ matrix }))
  const scene = new RenderScene()
  const model = makeWholeModel(parts, groups)
  if (!groups) model.getData().instanceTree = undefined
  scene.addModel(model)
  // Cloned, so that a box kept for comparison can't change with later calls.
  const place = () => scene.getVisibleBounds().clone()
  const before = place()
  scene.explode(0.5)
  const exploded = place()
  expect(exploded.getSize(new Vector3()).x).toBeGreaterThan(before.getSize(new Vector3()).x + 4)
  // A slider asks many times.
  for (let step = 0; step < 50; step++) scene.explode(1)
  scene.explode(0.5)
  expect(place()).toEqual(exploded)
  scene.explode(0)
  expect(place()).toEqual(before)
  expect(model.getFragmentList().isFlagSet(0, 0x10)).toBe(false)
})

describe('drawing within a budget', () => {
  function sceneOf(count: number) {
    const parts = Array.from({ length: count }, (_, i) => ({
      matrix: boxAt(i % 50, Math.floor(i / 50), 0, 0.5),
    }))
    const made = makeModel(parts)
    for (let i = 0; i < count; i++) made.giveGeometry(i)
    made.finish()
    const scene = new RenderScene()
    scene.addModel(made.model)
    return scene
  }
  const camera = cameraAt(new Vector3(25, 10, 100), new Vector3(25, 10, 0))

  test('stops when a picture has enough triangles, and goes on in the next one', () => {
    const size = fragmentsPerBatch(false, false)
    const perBatch = 12 * size
    const scene = sceneOf(size * 6)
    const draw = (triangles: number) => {
      let count = 0
      // Answers what is left of the budget. It goes below zero when the last batch costs more than
      // was left, since a batch is not cut short.
      const left = scene.renderSome(() => count++, triangles)
      return [count, left, scene.isDone()]
    }
    scene.reset(camera)
    // Even a budget of nothing draws one batch, so that every picture makes progress.
    expect(draw(0)).toEqual([1, -perBatch, false])
    // The third batch begins with half a batch left and overdraws by half. With the first one,
    // four of the six are done, so the next call finds two and keeps a third of its budget.
    expect(draw(2.5 * perBatch)).toEqual([3, -0.5 * perBatch, false])
    expect(draw(3 * perBatch)).toEqual([2, perBatch, true])
    // While the camera moves, each picture begins anew. What is hidden takes no share.
    const [model] = scene.getModels()
    // Hides the first batch entirely and 33 fragments of the second.
    for (let fragId = 0; fragId < size + 33; fragId++) model.setVisibility(fragId, false)
    scene.reset(camera)
    // The hidden batch is not even handed out. The second costs 12 * 33 less than a full one,
    // which leaves just that much after the third, so a fourth is drawn as well: three calls.
    expect(draw(2 * perBatch)).toEqual([3, 12 * 33 - perBatch, false])
    scene.reset(camera, RENDER_HIDDEN)
    // The same two batches from the other side: one full batch and 33 fragments, well within the
    // budget, so the pass is finished.
    expect(draw(2 * perBatch)).toEqual([2, perBatch - 12 * 33, true])
  })

  test('an empty scene is done and answers nothing', () => {
    const scene = new RenderScene()
    scene.reset(camera)
    expect(scene.isDone()).toBe(true)
    expect(scene.rayIntersect(new Vector3(), new Vector3(0, 0, 1))).toBeNull()
    expect(scene.getVisibleBounds().isEmpty()).toBe(true)
  })
})

test('all buildings stand on the ground, in a list that stays until one of them has other parts', () => {
  const scene = new RenderScene()
  const [first, second] = [0, 5].map((x) => makeModel([{ matrix: boxAt(x, 0, 0) }]))
  scene.addModel(first.model)
  scene.addModel(second.model)
  const batches = scene.batchesOfBuildings()
  expect(batches).toEqual([first, second].flatMap(({ model }) => model.getGeomScenes()))
  // Compared by identity: as long as nothing changes, callers get the very same array.
  expect(scene.batchesOfBuildings()).toBe(batches)
  second.giveBvh()
  // `find(Boolean)` passes over empty entries. The first model's batch must survive as the same
  // object while the second model's is replaced.
  expect(scene.batchesOfBuildings().find(Boolean)).toBe(batches[0])
  expect(scene.batchesOfBuildings()).not.toContain(batches[1])
})

test('a ray finds the same part through both iterators as through the boxes alone', () => {
  const parts = Array.from({ length: 300 }, (_, i) => {
    const turn = new Quaternion(random(2), random(2), random(2), random(2)).normalize()
    // Every third part is mirrored by a negative scale, which turns its triangles inside out. The
    // ray must find it nevertheless.
    const size = new Vector3(1 + Math.random(), i % 3 ? 2 : -2, 1)
    const at = new Vector3(random(40), random(40), random(40))
    return { matrix: new Matrix4().compose(at, turn, size), isGlass: i % 5 === GLASS }
  })
  const linear = makeModel(parts)
  parts.forEach((_, i) => {
    linear.giveGeometry(i)
  })
  linear.finish()
  const whole = makeWholeModel(parts)
  const scenes = [linear.model, whole].map((model) => {
    const scene = new RenderScene()
    scene.addModel(model)
    return scene
  })
  let found = 0
  for (let round = 0; round < 300; round++) {
    const eye = new Vector3(random(100), random(100), random(100))
    // Aims at a point within 5 of the origin on each axis, so that many rays meet a part.
    const direction = new Vector3(random(10), random(10), random(10)).sub(eye).normalize()
    const expected = nearestBox(parts, eye, direction)
    const hits = scenes.map((scene) => scene.rayIntersect(eye, direction))
    for (const hit of hits) expect(hit?.fragId).toBe(expected?.fragId)
    if (!expected) continue
    found++
    expect(hits[0]?.distance).toBeCloseTo(expected.distance, 3)
    const solid = scenes[1].rayIntersect(eye, direction, true)
    expect(solid === null || !parts[solid.fragId].isGlass).toBe(true)
    // Object ids are one above fragment ids here, so this limits the search to the part that was
    // expected.
    expect(scenes[1].rayIntersect(eye, direction, false, [expected.fragId + 1])?.fragId).toBe(expected.fragId)
  }
  expect(found).toBeGreaterThan(50)
})

/** In the space of each cube the ray meets an upright box: no triangles needed. */
function nearestBox(parts: Part[], eye: Vector3, direction: Vector3) {
  const cube = new Box3(new Vector3(-0.5, -0.5, -0.5), new Vector3(0.5, 0.5, 0.5))
  const hits = parts.flatMap(({ matrix }, fragId) => {
    const inverse = matrix.clone().invert()
    const from = eye.clone().applyMatrix4(inverse)
    // The direction is the difference of two transformed points, so the translation cancels out.
    // It is not normalized again: that way a step along it still counts as a distance in the
    // world.
    const along = eye.clone().add(direction).applyMatrix4(inverse).sub(from)
    // Where the ray crosses the two planes of each axis, nearer one first. From x = -2 with 0.5
    // along x, the sides at -0.5 and 0.5 are met at 3 and 5.
    const ends = (['x', 'y', 'z'] as const).map((axis) =>
      [cube.min[axis], cube.max[axis]].map((side) => (side - from[axis]) / along[axis]).sort((a, b) => a - b),
    )
    // The ray is inside the cube only after it has entered between all three pairs of planes and
    // before it leaves the first.
    const enter = Math.max(...ends.map(([near]) => near))
    const leave = Math.min(...ends.map(([, far]) => far))
    if (enter > leave || leave < 0) return []
    // When the eye is inside the cube, the first surface met is the far side.
    return [{ fragId, distance: enter > 0 ? enter : leave }]
  })
  return hits.sort((a, b) => a.distance - b.distance)[0]
}
