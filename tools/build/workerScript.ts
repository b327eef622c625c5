import type { Plugin } from 'vite'
import { buildClassicScript } from './classicScript.ts'

/** The name under which the viewer imports the text of its worker. */
const MODULE = 'virtual:worker-script'

/** The background worker as one classic script. */
export async function buildWorkerScript(): Promise<string> {
  return (await buildClassicScript('viewer/worker/main.ts', 'MainWorker')).code
}

/** Lets `viewer/loading/` import the worker as text, for pages that can't start it from an address. */
export function workerScript(): Plugin {
  let script: Promise<string> | undefined
  return {
    name: 'worker-script',
    resolveId: (id) => (id === MODULE ? `\0${MODULE}` : undefined),
    async load(id) {
      if (id !== `\0${MODULE}`) return
      script ??= buildWorkerScript()
      return `export default ${JSON.stringify(await script)}`
    },
    watchChange: () => {
      script = undefined
    },
  }
}
