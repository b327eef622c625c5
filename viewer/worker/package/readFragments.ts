import type { FragList } from '../../shared/fragments'
import { JovBox3 } from '../../shared/JovBox3'
import type { Vector3Record } from '../../shared/vectors'
import type { PackFileReader } from './PackFileReader'
import type { GeometryMetadata } from './readGeometryMetadata'

const NEWEST_VERSION = 5

type Columns = Omit<FragList, 'mesh2frag'>

/** Names also the columns that a package lacks: whoever copies some fragments forgets none. */
export type FragmentColumns = { [Name in keyof Required<Columns>]: Columns[Name] }

/**
 * The fragment list of a package. From version 3 on a fragment names its mesh by an entry of the geometry
 * metadata, before that by pack and entry. Boxes are moved by the offset first and then by the placement.
 */
export function readFragments(
  pack: PackFileReader,
  meshes: GeometryMetadata | undefined,
  globalOffset: Vector3Record,
  placement?: { elements: ArrayLike<number> },
): FragmentColumns {
  const length = pack.getEntryCounts()
  const fragments: FragmentColumns = {
    length,
    numLoaded: 0,
    boxes: new Float32Array(length * 6),
    transforms: new Float32Array(length * 12),
    materials: new Int32Array(length),
    packIds: new Int32Array(length),
    entityIndexes: new Int32Array(length),
    fragId2dbId: new Int32Array(length),
    polygonCounts: meshes && new Int32Array(length),
    topoIndexes: meshes?.topoIndexes && new Int32Array(length).fill(-1),
  }
  const { boxes, transforms, materials, packIds, entityIndexes, fragId2dbId } = fragments
  const box = new JovBox3()

  for (let fragment = 0; fragment < length; fragment++) {
    const version = pack.seekToEntry(fragment)?.version
    if (!version || version > NEWEST_VERSION) throw new Error(`Fragment ${fragment} can't be read`)
    if (version > 4) pack.stream.getUint8() // whether it is visible; nobody asks
    materials[fragment] = pack.readVarint()
    if (version > 2) {
      useMesh(fragments, fragment, meshes, pack.readVarint())
    } else {
      packIds[fragment] = pack.readPackId()
      entityIndexes[fragment] = pack.readVarint()
    }

    const translation = fragment * 12 + 9
    pack.readCompactTransform(transforms, fragment * 12, globalOffset)
    // From version 4 on boxes stand about the fragment's place, before that in the model.
    if (version > 3) {
      readMovedBox(
        pack,
        boxes,
        fragment * 6,
        transforms[translation],
        transforms[translation + 1],
        transforms[translation + 2],
      )
    } else {
      readMovedBox(pack, boxes, fragment * 6, -globalOffset.x, -globalOffset.y, -globalOffset.z)
    }
    if (placement) {
      box.setFromArray(boxes, fragment * 6).applyMatrix4(placement)
      box.copyToArray(boxes, fragment * 6)
    }
    if (version > 1) fragId2dbId[fragment] = pack.readVarint()
    pack.endEntry()
  }
  return fragments
}

function useMesh(
  fragments: FragmentColumns,
  fragment: number,
  meshes: GeometryMetadata | undefined,
  mesh: number,
): void {
  if (!meshes || mesh < 0 || mesh >= meshes.length) throw new Error(`Fragment ${fragment} has no mesh`)
  fragments.packIds[fragment] = meshes.packIds[mesh]
  fragments.entityIndexes[fragment] = meshes.entityIndexes[mesh]
  if (fragments.polygonCounts) fragments.polygonCounts[fragment] = meshes.primCounts[mesh]
  if (fragments.topoIndexes && meshes.topoIndexes) fragments.topoIndexes[fragment] = meshes.topoIndexes[mesh]
}

function readMovedBox(
  { stream }: PackFileReader,
  boxes: Float32Array,
  at: number,
  x: number,
  y: number,
  z: number,
) {
  for (let corner = at; corner < at + 6; corner += 3) {
    boxes[corner] = stream.getFloat32() + x
    boxes[corner + 1] = stream.getFloat32() + y
    boxes[corner + 2] = stream.getFloat32() + z
  }
}
