import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import {
  loadSample,
  openViewer,
  refinePictures,
  setPixelRatio,
  settled,
} from '../../../test/fixtures/pageViewer'
import type { Viewer3D } from '../../core/Viewer3D'
import { FrameBudget } from './FrameBudget'
import { Refinement } from './Refinement'
import type { Turn } from './Steps'

let viewer: Viewer3D

beforeAll(async () => {
  viewer = openViewer()
  setPixelRatio(viewer, 0.4)
  viewer.setQualityLevel(true, true)
  await loadSample(viewer, 'house')
  await settled(viewer)
})

afterEach(() => {
  refinePictures(false)
  vi.restoreAllMocks()
})

afterAll(() => viewer.finish())

/** Counts whatever a viewer asks of the GPU. */
function watchGpu({ impl }: Viewer3D): () => number {
  const { context } = impl.glrenderer()
  let calls = 0
  for (const name in context) {
    const call = context[name as 'clear'] as unknown
    if (typeof call !== 'function') continue
    const counted = (...given: unknown[]) => {
      calls++
      return call.apply(context, given)
    }
    Object.defineProperty(context, name, { value: counted })
  }
  return () => calls
}

/** Each frame counts as a sixtieth of a second, however long a busy machine takes for it. */
function evenFrames({ impl: { loop } }: Viewer3D): void {
  const tick = loop.tick.bind(loop)
  let time = 0
  vi.spyOn(loop, 'tick').mockImplementation(() => {
    time += 1000 / 60
    tick(time)
  })
}

/** The frame in which it ends may still draw. */
async function halfASecond(): Promise<void> {
  for (let frame = 0; frame <= 30; frame++) await new Promise(requestAnimationFrame)
}

test('a picture is begun only when the GPU has time for it, and then it is finished', async () => {
  refinePictures(true)
  const { impl } = viewer
  const queue = impl.modelQueue()
  const budget = Object.assign(new FrameBudget(), { triangles: 1 })
  let isPassed = false
  vi.spyOn(impl.glrenderer(), 'setFence').mockReturnValue({ isPassed: () => isPassed } as never)
  /** What comes of a frame, with the picture from one at 0 that the GPU has drawn at `drawn`. */
  const refine = (drawn: number, ...frames: number[]) => {
    const refinement = new Refinement(impl, budget)
    const goOn = (timeStamp: number) => {
      isPassed = timeStamp >= drawn
      const changed = new Set(timeStamp === 0 ? ['scene' as const] : [])
      return refinement.goOn({ changed, timeStamp } as unknown as Turn)
    }
    goOn(0)
    return frames.map(goOn)
  }
  expect(refine(300, 200, 300)).toEqual(['waiting', 'same'])
  expect(refine(600, 500)).toEqual(['same'])
  expect(refine(16, 16, 200)).toEqual(['waiting', 'growing'])
  expect(queue.isDone()).toBe(false)
  refine(16, ...Array.from({ length: 300 }, (_, i) => 200 + 16 * i))
  expect(queue.isDone()).toBe(true)
})

test('half a second after the last movement no call reaches the GPU', async () => {
  evenFrames(viewer)
  // The shadow takes its time after a load.
  await halfASecond()
  refinePictures(true)
  const { position, target } = viewer.getCamera()
  const eye = position.clone()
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
  expect(calls()).toBe(0)
  expect(viewer.getScreenShotBuffer()).toBe(early)
  turn()
  await halfASecond()
  expect(calls()).toBeGreaterThan(0)
})

/** The last one: its viewer goes on as on a slow device. */
test('a picture to keep is whole, however little a device draws at once', async () => {
  const { budget } = viewer.impl.loop
  const slow = vi.spyOn(budget, 'begin').mockImplementation(() => {
    budget.triangles = 2000
  })
  vi.spyOn(budget, 'goOn').mockReturnValue(2000)
  const { position, target } = viewer.getCamera()
  viewer.navigation.setView(position.clone().setX(position.x + 5), target)
  const atOnce = viewer.getScreenShotBuffer()
  viewer.impl.redraw()
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  expect(slow).toHaveBeenCalled()
  const early = viewer.getScreenShotBuffer()
  const small = () => new Promise((resolve) => viewer.getScreenShotBuffer(60, 40, resolve))
  viewer.impl.redraw()
  const earlySmall = await small()
  await settled(viewer)
  const late = viewer.getScreenShotBuffer()
  expect([atOnce === late, early === late, earlySmall === (await small())]).toEqual([true, true, true])
})
