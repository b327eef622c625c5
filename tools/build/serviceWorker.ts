import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Plugin } from 'vite'
import app from '../../www/manifest.json' with { type: 'json' }
import { buildClassicScript } from './classicScript.ts'

const WORKER = 'serviceWorker.js'

/** What the phone keeps: the pages with their parts, and what every building needs besides its own files. */
const PAGES = /^(.*\.html|assets\/(?!viewer-)[^/]*\.\w+|icon\.png)$/
const VIEWER =
  /^assets\/(viewer-.*|\w+\/res\/(environments\/SharpHighlights_.*|locales\/zh-HANS\/allstrings.json))$/

/** Errors of a script that doesn't even begin. `startPage` tells of all others. */
const TELL_FAILURE =
  "source.includes('/assets/')&&navigator.serviceWorker?.controller?.postMessage({failed:document.scripts[0].src})"

/** Builds the worker that keeps the app on the phone. A server of sources has one that removes it. */
export function serviceWorker(): Plugin {
  let root = ''
  /** Nothing is built while pages are served. */
  let folder: string | undefined
  let isWritten = false
  return {
    name: 'service-worker',
    configResolved: ({ command, root: pages, build }) => {
      root = pages
      if (command === 'build') folder = resolve(root, build.outDir)
    },
    configureServer({ middlewares }) {
      middlewares.use(`/${WORKER}`, async (_, response) => {
        response.setHeader('content-type', 'text/javascript')
        response.end((await buildClassicScript(join(root, 'serviceWorker/forgetApp.ts'), 'ForgetApp')).code)
      })
    },
    transformIndexHtml: {
      order: 'post',
      handler: (page) => (folder ? page.replace('<body>', `<body onerror="${TELL_FAILURE}">`) : page),
    },
    writeBundle() {
      isWritten = true
    },
    closeBundle: {
      // By then the folder is complete, or the build has failed and tells why.
      order: 'post',
      sequential: true,
      async handler() {
        if (!folder || !isWritten) return
        const { code } = await buildClassicScript(join(root, 'serviceWorker/keepApp.ts'), 'KeepApp')
        // The launch page asks for the worker of its own build.
        const start = join(folder, app.launch_path)
        const name = createHash('sha256')
          .update(JSON.stringify(listFiles(folder)))
          .digest('hex')
          .slice(0, 8)
        writeFileSync(start, readFileSync(start, 'utf8').replace('<body', `<body data-build="${name}"`))
        const build = { name, start: app.launch_path, ...listFiles(folder) }
        // In braces, so that browsers refuse a script that was cut on its way.
        writeFileSync(join(folder, WORKER), `{const BUILD = ${JSON.stringify(build)};\n${code}}\n`)
      },
    },
  }
}

function listFiles(folder: string) {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map((file) => file.replaceAll('\\', '/'))
    .sort()
  const digestsOf = (kind: RegExp) =>
    Object.fromEntries(
      files.filter((file) => kind.test(file)).map((file) => [file, digest(readFileSync(join(folder, file)))]),
    )
  return { pages: digestsOf(PAGES), viewer: digestsOf(VIEWER) }
}

const digest = (content: string | Buffer) => `sha256-${createHash('sha256').update(content).digest('base64')}`
