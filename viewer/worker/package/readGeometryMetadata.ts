import type { PackFileReader } from './PackFileReader'

/** What a package tells of its meshes before they arrive; fragments name the entry of theirs. */
export interface GeometryMetadata {
  length: number
  /** Triangles or segments. */
  primCounts: Uint16Array
  packIds: Int32Array
  entityIndexes: Int32Array
  /** -1 for none; absent when no mesh has a topology. */
  topoIndexes?: Int32Array
}

export function readGeometryMetadata(pack: PackFileReader): GeometryMetadata {
  const length = pack.getEntryCounts()
  const meshes: GeometryMetadata = {
    length,
    primCounts: new Uint16Array(length),
    packIds: new Int32Array(length),
    entityIndexes: new Int32Array(length),
  }
  const { stream } = pack
  for (let mesh = 0; mesh < length; mesh++) {
    const type = pack.seekToEntry(mesh)
    if (!type) throw new Error(`Geometry metadata ${mesh} is missing`)
    stream.getUint8() // the fragment type
    stream.getBytes(24) // the box in the mesh's own frame
    meshes.primCounts[mesh] = stream.getUint16()
    meshes.packIds[mesh] = pack.readPackId()
    meshes.entityIndexes[mesh] = pack.readVarint()
    if (type.version < 3) continue
    const topology = stream.getInt32()
    if (topology === -1) continue
    meshes.topoIndexes ??= new Int32Array(length).fill(-1)
    meshes.topoIndexes[mesh] = topology
  }
  return meshes
}
