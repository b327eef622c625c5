/*
 * Checks chunks, retries and end states of `ModelUpload` against a `fetch` that answers without a
 * network. The clock is fake, so the wait before a retry passes only when a test advances it, and
 * the async advance also lets pending promises settle.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ModelUpload } from './uploadModel'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'log').mockImplementation(() => {})
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const MIB = 2 ** 20

/** Answers with these statuses, then with 200, and keeps what has arrived by its place in the file. */
function serve(...statuses: number[]) {
  const arrived = new Map<number, number>()
  const asked: number[] = []
  vi.stubGlobal('fetch', async (url: string, { body }: { body: Blob }) => {
    const start = Number(new URL(url, 'http://host').searchParams.get('start'))
    asked.push(start)
    // Statuses go out in the order of requests, so the first one meets the first chunk.
    const status = statuses.shift() ?? 200
    if (status === 200) arrived.set(start, body.size)
    return new Response('', { status })
  })
  return { arrived, asked }
}

const fileOf = (size: number) => new File([new Uint8Array(size)], 'a.bim')

test('a file arrives whole although a chunk was refused and the user has paused', async () => {
  const { arrived, asked } = serve(503)
  const upload = new ModelUpload(fileOf(5 * MIB + 7))
  upload.pause()
  await vi.advanceTimersByTimeAsync(60_000)
  // Four requests had left before the pause. The refused chunk is due after five seconds but stays
  // in the queue while paused.
  expect([asked.length, upload.state]).toEqual([4, 'paused'])
  upload.resume()
  await vi.advanceTimersByTimeAsync(100)
  expect([upload.state, upload.sent]).toEqual(['complete', 5 * MIB + 7])
  // Sorted, because the refused chunk arrives after its successors.
  expect([...arrived].sort(([a], [b]) => a - b)).toEqual(
    [MIB, MIB, MIB, MIB, MIB, 7].map((size, place) => [place * MIB, size]),
  )
})

test.each([
  ['a server error', [500], MIB, 'failed', 1],
  ['two refusals', [503, 503], MIB, 'failed', 2],
  ['an empty file', [], 0, 'complete', 1],
])('%s', async (_, statuses, size, state, requests) => {
  const { asked } = serve(...statuses)
  const upload = new ModelUpload(fileOf(size))
  await vi.advanceTimersByTimeAsync(20_000)
  expect([upload.state, asked.length]).toEqual([state, requests])
})
