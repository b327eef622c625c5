import type { JovMatrix4 } from '../../shared/JovMatrix4'
import type { Vector3Record } from '../../shared/vectors'
import type { PackFileReader } from './PackFileReader'

/** Where a camera or light definition stands in the model. */
interface InstanceEntry {
  /** Entry in the matching definitions file. */
  definition: number
  transform: JovMatrix4
  instanceNodePath?: string
}

/** An entry of the camera or light list. */
export function readInstance(
  pack: PackFileReader,
  entry: number,
  globalOffset?: Vector3Record,
): InstanceEntry | undefined {
  const type = pack.seekToEntry(entry)
  if (!type || type.version > 2) return undefined
  if (type.version > 1) pack.stream.getUint8() // whether it is visible; nobody asks
  return {
    definition: pack.stream.getUint32(),
    transform: pack.readTransform(globalOffset),
    instanceNodePath: pack.readPathID(),
  }
}
