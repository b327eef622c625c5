/*
 * Tests `Document` in two ways: `Document.load` against a stubbed `fetch`, and the lookups on a
 * manifest tree built by hand. `serve` queues the answers and returns the list in which requests
 * are noted, while `load` turns either callback into one array. A test has to call `serve` before
 * `load`, and reads the list only after the load has settled. The settings that requests depend on
 * live in the shared `runtime`, so they are written anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { runtime } from '../foundation/runtime'
import { Document, type DocumentItem } from './Document'
import type { AccessControlProperties } from './manifestRequest'

const before = { ...runtime, token: { ...runtime.token } }
const VIEWING = 'https://view.test/v1'
const ACM = 'https://acm.test/session'

const geometry = { type: 'geometry', role: '3d', guid: 'g' }
/**
 * `load` reports success only if a geometry lies below a folder with the role `viewable`; without
 * one it ends with code 9.
 */
const MANIFEST = {
  guid: 'root',
  urn: 'abc',
  messages: [{ type: 'info' }],
  children: [{ type: 'folder', role: 'viewable', status: 'inprogress', children: [geometry] }],
}

beforeEach(() => {
  vi.stubGlobal('location', new URL('https://page.test/index.html'))
  Object.assign(runtime, { auth: true, VIEWING_URL: VIEWING, ACM_SESSION_URL: ACM, HTTP_REQUEST_HEADERS: {} })
  // With a session ID set, `getThumbnailPath` would append `&acmsession=…` to the address expected
  // below.
  Object.assign(runtime, { JOV_THIRD_PARTY_COOKIE: undefined, ACM_SESSION_ID: undefined })
  runtime.token.accessToken = 'T'
})

afterEach(() => {
  vi.unstubAllGlobals()
  Object.assign(runtime, before)
})

/** Answers are statuses, bodies, or nothing for a server that can't be reached. */
function serve(answers: (number | string | null)[]): string[] {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (url: string, { headers, credentials, method }: RequestInit) => {
    const { Authorization = '-' } = headers as Record<string, string>
    // `join` writes undefined credentials as an empty string, hence the trailing space in the
    // expected `POST` lines.
    asked.push([method, url, Authorization, credentials].join(' '))
    // Answers go out in the order of the calls, whatever the address; once they are used up, a
    // further request fails as unreachable.
    const answer = answers.shift()
    if (answer === null || answer === undefined) throw new TypeError('unreachable')
    return typeof answer === 'number' ? new Response('', { status: answer }) : new Response(answer)
  })
  return asked
}

function load(access?: AccessControlProperties): Promise<unknown[]> {
  return new Promise((resolve) => {
    const failed = (code: number, message: string, status?: number) => resolve([code, message, status])
    // A success without messages would throw here, and the promise would never settle.
    Document.load('urn:abc', (_, [message]) => resolve([message.$translation]), failed, access)
  })
}

const URL_OF_MANIFEST = `${VIEWING}/bubbles/abc`
const COOKIE = `GET ${URL_OF_MANIFEST} - include`
const HEADER = `GET ${URL_OF_MANIFEST} Bearer T same-origin`
/**
 * Being text, it gives each load a tree of its own, so the `parent` links that `Document` adds
 * never reach `MANIFEST`.
 */
const text = JSON.stringify(MANIFEST)
const access = { 'x-kvs-acm-scope': 's', oauth2AccessToken: 'O' }

// Each row holds a name, the server's answers, the outcome, the expected requests and perhaps
// access properties. In the damaged row `children` is an object without `filter`, so the
// constructor throws and `load` reports code 2. A refused session still lets the manifest be
// fetched, an unreachable one does not.
test.each<[string, (number | string | null)[], unknown[], string[], AccessControlProperties?]>([
  ['cookie mode', [text], ['processing'], [COOKIE]],
  ['header mode after a refusal', [401, text], ['processing'], [COOKIE, HEADER]],
  ['refused twice', [401, 401], [4, 'Error: 401 ()', 401], [COOKIE, HEADER]],
  ['not there', [404], [5, 'Error: 404 ()', 404], [COOKIE]],
  ['no reply', [null], [7, 'Error: 0 ()', 0], [COOKIE]],
  ['broken', ['{'], [2, 'Manifest is not valid JSON', undefined], [COOKIE]],
  ['damaged', ['{"children":{}}'], [2, 'Manifest is damaged', undefined], [COOKIE]],
  [
    'markup',
    ['{"a":"</script>"}'],
    [2, 'Malicious document content detected Abort loading', undefined],
    [COOKIE],
  ],
  ['long and harmless', [`{"a":"${'a<'.repeat(1e5)}"}`], [9, 'No viewable content', undefined], [COOKIE]],
  ['session refused', [403, text], ['processing'], [`POST ${ACM} Bearer O `, COOKIE], access],
  ['session unreachable', [null], [3, 'Network failure', undefined], [`POST ${ACM} Bearer O `], access],
])('a manifest: %s', async (_, answers, outcome, requests, properties) => {
  const asked = serve(answers)
  expect(await load(properties)).toEqual(outcome)
  expect(asked).toEqual(requests)
})

test('two manifests that are refused together both come with the header', async () => {
  const asked = serve([401, 401, text, text])
  // Both loads start before either reply is in, so the two refusals go to one each.
  expect(await Promise.all([load(), load()])).toEqual([['processing'], ['processing']])
  expect(asked).toEqual([COOKIE, COOKIE, HEADER, HEADER])
})

test('items know their files, pictures, parents and messages', () => {
  const view: DocumentItem = { type: 'view', role: '3d', guid: 'v', messages: [{ type: 'note' }] }
  const file = { mime: 'application/kelvoran-vkt', urn: '$file$/a.vkt' }
  const model = { type: 'geometry', role: '3d', guid: 'm', children: [view, file] }
  const tiles = { role: 'tileRoot', urn: 'urn:tiles' }
  const sheet = { type: 'geometry', role: '2d', guid: 's', children: [{ children: [tiles] }] }
  const database = { mime: 'application/kelvoran-db', urn: '$file$/db/objects.json' }
  const root = { guid: 'r', urn: 'abc', messages: [{ type: 'all' }], children: [model, sheet, database] }
  const document = new Document(root, 'https://files.test/x/bubble.json?session=1')
  // The view borrows the file of its geometry. The sheet has no drawing file, so the nested
  // `tileRoot` stands in, and the root is no geometry.
  expect([view, model, sheet, root].map((item) => document.getViewablePath(item))).toEqual([
    'https://files.test/x/a.vkt',
    'https://files.test/x/a.vkt',
    `${VIEWING}/items/urn:tiles`,
    '',
  ])
  // Cut after the last slash, with the `$file$` prefix left unresolved.
  expect(document.getPropertyDbPath()).toBe('$file$/db/')
  expect(document.getThumbnailPath(view)).toBe(`${VIEWING}/thumbnails/abc?guid=v&width=200&height=200`)
  expect([document.getParentId('v'), document.getParentId('r'), document.getNumViews(model)]).toEqual([
    'm',
    undefined,
    1,
  ])
  // The walk upwards stops short of the root here; the next call includes it and so finds `note`
  // and `all`.
  expect(document.getMessages(view, true)).toEqual([{ type: 'note' }])
  expect(document.getMessages(view)).toHaveLength(2)
})
