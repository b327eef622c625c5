import type { MeshData } from '../../shared/meshData'
import type { PackFileReader } from './PackFileReader'
import { readLines } from './readLines'
import { readOpenCTM } from './readOpenCTM'

/** The mesh of an entry. Nothing when there is none that can be drawn; damaged data throws. */
export function readGeometry(pack: PackFileReader, entry: number): MeshData | undefined {
  const type = pack.seekToEntry(entry)
  if (type?.entryType === 'Kelvoran.CloudPlatform.OpenCTM') return readOpenCTM(pack.stream)
  if (type?.entryType === 'Kelvoran.CloudPlatform.Lines') return readLines(pack, type.version)
  return undefined
}
