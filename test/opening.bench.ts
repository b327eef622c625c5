import { type BrowserContext, chromium, type Page } from 'playwright'
import { afterAll, afterEach, beforeAll, inject, test } from 'vitest'
import { house } from '../tools/buildings/house/house'
import { CHROMIUM_ARGS, findChromium } from '../tools/chromium.mjs'
import type { Viewer3D } from '../viewer/core/Viewer3D'
import { figure, median } from './figure'
import { plainBuilding } from './fixtures/plainBuilding'
import { type PlainSite, servePage } from './fixtures/servePage'

/**
 * The model page beside one that has nothing but the 3D library and the same meshes, by turns. A GPU in software takes
 * its time for each pixel, so that much of ours is light from all sides and occlusion, which the other doesn't have.
 */

const OURS = `${inject('site')}/Model/index.html?modelid=1&modelname=x&modelpath=models/house.vkt`

let plain: PlainSite
const phones: BrowserContext[] = []

beforeAll(async () => {
  const { building, numbers } = plainBuilding(house())
  const files = { 'building.json': JSON.stringify(building), 'building.bin': numbers }
  plain = await servePage('test/fixtures/plainPage.ts', files)
})
afterEach(async () => {
  for (const phone of phones.splice(0)) await phone.browser()?.close()
})
afterAll(() => plain.close())

test('a house, until all of it is on the screen', async () => {
  const times: [number[], number[]] = [[], []]
  for (let run = 0; run < 7; run++) {
    for (const [i, address] of [OURS, plain.address].entries()) {
      const page = await openWhole(address)
      times[i].push(await page.evaluate(() => performance.getEntriesByName('whole')[0].startTime))
      await page.context().browser()?.close()
    }
  }
  figure('a house is whole, ours ÷ plain', median(times[0]) / median(times[1]), 5)
})

test('a picture of the house without effects', async () => {
  const pages = [await openWhole(OURS), await openWhole(plain.address)]
  await pages[0].evaluate(() => {
    const { viewer } = document.querySelector('canvas') as HTMLCanvasElement & { viewer: Viewer3D }
    const { impl, navigation } = viewer
    viewer.setQualityLevel(false, false)
    viewer.setGroundShadow(false)
    const draw = (angle: number) => {
      const { position, target, worldup } = viewer.getCamera()
      navigation.setPosition(position.clone().sub(target).applyAxisAngle(worldup, angle).add(target))
      impl.syncCamera()
      impl.loop.tick(performance.now())
      const { context: gl } = impl.glrenderer()
      gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
    }
    Object.assign(globalThis, { draw })
  })
  const times: [number[], number[]] = [[], []]
  for (let run = 0; run < 20; run++) {
    for (const [i, page] of pages.entries()) times[i].push(await page.evaluate(timeOfPictures))
  }
  figure('a picture without effects, ours ÷ plain', median(times[0]) / median(times[1]), 2.5)
})

/** In a browser of its own: one that has drawn before knows the programs. */
async function openWhole(address: string): Promise<Page> {
  const browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_ARGS })
  const phone = await browser.newContext({ viewport: { width: 375, height: 700 }, serviceWorkers: 'block' })
  phones.push(phone)
  await phone.addInitScript(markWhole)
  const page = await phone.newPage()
  await page.goto(address)
  await page.waitForFunction(() => performance.getEntriesByName('whole').length > 0)
  return page
}

/** Tells when the viewer's first picture with all meshes and occlusion has come from the GPU. The plain page does so itself. */
function markWhole(): void {
  const look = () => {
    const canvas = document.querySelector('canvas') as (HTMLCanvasElement & { viewer?: Viewer3D }) | null
    const impl = canvas?.viewer?.impl
    if (!impl) {
      requestAnimationFrame(look)
      return
    }
    const context = impl.renderer()
    const { composeFinalFrame } = context
    context.composeFinalFrame = (...given) => {
      composeFinalFrame.apply(context, given)
      if (!impl.model?.isLoadDone() || !impl.modelQueue().isDone()) return
      const { context: gl } = impl.glrenderer()
      gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
      performance.mark('whole')
      context.composeFinalFrame = composeFinalFrame
    }
  }
  requestAnimationFrame(look)
}

/** Milliseconds for one, of ten. */
function timeOfPictures(): number {
  const { draw } = globalThis as unknown as { draw(angle: number): void }
  const start = performance.now()
  for (let i = 0; i < 10; i++) draw(0.05)
  return (performance.now() - start) / 10
}
