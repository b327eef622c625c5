/*
 * Measures how much the animation timeline slows each frame. One office model plays its animation
 * first without the extension and then with it, and the quotient of the two median frame times is
 * reported. Playing must wait until the animation is ready and the viewer has settled, or loading
 * would count as well.
 */
import { expect, test } from 'vitest'
import { page as browserPage } from 'vitest/browser'
import { figure } from '../../../test/figure'
import { heard, settled } from '../../../test/fixtures/pageViewer'
import { GuiViewer3D } from '../../full'
import type { AnimationExtension } from './AnimationExtension'

const ID = 'Kelvoran.Vendrix.Animation'
const FRAMES = 20

/** Milliseconds. */
async function medianFrame(): Promise<number> {
  const frames: number[] = []
  for (let i = 0; i < FRAMES; i++) {
    const before = performance.now()
    await new Promise(requestAnimationFrame)
    frames.push(performance.now() - before)
  }
  // With 20 frames this is index 10, the upper of the two middle values, so a few slow frames
  // hardly matter.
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

  const play = async (start: () => void) => {
    // It pauses there: what plays already isn't started again.
    viewer.impl.keyFrameAnimator?.goto(0)
    start()
    return medianFrame()
  }
  const playPlain = () => play(() => viewer.playAnimation())
  // The result of this run is dropped: work done only the first time would otherwise burden the
  // plain side alone.
  await playPlain()
  const plain = await playPlain()
  viewer.loadExtension(ID)
  const shown = await play(() => (viewer.getExtension(ID) as AnimationExtension).play())
  expect(page.querySelector('#animationTools')?.checkVisibility()).toBe(true)
  figure('median frame with the timeline shown ÷ without the extension', shown / plain)
  viewer.finish()
  page.remove()
})
