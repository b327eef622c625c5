/*
 * Runs the remote control in a real viewer page, with a relay in memory in place of the message
 * server. One viewer serves all the tests, so the steps after each test disconnect the extension
 * and the clients that joined. `pair` clicks the button and reads the channel from the offered
 * link, `join` brings in a controller, and `call` opens a direct link from it. What the
 * controllers achieve is read from the page and from the camera's position.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { ONE_BLOCK, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { openClient, useMemoryRelay } from '../../../test/fixtures/memoryRelay'
import { COARSE } from '../../../test/fixtures/pageViewer'
import { ErrorHandler } from '../../core/ErrorHandler'
import type { MessageClient } from '../shared/MessageClient'
import { P2PClient } from '../shared/P2PClient'
import type { RemoteControl } from './RemoteControl'

const ID = 'Kelvoran.Viewing.RemoteControl'
const REVIEW = 'review'

let opened: OpenedModel
let extension: RemoteControl
const clients: MessageClient[] = []

beforeAll(async () => {
  useMemoryRelay()
  opened = await openGuiViewer('remote', ONE_BLOCK, COARSE)
  opened.viewer.loadExtension(ID)
  extension = opened.viewer.getExtension(ID) as RemoteControl
})

afterEach(() => {
  extension.disconnect()
  // `splice(0)` hands over the clients and empties the list at once, so the next test doesn't
  // disconnect them again.
  for (const client of clients.splice(0)) client.disconnect()
})

afterAll(() => opened.close())

const find = (selector: string) => opened.page.querySelector<HTMLElement>(selector)
const button = () => find('#toolbar-remoteControlTool') as HTMLElement
const isLit = () => button().classList.contains('active')
const isOffering = () => extension.panel?.isVisible()
const isAiming = () => find('#remote-crosshair') !== null
const place = () => opened.viewer.navigation.getPosition().toArray()
const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

async function join(channel: string): Promise<MessageClient> {
  const client = await openClient(channel)
  clients.push(client)
  return client
}

/** Answers the channel of the address that the panel shows. */
async function pair(): Promise<string> {
  button().click()
  await vi.waitFor(() => expect(isOffering()).toBe(true))
  const { searchParams } = new URL(extension.panel?.link.href as string)
  return searchParams.get('sessionId') as string
}

/** Whether the camera is on its way by itself. */
async function isMoving(): Promise<boolean> {
  // Two positions 200 milliseconds apart are compared as text. A camera that turned without
  // changing its place would count as still.
  const before = place()
  await wait(200)
  return String(place()) !== String(before)
}

async function call(from: MessageClient): Promise<P2PClient> {
  const link = new P2PClient(from)
  await link.callUser(extension.client.getLocalId() as string, true)
  return link
}

const isOpen = (link: P2PClient) => link.dataChannel()?.readyState === 'open'

test('only who has the address steers, and who goes away stops', async () => {
  const channel = await pair()
  extension.client.join(REVIEW)
  const stranger = await join(REVIEW)
  const strangersLink = await call(stranger)
  stranger.sendMessage('joystick', { y1: 0.1 }, REVIEW)
  // Nothing is expected to happen, so there is no event to wait for. The pause gives the
  // stranger's message and call time to have an effect if they were let through.
  await wait(300)
  expect([isOpen(strangersLink), await isMoving(), isOffering(), isAiming()]).toEqual([
    false,
    false,
    true,
    false,
  ])
  strangersLink.dispose()

  const first = await join(channel)
  await vi.waitFor(() => expect([isOffering(), isAiming()]).toEqual([false, true]))
  // One message is enough. The camera goes on by the last state it was given, so the controller's
  // going away has to stop it.
  first.sendMessage('joystick', { y1: 0.01 }, channel)
  await vi.waitFor(async () => expect(await isMoving()).toBe(true))
  first.disconnect()
  await vi.waitFor(async () => expect([await isMoving(), isAiming()]).toEqual([false, false]))

  // A page that is loaded again never says goodbye, and the next one calls as well. Others end the link alone.
  for (const end of ['page', 'page', 'link']) {
    // A page that disconnects leaves the channel, and Pairing then hangs up the call that is left
    // over, which makes room for the next one. With `link` the controller stays in the channel,
    // and the hang-up alone has to stop the camera.
    const next = await join(channel)
    const link = await call(next)
    await vi.waitFor(() => expect(isOpen(link)).toBe(true))
    link.dataChannel()?.send(JSON.stringify({ type: 'joystick', msg: { x2: 0.1, y1: -0.01 } }))
    await vi.waitFor(async () => expect(await isMoving()).toBe(true))
    if (end === 'page') next.disconnect()
    else link.hangup()
    await vi.waitFor(async () => expect(await isMoving()).toBe(false))
  }
  expect(isLit()).toBe(true)
  button().click()
  expect([isLit(), isOffering(), extension.client.isConnected()]).toEqual([false, false, false])
  expect(opened.viewer.toolController.getToolNames()).not.toContain('joystick')
})

test('while somebody else uses the connection the button stays unlit and says why', () => {
  // Connects past the button, as another user of the same client would.
  extension.client.connect()
  button().click()
  expect([isLit(), find('.hudMessage')?.textContent]).toEqual([false, 'Remote control is already connected'])
  find('.hudClose')?.click()
  extension.client.disconnect()
})

test('a lost server ends the pairing and is told once, by whoever is there', async () => {
  const report = vi.spyOn(ErrorHandler, 'reportError')
  for (const times of [1, 2]) {
    if (times === 2) opened.viewer.loadExtension('Kelvoran.Viewing.Collaboration')
    await pair()
    extension.client.fireEvent({ type: 'socketError', data: new Error('The server has gone.') })
    expect([isLit(), isOffering()]).toEqual([false, false])
    // The spy isn't reset between the rounds, so the count is a total. In the second round the
    // collaboration extension is loaded as well, and still just one more report may come.
    expect(report).toHaveBeenCalledTimes(times)
  }
})
