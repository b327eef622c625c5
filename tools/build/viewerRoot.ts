import { cpSync, existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import type { Plugin } from 'vite'
import { buildFlags } from '../../viewer/foundation/buildFlags.ts'
import { buildClassicScript } from './classicScript.ts'
import { buildWorkerScript } from './workerScript.ts'

/** Only those ask for it who talk to other viewers or to a controller. */
const SOCKET_CLIENT = 'jov_io.js'
const buildSocketClient = () => buildClassicScript('viewer/extensions/shared/jov_io.ts', 'SocketClient')

/** Puts what the viewer fetches at run time beside what was built, or serves it: its worker, the socket client and `res/`. */
export function viewerRoot(): Plugin {
  /** Nothing is built while pages are served. */
  let folder: string | undefined
  return {
    name: 'viewer-root',
    configResolved: ({ command, root, build }) => {
      if (command === 'build') folder = resolve(root, build.outDir)
    },
    configureServer({ middlewares }) {
      const scripts = new Map([
        [`/${buildFlags.JOV_WORKER_URL}`, buildWorkerScript],
        [`/${SOCKET_CLIENT}`, async () => (await buildSocketClient()).code],
      ])
      middlewares.use(async (request, response, next) => {
        const path = new URL(`http://pages${request.url}`).pathname
        const build = scripts.get(path)
        if (build) {
          response.setHeader('content-type', 'text/javascript')
          response.end(await build())
          return
        }
        if (path.startsWith('/res/') && existsSync(`.${path}`)) request.url = `/@fs${resolve(`.${path}`)}`
        next()
      })
    },
    async closeBundle() {
      if (!folder) return
      const worker = join(folder, buildFlags.JOV_WORKER_URL)
      mkdirSync(dirname(worker), { recursive: true })
      writeFileSync(worker, await buildWorkerScript())
      const { code, licences } = await buildSocketClient()
      writeFileSync(join(folder, SOCKET_CLIENT), code)
      writeFileSync(join(folder, 'jov_io.licenses.md'), licences)
      cpSync('res', join(folder, 'res'), { recursive: true })
    },
  }
}
