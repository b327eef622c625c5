/*
 * Links two message clients through real peer connections in a browser and checks who takes a
 * call, when cameras go on, and that they go off again. Signals travel through a relay in memory.
 * Each stream that is opened is recorded, so a test can tell from the state of its tracks whether
 * a camera was left on. Several links may hang on one client, as the choice between them is part
 * of what is tested.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openClient } from '../../../test/fixtures/memoryRelay'
import type { MessageClient } from './MessageClient'
import { type Accept, P2PClient } from './P2PClient'
import { callKind } from './signals'

const ROOM = 'room'
const media = navigator.mediaDevices
/**
 * Kept from before the spy, which calls it to open real streams.
 */
const { getUserMedia } = media
let streams: MediaStream[] = []
let ann: MessageClient
let bob: MessageClient
let links: P2PClient[] = []

beforeEach(async () => {
  streams = []
  vi.spyOn(media, 'getUserMedia').mockImplementation(async (wish) => {
    const stream = await getUserMedia.call(media, wish)
    streams.push(stream)
    return stream
  })
  ann = await openClient(ROOM)
  bob = await openClient(ROOM)
})

afterEach(() => {
  // Links go first: hanging up sends "bye", which needs a client that is still online.
  for (const link of links) link.dispose()
  links = []
  ann.disconnect()
  bob.disconnect()
  vi.restoreAllMocks()
})

function link(client: MessageClient, accept?: Accept) {
  const made = new P2PClient(client, accept)
  links.push(made)
  const heard: string[] = []
  for (const type of [
    'remoteStreamAdded',
    'localStreamAdded',
    'remoteHangup',
    'dataChannelAdded',
    'joystick',
  ]) {
    made.addEventListener(type, () => heard.push(type))
  }
  return { link: made, heard }
}

const idOf = (client: MessageClient) => client.getLocalId() as string
const states = () => streams.flatMap((stream) => stream.getTracks().map(({ readyState }) => readyState))

// Audio outweighs data wherever it stands, and a description with neither is no call. The text
// comes from the other side, so it may not even be a string.
test.each([
  ['m=audio 9 UDP\na=mid:0', 'media'],
  ['m=application 9 UDP\r\na=mid:0', 'data'],
  ['a=mid:data', 'data'],
  ['a=mid:data\na=mid:audio', 'media'],
  ['v=0', undefined],
  [{}, undefined],
])('%j offers a call for %s', (sdp, kind) => {
  expect(callKind(sdp)).toBe(kind)
})

test('a call for data asks for no camera, and the first link that wants it takes it', async () => {
  // Bob's links are asked in the order in which they were made. The first refuses, the second
  // takes the offer and marks the message as taken, and so the third leaves it alone.
  const caller = link(ann)
  const unwilling = link(bob, () => false)
  const willing = link(bob)
  const late = link(bob)
  caller.link.callUser(idOf(bob), true)
  await vi.waitFor(() => expect(caller.link.dataChannel()?.readyState).toBe('open'))
  await vi.waitFor(() => expect(willing.heard).toEqual(['dataChannelAdded']))
  expect([unwilling, late].map(({ link }) => link.getCurrentCallTarget())).toEqual([null, null])
  // The first two texts must be ignored without an error, or the third would not become an event.
  for (const text of ['no json', 'null', '{"type":"joystick","msg":{"x1":1}}']) {
    caller.link.dataChannel()?.send(text)
  }
  await vi.waitFor(() => expect(willing.heard).toContain('joystick'))
  caller.link.hangup()
  await vi.waitFor(() => expect(willing.link.getCurrentCallTarget()).toBeNull())
  expect(streams).toEqual([])
})

test('a camera goes on after a yes only, and off with the call', async () => {
  let answer = (_yes: boolean) => {}
  let gone: AbortSignal | undefined
  const caller = link(ann)
  // Without an `accept` of its own a link takes calls for data only, so it must stay silent
  // throughout.
  const deaf = link(bob)
  const asked = link(bob, (_call, signal) => {
    gone = signal
    return new Promise((resolve) => {
      answer = resolve
    })
  })
  const call = async () => {
    // Cleared first, or the signal of the call before would end the waiting at once.
    gone = undefined
    caller.link.callUser(idOf(bob))
    await vi.waitFor(() => expect(gone).toBeDefined())
  }
  const everythingIsOff = () =>
    vi.waitFor(() => {
      expect([caller, asked].map(({ link }) => link.getCurrentCallTarget())).toEqual([null, null])
      expect(states().every((state) => state === 'ended')).toBe(true)
    })

  await call()
  // Only the caller's camera is on while the other user is being asked.
  expect(streams).toHaveLength(1)
  answer(false)
  await everythingIsOff()

  await call()
  caller.link.hangup()
  await vi.waitFor(() => expect(gone?.aborted).toBe(true))
  // The yes comes after the call has ended and must open nothing: two calls so far, and two
  // streams, both the caller's.
  answer(true)
  await everythingIsOff()
  expect(streams).toHaveLength(2)

  await call()
  answer(true)
  const both = ['localStreamAdded', 'remoteStreamAdded']
  await vi.waitFor(() =>
    expect([caller, asked].map(({ heard }) => new Set(heard))).toEqual([
      new Set([...both, 'remoteHangup']),
      new Set([...both, 'remoteHangup']),
    ]),
  )
  // Camera and microphone on both sides.
  expect(states().filter((state) => state === 'live')).toHaveLength(4)
  asked.link.hangup()
  await everythingIsOff()

  // Hung up while the camera is still being opened.
  await call()
  answer(true)
  // One turn of the microtask queue lets the yes through as far as asking for the camera. The
  // stream then arrives for a call that is over, and has to be stopped on arrival.
  await Promise.resolve()
  asked.link.hangup()
  await everythingIsOff()

  // The caller's page closes during the call.
  await call()
  answer(true)
  await vi.waitFor(() => expect(states().filter((state) => state === 'live')).toHaveLength(4))
  // No "bye" is sent here. The caller ends on its own client's "disconnected", the other side on
  // the news that its target has left.
  ann.disconnect()
  await everythingIsOff()
  expect(deaf.heard).toEqual([])
})

test('thousands of offers open a few connections, and no box', async () => {
  const own = new RTCPeerConnection()
  // Without a channel the offer would have no section for data. It is made before the stub takes
  // the constructor away.
  own.createDataChannel('data')
  const { sdp } = await own.createOffer()
  own.close()
  const tell = vi.spyOn(window, 'alert').mockImplementation(() => {})
  let count = 0
  vi.stubGlobal(
    'RTCPeerConnection',
    class {
      constructor() {
        count++
        throw new Error('The browser has no room for more.')
      }
    },
  )
  link(bob)
  const offer = (text?: string) => ann.sendPrivateMessage(idOf(bob), { type: 'offer', sdp: text })
  // These lead nowhere and are refused before calls are counted. Otherwise they would use up the
  // 20 calls that a link takes in ten seconds, and the real offers below would open nothing.
  for (let i = 0; i < 100; i++) offer('v=0\nm=application 9')
  offer()
  await new Promise((done) => setTimeout(done, 300))
  expect(count).toBe(0)
  for (let i = 0; i < 100; i++) offer(sdp)
  await vi.waitFor(() => expect(count).toBeGreaterThan(0))
  await new Promise((done) => setTimeout(done, 300))
  // `restoreAllMocks` does not bring back a stubbed global.
  vi.unstubAllGlobals()
  expect(count).toBeLessThan(50)
  expect(tell).not.toHaveBeenCalled()
})
