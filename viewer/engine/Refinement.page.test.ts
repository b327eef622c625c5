/*
 * Checks in a real page that pictures drawn over several frames end up whole, and that drawing
 * then stops. Each test opens its own viewer, loads the same sample and waits until it has settled
 * before it moves the camera or counts anything. The first two compare screenshots taken early
 * with those taken late; the last one drives a `Refinement` by hand with made-up times.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { loadSample, openViewer, refinePictures, settled } from '../../test/fixtures/pageViewer'
import type { Viewer3D } from '../core/Viewer3D'
import { Refinement } from './Refinement'

let viewer: Viewer3D

afterEach(() => {
  refinePictures(false)
  viewer.finish()
  vi.restoreAllMocks()
})

/** Counts whatever a viewer asks of the GPU. */
function watchGpu({ impl }: Viewer3D): () => number {
  const { context } = impl.glrenderer()
  let calls = 0
  // Also walks the inherited methods, which is where a WebGL context has them. The own property
  // defined below then hides the inherited one.
  for (const name in context) {
    const call = context[name as 'clear'] as unknown
    if (typeof call !== 'function') continue
    const counted = (...given: unknown[]) => {
      calls++
      // WebGL methods throw when called on anything but their context, so it is passed along.
      return call.apply(context, given)
    }
    Object.defineProperty(context, name, { value: counted })
  }
  return () => calls
}

/** The frame in which it ends may still draw. */
async function halfASecond(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 500))
  await new Promise(requestAnimationFrame)
}

test('a picture to keep is whole, however little a device draws at once', async () => {
  viewer = openViewer()
  await loadSample(viewer, 'house')
  await settled(viewer)
  const { budget } = viewer.impl.loop
  // From here on each frame gets a budget of 2000 triangles, whatever the device could do.
  const slow = vi.spyOn(budget, 'begin').mockImplementation(() => {
    budget.triangles = 2000
  })
  vi.spyOn(budget, 'goOn').mockReturnValue(2000)
  const { position, target } = viewer.getCamera()
  viewer.navigation.setView(position.clone().setX(position.x + 5), target)
  // Taken before any frame has passed since the move.
  const atOnce = viewer.getScreenShotBuffer()
  viewer.impl.redraw()
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  // Without this the test could pass although the small budget was never used.
  expect(slow).toHaveBeenCalled()
  const early = viewer.getScreenShotBuffer()
  const small = () => new Promise((resolve) => viewer.getScreenShotBuffer(60, 40, resolve))
  viewer.impl.redraw()
  const earlySmall = await small()
  await settled(viewer)
  const late = viewer.getScreenShotBuffer()
  expect([atOnce === late, early === late, earlySmall === (await small())]).toEqual([true, true, true])
})

test('half a second after the last movement no call reaches the GPU', async () => {
  viewer = openViewer()
  viewer.setQualityLevel(true, true)
  await loadSample(viewer, 'house')
  await settled(viewer)
  // The shadow takes its time after a load.
  await halfASecond()
  refinePictures(true)
  const { position, target } = viewer.getCamera()
  const eye = position.clone()
  // `eye` moves on by 0.5 with each call, so every turn is a new view. The viewer gets a copy,
  // which later turns leave alone.
  const turn = () => viewer.navigation.setView(eye.setX(eye.x + 0.5).clone(), target)

  turn()
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  // A picture to keep is as clear as if somebody had waited for it.
  const early = viewer.getScreenShotBuffer()
  viewer.impl.redraw()
  await halfASecond()
  const calls = watchGpu(viewer)
  await halfASecond()
  // Read before the next screenshot, whose own calls could be counted too.
  expect(calls()).toBe(0)
  expect(viewer.getScreenShotBuffer()).toBe(early)
  turn()
  await halfASecond()
  expect(calls()).toBeGreaterThan(0)
})

test('a picture is begun only when there is time for it, and then it is finished', async () => {
  viewer = openViewer()
  await loadSample(viewer, 'house')
  await settled(viewer)
  refinePictures(true)
  const refinement = new Refinement(viewer.impl)
  const queue = viewer.impl.modelQueue()
  // With the same picture time, a start at 300 is refused and one at 200 accepted. The refusal is
  // tried first, while no picture is under way.
  refinement.pictureTime = 200
  refinement.pause(0)
  expect(refinement.goOn(300, 1)).toBe(false)
  expect(refinement.goOn(200, 1)).toBe(true)
  expect(queue.isDone()).toBe(false)
  // Goes on well past 300, where a start was refused: a begun picture is carried on. The limit of
  // 5000 ends the loop after at most 282 calls if the queue never gets done.
  for (let time = 500; time < 5000 && !queue.isDone(); time += 16) refinement.goOn(time, 1)
  expect(queue.isDone()).toBe(true)
  expect(refinement.goOn(5000, 1)).toBe(false)
})
