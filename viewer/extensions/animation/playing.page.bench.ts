import { test } from 'vitest'
import { page as browserPage } from 'vitest/browser'
import { figure } from '../../../test/figure'
import { heard, settled } from '../../../test/fixtures/pageViewer'
import { GuiViewer3D } from '../../full'
import type { AnimationExtension } from './AnimationExtension'

const ID = 'Kelvoran.Vendrix.Animation'
const FRAMES = 40

/** Milliseconds. */
async function medianFrame(): Promise<number> {
  const frames: number[] = []
  for (let i = 0; i < FRAMES; i++) {
    const before = performance.now()
    await new Promise(requestAnimationFrame)
    frames.push(performance.now() - before)
  }
  return frames.sort((a, b) => a - b)[FRAMES / 2] as number
}

test('the storeys of the office block lift off', async () => {
  localStorage.clear()
  await browserPage.viewport(1000, 700)
  const page = document.createElement('div')
  page.style.cssText = 'width:1000px;height:700px'
  document.body.append(page)
  const viewer = new GuiViewer3D(page)
  viewer.start()
  const ready = heard(viewer, 'animationReady')
  viewer.loadModel('/data/models/office.vkt')
  await ready
  await settled(viewer)

  const playPlain = async () => {
    viewer.impl.keyFrameAnimator?.goto(0)
    viewer.playAnimation()
    return medianFrame()
  }
  const playWithTimeline = async () => {
    viewer.loadExtension(ID)
    ;(viewer.getExtension(ID) as AnimationExtension).play()
    const frame = await medianFrame()
    viewer.unloadExtension(ID)
    return frame
  }
  await playPlain()
  const [plain, shown] = [await playPlain(), await playWithTimeline()]
  figure('median frame with the timeline shown ÷ without the extension', shown / plain)
  viewer.finish()
  page.remove()
})
