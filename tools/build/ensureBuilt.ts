import { execFileSync } from 'node:child_process'
import { changedAt, newestIn } from './changes'

const SOURCES = [
  'www',
  'viewer',
  'res',
  'tools/build',
  'package-lock.json',
  'vite.config.ts',
  'vite.viewer.config.ts',
]

/** Builds the app and the library unless the last build is newer than everything it was made from. */
export function ensureBuilt(): void {
  const built = Math.min(changedAt('dist/app/slip.html'), changedAt('dist/viewer'))
  if (built > Math.max(...SOURCES.map(newestIn))) return
  console.log('Building the app …')
  execFileSync('npm', ['run', '--silent', 'build'], { stdio: 'inherit' })
}
