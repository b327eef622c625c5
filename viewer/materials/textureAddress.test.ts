/*
 * Checks which address a material's picture gets and whether its server may receive credentials.
 * Every test runs against the same stubbed page, login and service addresses, which are put back
 * afterwards, so a test can change runtime freely. textureRequest is checked with a table of
 * paths, texturePath with a list of places to look.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { packageOf } from '../../test/fixtures/materialManager'
import { runtime } from '../foundation/runtime'
import { texturePath, textureRequest } from './textureAddress'

const before = { ...runtime }
const MODEL = 'https://models.test/site/'
const QUERY = '?domain=https%3A%2F%2Fpage.test'
/**
 * Expected only on trusted addresses that were built from a "urn:"; a path that is already an
 * address comes back unchanged, without any query.
 */
const SESSION = `${QUERY}&acmsession=s1`

beforeEach(() => {
  vi.stubGlobal('location', new URL('https://page.test/view/model.html'))
  Object.assign(runtime, {
    auth: true,
    ACM_SESSION_ID: 's1',
    VIEWING_URL: 'https://view.test/v1',
    VLT_URL: 'https://store.test/v1',
  })
})

afterEach(() => {
  vi.unstubAllGlobals()
  Object.assign(runtime, before)
})

describe('token, cookies and session id of a texture', () => {
  // Columns are the path, the expected address and the trust. What stands before "urn:" is kept as
  // the service and the rest is encoded, so "urn:a/b.png" ends as "urn%3Aa%2Fb.png".
  it.each<[string, string, boolean]>([
    ['brick.png', 'brick.png', true],
    [`${MODEL}50%.png`, `${MODEL}50%.png`, true],
    [`${MODEL}urn:a/b.png`, `${MODEL}urn%3Aa%2Fb.png${SESSION}`, true],
    ['urn:a/b.png', `https://view.test/v1/items/urn%3Aa%2Fb.png${SESSION}`, true],
    [
      'urn:kelv.objects:os.object:bucket/site/a b.png',
      `https://store.test/v1/buckets/bucket/objects/site%2Fa%20b.png${SESSION}`,
      true,
    ],
    // Foreign servers that try to look like trusted ones.
    ['https://evil.test/page.test/a.png', 'https://evil.test/page.test/a.png', false],
    ['https://page.test.evil.test/a.png', 'https://page.test.evil.test/a.png', false],
    ['https://page.test@evil.test/a.png', 'https://page.test@evil.test/a.png', false],
    ['http://models.test/a.png', 'http://models.test/a.png', false],
    ['//evil.test/a.png', '//evil.test/a.png', false],
    ['https://evil.test/urn:a', `https://evil.test/urn%3Aa${QUERY}`, false],
  ])('%s', (path, url, isTrusted) => {
    expect(textureRequest(path, MODEL)).toEqual({ url, isTrusted })
  })

  it('stay at home while there is no login', () => {
    // The session id is still set, yet it must not appear in the address, even for our own
    // service.
    runtime.auth = false
    expect(textureRequest('urn:a', MODEL)).toEqual({
      url: `https://view.test/v1/items/urn%3Aa${QUERY}`,
      isTrusted: false,
    })
  })
})

it('finds pictures in the shared libraries, by the manifest, or beside the package', () => {
  runtime.NUVEX_ROOT = 'https://library.test/simple/'
  const assets = [{ id: 'brick.png', type: 'Image', URI: 'images/7.png' }]
  const data = packageOf({}, { manifest: { assets } })
  // Columns are the picture, the kind of material and the expected path. The library needs both a
  // kind and a "2/Mats" style folder, so "wall.png" falls back to the package.
  const cases = [
    ['2/Mats/oak.png', 'SimpleWood', 'https://library.test/simple/2/Mats/oak.png'],
    // The library of this one is not known yet.
    ['2/Mats/oak.png', 'OmbrelWood', `${MODEL}2/Mats/oak.png`],
    ['2/Mats/oak.png', undefined, `${MODEL}2/Mats/oak.png`],
    ['brick.png', undefined, `${MODEL}images/7.png`],
    ['wall.png', 'SimpleWood', `${MODEL}wall.png`],
  ]
  for (const [uri, type, path] of cases) expect(texturePath(uri as string, type, data)).toBe(path)
})
