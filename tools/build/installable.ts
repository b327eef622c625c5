import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Plugin } from 'vite'
import { buildClassicScript } from './classicScript.ts'

const MANIFEST = 'app.webmanifest'
const WORKER = 'serviceWorker.js'

const ICONS = [
  { src: 'icon-192.png', sizes: '192x192' },
  { src: 'icon-512.png', sizes: '512x512' },
  // Phones cut this one into the shape that all their icons have.
  { src: 'icon-maskable.png', sizes: '512x512', purpose: 'maskable' },
]
const APPLE_ICON = 'icon-apple.png'

/** What the phone keeps: the pages with their parts, and what every building needs besides its own files. */
const PAGES = /^(.*\.html|assets\/(?!viewer-).*|icon\.png)$/
const VIEWER =
  /^(assets\/viewer-.*|res\/environments\/SharpHighlights_.*|res\/locales\/zh-HANS\/allstrings.json)$/

/** Lets browsers install the app: with a manifest, its icons, and a worker that keeps the app on the phone. */
export function installable(): Plugin {
  let root = ''
  let folder = ''
  let isServed = false
  return {
    name: 'installable',
    configResolved: (config) => {
      root = config.root
      folder = resolve(root, config.build.outDir)
      isServed = config.command === 'serve'
    },
    configureServer({ middlewares }) {
      middlewares.use(`/${WORKER}`, async (_, response) => {
        response.setHeader('content-type', 'text/javascript')
        response.end((await buildClassicScript(join(root, 'serviceWorker/forgetApp.ts'), 'ForgetApp')).code)
      })
    },
    transformIndexHtml: () =>
      isServed
        ? []
        : [
            { tag: 'link', attrs: { rel: 'manifest', href: `/${MANIFEST}` }, injectTo: 'head' },
            { tag: 'link', attrs: { rel: 'apple-touch-icon', href: `/${APPLE_ICON}` }, injectTo: 'head' },
            // Every page begins with its header, and the status bar takes that one's colour.
            {
              tag: 'meta',
              attrs: { name: 'theme-color', content: webManifest(root).theme_color },
              injectTo: 'head',
            },
          ],
    generateBundle() {
      this.emitFile({ type: 'asset', fileName: MANIFEST, source: JSON.stringify(webManifest(root)) })
      for (const fileName of [...ICONS.map(({ src }) => src), APPLE_ICON]) {
        this.emitFile({ type: 'asset', fileName, source: readFileSync(join(root, fileName)) })
      }
    },
    closeBundle: {
      // By then the folder is complete.
      order: 'post',
      sequential: true,
      async handler() {
        if (isServed) return
        const { code } = await buildClassicScript(join(root, 'serviceWorker/keepApp.ts'), 'KeepApp')
        const build = { start: `/${readManifest(root).launch_path}`, ...listFiles(folder) }
        writeFileSync(join(folder, WORKER), `const BUILD = ${JSON.stringify(build)};\n${code}`)
      },
    },
  }
}

const readManifest = (root: string) => JSON.parse(readFileSync(join(root, 'manifest.json'), 'utf8'))

/** What the phone's own runtime reads, in the words of browsers. */
function webManifest(root: string) {
  const app = readManifest(root)
  const styles = readFileSync(join(root, 'shared/app.css'), 'utf8')
  const colour = (name: string) => new RegExp(`--${name}: (#\\w+)`).exec(styles)?.[1]
  return {
    id: app.id,
    name: app.name,
    description: app.description,
    lang: 'zh-CN',
    start_url: app.launch_path,
    display: 'standalone',
    orientation: app.screenOrientation[0],
    theme_color: colour('paper'),
    background_color: colour('ground'),
    icons: ICONS,
  }
}

function listFiles(folder: string) {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map((file) => file.replaceAll('\\', '/'))
    .sort()
  const digestsOf = (kind: RegExp) =>
    Object.fromEntries(
      files
        .filter((file) => kind.test(file))
        .map((file) => [`/${file}`, digest(readFileSync(join(folder, file)))]),
    )
  const kept = { pages: digestsOf(PAGES), viewer: digestsOf(VIEWER) }
  return { name: digest(JSON.stringify(kept)), ...kept }
}

const digest = (content: string | Buffer) => `sha256-${createHash('sha256').update(content).digest('base64')}`
