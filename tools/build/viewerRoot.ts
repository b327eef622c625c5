import { cpSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Plugin } from 'vite'
import { buildFlags } from '../../viewer/foundation/buildFlags.ts'
import { buildWorkerScript } from './workerScript.ts'

/** Puts what the viewer fetches at run time beside what was built: its worker and `res/`. */
export function viewerRoot(): Plugin {
  let folder = ''
  return {
    name: 'viewer-root',
    apply: 'build',
    configResolved: (config) => {
      folder = join(config.root, config.build.outDir)
    },
    async closeBundle() {
      const worker = join(folder, buildFlags.JOV_WORKER_URL)
      mkdirSync(dirname(worker), { recursive: true })
      writeFileSync(worker, await buildWorkerScript())
      cpSync('res', join(folder, 'res'), { recursive: true })
    },
  }
}
