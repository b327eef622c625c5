import { readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { type Browser, chromium } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CHROMIUM_ARGS, findChromium } from '../../tools/chromium.mjs'

/** A host page of somebody else, with the viewer as a classic script and some variables of its own. */
const PAGE = `<!doctype html><link rel="icon" href="data:,">
<script>var ENABLE_TRACE = false, auth = 'own'</script>
<script src="/lib/kelvoran-viewer.js?v=v2.5"></script>`

const asked: string[] = []
const server = createServer(({ url = '' }, response) => {
  asked.push(url)
  if (url === '/') response.setHeader('content-type', 'text/html').end(PAGE)
  else if (url.startsWith('/lib/kelvoran-viewer.js')) {
    response.setHeader('content-type', 'text/javascript').end(readFileSync('dist/viewer/kelvoran-viewer.js'))
  } else response.writeHead(404).end()
})
let browser: Browser

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_ARGS })
})

afterAll(async () => {
  await browser.close()
  server.close()
})

interface ClassicPage {
  Kelvoran: { Viewing: Record<string, unknown> & { Private: Record<string, unknown> } }
  JOV_RESOURCE_ROOT: string
  auth: unknown
}

test('a classic page starts the viewer on its own machine, and asks for nothing but texts', async () => {
  const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const page = await browser.newPage({ locale: 'de-AT' })
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(error.message))
  await page.goto(site)
  asked.length = 0

  const outcome = await page.evaluate(async () => {
    const host = globalThis as unknown as ClassicPage
    const { Viewing } = host.Kelvoran
    const start = Viewing.Initializer as (options: object, done: () => void) => void
    let calls = 0
    start({ env: '' }, () => calls++)
    const callsAtOnce = calls
    await new Promise((resolve) => setTimeout(resolve, 500))
    const { env, logger, getResourceUrl } = Viewing.Private
    const root = host.JOV_RESOURCE_ROOT
    host.JOV_RESOURCE_ROOT = '/mine/'
    const resource = (getResourceUrl as (path: string) => string)('a.png')
    const names = Object.keys(Viewing)
    return { callsAtOnce, calls, env, hasLogger: Boolean(logger), root, resource, auth: host.auth, names }
  })

  expect(outcome).toEqual({
    callsAtOnce: 0,
    calls: 1,
    env: 'Local',
    hasLogger: true,
    root: `${site}/lib/`,
    resource: '/mine/a.png?v=v2.5',
    auth: 'own',
    names: expect.arrayContaining([
      'EventDispatcher',
      'KeyCode',
      'theHotkeyManager',
      'GEOMETRY_LOADED_EVENT',
      'Extensions',
      'UI',
    ]),
  })
  expect(asked).toEqual(['/lib/res/locales/de/allstrings.json?v=v2.5'])
  expect(errors).toEqual([])
})
