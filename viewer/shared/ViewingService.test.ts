/*
 * Checks which address ViewingService asks, what it sends along, and how it turns an answer into
 * bytes or an error. Global fetch is replaced by one shared mock, so a test sets the answer, calls
 * the service and reads the recorded calls or the returned promise. The mock is reset before each
 * test. The last tests move fake clocks forward by hand, and there the order of advancing time,
 * adding bytes and awaiting matters.
 */
import { gzip } from 'pako'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FetchSettings } from './protocol'
import { ViewingService } from './ViewingService'

const server = vi.fn<typeof fetch>()

beforeEach(() => {
  vi.stubGlobal('fetch', server)
  vi.stubGlobal('location', new URL('https://site.test/view/page.html'))
  // A Response body can be read only once, so the default answer is built anew for each call.
  server.mockReset().mockImplementation(async () => new Response('ok'))
})

afterEach(() => {
  vi.unstubAllGlobals()
})

const BASE = 'https://viewing.test/v1'
const OBJECT = 'urn:kelv.objects:os.object:b1/'

// Storage names are simplified, decoded, then encoded as a whole. In "dir/../a/c d" the ".."
// removes "dir", which leaves "a/c d" and gives "a%2Fc%20d". Decoding first keeps "a%2Fb" from
// becoming "a%252Fb". "100%" can't be decoded, stays as it is and ends as "100%25". A leading ".."
// has nothing to remove and is kept.
test.each([
  ['items', 'urn:abc', `${BASE}/items/urn:abc`],
  ['bubbles', 'urn:abc', `${BASE}/bubbles/abc`],
  ['thumbnails', 'urn:abc', `${BASE}/thumbnails/abc`],
  ['items', 'output/0.pf', 'output/0.pf'],
  ['items', 'https://other.test/a?b=1', 'https://other.test/a?b=1'],
  ['items', `${OBJECT}dir/../a/c d`, 'https://store.test/buckets/b1/objects/a%2Fc%20d'],
  ['items', `x/${OBJECT}./a%2Fb`, 'https://store.test/buckets/b1/objects/a%2Fb'],
  ['items', `${OBJECT}100%`, 'https://store.test/buckets/b1/objects/100%25'],
  ['items', `${OBJECT}../x/`, 'https://store.test/buckets/b1/objects/..%2Fx%2F'],
] as const)('%s %s lies at %s', async (api, path, url) => {
  await ViewingService.get(BASE, api, path, { vlt_url: 'https://store.test' })
  expect(server.mock.calls[0][0]).toBe(url)
})

test('a query joins the one that the address has', async () => {
  await ViewingService.get(BASE, 'items', 'a.pf', { queryParams: 'domain=x' })
  await ViewingService.get(BASE, 'items', 'a.pf?v=1', { queryParams: 'domain=x' })
  expect(server.mock.calls.map(([url]) => url)).toEqual(['a.pf?domain=x', 'a.pf?v=1&domain=x'])
})

/**
 * getItemWorker makes url, viewing_url and vlt_url the trusted addresses. The empty queryParams
 * leaves addresses unchanged.
 */
const settings: FetchSettings = {
  url: 'https://models.test/house/model.vkt',
  headers: { 'x-key': 'secret' },
  auth: true,
  viewing_url: BASE,
  vlt_url: 'https://store.test',
  queryParams: '',
}

// Scheme, host and port must all agree. What stands before "@" is a user name, so the host of the
// last row is evil.test.
test.each([
  ['the file beside the model', 'https://models.test/house/0.pf', 'include'],
  ['the page’s own server', '/res/0.pf', 'include'],
  ['the viewing service', 'urn:abc', 'include'],
  ['the object storage', `${OBJECT}a`, 'include'],
  ['another server', 'https://other.test/0.pf', undefined],
  ['another port', 'https://models.test:8443/0.pf', undefined],
  ['another scheme', 'http://models.test/0.pf', undefined],
  ['a name that only contains ours', 'https://models.test.evil.test/0.pf', undefined],
  ['our name as a user', 'https://models.test@evil.test/0.pf', undefined],
])('%s gets our headers and cookies, or neither', async (_, path, cookies) => {
  await ViewingService.getItemWorker(settings, path)
  expect(server.mock.calls[0][1]).toMatchObject({
    headers: cookies ? settings.headers : {},
    credentials: cookies ?? 'same-origin',
  })
})

// The address is a trusted one, so both requests would otherwise say "include". The first is held
// back by its header, whose name is found in any case, the second by auth being false.
test('a token in a header goes without cookies', async () => {
  await ViewingService.getItemWorker({ ...settings, headers: { authorization: 'Bearer t' } }, settings.url)
  await ViewingService.getItemWorker({ ...settings, auth: false }, settings.url)
  expect(server.mock.calls.map(([, init]) => init?.credentials)).toEqual(['same-origin', 'same-origin'])
})

test.each([
  ['the file beside the model', 'https://models.test/house/0.pf', '', ['-', 'Bearer t']],
  ['a server that the model names', 'https://other.test/0.pf', '', ['-']],
  ['a server that we were sent to', 'https://models.test/0.pf', 'https://other.test/0.pf', ['-']],
  [
    'another place of the same server',
    'https://models.test/0.pf',
    'https://models.test/1.pf',
    ['-', 'Bearer t'],
  ],
])('%s asks for a token', async (_, path, sentTo, asked) => {
  server.mockImplementation(async () => {
    // The constructor can't set redirected and url, which a Response inherits as getters, so
    // properties on the object itself cover them.
    const refusal = new Response('', { status: 401 })
    return Object.defineProperties(refusal, { redirected: { value: sentTo !== '' }, url: { value: sentTo } })
  })
  // Each answer is 401, so a second request with the token is refused too. That refusal is thrown,
  // and no third request follows.
  const refused = ViewingService.getItemWorker({ ...settings, token: 't' }, path)
  await expect(refused).rejects.toMatchObject({ args: { httpStatus: 401 } })
  const tokens = server.mock.calls.map(([, init]) => new Headers(init?.headers).get('authorization') ?? '-')
  expect(tokens).toEqual(asked)
})

const damaged = gzip(new TextEncoder().encode('some text to pack'))
// Gzip ends with a four-byte checksum and a four-byte length. The sixth byte from the end belongs
// to the checksum, so the leading bytes still mark the data as packed and unpacking fails.
damaged[damaged.length - 6] ^= 1

// Only status 200 counts as success, so even 206 is refused. The codes are written as numbers, so
// a changed value in ErrorCodes shows up here.
test.each([
  ['206', new Response('part', { status: 206 }), 7, 'Unhandled response code from server'],
  ['401', new Response('', { status: 401 }), 7, 'Unhandled response code from server'],
  ['403', new Response('', { status: 403 }), 4, 'Access denied to remote resource'],
  ['404', new Response('', { status: 404 }), 5, 'Remote resource not found'],
  ['503', new Response('', { status: 503 }), 6, 'Server error when accessing resource'],
  ['no connection', new TypeError('Failed to fetch'), 3, 'Network failure'],
  ['a connection that breaks', new Response(brokenStream()), 3, 'Network failure'],
  ['damaged gzip', new Response(damaged), 2, 'Malformed data received when requesting file'],
])('%s fails', async (_, answer, code, message) => {
  vi.spyOn(console, 'warn').mockReturnValue()
  server.mockImplementation(async () => {
    if (answer instanceof Error) throw answer
    return answer
  })
  await expect(ViewingService.get('', 'items', 'a.pf')).rejects.toMatchObject({ code, message })
})

test('a body that is still packed is inflated, one that arrives in pieces is passed on', async () => {
  // The warning is printed once per loaded module, so which test triggers it depends on which ones
  // run.
  vi.spyOn(console, 'warn').mockReturnValue()
  const text = new TextEncoder().encode('some text')
  server.mockImplementation(async () => new Response(gzip(text)))
  expect(await ViewingService.get('', 'items', 'a.gz')).toEqual(text)

  const pieces: Uint8Array[] = []
  const ondata = (bytes: Uint8Array) => pieces.push(bytes)
  const body = new ReadableStream({
    start(stream) {
      stream.enqueue(text.slice(0, 3))
      stream.enqueue(text.slice(3))
      stream.close()
    },
  })
  server.mockImplementation(async () => new Response(body))
  await ViewingService.get('', 'items', 'a', { ondata })
  // The status is checked before the body is read, so the text of an error page must not reach
  // ondata.
  server.mockImplementation(async () => new Response('not found', { status: 404 }))
  await expect(ViewingService.get('', 'items', 'a', { ondata })).rejects.toMatchObject({ code: 5 })
  expect(pieces).toEqual([text.slice(0, 3), text.slice(3)])
})

// Two pieces of 4 bytes out of 8 give 0.5 and 1. For a packed or unknown length the service counts
// with 0, which the bytes that have come always exceed.
test.each([
  ['as a share of its length', { 'Content-Length': '8' }, [0.5, 1]],
  ['not at all when it is packed', { 'Content-Length': '8', 'Content-Encoding': 'gzip' }, []],
  ['not at all when nobody knows its length', {}, []],
])('what has come of a file is told %s', async (_, headers, told) => {
  const body = new ReadableStream({
    start(stream) {
      stream.enqueue(new Uint8Array(4))
      stream.enqueue(new Uint8Array(4))
      stream.close()
    },
  })
  server.mockImplementation(async () => new Response(body, { headers: headers as HeadersInit }))
  const parts: number[] = []
  await ViewingService.get('', 'items', 'a.vkt', { onpart: (part) => parts.push(part) })
  expect(parts).toEqual(told)
})

test('30 seconds without a byte end a request; a slow download may take as long as it likes', async () => {
  vi.useFakeTimers()
  let stream!: ReadableStreamDefaultController
  const slowBody = (signal: AbortSignal) =>
    new ReadableStream({
      start(controller) {
        stream = controller
        // A handmade stream knows nothing of the request's signal, so it has to fail by itself for
        // a pending read to end.
        signal.addEventListener('abort', () => controller.error(signal.reason))
      },
    })
  server.mockImplementation(async (_, init) => {
    const signal = init?.signal as AbortSignal
    await new Promise((answer, refuse) => {
      signal.addEventListener('abort', () => refuse(signal.reason))
      // The first call is never answered. Later ones are answered after 29 seconds, just inside
      // the limit.
      if (server.mock.calls.length > 1) setTimeout(answer, 29_000)
    })
    return new Response(slowBody(signal))
  })
  const gone = { code: 3, message: 'Network failure', args: { isSilent: true } }
  // The expectation is attached before time moves, or the rejection would come while nobody
  // handles it.
  const silent = expect(ViewingService.get('', 'items', 'a')).rejects.toMatchObject(gone)
  await vi.advanceTimersByTimeAsync(30_000)
  await silent

  const breaksOff = expect(ViewingService.get('', 'items', 'a')).rejects.toMatchObject(gone)
  // The first round brings the answer and thereby the stream. Five rounds take 145 seconds in all,
  // yet no single silence reaches 30.
  for (let piece = 0; piece < 5; piece++) {
    await vi.advanceTimersByTimeAsync(29_000)
    stream.enqueue(Uint8Array.of(piece))
  }
  await vi.advanceTimersByTimeAsync(30_000)
  await breaksOff

  const whole = ViewingService.get('', 'items', 'a')
  await vi.advanceTimersByTimeAsync(29_000)
  stream.enqueue(Uint8Array.of(1, 2))
  await vi.advanceTimersByTimeAsync(29_000)
  stream.enqueue(Uint8Array.of(3))
  stream.close()
  expect(await whole).toEqual(Uint8Array.of(1, 2, 3))
  vi.useRealTimers()
})

test('what waits for a connection is not given up while another download goes on', async () => {
  // Only intervals are faked, since setImmediate below has to run for real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  let other!: ReadableStreamDefaultController
  const start = (controller: ReadableStreamDefaultController) => {
    other = controller
  }
  server.mockResolvedValueOnce(new Response(new ReadableStream({ start })))
  const download = ViewingService.get('', 'items', 'a')
  let connect!: (answer: Response) => void
  server.mockImplementationOnce(
    (_, init) =>
      new Promise((resolve, reject) => {
        connect = resolve
        init?.signal?.addEventListener('abort', reject)
      }),
  )
  // The service calls fetch before its first await, so connect is set once this line is done.
  const waiting = ViewingService.get('', 'items', 'b')
  // Request b goes 87 seconds without an answer, and only the pieces of the other download keep it
  // from being aborted.
  for (let piece = 0; piece < 3; piece++) {
    await vi.advanceTimersByTimeAsync(29_000)
    // It must listen before the piece is added. If no message came on this name, the test would
    // hang at isTold.
    const channel = new BroadcastChannel('kelvoran signs of life')
    const isTold = new Promise((resolve) => {
      // Also to the request that waits.
      channel.onmessage = () => setImmediate(resolve)
    })
    other.enqueue(Uint8Array.of(piece))
    await isTold
    channel.close()
  }
  other.close()
  await download
  connect(new Response('ok'))
  expect(await waiting).toHaveLength(2)
  vi.useRealTimers()
})

/**
 * The answer itself arrives with status 200, and only the first read of its body fails.
 */
function brokenStream(): ReadableStream {
  return new ReadableStream({ start: (stream) => stream.error(new Error('lost')) })
}
