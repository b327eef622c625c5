/*
 * Counts the WebGL calls of one stereo frame and of an ordinary frame of the same model, then
 * reports the ratio of draw calls and the number of framebuffer bindings. The counting wrappers
 * lie over the context's methods for a single forced frame, so the viewer has to be settled before
 * each count.
 */
import { test } from 'vitest'
import { figure } from '../../../test/figure'
import { loadSample, openViewer, settled } from '../../../test/fixtures/pageViewer'
import type { Viewer3D } from '../../core/Viewer3D'
import { enterStereo } from './enterStereo'

/** How parts of a model are drawn. What fills a screen is drawn by another call. */
const DRAWS = ['drawElementsInstanced', 'multiDrawElementsWEBGL', 'multiDrawElementsInstancedWEBGL']

/** What one whole picture asks of the GPU. */
function callsOf({ impl }: Viewer3D): { draws: number; targets: number } {
  const { context } = impl.glrenderer()
  // The browser hands out the same extension object each time, so wrappers put on it here also
  // catch the renderer's calls. An empty object stands in where the extension is missing.
  const owners: object[] = [context, context.getExtension('WEBGL_multi_draw') ?? {}]
  const calls = { draws: 0, targets: 0 }
  const names = [...DRAWS, 'bindFramebuffer']
  for (const owner of owners) {
    for (const name of names) {
      const call = (owner as Record<string, unknown>)[name]
      if (typeof call !== 'function') continue
      const counted = (...given: unknown[]) => {
        calls[name === 'bindFramebuffer' ? 'targets' : 'draws']++
        return call.apply(owner, given)
      }
      Object.assign(owner, { [name]: counted })
    }
  }
  impl.redraw()
  impl.loop.tick(performance.now())
  // The wrappers are own properties that cover the prototype's methods; deleting them uncovers the
  // real ones.
  for (const owner of owners) for (const name of names) Reflect.deleteProperty(owner, name)
  return calls
}

test('a whole stereo frame of the tower', async () => {
  const viewer = openViewer()
  await loadSample(viewer, 'tower')
  viewer.impl.toggleProgressive(false)
  // Both eyes go without.
  viewer.impl.toggleGroundShadow(false)
  await settled(viewer)
  const ordinary = callsOf(viewer)
  const view = enterStereo(viewer, { useWarp: true })
  await settled(viewer)
  const stereo = callsOf(viewer)
  console.log(`draw calls: ${ordinary.draws}, in stereo ${stereo.draws}`)
  figure("the model's draw calls ÷ those of an ordinary frame", stereo.draws / ordinary.draws, 2)
  figure('changes of the render target', stereo.targets, 9)
  view?.end()
  viewer.finish()
})
