import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname } from 'node:path'
import type { Page } from 'playwright'
import ts from 'typescript'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Viewer3D } from '../../viewer/host/kelvoran-viewer.mjs'
import { openBrowser } from './phone'

/** The pages that the README tells other people to write, just as it writes them. */
const readme = readFileSync('README.md', 'utf8')
/**
 * The flag `m` lets `^` match at each line, and `s` lets the dot run across lines, so a match
 * reaches from the opening fence to the next line that begins with one. Of each language the first
 * block is used.
 */
const blocks = (language: string) =>
  Array.from(readme.matchAll(new RegExp(`^\`\`\`${language}\\n(.*?)^\`\`\``, 'gms')), ([, code]) => code)
const [classicPage] = blocks('html')
const [moduleCode] = blocks('ts')
/**
 * Takes the README's image policy from `img-src` up to the closing backtick.
 */
const [policy] = /img-src [^`]*/.exec(readme) ?? []

/** What the README leaves to the reader's own page. */
const MODULE_PAGE = `<!doctype html><link rel="stylesheet" href="viewer/kelvoran-viewer.css">
<div id="building" style="height: 400px"></div><script type="module" src="page.js"></script>`
/**
 * Goes behind the README's module in the last test, which also turns the `./viewer/` paths into
 * those of the sources, and back again for the browser.
 */
const START = `
import { GuiViewer3D, Initializer } from './viewer/kelvoran-viewer.mjs'
const viewer = new GuiViewer3D('building', { extensions: ['Notes'] })
Initializer({ env: 'Local' }, () => {
  if (viewer.start() === 0) viewer.loadModel('house.vkt')
})`

/**
 * The page styles names that the viewer's interface uses as well, such as `label`, so that a leak
 * in either direction changes a colour. The right box has no height of its own: the flex row
 * stretches it to the 300 pixels of the left one.
 */
const TWO_VIEWERS = `<!doctype html><link rel="stylesheet" href="viewer/kelvoran-viewer.css">
<style>header, label, .menuItem { color: #fff; background: #000 } .fps { color: #f00 }</style><p class="fps">Two</p>
<div style="display: flex"><div id="left" style="width: 300px; height: 300px"></div>
<div id="right" style="width: 300px"></div></div><script src="viewer/kelvoran-viewer.js"></script><script>
  const { GuiViewer3D, Initializer } = Kelvoran.Viewing
  const viewers = ['left', 'right'].map((id) => new GuiViewer3D(id))
  Initializer({ env: 'Local' }, () => {
    for (const viewer of viewers) if (viewer.start() === 0) viewer.loadModel('house.vkt')
  })
</script>`

/**
 * Replaces the start of a path: `/viewer/a.js` is read from `dist/viewer/a.js`, and `/house.vkt`
 * from `data/models/house.vkt`.
 */
const FOLDERS = { '/viewer/': 'dist/viewer/', '/house': 'data/models/house' }
const TOKEN = 'Bearer secret'
/** Paths that were asked for with the token. */
const withToken = new Set<string>()

const TYPES: Record<string, string> = {
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
}

let server: Server
/** The module, as a bundler would leave it to the browser. */
let script = ''

beforeAll(async () => {
  server = createServer(({ url = '', method, headers }, response) => {
    // Drops the private prefix and the query, so `/private/house.vkt?a=1` finds the same file as
    // `/house.vkt`. The checks below use the full address.
    const [path] = url.replace(PRIVATE, '/').split('?')
    response.setHeader('access-control-allow-origin', '*')
    response.setHeader('access-control-allow-headers', 'authorization')
    if (headers.authorization) withToken.add(url)
    // A browser asks with OPTIONS before it sends the token to another origin, and that question
    // carries no token. It has to be answered with 204 here, or the real request would not follow.
    if (method === 'OPTIONS' || (url.startsWith(PRIVATE) && headers.authorization !== TOKEN)) {
      response.writeHead(method === 'OPTIONS' ? 204 : 401).end()
      return
    }
    const type = TYPES[extname(path)] ?? 'text/html'
    response.setHeader('content-type', type)
    const own = pages()[path]
    if (path === '/elsewhere') response.setHeader('content-security-policy', strictPolicy())
    const [start, folder] = Object.entries(FOLDERS).find(([start]) => path.startsWith(start)) ?? []
    // The missing icon gets a 204, because a 404 would show up as an error in the console, where
    // the tests expect none.
    if (own) response.end(own)
    else if (start && folder) response.end(readFileSync(path.replace(start, folder)))
    else response.writeHead(path === '/favicon.ico' ? 204 : 404).end()
  })
  // Port 0 lets the system choose a free one.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
})

afterAll(() => {
  server.close()
})

/** Another server, as browsers see it. */
const elsewhere = () => `http://localhost:${(server.address() as AddressInfo).port}`
const PRIVATE = '/private/'

const pages = (): Record<string, string> => ({
  '/classic': classicPage,
  '/module': MODULE_PAGE,
  '/page.js': script,
  '/two': TWO_VIEWERS,
  '/elsewhere': classicPage
    .replaceAll('"viewer/', `"${elsewhere()}/viewer/`)
    .replace("env: 'Local'", "env: 'Production', accessToken: 'secret'")
    .replace('house.vkt', `${elsewhere()}${PRIVATE}house.vkt`),
})

const strictPolicy = () =>
  `default-src 'self' ${elsewhere()} 'unsafe-inline'; require-trusted-types-for 'script'; ${policy?.replace('data:', `data: ${elsewhere()}`)}`

async function open(path: string): Promise<{ page: Page; errors: string[] }> {
  const browser = await openBrowser()
  const page = await browser.newPage({ viewport: { width: 640, height: 400 } })
  const errors: string[] = []
  onTestFinished(() => page.close())
  // The listeners come before the page is opened, so that errors during loading count too.
  page.on('pageerror', ({ message }) => errors.push(message))
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`)
  return { page, errors }
}

/** By then the model browser knows its storeys. */
async function showsHouse(page: Page): Promise<void> {
  await page.locator('#toolbar-modelStructureTool').click()
  await page.getByText('屋顶').first().waitFor()
}

test('the page with a script tag shows a building with its interface', async () => {
  const { page, errors } = await open('classic')
  await showsHouse(page)
  expect(errors).toEqual([])
})

test('a strict page shows a building from another server, where the model alone gets its token', async () => {
  const { page, errors } = await open('elsewhere')
  await showsHouse(page)
  expect(errors).toEqual([])
  const asked = [...withToken]
  // The private paths alone may carry the token. The viewer's own files come from the same server
  // and must be fetched without it, while the loop below wants it on every kind of file that
  // belongs to the model.
  expect(asked.filter((url) => !url.startsWith(PRIVATE))).toEqual([])
  for (const part of [/house\.vkt/, /\.pf/, /\.json/, /\.(png|jpg|dds)/])
    expect(asked.some((url) => part.test(url))).toBe(true)
})

test('of two viewers the one in use gets the keys, and neither its styles nor the page’s reach the other', async () => {
  const { page, errors } = await open('two')
  // The camera's place as text with one decimal, so that two places can be compared and tiny
  // differences don't count.
  const eye = (place: string) =>
    page.evaluate((at) => {
      const canvas = document.querySelector<HTMLCanvasElement & { viewer: Viewer3D }>(`#${at} canvas`)
      const { x, y, z } = canvas?.viewer.getCamera().position ?? { x: 0, y: 0, z: 0 }
      return [x, y, z].map((number) => number.toFixed(1)).join()
    }, place)
  await page.locator('#right #toolbar-modelStructureTool').click()
  const row = page.locator('#right label').filter({ hasText: '屋顶' }).first()
  await row.waitFor()
  const [own, label] = [page.locator('p.fps'), row].map((place) =>
    place.evaluate((element) => [getComputedStyle(element).color, getComputedStyle(element).position]),
  )
  // The page's paragraph keeps its red and its position despite the viewer's styles, and the
  // viewer's label is not the white that the page gives to labels.
  expect([await own, await label]).toEqual([
    ['rgb(255, 0, 0)', 'static'],
    ['rgb(28, 43, 45)', 'static'],
  ])
  // The second click closes the model browser again, which could otherwise catch the wheel.
  await page.locator('#right #toolbar-modelStructureTool').click()
  const [left, home] = [await eye('left'), await eye('right')]
  // The left viewer is 300 pixels wide, so 450 is over the right one, which thereby gets the keys.
  await page.mouse.move(450, 200)
  const goAwayAndHome = async () => {
    await page.mouse.wheel(0, -300)
    await expect.poll(() => eye('right')).not.toBe(home)
    await page.keyboard.press('h')
    await expect.poll(() => eye('right')).toBe(home)
  }
  await goAwayAndHome()
  expect(await eye('left')).toBe(left)
  // With the left viewer ended, the right one must still react to wheel and keys. The name
  // `viewers` can be reached because the page declares it at the top of a classic script.
  await page.evaluate('viewers[0].finish()')
  await goAwayAndHome()
  expect(errors).toEqual([])
})

test('the page of a bundler compiles in strict mode, and has a button for its own panel', async () => {
  mkdirSync('data/readme', { recursive: true })
  // TypeScript checks against the sources of the viewer. The import of the styles goes, since a
  // browser can't load CSS that way and MODULE_PAGE links them itself.
  const source = (moduleCode + START)
    .replaceAll('./viewer/', '../../viewer/host/')
    .replace(/^import '.*css'$/m, '')
  writeFileSync('data/readme/page.ts', source)
  const program = ts.createProgram(['data/readme/page.ts'], {
    strict: true,
    noEmit: true,
    skipDefaultLibCheck: true,
    noImplicitOverride: true,
    target: ts.ScriptTarget.ES2022,
    module: ts.ModuleKind.ESNext,
    moduleResolution: ts.ModuleResolutionKind.Bundler,
    types: [],
  })
  const faults = ts.getPreEmitDiagnostics(program)
  expect(faults.map(({ messageText }) => ts.flattenDiagnosticMessageText(messageText, '\n'))).toEqual([])

  // This step just strips the types; the check was made above. The paths then lead back to the
  // built viewer, and `script` must be set before the page asks for it.
  const { outputText } = ts.transpileModule(source, { compilerOptions: { target: ts.ScriptTarget.ES2022 } })
  script = outputText.replaceAll('../../viewer/host/', './viewer/')
  const { page, errors } = await open('module')
  await showsHouse(page)
  await page.locator('#notes-button').click()
  const panel = page.locator('#notes')
  await expect.poll(() => panel.isVisible()).toBe(true)
  const [box, viewer] = [await panel.boundingBox(), await page.locator('#building').boundingBox()]
  // The panel has to open near the top of the viewer, less than 100 pixels below its upper edge.
  expect(box?.y).toBeLessThan((viewer?.y ?? 0) + 100)
  // Keys are the viewer's once the pointer was over it.
  await page.mouse.move(300, 300)
  await page.keyboard.press('Escape')
  await expect.poll(() => panel.isVisible()).toBe(false)
  expect(errors).toEqual([])
})
