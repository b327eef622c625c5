import { writeFileSync } from 'node:fs'
import { chromium } from 'playwright'
import { findChromium } from './chromium.mjs'
import { drawIcon } from './cubePictures/draw'

/**
 * Draws the pictures that explain the turn of a cut plane again: `npx tsx tools/makeTurnPictures.ts`. They are kept in
 * `res/`. Each is as large as on the screen, so that no texel is lost.
 */

const picture = (side: number, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64" width="${side}" height="${side}" stroke-linejoin="round">${content}</svg>`

/** Dark below, white above: they are seen over models of any colour. */
const drawn = (path: string) =>
  `<g fill="none"><path d="${path}" stroke="#222" stroke-width="12"/><path d="${path}" stroke="#fff" stroke-width="6"/></g>`

const pictures = {
  /** A ring with a cross: where the line goes through about which the plane turns. */
  centerMarker_X: drawn('M32 8 A24 24 0 1 0 32.01 8 Z M15 15 L49 49 M49 15 L15 49'),
  /** A slim wedge that points at the middle of the turn. */
  cardinalPoint: '<path d="M14 3 H50 L32 61 Z" fill="#fff" stroke="#222" stroke-width="5"/>',
}

const browser = await chromium.launch({ executablePath: findChromium() })
try {
  const page = await browser.newPage()
  for (const [name, content] of Object.entries(pictures)) {
    const png = await page.evaluate(drawIcon, { side: 64, svg: picture(64, content) })
    writeFileSync(`res/textures/${name}.png`, Buffer.from(png, 'base64'))
  }
} finally {
  await browser.close()
}
