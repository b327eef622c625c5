/*
 * Measures what the full interface costs in a real page, as ratios to the plain viewer and as
 * counts of what stays behind. Both tests open a viewer of fixed size through `open`, load models
 * and wait for the loading event and for the view to settle before they count. The first compares
 * load and frame times, the second compares listeners, elements and the like between an early and
 * a late change of model.
 */
import { beforeEach, test } from 'vitest'
import { page as browserPage } from 'vitest/browser'
import { figure } from '../../../test/figure'
import { countListeners, watchWorkers } from '../../../test/fixtures/leftOvers'
import { heard, settled } from '../../../test/fixtures/pageViewer'
import { Viewer3D } from '../../core/Viewer3D'
import '../../full'
import { theHotkeyManager } from '../../tools/HotkeyManager'
import { GuiViewer3D } from './GuiViewer3D'

const TOWER = '/data/models/tower.vkt'

// Stored settings would carry over from one test to the next. Without the margin, the viewer's
// 1000 × 700 pixels fill the viewport exactly.
beforeEach(async () => {
  localStorage.clear()
  await browserPage.viewport(1000, 700)
  document.body.style.margin = '0'
})

function open(ViewerClass: typeof Viewer3D): { viewer: Viewer3D; close(): void } {
  const page = document.createElement('div')
  page.style.cssText = 'width:1000px;height:700px'
  document.body.append(page)
  const viewer = new ViewerClass(page, {})
  if (viewer.start() !== 0) throw new Error('The viewer has not started.')
  return {
    viewer,
    close() {
      viewer.finish()
      page.remove()
    },
  }
}

/** Milliseconds to the first pixel of the tower, and the median frame while it turns. */
async function timesOf(ViewerClass: typeof Viewer3D): Promise<{ first: number; frame: number }> {
  const { viewer, close } = open(ViewerClass)
  const start = performance.now()
  // Listening starts before loading, so that the event cannot be missed.
  const complete = heard(viewer, 'geometryLoaded')
  viewer.loadModel(TOWER)
  // Three points on the vertical middle line are probed, and one id above 0 is enough to count as
  // a picture.
  const shows = () => [-0.2, 0, 0.2].some((y) => viewer.impl.renderer().idAtPixel(0, y) > 0)
  while (!shows()) await new Promise(requestAnimationFrame)
  const first = performance.now() - start
  await complete
  await settled(viewer)
  const frames: number[] = []
  const camera = viewer.getCamera()
  for (let i = 0; i < 60; i++) {
    const before = performance.now()
    // Turns the eye around the target by 0.03 radians a frame, about 103 degrees over the 60
    // frames.
    const arm = camera.position.clone().sub(camera.target).applyAxisAngle(camera.worldup, 0.03)
    viewer.navigation.setPosition(arm.add(camera.target))
    viewer.impl.syncCamera()
    await new Promise(requestAnimationFrame)
    frames.push(performance.now() - before)
  }
  close()
  // Place 30 of the 60 sorted times is the upper of the two middle ones, so a few slow frames
  // hardly move it.
  return { first, frame: frames.sort((a, b) => a - b)[30] as number }
}

test('the tower with the whole interface around it', async () => {
  // This result is dropped: what the page has to load or compile only once would otherwise count
  // against the plain viewer.
  await timesOf(Viewer3D)
  const plain = await timesOf(Viewer3D)
  const whole = await timesOf(GuiViewer3D as typeof Viewer3D)
  figure('first picture ÷ in the plain viewer', whole.first / plain.first)
  figure('median frame while it turns ÷ in the plain viewer', whole.frame / plain.frame)
})

test('what ten changes between a building and a drawing leave over', async () => {
  const workers = watchWorkers()
  const { viewer, close } = open(GuiViewer3D as typeof Viewer3D)
  const change = async () => {
    for (const file of ['house.vkt', 'officePlan/floor.q2d']) {
      const complete = heard(viewer, 'geometryLoaded')
      viewer.loadModel(`/data/models/${file}`)
      await complete
      await settled(viewer)
      viewer.tearDown()
      viewer.setUp()
    }
    // The casts reach into private fields, so renaming those breaks this without a type error.
    const { stack } = theHotkeyManager as unknown as { stack: unknown[] }
    const { callbacks } = viewer.prefs as unknown as { callbacks: Map<string, unknown> }
    return {
      listeners: await countListeners(),
      elements: document.querySelectorAll('*').length,
      workers: workers(),
      'hotkey entries': stack.length,
      'preference pairs': callbacks.size,
    }
  }
  // The first change may set up things that stay for good, so the second is the baseline. Seven
  // more and the one in the loop's head make ten, and the figures show the growth over the last
  // eight.
  await change()
  const second = await change()
  for (let i = 0; i < 7; i++) await change()
  for (const [what, count] of Object.entries(await change())) {
    figure(what, count - second[what as keyof typeof second], 0)
  }
  close()
})
