/*
 * Measures in a real page what opening, drawing and unloading models cost, and hands each result
 * to `figure`. Most results are ratios of two times taken in the same run, so that the speed of
 * the machine largely cancels out. The tests open a viewer, wait for its events and for `settled`,
 * and finish it at the end. Where only the page's own work matters, the draw functions of the
 * WebGL context are replaced by ones that draw nothing.
 */
import { beforeEach, test, vi } from 'vitest'
import { fastest, figure, median } from '../../test/figure'
import { countListeners, watchWorkers } from '../../test/fixtures/leftOvers'
import { heard, loadSample, openViewer, settled } from '../../test/fixtures/pageViewer'
import { recordingHost } from '../../test/fixtures/recordingHost'
import { VktLoader } from '../loading/VktLoader'
import type { Viewer3D } from './Viewer3D'

const HOUSE = '/data/models/house.vkt'
const TOWER = '/data/models/tower.vkt'

/**
 * `performance.memory` is an extension of Chromium that the DOM types don't know, hence the cast.
 */
const page = globalThis as unknown as {
  performance: { memory: { usedJSHeapSize: number } }
}

// Viewers keep their preferences in this storage, so one test's settings would change the pictures
// of the next.
beforeEach(() => localStorage.clear())

/** Milliseconds until the packs are read by the same workers, with nobody who draws. */
async function timeOfReading(): Promise<number> {
  // The callback is in place before loading starts, so that completion can't be missed.
  const host = recordingHost()
  const start = performance.now()
  await new Promise<void>((resolve) => {
    host.onLoadComplete = () => resolve()
    new VktLoader(host).loadFile(TOWER)
  })
  return performance.now() - start
}

/** Turns the camera a little for each picture. */
async function orbit(viewer: Viewer3D, pictures: number): Promise<void> {
  // `arm` runs from the target to the camera. The vector operations change it in place, so it
  // starts as a clone. 30 pictures of 0.03 rad make 0.9 rad, about 52°.
  const camera = viewer.getCamera()
  for (let i = 0; i < pictures; i++) {
    const arm = camera.position.clone().sub(camera.target).applyAxisAngle(camera.worldup, 0.03)
    viewer.navigation.setPosition(arm.add(camera.target))
    viewer.impl.syncCamera()
    // Without a wait for the next frame, all the steps would fall into one picture.
    await new Promise(requestAnimationFrame)
  }
}

/** The middle of the canvas shows a part of the model. */
function showsModel({ impl }: Viewer3D): boolean {
  // One hit among three heights is enough, so a gap in the very middle doesn't count as an empty
  // picture.
  return [-0.2, 0, 0.2].some((y) => impl.renderer().idAtPixel(0, y) > 0)
}

test('the first building of a new page, on the line of a phone', async () => {
  const viewer = openViewer()
  const times: number[] = []
  for (let i = 0; i < 6; i++) {
    const start = performance.now()
    // Listening starts before the load, here and in the next test. The clock stops before
    // `tearDown`, so unloading isn't part of the time.
    const complete = heard(viewer, 'geometryLoaded')
    viewer.load(`/phone-line${HOUSE}`)
    await complete
    await settled(viewer)
    times.push(performance.now() - start)
    viewer.tearDown()
    await settled(viewer)
  }
  const [first, ...later] = times
  // In software the first use of a program alone takes a fifth of an opening.
  figure('first opening ÷ a later one', first / median(later), 1.6)
  viewer.finish()
})

test('the tower on a phone', async () => {
  // The result is dropped: what only the first reading in a page has to pay stays out of the time
  // used as divisor.
  await timeOfReading()
  const reading = await timeOfReading()
  const viewer = openViewer()
  const start = performance.now()
  // Each promise notes its time when its own event comes. It may therefore be awaited much later,
  // after the first picture has been looked for, and still give the right duration.
  const whenPosted = heard(viewer, 'vktLoaded').then(() => performance.now() - start)
  const whenComplete = heard(viewer, 'geometryLoaded').then(() => performance.now() - start)
  viewer.load(TOWER)
  const posted = await whenPosted
  while (!showsModel(viewer)) await new Promise(requestAnimationFrame)
  const first = performance.now() - start
  const { geomids } = viewer.model!.getFragmentList()
  // Counts the fragments with a geometry id above 0: 3 of 4 give 0.75.
  const share = geomids.reduce((count, id) => count + Number(id > 0), 0) / geomids.length
  figure('first picture ÷ the package in the page', first / posted)
  figure('share of parts that are there by then', share)
  figure('complete ÷ the same packs with nobody drawing', (await whenComplete) / reading)

  await settled(viewer)
  await orbit(viewer, 30)
  figure('orbiting on a GPU in software: frames per second', viewer.impl.fps())
  // A GPU that takes no time: all of the tower must be there after a moment.
  const { context } = viewer.impl.glrenderer()
  // WebGL hands out the same extension object for each request, so what is replaced on it also
  // affects a renderer that asked for it earlier.
  const lists = context.getExtension('WEBGL_multi_draw') as WEBGL_multi_draw
  for (const owner of [context, lists]) {
    for (const name of ['drawElements', 'multiDrawElementsInstancedWEBGL']) {
      if (name in owner) Object.assign(owner, { [name]() {} })
    }
  }
  await orbit(viewer, 60)
  const queue = viewer.impl.modelQueue()
  let cut = 0
  const render = queue.renderSome.bind(queue)
  vi.spyOn(queue, 'renderSome').mockImplementation((draw, triangles) => {
    const left = render(draw, triangles)
    cut += Number(!queue.isDone())
    return left
  })
  await orbit(viewer, 100)
  figure('orbiting on a fast GPU: pictures that lack parts of the tower', cut, 0)
  viewer.finish()
})

test('a picture of the office block, with physical materials and without', async () => {
  const pictureOf = async (renderOmbrel: boolean) => {
    const viewer = openViewer()
    viewer.setRenderOmbrel(renderOmbrel)
    await loadSample(viewer, 'office')
    await settled(viewer)
    const { impl } = viewer
    const { context } = impl.glrenderer()
    const lists = context.getExtension('WEBGL_multi_draw') as WEBGL_multi_draw
    // A GPU that takes no time.
    let calls = 0
    const count = () => calls++
    Object.assign(context, { drawElements: count, drawElementsInstanced: count })
    Object.assign(lists, { multiDrawElementsInstancedWEBGL: count })
    const queue = impl.modelQueue()
    // With no limit on triangles, one call goes through the whole queue, so both kinds of material
    // are measured on the same scene.
    const draw = () => {
      queue.reset(impl.camera)
      queue.renderSome((batch) => impl.renderer().renderScenePart(batch, true, true, true), Infinity)
    }
    // The first picture may include work that is done once. The counter is then set back, and the
    // second picture is the one counted.
    draw()
    calls = 0
    draw()
    // `calls` is copied before the timed draws run, so it holds the count of one picture although
    // those go on counting.
    const picture = { calls, time: fastest(() => Array.from({ length: 100 }, draw), 10) }
    viewer.finish()
    return picture
  }
  const simple = await pictureOf(false)
  const physical = await pictureOf(true)
  figure('draw calls with simple materials', simple.calls)
  figure('draw calls with physical ones', physical.calls, 35)
  figure("page's own work, physical ÷ simple", physical.time / simple.time, 1.5)
})

test('what ten loads leave over', async () => {
  const workers = watchWorkers()

  /** Answers the canvas for as long as somebody holds it. */
  const useViewer = async () => {
    const viewer = openViewer()
    // The model is reached in a function of its own, so that no variable of `cycle` holds it. The
    // reference has to be taken before `tearDown`.
    const watchModel = () => new WeakRef(viewer.model as object)
    const cycle = async () => {
      await loadSample(viewer, 'house')
      await settled(viewer)
      const model = watchModel()
      viewer.tearDown()
      await settled(viewer)
      const { programs, textures, geometries } = viewer.impl.glrenderer().info.memory
      const gpu = programs + textures + geometries
      const heard = await countListeners()
      const models = Number(model.deref() !== undefined)
      return { gpu, workers: workers(), heard, models, heap: page.performance.memory.usedJSHeapSize }
    }
    // What is made once and kept on purpose is already in the first cycle. With the eight between,
    // `tenth` really is the tenth load.
    const first = await cycle()
    for (let i = 0; i < 8; i++) await cycle()
    const tenth = await cycle()
    figure('GPU objects after ten loads less those after one', tenth.gpu - first.gpu, 0)
    figure('workers', tenth.workers - first.workers, 0)
    figure('listeners', tenth.heard - first.heard, 0)
    figure('unloaded models held', tenth.models, 0)
    figure('memory after ten loads ÷ after one', tenth.heap / first.heap, 1.1)
    const canvas = new WeakRef(viewer.canvas)
    viewer.finish()
    return canvas
  }

  const before = await countListeners()
  // The viewer lives in the variables of `useViewer` alone. Once that has returned, this test
  // holds the canvas only weakly.
  const canvas = await useViewer()
  await new Promise((resolve) => setTimeout(resolve, 100))
  figure('listeners after the end less those before the start', (await countListeners()) - before, 0)
  figure('workers after the end', workers(), 0)
  figure('canvases held after the end', Number(canvas.deref() !== undefined), 0)
})
