/*
 * Measures what a live review costs. The first test turns the camera around the tower before and
 * during a review and gives the frame times as ratios, so that the speed of the machine largely
 * cancels out. The second holds ten reviews with a video call in one viewer and compares what is
 * left after the last with what is left after the first, so that things set up once and kept do
 * not count.
 */
import { expect, test, vi } from 'vitest'
import { page as browserPage } from 'vitest/browser'
import { figure } from '../../../test/figure'
import { countListeners, watchTracks } from '../../../test/fixtures/leftOvers'
import { countSockets, openClient, useMemoryRelay } from '../../../test/fixtures/memoryRelay'
import { loadSample, openViewer, settled } from '../../../test/fixtures/pageViewer'
import type { Viewer3D } from '../../core/Viewer3D'
import { GuiViewer3D } from '../../full'
import { pathToURL } from '../../loading/pathToURL'
import { P2PClient } from '../shared/P2PClient'
import type { Collaboration } from './Collaboration'
import { VIEWER_STATE_FILTER } from './payloads'
import { ViewTransceiver } from './ViewTransceiver'

/** Milliseconds, while the camera goes around the tower. `during` runs in each frame. */
async function medianFrame(viewer: Viewer3D, during = () => {}): Promise<number> {
  const frames: number[] = []
  const camera = viewer.getCamera()
  for (let i = 0; i < 60; i++) {
    const before = performance.now()
    // In radians: 60 frames of 0.03 turn the camera by 1.8, a little more than a quarter of a
    // circle.
    const arm = camera.position.clone().sub(camera.target).applyAxisAngle(camera.worldup, 0.03)
    viewer.navigation.setPosition(arm.add(camera.target))
    // Runs after the clock has started, so its cost is part of the frame.
    during()
    await new Promise(requestAnimationFrame)
    frames.push(performance.now() - before)
  }
  // Of 60 sorted times, index 30 is the upper of the two in the middle.
  return frames.sort((a, b) => a - b)[30] as number
}

test('a review of the tower', async () => {
  const viewer = openViewer()
  await loadSample(viewer, 'tower')
  const storey = await new Promise<number>((resolve) => {
    viewer.model?.getObjectTree((tree) => {
      const children: number[] = []
      tree.enumNodeChildren(tree.getRootId(), (id) => children.push(id))
      resolve(children[5] as number)
    })
  })
  // Hidden before anything is measured, so that the runs with and without a review draw the same
  // objects.
  viewer.hide(storey)
  await settled(viewer)
  // The result is dropped: what only the first turn costs stays out of `alone`.
  await medianFrame(viewer)
  const alone = await medianFrame(viewer)

  const client = await openClient('tower')
  const other = await openClient('tower')
  const view = new ViewTransceiver(client)
  view.channelId = 'tower'
  view.attach(viewer)
  view.takeControl()
  figure('median frame while in control ÷ without a review', (await medianFrame(viewer)) / alone)
  // Taken once from the viewer itself, so each message asks for what is already shown.
  const state = JSON.stringify(viewer.getState(VIEWER_STATE_FILTER))
  const send = () => other.sendMessage('state', state, 'tower')
  figure('median frame with a state in each ÷ without a review', (await medianFrame(viewer, send)) / alone)
  view.detach()
  client.disconnect()
  other.disconnect()
  viewer.finish()
})

test('what ten reviews with a call each leave over', async () => {
  localStorage.clear()
  useMemoryRelay()
  await browserPage.viewport(1000, 700)
  const liveTracks = watchTracks()
  const page = document.createElement('div')
  page.style.cssText = 'width:1000px;height:700px'
  document.body.append(page)
  const viewer = new GuiViewer3D(page)
  viewer.start()
  viewer.loadExtension('Kelvoran.Viewing.Collaboration', { messageServerURL: 'memory://' })
  await loadSample(viewer, 'house')
  const extension = viewer.getExtension('Kelvoran.Viewing.Collaboration') as Collaboration

  const review = async () => {
    extension.panel?.setVisible(true)
    const channel = pathToURL('/data/models/')
    const caller = await openClient(channel)
    const link = new P2PClient(caller)
    // The second user is the extension: only when it has joined the same channel can it be called.
    await vi.waitFor(() => expect(caller.getChannelInfo(channel)?.users).toHaveLength(2))
    link.callUser(extension.client?.getLocalId() as string)
    // Looked up anew on each try, as the question is there only once the call has come in.
    const yes = () => extension.panel?.container.querySelector<HTMLElement>('.callQuestion button')
    await vi.waitFor(() => expect(yes()).toBeTruthy(), 10_000)
    yes()?.click()
    await vi.waitFor(() => expect(extension.panel?.remoteVideo?.srcObject).toBeTruthy(), 10_000)
    extension.close()
    link.dispose()
    caller.disconnect()
    await settled(viewer)
    // The browser takes closed connections apart in its own time.
    for (let i = 0; i < 5; i++) {
      await countListeners()
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
    // The cast reaches past the declared type, so the compiler will not notice when `stack` or its
    // entries get another name.
    const { stack } = viewer.toolController as unknown as { stack: { entries: unknown[] } }
    return {
      listeners: await countListeners(),
      elements: page.querySelectorAll('*').length,
      sockets: countSockets(),
      'stack entries': stack.entries.length,
      'live media tracks': liveTracks(),
    }
  }
  const first = await review()
  let last = first
  for (let i = 1; i < 10; i++) last = await review()
  for (const name of Object.keys(first) as (keyof typeof first)[]) {
    // Had each review left one listener behind, this would be 9; zero means that nothing piles up.
    figure(`${name} after ten reviews, less those after one`, last[name] - first[name], 0)
  }
  viewer.finish()
  page.remove()
})
