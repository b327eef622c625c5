/*
 * Runs HeadBridge against a real WebSocket server on this machine and checks what it makes of each
 * reply. startBridge puts a subclass in place of the global WebSocket, which notes the wanted
 * address but connects to the server's own port, so it must run before the bridge is made. The
 * server speaks only when asked, so one read per reply keeps both sides in step.
 */
import type { AddressInfo } from 'node:net'
import { afterEach, expect, test, vi } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { HeadBridge } from './HeadBridge'

afterEach(() => vi.unstubAllGlobals())

/** A bridge on a port of its own, which answers each question with the next reply. */
async function startBridge(replies: string[]) {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  await new Promise((resolve) => server.once('listening', resolve))
  const { port } = server.address() as AddressInfo
  const asked: string[] = []
  const heard: unknown[] = []
  server.on('connection', (socket) => {
    socket.on('message', (question) => {
      asked.push(String(question))
      socket.send(replies.shift() ?? 'nothing left')
    })
  })
  const addresses: string[] = []
  class Redirected extends WebSocket {
    constructor(address: string) {
      super(`ws://127.0.0.1:${port}/ws`)
      addresses.push(address)
      this.on('message', (reply) => heard.push(reply))
    }
  }
  vi.stubGlobal('WebSocket', Redirected)
  return { server, asked, heard, addresses }
}

test('only whole and newer samples count, and a counter that begins anew is followed', async () => {
  const sample = (id: number, x: unknown = id) => JSON.stringify([id, x, 0, 0, 0, 0, 0, 2])
  // After 5 the same number is old, and broken, short or non-numeric samples leave 5 in place. The
  // 1 isn't above 5 but becomes the last number, so the 2 after it counts.
  const cases: [reply: string, x: number | null][] = [
    [sample(5), 5],
    [sample(5, 9), null],
    ['{not json', null],
    [sample(6, '6'), null],
    [sample(6, null), null],
    ['[7, 7, 0, 0]', null],
    ['null', null],
    [sample(1), null],
    [sample(2), 2],
  ]
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const { server, asked, heard, addresses } = await startBridge(cases.map(([reply]) => reply))
  const bridge = new HeadBridge()
  await vi.waitFor(() => expect(log).toHaveBeenCalledWith('### Oculus Connected ####'))
  // Asks for the first reply, which works only once the socket is open.
  bridge.read()
  for (const [i, [reply, x]] of cases.entries()) {
    await vi.waitFor(() => expect(heard).toHaveLength(i + 1))
    const pose = bridge.read()
    expect(pose && [pose.position.x, pose.orientation.w], reply).toEqual(x === null ? null : [x, 1])
  }
  expect(new Set(asked)).toEqual(new Set(['get\n']))
  expect(addresses).toEqual(['ws://127.0.0.1:8888/ws'])
  expect(log).toHaveBeenCalledWith('{not json')
  bridge.close()
  await vi.waitFor(() => expect(server.clients.size).toBe(0))
  server.close()
})
