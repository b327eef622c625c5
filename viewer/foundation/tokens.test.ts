/*
 * Checks how a viewer gets its token, posts it to the service, renews it, and starts even when one
 * of these steps fails. Fake timers and a mocked `fetch` stand for clock and service, so long
 * waits take no time and the posts can be read. `started` is the page's callback; its count tells
 * whether and how often the viewer was started. The login lives in the shared `runtime`, so it has
 * to be cleared between tests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { EnvironmentConfigurations } from './environments'
import { fetchSettings } from './pageRequests'
import { setAccessHeaders, switchToHeaderMode } from './requestHeaders'
import { runtime } from './runtime'
import { type AuthOptions, initializeAuth } from './tokens'

const service = vi.fn<typeof fetch>()
const started = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', service)
  vi.stubGlobal('location', new URL('https://site.test/'))
  vi.spyOn(console, 'warn').mockReturnValue()
  service.mockReset().mockImplementation(async () => new Response('', { status: 403 }))
  started.mockReset()
  Object.assign(runtime, { env: 'Production', VIEWING_URL: 'https://view.test/v1', HTTP_REQUEST_HEADERS: {} })
  runtime.JOV_THIRD_PARTY_COOKIE = undefined
})

afterEach(() => {
  // A login ends with the next start, so a start without one clears what a test has left.
  initializeAuth(() => {}, { shouldInitializeAuth: false })
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const posts = () => service.mock.calls.map(([url, init]) => [url, init?.body])

test.each([
  ['Local', '', {}],
  ['Production', '?auth=FALSE', {}],
  ['Production', '', { shouldInitializeAuth: false }],
] as [string, string, AuthOptions][])('%s%s %o needs no token', async (env, query, options) => {
  runtime.env = env
  vi.stubGlobal('location', new URL(`https://site.test/${query}`))
  // A token is given all the same, to show that it is not posted. The callback comes only after
  // the call has returned.
  expect(initializeAuth(started, { ...options, accessToken: 't' })).toBe(false)
  expect(started).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(0)
  expect([started.mock.calls.length, service.mock.calls.length, runtime.auth]).toEqual([1, 0, false])
})

test('a fixed token is posted twice, and a refusal counts as an answer', async () => {
  initializeAuth(started, { accessToken: 'a+b' })
  await vi.advanceTimersByTimeAsync(0)
  const post = ['https://view.test/v1/token', '{"oauth":{"token":"a+b"}}']
  expect(posts()).toEqual([post, post])
  expect(started).toHaveBeenCalledOnce()
})

test('the developer API takes tokens in a form', async () => {
  runtime.env = 'KelvoranProduction'
  vi.stubGlobal('location', new URL('https://site.test/?accessToken=a%2Bb'))
  const environment = EnvironmentConfigurations.get(runtime.env) as { ROOT: string }
  environment.ROOT = 'https://api.test'
  initializeAuth(started)
  // Without a root there is nowhere to post to: the second start adds a callback but no post.
  environment.ROOT = ''
  initializeAuth(started)
  await vi.advanceTimersByTimeAsync(0)
  expect(posts()).toEqual([['https://api.test/utility/v1/settoken', 'access-token=a+b']])
  expect(started).toHaveBeenCalledTimes(2)
})

test('without a token, or without an answer, the viewer starts all the same', async () => {
  expect(initializeAuth(started)).toBe(true)
  await vi.advanceTimersByTimeAsync(0)
  expect([started.mock.calls.length, service.mock.calls.length]).toEqual([1, 0])
  service.mockRejectedValue(new TypeError('Failed to fetch'))
  // This provider returns its token instead of calling back, which is the older form. Whatever is
  // warned about the failed post must not contain the token.
  initializeAuth(started, { getAccessToken: () => 'secret' })
  await vi.advanceTimersByTimeAsync(0)
  expect(started).toHaveBeenCalledTimes(2)
  expect(JSON.stringify(vi.mocked(console.warn).mock.calls)).not.toContain('secret')
  runtime.VIEWING_URL = ''
  expect(initializeAuth(started)).toBe(false)
})

test('neither a silent service nor a page that fails to give a token keeps the viewer from starting', async () => {
  // Never answers by itself: the promise ends only when the caller aborts its request, and the
  // viewer starts after 10 seconds.
  service.mockImplementation(
    (_, init) =>
      new Promise((_, reject) => init?.signal?.addEventListener('abort', () => reject(new Error()))),
  )
  initializeAuth(started, { accessToken: 't' })
  await vi.advanceTimersByTimeAsync(9000)
  expect(started).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(started).toHaveBeenCalledOnce()

  const reported = vi.fn()
  vi.stubGlobal('reportError', reported)
  const getAccessToken = () => {
    throw new Error('signed out')
  }
  initializeAuth(started, { getAccessToken })
  // No time has passed: the provider's error goes to `reportError` and the viewer starts within
  // the same call.
  expect([started.mock.calls.length, reported.mock.calls.length]).toEqual([2, 1])
})

// Renewal comes 60 seconds before the token expires: 3600 - 60 = 3540. A token of 45 seconds is
// too short for that and runs its full time. Thirty days are 2,592,000 seconds, more than a timer
// can hold, so the wait stops at 2^31 - 1 milliseconds, which is 2,147,483.647 seconds. Zero,
// undefined and infinity give no renewal.
test.each([
  [3600, 3540],
  [45, 45],
  [30 * 86400, 2 ** 31 / 1000 - 0.001],
  [0, null],
  [undefined, null],
  [Number.POSITIVE_INFINITY, null],
])('a token for %s s is renewed after %s s', async (expires, renewed) => {
  const getAccessToken = vi.fn((done) => {
    done('t', expires)
    return 't'
  })
  initializeAuth(started, { getAccessToken })
  if (renewed === null) await vi.advanceTimersByTimeAsync(1e9)
  else {
    await vi.advanceTimersByTimeAsync(renewed * 1000 - 1)
    expect(getAccessToken).toHaveBeenCalledOnce()
    await vi.advanceTimersByTimeAsync(1)
  }
  expect(getAccessToken).toHaveBeenCalledTimes(renewed === null ? 1 : 2)
  expect(started).toHaveBeenCalledOnce()
})

test('after a refused cookie, renewals write the header', async () => {
  let token = 0
  // Tokens t1, t2 and so on last 100 seconds, so the next one is asked for after 100 - 60 = 40.
  initializeAuth(started, { getAccessToken: (done) => done(`t${++token}`, 100) })
  await vi.advanceTimersByTimeAsync(0)
  switchToHeaderMode('https://view.test/v1/items/a')
  expect(runtime.HTTP_REQUEST_HEADERS).toEqual({ Authorization: 'Bearer t1' })
  await vi.advanceTimersByTimeAsync(40_000)
  expect(runtime.HTTP_REQUEST_HEADERS).toEqual({ Authorization: 'Bearer t2' })
  // Only t1 was posted; t2 travels in the header alone.
  expect(service).toHaveBeenCalledOnce()
})

test.each(['Local', 'Staging'])('what a login has brought goes nowhere after a new start in %s', (env) => {
  setAccessHeaders({ 'x-kvs-acm-scopes': 'group' })
  runtime.ACM_SESSION_ID = 'session'
  runtime.HTTP_REQUEST_HEADERS.own = 'kept'
  initializeAuth(started, { accessToken: 't' })
  switchToHeaderMode('https://private.test/house.vkt')
  runtime.env = env
  initializeAuth(started)
  for (const file of ['https://private.test/house.vkt', 'urn:house']) {
    expect(fetchSettings(file)).toHaveProperty('headers', { own: 'kept' })
    expect(fetchSettings(file).token).toBeNull()
  }
  expect(runtime.ACM_SESSION_ID).toBeUndefined()
})

test('a second start ends the renewals of the first, whose page is still called back', async () => {
  const first = vi.fn()
  let answer = (_token: string, _expires: number) => {}
  const getAccessToken = vi.fn((done) => {
    answer = done
  })
  initializeAuth(first, { getAccessToken })
  initializeAuth(started, { accessToken: 'new' })
  // Too late to count: it calls the first page back, but neither replaces the token `new` nor sets
  // a renewal, though 200 seconds pass.
  answer('old', 100)
  await vi.advanceTimersByTimeAsync(200_000)
  expect([first.mock.calls.length, started.mock.calls.length, getAccessToken.mock.calls.length]).toEqual([
    1, 1, 1,
  ])
  expect(runtime.token.accessToken).toBe('new')
})
