/*
 * Measures what repeated pairings leave behind in the page: GPU objects, elements, tools,
 * listeners and sockets. Each round connects the extension through a relay in memory, lets a
 * controller join and send commands, takes everything down and counts. The growth from the second
 * round to the tenth is reported for each kind.
 */
import { test, vi } from 'vitest'
import { figure } from '../../../test/figure'
import { contentsOf, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { countListeners } from '../../../test/fixtures/leftOvers'
import { countSockets, openClient, useMemoryRelay } from '../../../test/fixtures/memoryRelay'
import { settled } from '../../../test/fixtures/pageViewer'
import { box } from '../../../test/fixtures/tinyPackage'
import { P2PClient } from '../shared/P2PClient'
import type { RemoteControl } from './RemoteControl'

test('what ten pairings leave over, half of them with a direct link', async () => {
  useMemoryRelay()
  const opened = await openGuiViewer('pairings', {
    meshes: [box([4, 4, 4])],
    materials: [{ color: [0.8, 0.8, 0.8] }],
    objects: [{ name: 'Block', parts: [{ mesh: 0, material: 0 }] }],
  })
  const { viewer } = opened
  viewer.loadExtension('Kelvoran.Viewing.RemoteControl')
  const extension = viewer.getExtension('Kelvoran.Viewing.RemoteControl') as RemoteControl

  const pair = async (withLink: boolean) => {
    // The callback brings the address of the controller's page, and its sessionId is the channel
    // that the controller joins, as a real device would.
    const address = await new Promise<string>((resolve) => extension.connect(resolve))
    const channel = new URL(address).searchParams.get('sessionId') as string
    const controller = await openClient(channel)
    const link = new P2PClient(controller)
    if (withLink) {
      link.callUser(extension.client.getLocalId() as string, true)
      await vi.waitFor(() => link.dataChannel()?.readyState === 'open' || Promise.reject(), 10_000)
    }
    // The savepoint makes the message that is awaited below, which proves that commands arrive.
    // The second 'select' takes back the first, so no selection is left to be counted.
    for (const command of ['savepoint', 'select', 'select']) {
      controller.sendMessage('joystick', { command, x2: 0.01 }, channel)
    }
    await vi.waitFor(() => viewer.container.querySelector('.hud') ?? Promise.reject())
    extension.disconnect()
    link.dispose()
    controller.disconnect()
    await settled(viewer)
    // The browser takes closed connections apart in its own time.
    for (let i = 0; i < 5; i++) {
      await countListeners()
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
    const { geometries, textures, elements, tools } = contentsOf(opened)
    return {
      'GPU objects': geometries + textures,
      elements,
      tools: tools.length,
      listeners: await countListeners(),
      sockets: countSockets(),
    }
  }
  await pair(false)
  // The baseline comes after one round without a direct link and one with it, so what either kind
  // sets up once and keeps isn't taken for growth. Of the rounds from 3 to 10, the even ones use a
  // link, which makes five of ten.
  const second = await pair(true)
  let last = second
  for (let i = 3; i <= 10; i++) last = await pair(i % 2 === 0)
  for (const name of Object.keys(second) as (keyof typeof second)[]) {
    figure(`${name} after ten pairings, less those after two`, last[name] - second[name], 0)
  }
  await opened.close()
})
