/*
 * Runs a logger on fake timers against a transport that the tests control, and follows its entries
 * through sockets, reconnects and posts. `makeLogger` starts new `sockets` and `posts` lists,
 * which record what the sender opens and sends. The tests then play the server by calling a
 * socket's handlers or answering a post.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type LogEntry, Logger } from './Logger'
import { runtime } from './runtime'

const MINUTE = 60_000

/** A web socket that the test opens and closes. */
class Socket {
  sent: string[] = []
  /**
   * The sender replaces both handlers when it connects; calling them afterwards opens or closes
   * the socket.
   */
  onopen = () => {}
  onclose = () => {}
  send = (text: string) => this.sent.push(text)
  close = () => {}
}

let sockets: Socket[]
let posts: { text: string; isLast: boolean; answer(isTaken: boolean): Promise<void> }[]
const loggers: Logger[] = []

/** A logger whose server takes sockets, or whose platform has none. */
function makeLogger(hasSockets: boolean, eventCallback?: (entry: LogEntry) => void): Logger {
  sockets = []
  posts = []
  const transport = {
    openSocket() {
      // The sender catches this and changes to posting at once, without any reconnects.
      if (!hasSockets) throw new Error('no sockets')
      const socket = new Socket()
      sockets.push(socket)
      return socket as unknown as WebSocket
    },
    post: (_url: string, text: string, isLast: boolean) =>
      new Promise<boolean>((resolve) => {
        const answer = async (isTaken: boolean) => {
          resolve(isTaken)
          // Lets the sender's code after its `await` run before the test goes on.
          await vi.advanceTimersByTimeAsync(0)
        }
        posts.push({ text, isLast, answer })
      }),
  }
  const logger = new Logger({ endpoint: 'log.test', sessionId: 7, eventCallback }, transport)
  loggers.push(logger)
  return logger
}

const namesIn = (text: string) =>
  (JSON.parse(text) as LogEntry[]).map(({ category, name }) => category ?? name)

const page = new EventTarget()

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockReturnValue()
  // The sender listens for `beforeunload` on the global object, so this lets a test fire it.
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
})

afterEach(() => {
  for (const logger of loggers.splice(0)) logger.dispose()
  // Disposing must clear the timers. They are counted while the fake clock is still in place.
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('entries wait for the socket, then go one by one', () => {
  const logger = makeLogger(true)
  logger.log({ category: 'a' })
  sockets[0].onopen()
  logger.log({ category: 'b' })
  expect(sockets[0].sent.map(namesIn)).toEqual([['viewer_start', 'a'], ['b']])
  expect(JSON.parse(sockets[0].sent[1])).toEqual([{ category: 'b', sessionId: 7, timestamp: Date.now() }])
})

test('a lost socket is opened again three times, an idle one by the next entry', async () => {
  const logger = makeLogger(true)
  sockets[0].onopen()
  for (let attempt = 1; attempt <= 3; attempt++) {
    // Each socket closes within a minute of opening, or without having opened, so it counts as
    // lost and not as idle.
    sockets[attempt - 1].onclose()
    logger.log({ category: 'meanwhile' })
    await vi.advanceTimersByTimeAsync(4999)
    expect(sockets).toHaveLength(attempt)
    await vi.advanceTimersByTimeAsync(1)
  }
  sockets[3].onopen()
  expect(JSON.parse(sockets[3].sent[0])).toEqual({ category: 'reconnect', sessionId: 7 })
  expect(namesIn(sockets[3].sent[1])).toEqual(['meanwhile', 'meanwhile', 'meanwhile'])

  // Just over a minute open makes the close an idle one: the retries go back to 0 and no timer
  // reconnects.
  await vi.advanceTimersByTimeAsync(MINUTE + 1)
  sockets[3].onclose()
  await vi.advanceTimersByTimeAsync(MINUTE)
  expect(sockets).toHaveLength(4)
  logger.log({ category: 'next' })
  sockets[4].onopen()
  expect(sockets[4].sent.map(namesIn)).toEqual([['next']])

  // Three closes use up the reconnects and the fourth changes to posting. The queue is empty then,
  // so the first post is the forced entry.
  for (const socket of [4, 5, 6, 7]) {
    sockets[socket].onclose()
    await vi.advanceTimersByTimeAsync(5000)
  }
  logger.log({ category: 'last' }, true)
  expect([sockets.length, posts.map(({ text }) => namesIn(text))]).toEqual([8, [['last']]])
})

test('posts go in batches, one at a time; refused entries go first again', async () => {
  const logger = makeLogger(false)
  await posts[0].answer(true)
  // Ten entries only reach the threshold; the eleventh exceeds it and sends all of them.
  for (let i = 0; i < 10; i++) logger.log({ category: `${i}` })
  expect(posts).toHaveLength(1)
  logger.log({ category: '10' })
  expect(posts).toHaveLength(2)

  // A post is still open, so this entry waits. Once that post is refused, its batch returns to the
  // front of the queue and goes out again with `forced` behind it.
  logger.log({ category: 'forced' }, true)
  expect(posts).toHaveLength(2)
  await posts[1].answer(false)
  expect(namesIn(posts[2].text)).toEqual([...Array(11).keys()].map(String).concat('forced'))

  // The third post has no answer yet, but a leaving page doesn't wait for it.
  page.dispatchEvent(new Event('beforeunload'))
  expect([posts[3].isLast, namesIn(posts[3].text)]).toEqual([true, ['viewer_stop']])
})

test('after three refused posts the logger is silent', async () => {
  const heard: LogEntry[] = []
  const logger = makeLogger(false, (entry) => heard.push({ ...entry }))
  for (const attempt of [0, 1, 2]) {
    await posts[attempt].answer(false)
    logger.log({ category: 'more' }, true)
  }
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  // The posts stop at three, while the callback hears the start entry and all three later ones.
  expect([posts.length, heard.length]).toEqual([3, 4])
})

test('counters are sent each minute, and the host page hears every entry', async () => {
  const heard: LogEntry[] = []
  vi.stubGlobal('reportError', () => {})
  const logger = makeLogger(true, (entry) => {
    heard.push({ ...entry })
    throw new Error('the page’s own')
  })
  for (let i = 0; i < 3; i++) logger.log({ name: 'hide', aggregate: 'count' })
  logger.log({ name: 'fps', aggregate: 'last', value: 31 })
  await vi.advanceTimersByTimeAsync(2 * MINUTE)
  // The first four heard are the start entry and three `hide` entries. Two minutes bring just one
  // report, as the second has nothing to count.
  expect(heard.slice(4)).toEqual([
    { name: 'fps', aggregate: 'last', value: 31 },
    { category: 'misc_stats', hide: 3, fps: 31 },
  ])

  runtime.offline = true
  logger.log({ name: 'hide', aggregate: 'count' })
  runtime.offline = false
  logger.reportRuntimeStats()
  // The offline entry isn't heard itself but is still counted, and from 1, since the last report
  // cleared the sum.
  expect(heard.slice(6)).toEqual([{ category: 'misc_stats', hide: 1 }])
})
