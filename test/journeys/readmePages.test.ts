import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright'
import ts from 'typescript'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CHROMIUM_ARGS, findChromium } from '../../tools/chromium.mjs'

/** The pages that the README tells other people to write, just as it writes them. */
const readme = readFileSync('README.md', 'utf8')
const blocks = (language: string) =>
  Array.from(readme.matchAll(new RegExp(`^\`\`\`${language}\\n(.*?)^\`\`\``, 'gms')), ([, code]) => code)
const [classicPage] = blocks('html')
const [moduleCode] = blocks('ts')

/** What the README leaves to the reader's own page. */
const MODULE_PAGE = `<!doctype html><link rel="stylesheet" href="viewer/kelvoran-viewer.css">
<div id="building" style="height: 600px"></div><script type="module" src="page.js"></script>`
const START = `
import { GuiViewer3D, Initializer } from './viewer/kelvoran-viewer.mjs'
const viewer = new GuiViewer3D('building', { extensions: ['Notes'] })
Initializer({ env: 'Local' }, () => {
  if (viewer.start() === 0) viewer.loadModel('house.vkt')
})`

const FOLDERS = { '/viewer/': 'dist/viewer/', '/house': 'data/models/house' }
const TYPES: Record<string, string> = {
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
}

let server: Server
let browser: Browser
/** The module, as a bundler would leave it to the browser. */
let script = ''

beforeAll(async () => {
  server = createServer(({ url = '' }, response) => {
    const [path] = url.split('?')
    const type = TYPES[extname(path)] ?? 'text/html'
    response.setHeader('content-type', type)
    const own = { '/classic': classicPage, '/module': MODULE_PAGE, '/page.js': script }[path]
    const [start, folder] = Object.entries(FOLDERS).find(([start]) => path.startsWith(start)) ?? []
    if (own) response.end(own)
    else if (start && folder) response.end(readFileSync(path.replace(start, folder)))
    else response.writeHead(path === '/favicon.ico' ? 204 : 404).end()
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  browser = await chromium.launch({ executablePath: findChromium(), args: CHROMIUM_ARGS })
})

afterAll(async () => {
  await browser.close()
  server.close()
})

async function open(path: string): Promise<{ page: Page; errors: string[] }> {
  const page = await browser.newPage({ viewport: { width: 1000, height: 650 } })
  const errors: string[] = []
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

test('the page of a bundler compiles in strict mode, and has a button for its own panel', async () => {
  mkdirSync('data/readme', { recursive: true })
  const source = (moduleCode + START)
    .replaceAll('./viewer/', '../../viewer/host/')
    .replace(/^import '.*css'$/m, '')
  writeFileSync('data/readme/page.ts', source)
  const program = ts.createProgram(['data/readme/page.ts'], {
    strict: true,
    noEmit: true,
    noImplicitOverride: true,
    target: ts.ScriptTarget.ES2022,
    module: ts.ModuleKind.ESNext,
    moduleResolution: ts.ModuleResolutionKind.Bundler,
    types: [],
  })
  const faults = ts.getPreEmitDiagnostics(program)
  expect(faults.map(({ messageText }) => ts.flattenDiagnosticMessageText(messageText, '\n'))).toEqual([])

  const { outputText } = ts.transpileModule(source, { compilerOptions: { target: ts.ScriptTarget.ES2022 } })
  script = outputText.replaceAll('../../viewer/host/', './viewer/')
  const { page, errors } = await open('module')
  await showsHouse(page)
  await page.locator('#notes-button').click()
  const panel = page.locator('#notes')
  await expect.poll(() => panel.isVisible()).toBe(true)
  const [box, viewer] = [await panel.boundingBox(), await page.locator('#building').boundingBox()]
  expect(box?.y).toBeLessThan((viewer?.y ?? 0) + 100)
  // Keys are the viewer's once the pointer was over it.
  await page.mouse.move(500, 300)
  await page.keyboard.press('Escape')
  await expect.poll(() => panel.isVisible()).toBe(false)
  expect(errors).toEqual([])
})
