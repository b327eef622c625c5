import { readdirSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import vue from '@vitejs/plugin-vue'
import { type BrowserContext, chromium, type Page } from 'playwright'
import { build } from 'vite'
import { afterAll, beforeAll, inject, test } from 'vitest'
import { CHROMIUM_ARGS, findChromium } from '../tools/chromium.mjs'
import type { Viewer3D } from '../viewer/core/Viewer3D'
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
    // Its work would fall into that of the pages.
    serviceWorkers: 'block',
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
  const { time, files, bytes, again } = await measure(`/${page}`)
  figure(`${page}: packed kB`, bytes / 1024, 90)
  figure(`${page}: files`, files, 16)
  figure(`${page}: kB of a later visit`, again / 1024, 1)
  figure(`${page}: time until mounted, relative to an empty page`, time / emptyPage)
})

test('the model page', async () => {
  const page = await phone.newPage()
  const asked: string[] = []
  phone.on('request', (request) => {
    // Workers start from a copy in memory.
    if (!request.url().startsWith('blob:')) asked.push(request.url())
  })
  await page.goto('/Model/index.html?modelid=1&modelname=x&modelpath=models/house.vkt')
  await page.waitForFunction(() => {
    const canvas = document.querySelector('canvas') as (HTMLCanvasElement & { viewer?: Viewer3D }) | null
    return canvas?.viewer?.model?.isLoadDone()
  })
  await page.waitForLoadState('networkidle')
  figure('a house: requests', asked.length, 30)
  figure('a house: requests for what is there already', asked.length - new Set(asked).size, 0)
  await page.close()
})

/** Milliseconds from navigation to the mounted page, its files already known to the browser, and their weight. */
async function measure(path: string): Promise<{ time: number; files: number; bytes: number; again: number }> {
  const page = await phone.newPage()
  await page.goto(path, { waitUntil: 'networkidle' })
  const { files, bytes } = await weigh(page)

  const times: number[] = []
  for (let run = 0; run < RUNS; run++) {
    await page.goto(path)
    times.push(await page.evaluate(() => performance.getEntriesByName('mounted')[0].startTime))
  }
  const { sent } = await weigh(page)
  await page.close()
  return { time: times.sort((a, b) => a - b)[RUNS >> 1], files, bytes, again: sent }
}

/** What the page is made of, without photos, records and the viewer that one page fetches ahead. */
function weigh(page: Page): Promise<{ files: number; bytes: number; sent: number }> {
  return page.evaluate(() => {
    const all = ['navigation', 'resource'].flatMap((type) => performance.getEntriesByType(type))
    const files = (all as PerformanceResourceTiming[]).filter(({ name }) =>
      /^(?!.*\/viewer-).*\.(html|js|css)$/.test(name),
    )
    const sum = (field: 'encodedBodySize' | 'transferSize') =>
      files.reduce((total, file) => total + file[field], 0)
    return { files: files.length, bytes: sum('encodedBodySize'), sent: sum('transferSize') }
  })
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
