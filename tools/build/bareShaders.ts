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
      return `export default ${JSON.stringify(bare(await readFile(file, 'utf8')))}`
    },
  }
}

function bare(shader: string): string {
  const lines = shader.split('\n').map((line) => line.trim())
  const code = lines.filter((line) => line !== '' && !line.startsWith('//')).join('\n')
  // Directives keep their lines, and their blanks, which tell a macro's arguments from its text.
  return `${code}\n`
    .split(/(^#(?:.*\\\n)*.*\n)/m)
    .map((part) => (part.startsWith('#') || part === '' ? part : `${tight(part)}\n`))
    .join('')
}

/** Nobody needs blanks beside these. "+" and "-" aren't among them: "a - -b" is no "a--b". */
function tight(code: string): string {
  return code
    .trim()
    .replace(/\s+/g, ' ')
    .replace(/ ?([=*/<>!&|?:,;(){}[\]]) ?/g, '$1')
}
