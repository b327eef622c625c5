/*
 * Weighs the app's pages in a phone-sized Chromium and times how soon they mount, handing each
 * result to `figure`. One browser context, opened before the tests, serves them all, and its init
 * script leaves in each page the `mounted` mark that `measure` reads. The empty page is measured
 * in that same step, since its time is the divisor for the others. The model page is not timed:
 * its test counts requests.
 */
import { readdirSync } from 'node:fs'
import { type BrowserContext, chromium, type Page } from 'playwright'
import { afterAll, beforeAll, inject, test } from 'vitest'
import { CHROMIUM_ARGS, findChromium } from '../tools/chromium.mjs'
import type { Viewer3D } from '../viewer/core/Viewer3D'
import { figure, median } from './figure'
import { type PlainSite, servePage } from './fixtures/servePage'

const RUNS = 9

/** Every page of the app but those that hold the viewer. */
const pages = ['slip.html', ...readdirSync('www/view').map((file) => `view/${file}`)].filter((page) =>
  page.endsWith('.html'),
)

let phone: BrowserContext
let emptySite: PlainSite | undefined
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
  // Runs in each new document ahead of the page's own scripts, so the stored entries are there
  // when those start, and nothing can mount unobserved.
  await phone.addInitScript(() => {
    localStorage.setItem('myData', '{}')
    localStorage.setItem('item', '{}')
    // Watches the whole document, because `#app` does not exist yet at this point. It stops at the
    // first child, so a navigation has one mark.
    new MutationObserver((_, observer) => {
      if (!document.querySelector('#app')?.hasChildNodes()) return
      performance.mark('mounted')
      observer.disconnect()
    }).observe(document, { childList: true, subtree: true })
  })
  emptySite = await servePage('test/fixtures/emptyPage.ts')
  emptyPage = (await measure(emptySite.address)).time
})
afterAll(async () => {
  await phone.browser()?.close()
  emptySite?.close()
})

test.each(pages)('%s', async (page) => {
  const { time, files, bytes, again } = await measure(`/${page}`)
  figure(`${page}: packed kB`, bytes / 1024, 90)
  figure(`${page}: files`, files, 16)
  figure(`${page}: kB of a later visit`, again / 1024, 1)
  // A ratio, so that the machine's speed largely cancels out: 300 ms against 100 ms for the empty
  // page gives 3.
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
  // Twelve requests for ten different addresses would give 2.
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
    // The first visit above has filled the cache. `goto` resolves at the load event, and the mark
    // must exist by then: without it `[0]` is undefined and the run fails.
    await page.goto(path)
    times.push(await page.evaluate(() => performance.getEntriesByName('mounted')[0].startTime))
  }
  // The entries belong to the latest document alone, so this is the traffic of the last repeated
  // visit.
  const { sent } = await weigh(page)
  await page.close()
  return { time: median(times), files, bytes, again: sent }
}

/** What the page is made of, without photos, records and the viewer that one page fetches ahead. */
function weigh(page: Page): Promise<{ files: number; bytes: number; sent: number }> {
  return page.evaluate(() => {
    // The page's own HTML is a navigation entry and not among the resources.
    const all = ['navigation', 'resource'].flatMap((type) => performance.getEntriesByType(type))
    const files = (all as PerformanceResourceTiming[]).filter(({ name }) =>
      /^(?!.*\/viewer-).*\.(html|js|css)$/.test(name),
    )
    // `encodedBodySize` is the compressed size, also for a file from the cache, where
    // `transferSize` is 0.
    const sum = (field: 'encodedBodySize' | 'transferSize') =>
      files.reduce((total, file) => total + file[field], 0)
    return { files: files.length, bytes: sum('encodedBodySize'), sent: sum('transferSize') }
  })
}
