import { renameSync, writeFileSync } from 'node:fs'

/** Leaves either the old file or the whole new one, whenever the process ends. */
export function writeWhole(file: string, content: string | Uint8Array): void {
  const unfinished = `${file}.${process.pid}`
  writeFileSync(unfinished, content, { flush: true })
  renameSync(unfinished, file)
}
