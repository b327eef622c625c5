/*
 * Checks which headers, token and cookie setting a worker is given for an address. Both tests
 * first put a page address and a login into the shared `runtime`, which `fetchSettings` reads at
 * the call. In the first, the header holds the token of `runtime.token`; in the second it does
 * not.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fetchSettings, recordAsset } from './pageRequests'
import { runtime } from './runtime'

afterEach(() => vi.unstubAllGlobals())

test('our token goes to the viewing service, and to servers that have asked for it', () => {
  vi.stubGlobal('location', new URL('https://site.test/page.html'))
  const header = { Authorization: 'Bearer t' }
  Object.assign(runtime, { VIEWING_URL: 'https://view.test', HTTP_REQUEST_HEADERS: { ...header } })
  runtime.token.accessToken = 't'
  const model = 'https://private.test/model.vkt'
  expect(fetchSettings('urn:abc').headers).toEqual(header)
  expect(fetchSettings(model)).toEqual(expect.objectContaining({ headers: {}, token: 't' }))
  recordAsset([model, header, null])
  expect(fetchSettings(model).headers).toEqual(header)
  expect(fetchSettings('https://other.test/0.pf', model)).toEqual(
    expect.objectContaining({ headers: {}, token: null }),
  )
  // With no token here, the next test's Authorization header counts as the page's own, which goes
  // to the model's server without being asked for.
  runtime.token.accessToken = null
})

test('a worker gets our headers for the model and its services, not for a server that a file names', () => {
  vi.stubGlobal('location', new URL('https://site.test/page.html'))
  const headers = { Authorization: 'Bearer t' }
  Object.assign(runtime, { auth: true, VIEWING_URL: 'https://view.test', HTTP_REQUEST_HEADERS: headers })
  const model = 'https://models.test/house/model.vkt'
  const own = { headers, auth: true, queryParams: 'domain=https%3A%2F%2Fsite.test' }
  for (const url of [model, 'https://models.test/shared/0.pf', 'https://view.test/0.pf', 'urn:abc']) {
    expect(fetchSettings(url, model)).toMatchObject({ url, ...own })
  }
  // The second address only contains `urn:`; to count as a document it would have to start with
  // it.
  for (const url of ['https://other.test/0.pf', 'https://other.test/urn:abc']) {
    expect(fetchSettings(url, model)).toEqual(expect.objectContaining({ url, headers: {}, auth: false }))
  }
})
