import { readFile } from 'node:fs/promises'
import type { Plugin } from 'vite'

/** Takes out of shaders what is there for their readers alone: they travel as texts, which no minifier touches. */
export function bareShaders(): Plugin {
  return {
    name: 'bare-shaders',
    apply: 'build',
    enforce: 'pre',
    async load(id) {
      const [file, query] = id.split('?')
      if (!file.endsWith('.glsl') || query !== 'raw') return
      const lines = (await readFile(file, 'utf8')).split('\n').map((line) => line.trim())
      const code = lines.filter((line) => line !== '' && !line.startsWith('//'))
      return `export default ${JSON.stringify(`${code.join('\n')}\n`)}`
    },
  }
}
