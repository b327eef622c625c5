import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { chromium } from 'playwright'
import { findChromium } from './chromium.mjs'
import { ByteWriter } from './modelFiles/ByteWriter'
import { writeCubeHeader } from './modelFiles/logLuvCube'
import { appIcons } from './pictures/appIcons'
import { drawIcon, drawLabel } from './pictures/draw'
import { icons } from './pictures/icons'
import { FACES, labels } from './pictures/labels'

/**
 * Draws the pictures again that lie over a model, and the app's icons: `npx tsx tools/makePictures.ts`. They are kept in
 * `res/` and `www/`, because letters come out differently from machine to machine. Run it when a word has changed.
 */

/** Texels a side: a face is 60 CSS pixels wide on the screen. */
const LABEL_SIDE = 128

const browser = await chromium.launch({ executablePath: findChromium() })
try {
  const page = await browser.newPage()
  mkdirSync('res/textures', { recursive: true })
  const overModel = icons.map(({ name, ...icon }) => ({ file: `res/textures/${name}.png`, ...icon }))
  for (const { file, side, svg } of [...overModel, ...appIcons]) {
    const picture = await page.evaluate(drawIcon, { side, svg })
    writeFileSync(file, Buffer.from(picture, 'base64'))
  }
  for (const { language, font, words } of labels) {
    const file = new ByteWriter()
    writeCubeHeader(file, LABEL_SIDE, 1)
    for (const face of FACES) {
      const word = translated(language, face) ?? words[face]
      const texels = await page.evaluate(drawLabel, { side: LABEL_SIDE, word, font })
      if (!texels) throw new Error(`The font ${font.name} is missing: install ${font.debianPackage}.`)
      file.data(Buffer.from(texels, 'base64'))
    }
    const bytes = file.finish()
    mkdirSync(`res/locales/${language}`, { recursive: true })
    writeFileSync(`res/locales/${language}/CXcrossRGBA8small.dds`, bytes)
    if (language === 'en') writeFileSync('res/textures/CXcrossRGBA8small.dds', bytes)
  }
} finally {
  await browser.close()
}

/** From the texts of the language, where it has them. */
function translated(language: string, key: string): string | undefined {
  try {
    const table = JSON.parse(readFileSync(`res/locales/${language}/allstrings.json`, 'utf8'))
    return table[key]
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}
