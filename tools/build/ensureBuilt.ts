import { execSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { changedAt, newestIn } from './changes'

const SOURCES = [
  'www',
  'viewer',
  'demo',
  'res',
  'tools/build',
  'package-lock.json',
  'vite.config.ts',
  'vite.viewer.config.ts',
  'vite.demo.config.ts',
]

/** Stands there after a build for the stand-ins. Every other build empties the folder, and takes it away. */
const STAMP = 'dist/app/.for-stand-ins'

/**
 * Builds the app, the library and the demo page for the stand-ins, unless that was the last build and nothing has changed since.
 * The settings of real servers stay out: no test may write to them. Live reviews meet on the page's own server.
 */
export function ensureBuilt(): void {
  if (changedAt(STAMP) > Math.max(...SOURCES.map(newestIn))) return
  console.log('Building the app …')
  const others = Object.entries(process.env).filter(([name]) => !name.startsWith('VITE_'))
  const env = { ...Object.fromEntries(others), VITE_VIEWER_COLLABORATION_DEV: '/' }
  // By a shell, as Windows wants it for these two.
  execSync('npm run --silent build', { stdio: 'inherit', env })
  execSync('npx vite build --config vite.demo.config.ts --logLevel warn', { stdio: 'inherit', env })
  writeFileSync(STAMP, '')
}
