/*
 * Lets two viewers, Ann's and Bob's, share one channel through a relay in memory, and checks that
 * their cameras, states, cuts and pointers come together. Both places are opened once; before each
 * test the transceivers are attached afresh and the records emptied, but cameras and what is
 * hidden stay as the last test left them. `passed` holds what went through the relay, which shows
 * not only that the views agree but also that nothing was sent back.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { keepModel, ONE_BLOCK } from '../../../test/fixtures/guiViewer'
import { openClient, passed } from '../../../test/fixtures/memoryRelay'
import { COARSE, loadWhole, openViewer, setPixelRatio, settled } from '../../../test/fixtures/pageViewer'
import type { Viewer3D } from '../../core/Viewer3D'
import { Vector3 } from '../../foundation/three'
import type { CanvasPosition } from '../../tools/ToolInterface'
import type { MessageClient } from '../shared/MessageClient'
import { ViewTransceiver } from './ViewTransceiver'

const ROOM = 'house'
/**
 * Ids follow the order of the objects kept below, counted from 1: House is 1, Wall 2 and Roof 3.
 */
const [WALL, ROOF] = [2, 3]

interface Place {
  viewer: Viewer3D
  client: MessageClient
  view: ViewTransceiver
  /** Who has had control, one after the other. */
  control: string[]
}

let ann: Place
let bob: Place

async function openPlace(url: string): Promise<Place> {
  const viewer = openViewer()
  setPixelRatio(viewer, COARSE)
  await loadWhole(viewer, url)
  const client = await openClient('elsewhere')
  client.join(ROOM)
  // Once the users are known the join is over, so its own messages can't give anybody control
  // after `attach`.
  await vi.waitFor(() => expect(client.getChannelInfo(ROOM)?.users.length).toBeGreaterThan(0))
  const view = new ViewTransceiver(client)
  const control: string[] = []
  view.addEventListener('controlChange', ({ data }) => control.push(data.lastInControl))
  view.channelId = ROOM
  return { viewer, client, view, control }
}

beforeAll(async () => {
  const parts = [{ mesh: 0, material: 0 }]
  const url = await keepModel('house', {
    ...ONE_BLOCK,
    objects: [{ name: 'House' }, { name: 'Wall', parent: 1, parts }, { name: 'Roof', parent: 1, parts }],
  })
  ann = await openPlace(url)
  bob = await openPlace(url)
})

afterAll(() => {
  for (const { viewer, client } of [ann, bob]) {
    client.disconnect()
    viewer.finish()
  }
})

const idOf = ({ client }: Place) => client.getLocalId() as string
const placeOf = ({ viewer }: Place) => viewer.getCamera().position.toArray().map(Math.round)
const hiddenIn = ({ viewer }: Place) => viewer.getHiddenNodes().sort()

/** As a drag does. */
function turn({ viewer, view }: Place, x: number): void {
  // Has to come first: a transceiver without control doesn't send the movement of its camera.
  view.takeControl()
  viewer.navigation.setPosition(new Vector3(x, -30, 15))
}

/** Both are in the channel already, so that nobody has control. */
beforeEach(async () => {
  // Attaching detaches first, which takes away control and forgets the known state of the test
  // before.
  for (const { viewer, view } of [ann, bob]) view.attach(viewer)
  await settled(ann.viewer)
  await settled(bob.viewer)
  // Emptied in place, because the listeners keep pushing into these same arrays.
  ann.control.length = bob.control.length = passed.length = 0
})

test('whoever touches has control, and nothing that was received goes back', async () => {
  turn(ann, 20)
  await vi.waitFor(() => expect(placeOf(bob)).toEqual([20, -30, 15]))
  turn(bob, -20)
  await vi.waitFor(() => expect(placeOf(ann)).toEqual([-20, -30, 15]))
  await settled(ann.viewer)
  const order = [idOf(ann), idOf(bob)]
  expect([ann.control.slice(-2), bob.control.slice(-2)]).toEqual([order, order])
  // Two messages in all: the viewer that follows moves its camera as well, but must not send that
  // on.
  expect(passed.map(({ type, from }) => [type, from])).toEqual(order.map((id) => ['camera', id]))

  passed.length = 0
  const { model } = bob.viewer
  let answer = () => {}
  // Makes the transceiver forget that the object tree was there, so that it asks again and meets
  // the mock below.
  bob.view.attach(bob.viewer)
  // Asked again, as long as the camera tells of its last movement.
  const late = vi.spyOn(model as NonNullable<typeof model>, 'getObjectTree').mockImplementation((done) => {
    answer = () => done?.(null as never)
  })
  ann.viewer.hide(WALL)
  await vi.waitFor(() => expect(late).toHaveBeenCalled())
  // Bob changes something while Ann's state still waits for the tree. His selection must not go
  // out, as it would show the wall again for Ann.
  bob.viewer.select(ROOF)
  await settled(bob.viewer)
  expect(hiddenIn(bob)).toEqual([])
  late.mockRestore()
  answer()
  // Ann's state is applied whole: the wall is hidden, and Bob's selection is gone because hers was
  // empty.
  expect([hiddenIn(bob), bob.viewer.getSelection()]).toEqual([[WALL], []])
  await settled(bob.viewer)
  expect(passed.map(({ type, from }) => [type, from])).toEqual([['state', idOf(ann)]])
})

test('two who turn at once see the same in the end, also when a frame takes long', async () => {
  turn(ann, 20)
  turn(bob, -20)
  await new Promise(requestAnimationFrame)
  const until = performance.now() + 700
  // Blocks the page for 700 ms. The 500 ms timers of both handovers can run out meanwhile, before
  // the messages that came in are heard.
  while (performance.now() < until);
  // Bob's id comes last: he tells what has reached him from Ann.
  await vi.waitFor(() => {
    expect([placeOf(ann)[0], placeOf(bob)[0]]).toEqual([20, 20])
    expect([ann.control.at(-1), bob.control.at(-1)]).toEqual([idOf(bob), idOf(bob)])
  })
})

test('what others have cut ends with the review, or when all is shown', async () => {
  const cuts = ({ viewer }: Place) => viewer.getCutPlanes().map(({ w }) => w)
  bob.view.detach()
  bob.viewer.setCutPlanes([{ x: 0, y: 0, z: 1, w: -9 }])
  bob.view.attach(bob.viewer)
  bob.view.detach()
  // This cut was there before the review and nobody replaced it, so detaching leaves it alone.
  expect(cuts(bob)).toEqual([-9])
  bob.view.attach(bob.viewer)
  const cut = async () => {
    // More than any device has room for.
    ann.viewer.setCutPlanes(Array.from({ length: 5000 }, (_, i) => ({ x: 0, y: 0, z: 1, w: -3 - i })))
    await vi.waitFor(() => expect(cuts(bob)[0]).toBe(-3))
    expect(cuts(bob).length).toBeLessThan(100)
  }
  await cut()
  bob.viewer.showAll()
  // Showing all ends the cut for Bob, and his state then carries that to Ann.
  expect(cuts(bob)).toEqual([])
  await vi.waitFor(() => expect(cuts(ann)).toEqual([]))
  await cut()
  bob.view.detach()
  // Now the first plane is one from Ann, not the one Bob had when he attached, so the cut goes
  // with the review.
  expect(cuts(bob)).toEqual([])
  // Ann set hers herself, so it would stay and reach into the next test.
  ann.viewer.setCutPlanes()
})

test('the dot lies on what the other one points at, also in a view of another shape', async () => {
  turn(ann, 20)
  await vi.waitFor(() => expect(placeOf(bob)).toEqual([20, -30, 15]))
  await settled(ann.viewer)
  const { impl } = ann.viewer
  ann.view.updatePointer({ canvasX: 100, canvasY: 300 } as CanvasPosition)
  // Both cameras stand in the same place, so each point of this ray falls on the same spot of
  // Bob's view. The distance of 25 has no influence on the result.
  const far = impl.viewportToRay(impl.clientToViewport(100, 300)).at(25, new Vector3())
  const dot = () => bob.viewer.container.querySelector('.collabPointer')?.getBoundingClientRect()
  await vi.waitFor(() => expect(dot()).toBeDefined())
  const { x, y } = far.project(bob.viewer.getCamera())
  const { left, top } = bob.viewer.canvas.getBoundingClientRect()
  // The dot's corner plus 6 is its centre. Projected x runs from -1 to 1, so 0 lies at 187.5 of
  // 375 pixels; y points up and is turned over below. A precision of -0.5 allows about 1.6 pixels
  // of difference.
  expect((dot()?.x ?? 0) + 6 - left).toBeCloseTo(((x + 1) / 2) * 375, -0.5)
  expect((dot()?.y ?? 0) + 6 - top).toBeCloseTo(((1 - y) / 2) * 700, -0.5)
  bob.view.detach()
  expect(dot()).toBeUndefined()
})

test('payloads that are not whole, or of somebody else, change nothing', async () => {
  const id = idOf(ann)
  // Position, target and up vector, three numbers each. A camera message puts the sender's id and
  // the mark of a view that goes its own way before them.
  const good = [1, 2, 3, 0, 0, 0, 0, 0, 1]
  const state = (objects: object, more = {}) => JSON.stringify({ objectSet: [objects], ...more })
  const lists = { id: [], isolated: [], hidden: [WALL] }
  const before = [placeOf(bob), hiddenIn(bob), bob.viewer.getCutPlanes().length]
  // Each entry breaks one rule: a foreign id, a view that goes its own way, a number too few, null
  // for a number, a position equal to its target, a huge coordinate, a short pointer, then states
  // that don't parse, lack lists, hold a wrong id or have a bad plane.
  for (const [type, content] of [
    ['camera', null],
    ['camera', [idOf(bob), false, ...good]],
    ['camera', [id, true, ...good]],
    ['camera', [id, false, ...good.slice(1)]],
    ['camera', [id, false, ...good.slice(1), null]],
    ['camera', [id, false, 0, 0, 0, ...good.slice(3)]],
    ['camera', [id, false, 1e300, ...good.slice(1)]],
    ['pointer', [id, 1, 2, 3]],
    ['state', '{'],
    ['state', 'null'],
    ['state', '{}'],
    ['state', state({})],
    ['state', state({ ...lists, id: [{}] })],
    ['state', state(lists, { cutplanes: [[0, 0, 1]] })],
    ['state', state(lists, { cutplanes: [[0, 0, 0, 1]] })],
  ] as const) {
    // Sent by the client itself, since Ann's transceiver would only write whole payloads.
    ann.client.sendMessage(type, content, ROOM)
  }
  // These two are whole, but belong to a channel that Bob's transceiver doesn't follow, although
  // his client is in it.
  ann.client.sendMessage('state', state(lists), 'elsewhere')
  ann.client.sendMessage('camera', [id, false, ...good], 'elsewhere')
  // Sent last as a marker: once Bob hears it, all that went before has reached him too.
  ann.client.sendChatMessage('end', ROOM)
  await new Promise((done) => bob.client.addEventListener('chatReceived', done))
  await settled(bob.viewer)
  expect([placeOf(bob), hiddenIn(bob), bob.viewer.getCutPlanes().length]).toEqual(before)
  expect(bob.control).toEqual([])
  expect(bob.viewer.container.querySelector('.collabPointer')).toBeNull()

  // Each time would cost as much as the first.
  const hide = vi.spyOn(bob.viewer, 'hide')
  ann.client.sendMessage('state', state({ ...lists, hidden: Array(1000).fill(ROOF) }), ROOM)
  // A thousand mentions of the roof arrive as a single id.
  await vi.waitFor(() => expect(hide).toHaveBeenCalledWith([ROOF]))
})
