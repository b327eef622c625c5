/*
 * Times walks, plane cuts, rays and visibility changes on a large loaded model, and counts the
 * bytes it holds per part. Times are given as quotients of two measurements from the same run,
 * mostly against a plain loop over the same boxes, so that the speed of the machine largely
 * cancels out. One model, loaded before the first test, serves all of them. Tests that highlight
 * or isolate therefore undo it at the end, and the memory test needs a model that has not been
 * exploded before.
 */
import { beforeAll, test } from 'vitest'
import { fastest, figure } from '../../test/figure'
import { recordingHost } from '../../test/fixtures/recordingHost'
import { RecordingScene } from '../../test/fixtures/recordingScene'
import { Box3, type Camera, PerspectiveCamera, Plane, Vector3 } from '../foundation/three'
import { VktLoader } from '../loading/VktLoader'
import { FrustumIntersector } from './FrustumIntersector'
import { RENDER_HIGHLIGHTED, RENDER_NORMAL } from './flags'
import { MultiModelVisibilityManager } from './MultiModelVisibilityManager'
import { PickRay } from './PickRay'
import type { RenderModel } from './RenderModel'
import { RenderScene } from './RenderScene'

// Imported modules have been evaluated before this line runs, so the flags are there for code that
// is called later, not for their top level.
Object.assign(globalThis, { ENABLE_INLINE_WORKER: true, ENABLE_TRACE: false })

let model: RenderModel
const scene = new RenderScene()

beforeAll(async () => {
  const host = recordingHost()
  await new Promise<void>((resolve, reject) => {
    // The properties and the end of loading can come in either order. Each tries after half a
    // second, and nothing is resolved until the object tree exists; resolving twice has no effect.
    const finish = () => host.loaded[0]?.isObjectTreeCreated() && resolve()
    host.api.addEventListener('propertyDbLoaded', () => setTimeout(finish, 500))
    new VktLoader(host).loadFile('/data/models/tower.vkt', {}, undefined, (_, message) =>
      reject(new Error(message)),
    )
    // Wraps the host's own handler, which still runs first.
    const complete = host.onLoadComplete
    host.onLoadComplete = (loaded) => {
      complete(loaded)
      setTimeout(finish, 500)
    }
  })
  model = host.loaded[0]
  scene.addModel(model)
})

function cameraAt(eye: Vector3, target: Vector3): Camera {
  const camera = new PerspectiveCamera(45, 1, 0.5, 5000)
  // Must come before lookAt, which uses the up direction to turn the camera.
  camera.up.set(0, 0, 1)
  camera.position.copy(eye)
  camera.lookAt(target)
  camera.updateMatrixWorld()
  return camera
}

function traverse(camera: Camera, pass: number = RENDER_NORMAL): void {
  const frustum = new FrustumIntersector()
  frustum.reset(camera)
  model.resetIterator(camera, frustum, pass, true)
  // The iterator hands out batches until there are none. The body is empty because the walk alone
  // is timed.
  while (model.nextBatch()) {}
}

test('walking through 300,000 parts', () => {
  const box = model.getVisibleBounds().clone()
  const middle = box.getCenter(new Vector3())
  const far = cameraAt(middle.clone().add(new Vector3(900, 700, 300)), middle)
  // Eye and target are both shifted by 6 in x, so the camera looks straight along y.
  const inside = cameraAt(middle.clone().add(new Vector3(6, 4, 0)), middle.clone().add(new Vector3(6, 40, 0)))
  const frustum = new FrustumIntersector()
  frustum.reset(far)
  const { boxes, length } = model.getData().fragments
  // The yardstick: one frustum test per fragment, with six numbers to a box, and no hierarchy.
  const loop = fastest(() => {
    for (let fragId = 0; fragId < length; fragId++) frustum.intersectsBoxAt(boxes, fragId * 6)
  }, 20)
  const full = fastest(() => traverse(far), 20)
  figure('walk with everything in view ÷ a loop over all boxes', full / loop, 1)
  figure('walk from inside a room ÷ the full one', fastest(() => traverse(inside), 20) / full, 0.25)
  model.setHighlighted(1234, true)
  figure(
    'pass for one highlighted part ÷ the full walk',
    fastest(() => traverse(far, RENDER_HIGHLIGHTED), 20) / full,
    0.1,
  )
  // Later tests use the same model and should find it without a highlight.
  model.setHighlighted(1234, false)
})

test('what a plane crosses', () => {
  const frags = model.getFragmentList()
  const { boxes } = frags
  const middle = model.getVisibleBounds().getCenter(new Vector3())
  const plane = new Plane().setFromNormalAndCoplanarPoint(new Vector3(0.6, 0.8, 0), middle)
  const { x, y, z } = plane.normal
  const loop = fastest(() => {
    let above = 0
    for (let at = 0; at < boxes.length; at += 6) {
      const middle = x * (boxes[at] + boxes[at + 3]) + y * (boxes[at + 1] + boxes[at + 4])
      // The sums of both corners are twice the centre, so the constant is doubled instead of
      // halving each sum. With normal (1, 0, 0) and constant -0.5, a box from 0 to 2 in x gives 2
      // > 1, so its centre lies above.
      if (middle + z * (boxes[at + 2] + boxes[at + 5]) > -2 * plane.constant) above++
    }
    // Returned so that the counting has a result and is not plainly dead work.
    return above
  }, 50)
  const find = fastest(() => frags.fragmentsAcross(plane), 50)
  figure('what a plane crosses in the tower ÷ the side on which each box lies', find / loop, 2)
})

test('rays', () => {
  const bounds = model.getVisibleBounds().clone()
  const size = bounds.getSize(new Vector3())
  const rays = Array.from({ length: 200 }, () => {
    // A point within the bounds, so each ray is aimed into the model and not past it.
    const target = new Vector3(Math.random(), Math.random(), Math.random()).multiply(size).add(bounds.min)
    const eye = bounds
      .getCenter(new Vector3())
      .add(new Vector3(Math.random() - 0.5, Math.random() - 0.5, 0.2).multiplyScalar(1500))
    // The subtraction changes the target itself, which is no longer needed.
    return { eye, direction: target.sub(eye).normalize() }
  })
  const ray = new PickRay()
  const box = new Box3()
  const frags = model.getFragmentList()
  const loop = fastest(() => {
    // Ten rays are enough for the slow loop, which tests each of them against every box.
    for (const { eye, direction } of rays.slice(0, 10)) {
      ray.set(eye, direction)
      for (let fragId = 0; fragId < frags.getCount(); fragId++) {
        frags.getWorldBounds(fragId, box)
        ray.ray.intersectsBox(box)
      }
    }
  })
  const picks = fastest(() => {
    for (const { eye, direction } of rays) scene.rayIntersect(eye, direction)
  })
  // Both sides are brought to the time of one ray: the picks divided by 200, the loop by 10.
  figure('nearest hit of a ray ÷ the ray against all boxes', picks / rays.length / (loop / 10), 0.1)
})

test('hiding and isolating', () => {
  const visibility = new MultiModelVisibilityManager(new RecordingScene())
  visibility.addModel(model)
  // An object can have several fragments; the set names it once.
  const dbIds = Array.from(new Set(model.getData().fragments.fragId2dbId as Int32Array))
  // Often enough for a clock that counts in tenths of a millisecond.
  const hide = (count: number) =>
    fastest(() => {
      // With a count of 1,000 the slices lie side by side. With 10,000 each shares 9,000 ids with
      // the next, and the last ends at 29,000.
      for (let i = 0; i < 20; i++) visibility.hide(dbIds.slice(i * 1000, i * 1000 + count))
    }, 5)
  figure('hide 10,000 objects ÷ hide 1,000', hide(10_000) / hide(1_000), 15)
  const all = fastest(() => visibility.isolate(), 5)
  figure(
    'isolate 10,000 objects ÷ end an isolation',
    fastest(() => visibility.isolate(dbIds.slice(0, 10_000)), 5) / all,
    2,
  )
  // Ends the isolation for whatever uses the model next.
  visibility.isolate()
})

test('memory', () => {
  // Has to be taken before the explode below, which is expected to add memory for moved parts.
  figure('bytes per part', bytesOf(model) / model.getFragmentList().getCount(), 110)
  scene.explode(0.5)
  figure('bytes per part after the first explode', bytesOf(model) / model.getFragmentList().getCount(), 150)
})

/** Typed arrays that grow with the number of fragments, each buffer once; not meshes, tree or properties. */
function bytesOf(root: RenderModel): number {
  const seen = new Set<object>()
  let bytes = 0
  const visit = (value: unknown, depth: number) => {
    // The set keeps cycles from running on forever, and the depth limits how far references are
    // followed.
    if (!value || typeof value !== 'object' || seen.has(value) || depth > 6) return
    seen.add(value)
    if (ArrayBuffer.isView(value)) {
      // Adds the whole buffer, not just the part a view covers. Two views on one buffer of 1,200
      // bytes count as 1,200.
      if (!seen.has(value.buffer)) bytes += value.buffer.byteLength
      seen.add(value.buffer)
      return
    }
    for (const [name, member] of Object.entries(value)) {
      // Follows an object's own enumerable properties except these names, so what lies inside a
      // Map or Set is not counted.
      if (!['instanceTree', 'propWorker', 'loader', 'geoms', 'animations', 'listeners'].includes(name))
        visit(member, depth + 1)
    }
  }
  visit(root, 0)
  return bytes
}
