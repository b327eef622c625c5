/*
 * Measures what repeated visits to VR leave behind in the GPU, the page, the tools, the sockets
 * and the media tracks. Each visit enters and leaves the toolbar's VR tool, then does the same
 * with the headset extension, and counts once everything has been given back. The result is the
 * growth since the second visit, so things made once and kept don't count.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { figure } from '../../../test/figure'
import { contentsOf, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { countListeners, watchGpu, watchTracks } from '../../../test/fixtures/leftOvers'
import { settled } from '../../../test/fixtures/pageViewer'
import { box } from '../../../test/fixtures/tinyPackage'
import type { Oculus } from './Oculus'

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const HEADSET = 'Kelvoran.Viewing.Oculus'

/** The answer tells how many have been opened and not closed. */
function watchSockets(): () => number {
  const sockets = new Set<WebSocket>()
  const { WebSocket: RealSocket } = globalThis
  vi.stubGlobal(
    'WebSocket',
    class extends RealSocket {
      constructor(address: string) {
        super(address)
        sockets.add(this)
        // A socket leaves the set at its close event, which comes after the call to close(), so
        // visit() polls the count.
        this.addEventListener('close', () => sockets.delete(this))
      }
    },
  )
  return () => sockets.size
}

test('what ten visits to VR leave over, half of them left during a wait', async () => {
  const opened = await openGuiViewer('visits', {
    meshes: [box([4, 4, 4])],
    materials: [{ color: [0.8, 0.8, 0.8] }],
    objects: [{ name: 'Block', parts: [{ mesh: 0, material: 0 }] }],
  })
  const { page, viewer } = opened
  const tracks = watchTracks()
  const sockets = watchSockets()
  const gpu = watchGpu(viewer.impl.glrenderer().context)
  viewer.loadExtension('Kelvoran.VR')

  // watchPhone ignores events until alpha is other than 0, hence 90. With beta at 90 the back of
  // the phone looks level.
  const holdPhone = () =>
    dispatchEvent(new DeviceOrientationEvent('deviceorientation', { alpha: 90, beta: 90, gamma: 0 }))
  const visit = async (isLeftWaiting: boolean) => {
    await userEvent.click(page.querySelector('#toolbar-vrTool') as HTMLElement)
    holdPhone()
    if (!isLeftWaiting) {
      // One live track means that the camera runs. A visit left waiting skips this, so the stream
      // may come when nobody wants it any more.
      await vi.waitFor(() => expect(tracks()).toBe(1), 10_000)
      await settled(viewer)
    }
    viewer.setActiveNavigationTool()

    viewer.unloadExtension(HEADSET)
    viewer.loadExtension(HEADSET)
    const headset = viewer.getExtension(HEADSET) as Oculus
    headset.toggleOculus(true)
    if (!isLeftWaiting) await settled(viewer)
    headset.toggleOculus(false)
    await vi.waitFor(
      () => expect([document.fullscreenElement, tracks(), sockets()]).toEqual([null, 0, 0]),
      10_000,
    )
    await settled(viewer)
    const { tools, elements } = contentsOf(opened) as { tools: string[]; elements: number }
    return {
      'GPU objects': gpu(),
      tools: tools.length,
      listeners: await countListeners(),
      elements,
      sockets: sockets(),
      'live media tracks': tracks(),
    }
  }
  // Both kinds of visit have run once before the second gives the baseline. The last, with i = 9,
  // is also left early, so like is compared with like.
  await visit(false)
  const second = await visit(true)
  let last = second
  for (let i = 2; i < 10; i++) last = await visit(i % 2 === 1)
  for (const name of Object.keys(second) as (keyof typeof second)[]) {
    figure(`${name} after ten visits to VR, less those after two`, last[name] - second[name], 0)
  }
  await opened.close()
})
