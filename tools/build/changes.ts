import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

/** When a file, or the newest file of a folder, last changed. */
export function newestIn(path: string): number {
  const entries = path.includes('.') ? [] : readdirSync(path, { recursive: true, encoding: 'utf8' })
  return Math.max(changedAt(path), ...entries.map((entry) => changedAt(join(path, entry))))
}

/** 0 when there is no such file. */
export function changedAt(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0
}
