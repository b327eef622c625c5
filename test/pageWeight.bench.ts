import { readdirSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { gzipSync } from 'node:zlib'
import vue from '@vitejs/plugin-vue'
import { type BrowserContext, chromium, type Response } from 'playwright'
import { build } from 'vite'
import { afterAll, beforeAll, inject, test } from 'vitest'
import { CHROMIUM_ARGS, findChromium } from '../tools/chromium.mjs'
import { figure } from './figure'

const RUNS = 9

/** Every page of the app but those that hold the viewer. */
const pages = ['slip.html', ...readdirSync('www/view').map((file) => `view/${file}`)].filter((page) =>
  page.endsWith('.html'),
)

let phone: BrowserContext
let emptyServer: Server | undefined
let emptyPage: number

beforeAll(async () => {
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_ARGS })
  phone = await browser.newContext({
    baseURL: inject('site'),
    viewport: { width: 375, height: 700 },
    isMobile: true,
  })
  await phone.addInitScript(() => {
    localStorage.setItem('myData', '{}')
    localStorage.setItem('item', '{}')
    new MutationObserver((_, observer) => {
      if (!document.querySelector('#app')?.hasChildNodes()) return
      performance.mark('mounted')
      observer.disconnect()
    }).observe(document, { childList: true, subtree: true })
  })
  emptyPage = (await measure(await serveEmptyPage())).time
})
afterAll(async () => {
  await phone.browser()?.close()
  emptyServer?.close()
})

test.each(pages)('%s', async (page) => {
  const { time, bytes } = await measure(`/${page}`)
  figure(`${page}: compressed kB`, bytes / 1024, 90)
  figure(`${page}: time until mounted, relative to an empty page`, time / emptyPage)
})

/** Milliseconds from navigation to the mounted page, its files already known to the browser, and their bytes. */
async function measure(path: string): Promise<{ time: number; bytes: number }> {
  const page = await phone.newPage()
  const files = new Map<string, Response>()
  page.on('response', (response) => {
    const { pathname } = new URL(response.url())
    if (/\.(html|js|css)$/.test(pathname)) files.set(pathname, response)
  })
  await page.goto(path, { waitUntil: 'networkidle' })
  const sizes = await Promise.all([...files.values()].map(async (file) => gzipSync(await file.body()).length))

  const times: number[] = []
  for (let run = 0; run < RUNS; run++) {
    await page.goto(path)
    times.push(await page.evaluate(() => performance.getEntriesByName('mounted')[0].startTime))
  }
  await page.close()
  return { time: times.sort((a, b) => a - b)[RUNS >> 1], bytes: sizes.reduce((sum, size) => sum + size, 0) }
}

/** Serves a page that starts like all others and shows nothing. */
async function serveEmptyPage(): Promise<string> {
  const entry = 'virtual:empty-page'
  const result = (await build({
    configFile: false,
    logLevel: 'warn',
    plugins: [
      vue(),
      {
        name: entry,
        resolveId: (id) => (id === entry ? `\0${entry}` : undefined),
        load: (id) =>
          id === `\0${entry}`
            ? `import { startPage } from '${process.cwd()}/www/shared/startPage'
               import { h } from 'vue'
               startPage({ render: () => h('div') })`
            : undefined,
      },
    ],
    build: { write: false, rolldownOptions: { input: entry } },
  })) as { output: { type: string; code?: string }[] }
  const script = result.output.find((file) => file.type === 'chunk')?.code
  emptyServer = createServer(({ url }, response) => {
    const isScript = url === '/empty.js'
    response.writeHead(200, {
      'content-type': isScript ? 'text/javascript' : 'text/html',
      'cache-control': isScript ? 'max-age=3600, immutable' : 'no-cache',
    })
    response.end(
      isScript
        ? script
        : '<!doctype html><div id="app"></div><script type="module" src="/empty.js"></script>',
    )
  })
  await new Promise<void>((resolve) => emptyServer?.listen(0, '127.0.0.1', resolve))
  return `http://127.0.0.1:${(emptyServer.address() as AddressInfo).port}/`
}
