import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/** Puts files of the app at its base under their own names, where the phone's shell looks for them. */
export function asTheyAre(...names: string[]): Plugin {
  let root = ''
  return {
    name: 'as-they-are',
    apply: 'build',
    configResolved: (config) => {
      root = config.root
    },
    generateBundle() {
      for (const fileName of names) {
        this.emitFile({ type: 'asset', fileName, source: readFileSync(join(root, fileName)) })
      }
    },
  }
}
