/*
 * Runs the built viewer from `dist/viewer` as a classic script in a real Chromium and looks at it
 * from the host page's side. A small server hands out the page, the library and the models, and
 * notes each request in `asked` and those with extra headers in `tokens`. It is reached under
 * three names, so one process plays the page's own server, a foreign one and a public one. Both
 * notes are shared by all tests here, so their order counts.
 */
import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname } from 'node:path'
import { type Browser, chromium } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CHROMIUM_ARGS, findChromium } from '../../tools/chromium.mjs'
import type { Viewer3D } from '../../viewer/core/Viewer3D'
import type { ViewingApplication } from '../../viewer/loading/ViewingApplication'

/** A host page of somebody else, with the viewer as a classic script, some variables of its own and no character set. */
const PAGE = `<!doctype html><link rel="icon" href="data:,">
<script>var ENABLE_TRACE = false, auth = 'own', Gyrel = 'own'</script>
<link rel="stylesheet" href="/lib/kelvoran-viewer.css">
<style>body { margin: 0 } #building { width: 150px; height: 280px }</style>
<script src="/lib/kelvoran-viewer.js?v=v2.5"></script>
<div id="building"></div>`

/**
 * The start of a path is swapped for its folder: `/lib/kelvoran-viewer.css` is read from
 * `dist/viewer/kelvoran-viewer.css`.
 */
const FOLDERS: Record<string, string> = { '/lib/': 'dist/viewer/', '/models/': 'data/models/' }
const TYPES: Record<string, string> = { '.js': 'text/javascript', '.css': 'text/css' }

/** Under its other name, the server is somebody else's. */
const FOREIGN = 'localhost'

/** And under this one it is none of the developer's own machine. */
const PUBLIC = 'buildings.example'

/**
 * URLs in order of arrival, with their queries. The first test empties the list; later ones add to
 * it.
 */
const asked: string[] = []
/**
 * Host and URL of requests that carry a token, or of preflights that ask to send a header. A
 * preflight counts because it already shows what the page was about to send.
 */
const tokens = new Set<string>()
const server = createServer(({ url = '', method, headers }, response) => {
  asked.push(url)
  if (headers.authorization || headers['access-control-request-headers']) tokens.add(`${headers.host}${url}`)
  // A browser takes no answer like this to a request with cookies.
  response.setHeader('access-control-allow-origin', '*')
  // Permits the token everywhere, so that it is up to the viewer, not the browser, to keep it from
  // the foreign host.
  response.setHeader('access-control-allow-headers', 'authorization')
  if (method === 'OPTIONS') {
    response.end()
    return
  }
  if (url === '/bubble.json') {
    const manifest = readFileSync('data/models/bubble.json', 'utf8')
    const foreign = address().replace('127.0.0.1', FOREIGN)
    response.end(manifest.replaceAll('$file$', `${foreign}/models`))
    return
  }
  if (url === '/' || url === '/plain') {
    // The dot stops at the end of the line, so only the script with the page's own variables is
    // dropped.
    const page = url === '/' ? PAGE : PAGE.replace(/<script>var.*/, '')
    response.setHeader('content-type', 'text/html').end(page)
    return
  }
  const { pathname } = new URL(url, 'http://host')
  const folder = Object.keys(FOLDERS).find((start) => pathname.startsWith(start))
  try {
    // A path outside `FOLDERS` reads an empty file name, which throws, so it ends as a 404 just
    // like a missing file.
    const file = readFileSync(folder ? pathname.replace(folder, FOLDERS[folder]) : '')
    response.setHeader('content-type', TYPES[extname(pathname)] ?? 'application/octet-stream').end(file)
  } catch {
    response.writeHead(404).end()
  }
})
let browser: Browser

beforeAll(async () => {
  // Port 0 lets the system pick a free one, which `address()` can tell only once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  // Chromium resolves the public name to this machine by itself, without any DNS.
  const args = [...CHROMIUM_ARGS, `--host-resolver-rules=MAP ${PUBLIC} 127.0.0.1`]
  browser = await chromium.launch({ executablePath: findChromium(), args })
})

afterAll(async () => {
  await browser.close()
  server.close()
})

function address(): string {
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

interface ClassicPage {
  Kelvoran: { Viewing: Record<string, unknown> & { Private: Record<string, unknown> } }
  JOV_RESOURCE_ROOT: string
  auth: unknown
  Gyrel: unknown
}

test('a classic page starts the viewer on its own machine, and asks for nothing but texts', async () => {
  const site = address()
  // The viewer has no texts for Austria in particular here: `de-AT` must lead to the `de` folder
  // in the requests below.
  const page = await browser.newPage({ locale: 'de-AT' })
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.message))
  asked.length = 0
  await page.goto(site)

  const outcome = await page.evaluate(async () => {
    const host = globalThis as unknown as ClassicPage
    const { Viewing } = host.Kelvoran
    const start = Viewing.Initializer as (options: object, done: () => void) => void
    let calls = 0
    const called = new Promise<void>((resolve) => {
      start({ env: '' }, () => {
        calls++
        resolve()
      })
    })
    // `start` has returned by now, so 0 means that the callback comes later even when there is
    // little to load.
    const callsAtOnce = calls
    await called
    const { env, logger, getResourceUrl, formatValueWithUnits } = Viewing.Private
    const area = (formatValueWithUnits as (...given: unknown[]) => string)(2, 'm^2', 3, 0)
    // Read before it is overwritten. The resource URL must then follow the new root, so the root
    // may not be fixed at the start; the version still comes from the script's own query.
    const root = host.JOV_RESOURCE_ROOT
    host.JOV_RESOURCE_ROOT = '/mine/'
    const resource = (getResourceUrl as (path: string) => string)('a.png')
    const names = Object.keys(Viewing)
    const own = [host.auth, host.Gyrel]
    // The page names no character set, so the arrow comes out as one character only if the
    // stylesheet doesn't depend on the page for that.
    document.body.innerHTML = '<div class="kelv-button-arrow"><div class="kelv-button-icon"></div></div>'
    const arrow = getComputedStyle(document.querySelector('.kelv-button-icon') as Element, '::before').content
    return { callsAtOnce, calls, env, hasLogger: Boolean(logger), root, resource, own, names, area, arrow }
  })

  expect(outcome).toEqual({
    callsAtOnce: 0,
    calls: 1,
    env: 'Local',
    hasLogger: true,
    root: `${site}/lib/`,
    resource: '/mine/a.png?v=v2.5',
    own: ['own', 'own'],
    area: '2 m²',
    arrow: '"▴"',
    names: expect.arrayContaining([
      'EventDispatcher',
      'KeyCode',
      'theHotkeyManager',
      'GEOMETRY_LOADED_EVENT',
      'Extensions',
      'UI',
    ]),
  })
  // Sorted because files may be requested in varying order. A model, a worker script or an
  // unneeded text file would show up as an extra entry.
  expect(asked.sort()).toEqual([
    '/',
    '/lib/kelvoran-viewer.css',
    '/lib/kelvoran-viewer.js?v=v2.5',
    '/lib/res/locales/de/allstrings.json?v=v2.5',
  ])
  expect(errors).toEqual([])
})

test('a classic page shows a building of an open server and drives it by script', async () => {
  // A quarter of a pixel per CSS pixel: the 150 by 280 box is drawn with about 38 by 70 pixels.
  const page = await browser.newPage({ deviceScaleFactor: 0.25 })
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.message))
  await page.goto(address().replace('127.0.0.1', PUBLIC))
  await page.evaluate(async (server) => {
    const { Viewing } = (globalThis as unknown as ClassicPage).Kelvoran
    const start = Viewing.Initializer as (options: object, done: () => void) => void
    await new Promise<void>((resolve) => start({ env: '' }, resolve))
    const ViewerClass = Viewing.Viewer3D as typeof Viewer3D
    const viewer = new ViewerClass(document.getElementById('building') as HTMLElement)
    Object.assign(globalThis, { viewer })
    if (viewer.start() !== 0) throw new Error('The viewer has not started.')
    // Both listeners are in place before `loadModel`, so neither event can be missed.
    const events = ['geometryLoaded', 'propertyDbLoaded'].map(
      (type) => new Promise((resolve) => viewer.addEventListener(type, resolve)),
    )
    viewer.loadModel(`${server}/models/house.vkt`, null)
    await Promise.all(events)
  }, address())

  const outcome = await page.evaluate(async () => {
    const { viewer } = globalThis as unknown as { viewer: Viewer3D }
    // The pause gives a change time to reach the queue, which could otherwise still look done from
    // the last picture. Then it waits frame by frame until drawing has finished.
    const drawn = async () => {
      await new Promise((resolve) => setTimeout(resolve, 100))
      while (!viewer.impl.modelQueue().isDone()) await new Promise(requestAnimationFrame)
      return viewer.getScreenShotBuffer()
    }
    const pictures = [await drawn()]
    // The part under this point is selected, hidden and isolated in turn, so it has to be visible
    // in the first picture.
    const part = viewer.clientToWorld(72, 120)?.dbId as number
    viewer.select(part)
    pictures.push(await drawn())
    viewer.hide(part)
    pictures.push(await drawn())
    viewer.isolate(part)
    pictures.push(await drawn())
    viewer.showAll()
    // A host page has no library with vectors.
    viewer.setCutPlanes([{ x: 0, y: 0, z: 1, w: 0 }])
    pictures.push(await drawn())
    viewer.setCutPlanes()
    viewer.explode(0.5)
    pictures.push(await drawn())
    // Saved at 0.5 and restored after the scale went back to 0, so the 0.5 expected at the end can
    // only come from `restoreState`.
    const state = viewer.getState()
    viewer.explode(0)
    const isRestored = viewer.restoreState(state, undefined, true)
    const sized = await new Promise((resolve) => viewer.getScreenShot(60, 40, resolve))
    // Six pictures were taken: as loaded, selected, hidden, isolated, cut and exploded. A size of
    // 6 means that each step changed the view.
    return { different: new Set(pictures).size, isRestored, scale: viewer.getExplodeScale(), sized }
  })
  expect(outcome).toEqual({
    different: 6,
    isRestored: true,
    scale: 0.5,
    sized: expect.stringMatching(/^blob:/),
  })
  expect(errors).toEqual([])
})

test('a manifest that names files on another server gives it neither token nor cookies', async () => {
  const page = await browser.newPage({ deviceScaleFactor: 0.25 })
  const errors: string[] = []
  // Refused or failed requests appear in the console and raise no `pageerror`.
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
  await page.goto(`${address()}/plain`)
  const show = (guid: string, headers: Record<string, string>) =>
    page.evaluate(
      async ({ guid, headers }) => {
        const { Viewing } = (globalThis as unknown as ClassicPage).Kelvoran
        const start = Viewing.Initializer as (options: object, done: () => void) => void
        await new Promise<void>((resolve) => start({ env: '' }, resolve))
        Object.assign(globalThis, { auth: true })
        // Set anew for each call, so the second one, with no headers, doesn't inherit the token.
        Viewing.HTTP_REQUEST_HEADERS = headers
        const application = new (Viewing.ViewingApplication as typeof ViewingApplication)('building')
        application.registerViewer('3D', Viewing.Viewer3D as typeof Viewer3D)
        await new Promise<void>((resolve) => application.loadDocument('/bubble.json', () => resolve()))
        // A failed selection rejects at once, rather than leaving the test waiting for an event
        // that won't come.
        await new Promise((resolve, reject) => {
          application.selectItemById(guid, undefined, reject)
          const viewer = application.getCurrentViewer() as Viewer3D
          viewer.addEventListener('propertyDbLoaded', resolve)
        })
        application.finish()
      },
      { guid, headers },
    )
  await show('office', { Authorization: 'Bearer T' })
  await show('plan', {})
  // Makes sure the foreign files were really fetched; without that, the check of the tokens would
  // prove nothing.
  expect(asked).toEqual(expect.arrayContaining(['/models/office/brick.png', '/models/officePlan/office.png']))
  // The token went to the manifest on the page's own host and nowhere else. A leak would add an
  // entry that begins with `localhost`.
  expect([...tokens]).toEqual([`${new URL(address()).host}/bubble.json`])
  // The server answers with `*`, which browsers refuse for cross-origin fetches with cookies, so
  // such a request would have left an error here.
  expect(errors).toEqual([])
})
