import { existsSync, readFileSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { isRunning } from './processes'
import { writeWhole } from './writeWhole'

/**
 * The servers that use a data folder write their address into it: two of them would overwrite each other's records.
 * A file that killed servers have left counts for nothing.
 */
const fileIn = (folder: string) => join(folder, 'server.json')

interface User {
  pid: number
  port: number
}

export async function requireUnused(folder: string): Promise<void> {
  const file = fileIn(folder)
  if (!existsSync(file)) return
  const { pid, port }: User = JSON.parse(readFileSync(file, 'utf8'))
  // Another program may have got the old number, or the old port.
  if (isRunning(pid) && (await isListening(port))) {
    throw new Error(`${folder} is already in use, by the servers at http://127.0.0.1:${port}`)
  }
}

/** Answers what to call when the folder is free again. */
export function useFolder(folder: string, port: number): () => void {
  const user: User = { pid: process.pid, port }
  writeWhole(fileIn(folder), JSON.stringify(user))
  return () => rmSync(fileIn(folder), { force: true })
}

function isListening(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1')
    socket.once('connect', () => resolve(true)).once('error', () => resolve(false))
    socket.once('connect', () => socket.destroy())
  })
}
