import type { LightDefinition } from '../../shared/modelPackage'
import type { PackFileReader } from './PackFileReader'
import { readInstance } from './readInstance'

/**
 * The lights of a model, where their definitions put them: the transforms in the list don't move them. None
 * when one of the two files is missing.
 */
export function readLights(
  list: PackFileReader | undefined,
  definitions: PackFileReader | undefined,
): (LightDefinition | undefined)[] {
  if (!list || !definitions) return []
  return Array.from({ length: list.getEntryCounts() }, (_, entry) => {
    const instance = readInstance(list, entry)
    if (!instance) throw new Error(`Light ${entry} can't be read`)
    return readLightDefinition(definitions, instance.definition)
  })
}

function readLightDefinition(pack: PackFileReader, entry: number): LightDefinition | undefined {
  const type = pack.seekToEntry(entry)
  if (!type || type.version > 1) return undefined
  const { stream } = pack
  return {
    position: pack.readVector3f(),
    dir: pack.readVector3f(),
    r: stream.getFloat32(),
    g: stream.getFloat32(),
    b: stream.getFloat32(),
    intensity: stream.getFloat32(),
    spotAngle: stream.getFloat32(),
    size: stream.getFloat32(),
    type: stream.getUint8(),
  }
}
