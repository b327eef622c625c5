import { createHash } from 'node:crypto'
import { cpSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { Plugin } from 'vite'

const SOURCE = 'res'

/**
 * Puts what the app's viewer fetches at run time into a folder that is named by its content, like the scripts: a page
 * that is open finds its own files also when the next build is there.
 */
export function viewerResources(): Plugin {
  const root = `assets/${digestOf(SOURCE)}/`
  let folder = ''
  return {
    name: 'viewer-resources',
    apply: 'build',
    config: ({ base = '/' }) => ({ define: { 'import.meta.env.VIEWER_ROOT': JSON.stringify(base + root) } }),
    configResolved: ({ root: pages, build }) => {
      folder = resolve(pages, build.outDir, root)
    },
    closeBundle: () => cpSync(SOURCE, join(folder, SOURCE), { recursive: true }),
  }
}

function digestOf(folder: string): string {
  const digest = createHash('sha256')
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' }).sort()) {
    const file = join(folder, name)
    if (statSync(file).isFile()) digest.update(name).update(readFileSync(file))
  }
  return digest.digest('hex').slice(0, 8)
}
