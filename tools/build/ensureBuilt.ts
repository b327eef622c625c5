import { execFileSync } from 'node:child_process'
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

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

function newestIn(path: string): number {
  const entries = path.includes('.') ? [] : readdirSync(path, { recursive: true, encoding: 'utf8' })
  return Math.max(changedAt(path), ...entries.map((entry) => changedAt(join(path, entry))))
}

function changedAt(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0
}
