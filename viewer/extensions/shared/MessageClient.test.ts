/*
 * Runs message clients over real sockets against a relay on a local port, and checks both ends.
 * The clients join, talk, rename, lose their connections and come back; a bare socket and plain
 * HTTP requests then play senders and readers that do not keep to the client's manners. All tests
 * share one relay and one room, so each must disconnect its clients, or the next would find
 * strangers in its user lists. Answers come over the network, so most checks wait for a state to
 * appear.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { io, type Socket } from 'socket.io-client'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { Relay } from '../../../outside/relay'
import type { MessageClient } from './MessageClient'

/**
 * The room also serves as session id in the address of the connection, where a space, "&" and "/"
 * have to be escaped.
 */
const ROOM = 'http://site.test/models/a b&c/'
const server = createServer()
const relay = new Relay(server)
let address = ''

beforeAll(async () => {
  // `connect` answers false and opens nothing where there is no global `WebSocket`.
  Object.assign(globalThis, { jov_io: io, WebSocket: true, ENABLE_TRACE: false })
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})

afterAll(() => {
  relay.close()
  server.close()
})

interface Page {
  client: MessageClient
  errors: unknown[]
  /** What the others would read. */
  chat: string[]
  users(): string[] | undefined
}

/** A page of its own has a name of its own. */
async function openPage(name: string, ...servers: string[]): Promise<Page> {
  // Clients are shared by server address, and the user name lives in a module. Without fresh
  // modules Ann and Bob would be one client with one name. Both imports must follow the reset, so
  // that the name is set in the module which this client reads.
  vi.resetModules()
  const { MessageClient } = await import('./MessageClient')
  const { setUserName } = await import('./userName')
  setUserName(name)
  const client = MessageClient.GetInstance(servers.length > 0 ? servers : address)
  const page: Page = {
    client,
    errors: [],
    chat: [],
    users: () => client.getChannelInfo(ROOM)?.users.map((user) => user.name),
  }
  client.addEventListener('socketError', ({ data }) => page.errors.push(data))
  client.addEventListener('chatReceived', ({ data }) => {
    // A client with a name sends "/nick" as a chat text when it enters, and that would get among
    // the spoken ones.
    if (!data.msg.startsWith('/')) page.chat.push(data.msg)
  })
  return page
}

function enter({ client }: Page): void {
  // There is no connection yet when `join` runs, so the room waits in the client until the socket
  // reports "connect".
  client.connect(ROOM)
  client.join(ROOM)
}

/**
 * Numbers the texts, so that an earlier one can't pass for the one awaited.
 */
let spoken = 0

/** Both list each other, and a text goes each way. */
async function expectTogether(one: Page, other: Page, names: [string, string]): Promise<void> {
  await vi.waitFor(() => {
    expect(one.users()?.sort()).toEqual([`${names[0]} (you)`, names[1]].sort())
    expect(other.users()?.sort()).toEqual([names[0], `${names[1]} (you)`].sort())
  })
  for (const [from, to] of [
    [one, other],
    [other, one],
  ] as const) {
    const text = `<b>墙</b> ${spoken++}`
    from.client.sendChatMessage(text, ROOM)
    // No waiting here: the client hears its own text within the call that sends it.
    expect(from.chat.at(-1)).toBe(text)
    await vi.waitFor(() => expect(to.chat.at(-1)).toBe(text))
  }
}

test('two pages stay together, whatever happens to their connections', async () => {
  const ann = await openPage('Ann')
  // Nothing answers at Bob's first address, so he has to move on to the second; the empty one is
  // filtered out.
  const bob = await openPage('Bob', 'http://127.0.0.1:1', address, '')
  enter(ann)
  enter(bob)
  await expectTogether(ann, bob, ['Ann', 'Bob'])

  bob.client.sendChatMessage('/nick Bo', ROOM)
  await expectTogether(ann, bob, ['Ann', 'Bo'])
  bob.client.sendChatMessage('/nick Bob', ROOM)

  // Both go offline, and their sockets reconnect by themselves. The clients then join their
  // channels again, without an error.
  relay.dropConnections([String(ann.client.getLocalId())])
  await vi.waitFor(() => expect(ann.client.isOnline() || bob.client.isOnline()).toBe(false))
  // A text sent while offline is dropped, not kept for later, and so its sender doesn't see it
  // either.
  ann.client.sendChatMessage('lost', ROOM)
  expect(ann.chat).not.toContain('lost')
  await expectTogether(ann, bob, ['Ann', 'Bob'])
  expect([...ann.errors, ...bob.errors]).toEqual([])

  // This time the sockets give up, which each client reports once.
  relay.dropConnections([String(ann.client.getLocalId())], true)
  await vi.waitFor(() => expect([ann.errors.length, bob.errors.length]).toEqual([1, 1]))
  for (const page of [ann, bob]) {
    // A dead socket still counts as one, and `connect` does nothing until `disconnect` has let go
    // of it.
    page.client.disconnect()
    enter(page)
  }
  await expectTogether(ann, bob, ['Ann', 'Bob'])

  let ended = 0
  bob.client.addEventListener('disconnected', () => ended++)
  bob.client.join('later')
  bob.client.disconnect()
  // The second call finds no socket and fires nothing, so `ended` stays at 1.
  bob.client.disconnect()
  expect([ended, bob.users(), bob.client.getLocalId()]).toEqual([1, undefined, null])
  await vi.waitFor(() => expect(ann.users()).toEqual(['Ann (you)']))
  // `disconnect` has forgotten all channels, "later" too, so the new connection gets an id but
  // joins nothing.
  bob.client.connect()
  await vi.waitFor(() => expect(bob.client.getLocalId()).not.toBeNull())
  expect([bob.users(), ann.users()]).toEqual([undefined, ['Ann (you)']])
  bob.client.disconnect()
  ann.client.disconnect()
})

test('without any server that answers there is one error, after the call', async () => {
  // The first list is empty once filtered, and a timer reports that; the second runs out of
  // addresses after two failed attempts.
  for (const servers of [[''], ['http://127.0.0.1:1', 'http://127.0.0.1:2']]) {
    const page = await openPage('', ...servers)
    enter(page)
    expect(page.errors).toEqual([])
    await vi.waitFor(() => expect(page.errors).toHaveLength(1))
    page.client.disconnect()
  }
})

test('the relay passes on nothing that its sender may not say', async () => {
  const ann = await openPage('Ann')
  enter(ann)
  await vi.waitFor(() => expect(ann.users()).toEqual(['Ann (you)']))
  const annsId = ann.client.getLocalId() as string
  // A bare socket can send what `MessageClient` never would.
  const stranger = io(address, { forceNew: true })
  const heard: { type: string; id?: string; from?: string }[] = []
  stranger.on('message', (message) => heard.push(message))
  const join = (roomId: unknown) => stranger.emit('join', { roomId, name: 'X' })
  const say = (message: unknown) => stranger.emit('message', message)
  await vi.waitFor(() => expect(heard).toHaveLength(1))
  const arrived: unknown[] = []
  for (const type of [
    'chatReceived',
    'cameraChange',
    'privateMessage',
    'userListChange',
    'connectSucceeded',
  ]) {
    ann.client.addEventListener(type, ({ data }) => arrived.push(data))
  }

  // From outside the channel, and as somebody who has taken her connection's name.
  for (const room of [annsId, `channel ${annsId}`, '', undefined]) join(room)
  say({ type: 'txt', msg: 'a', roomId: ROOM })
  say({ type: 'private', target: annsId, msg: 'a' })
  // The session id and one answer for each of the four joins.
  await vi.waitFor(() => expect(heard).toHaveLength(5))
  // Ann writes to herself. Only this may arrive, and the stranger must get no copy.
  ann.client.sendPrivateMessage(annsId, 'secret')
  await vi.waitFor(() => expect(arrived).toHaveLength(1))
  expect(arrived.splice(0)).toEqual([{ type: 'private', target: annsId, from: annsId, msg: 'secret' }])
  expect(heard.splice(0).map(({ type }) => type)).toEqual([
    'sessionId',
    'joinok',
    'joinok',
    'join_error',
    'join_error',
  ])

  // From inside: the server's own types, and what is no message at all.
  join(ROOM)
  // The second join is not announced: Ann gets a single "joined" below.
  join(ROOM)
  for (const message of [
    null,
    7,
    {},
    { type: 'txt', msg: {}, roomId: ROOM },
    { type: 'camera', roomId: ROOM },
  ]) {
    say(message)
  }
  // What would end the process: what can't become a text, and thousands of lists in each other.
  say({ type: { toString: null }, msg: 1, roomId: ROOM })
  say({ type: 'camera', msg: 1, roomId: { toString: null } })
  const deep = '['.repeat(9000) + ']'.repeat(9000)
  const { engine } = (stranger as Socket).io
  for (const fields of [`"type":${deep},"msg":1`, `"type":"camera","msg":${deep}`]) {
    // Written as a finished packet, in which 2 stands for an event, past the socket's own
    // encoding.
    engine.write(`2["message",{${fields},"roomId":"${ROOM}"}]`)
  }
  say({ type: 'sessionId', id: 'x', msg: 1, roomId: ROOM })
  say({ type: 'left', user: annsId, msg: 1, roomId: ROOM })
  // The one valid message comes last, so its arrival shows that those before it were dropped. It
  // claims to be from Ann, but reaches her with the stranger's own id and without the extra field.
  say({ type: 'camera', from: annsId, msg: [1], roomId: ROOM, extra: 1 })
  await vi.waitFor(() => expect(arrived).toHaveLength(2))
  const from = (stranger as Socket).id
  expect(arrived).toEqual([
    { type: 'joined', roomId: ROOM, user: { id: from, name: 'X' }, userStatus: 'joined' },
    { type: 'camera', from, msg: [1], roomId: ROOM },
  ])
  stranger.disconnect()
  ann.client.disconnect()
})

test('whoever is sent more than he reads is dropped, before it fills the memory', async () => {
  const ann = await openPage('Ann')
  enter(ann)
  await vi.waitFor(() => expect(ann.users()).toEqual(['Ann (you)']))
  // He asks for nothing after this.
  const url = `${address}/socket.io/?EIO=4&transport=polling`
  // The reply is a packet: a digit for its type, then JSON.
  const { sid } = JSON.parse((await (await fetch(url)).text()).slice(1))
  // "40" connects to the main namespace, and "42" carries an event.
  for (const body of ['40', `42["join",${JSON.stringify({ roomId: ROOM, name: 'Bob' })}]`]) {
    await fetch(`${url}&sid=${sid}`, { method: 'POST', body })
  }
  await vi.waitFor(() => expect(ann.users()).toEqual(['Ann (you)', 'Bob']))
  const state = 'x'.repeat(3 * 2 ** 20)
  // Six times 3 MiB, 18 MiB in all, pile up for a reader who has stopped polling. Ann's own entry
  // has to stay in the list.
  for (let i = 0; i < 6; i++) ann.client.sendMessage('state', state, ROOM)
  await vi.waitFor(() => expect(ann.users()).toEqual(['Ann (you)']))
  ann.client.disconnect()
})
