import type { MeshData } from '../../shared/meshData'
import { LINES, OPEN_CTM, type PackFileReader } from './PackFileReader'
import { readLines } from './readLines'
import { readOpenCTM } from './readOpenCTM'

/** The mesh of an entry. Nothing when there is none that can be drawn; damaged data throws. */
export function readGeometry(pack: PackFileReader, entry: number): MeshData | undefined {
  const type = pack.seekToEntry(entry)
  if (type?.entryType === OPEN_CTM) return readOpenCTM(pack.stream)
  if (type?.entryType === LINES) return readLines(pack, type.version)
  return undefined
}
