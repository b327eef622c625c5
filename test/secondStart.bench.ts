import { type BrowserContext, chromium } from 'playwright'
import { inject, test } from 'vitest'
import { CHROMIUM_ARGS, findChromium } from '../tools/chromium.mjs'
import { figure } from './figure'
import { Front } from './fixtures/Front'

const RUNS = 9

/** Milliseconds to the first answer on 4G: one way and back takes 150, and a new connection does that almost four times. */
const LATENCY = 560
/** How many times slower than this machine a phone is. */
const SLOWNESS = 4

test('the second start of the app on 4G', async () => {
  const front = new Front(inject('site'))
  await front.open()
  const phoneThat = async (serviceWorkers: 'allow' | 'block') => {
    // Has a folder, as on a phone: there browsers keep scripts in the form in which they run them.
    const phone = await chromium.launchPersistentContext('', {
      executablePath: findChromium(),
      args: CHROMIUM_ARGS,
      baseURL: front.address,
      viewport: { width: 375, height: 700 },
      isMobile: true,
      serviceWorkers,
    })
    await phone.addInitScript(() => {
      localStorage.setItem('myData', '{}')
      localStorage.setItem('item', '{}')
    })
    return phone
  }
  const keeps = await phoneThat('allow')
  const asks = await phoneThat('block')
  const first = await keeps.newPage()
  await first.goto('/slip.html')
  await first.evaluate(() => navigator.serviceWorker.ready)
  await first.close()
  await start(asks)

  front.latency = LATENCY
  const kept: number[] = []
  const asked: number[] = []
  for (let run = 0; run < RUNS; run++) {
    kept.push(await start(keeps))
    asked.push(await start(asks))
  }
  await Promise.all([keeps.close(), asks.close()])
  front.close()
  // What the machine does besides only ever adds.
  const ratio = Math.min(...kept) / Math.min(...asked)
  figure('second start on 4G, relative to one that asks for the page', ratio, 0.5)
})

/** Milliseconds until the home page shows. */
async function start(phone: BrowserContext): Promise<number> {
  const page = await phone.newPage()
  const session = await phone.newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWNESS })
  await page.goto('/slip.html')
  const time = await page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        new PerformanceObserver((list) => {
          for (const { name, startTime } of list.getEntries()) {
            if (name === 'first-contentful-paint') resolve(startTime)
          }
        }).observe({ type: 'paint', buffered: true })
      }),
  )
  await page.close()
  return time
}
