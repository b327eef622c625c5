/*
 * Assembles the description of a model from the files of its package. The global offset is settled
 * first, because fragments, cameras, animations and the bounding box are all shifted by it. The
 * fragment columns come next; a wish for certain objects narrows them, and the narrowed columns
 * then decide which geometry packs are listed and how large the box is. Missing fragments, a
 * metadata box that is incomplete and a model too large to draw end the reading with an error.
 */
import { addTransparencyFlagsToMaterials } from '../../shared/addTransparencyFlagsToMaterials'
import { addBox, clearBox } from '../../shared/flatBoxes'
import { packNumber } from '../../shared/fragments'
import { JovBox3 } from '../../shared/JovBox3'
import type { Manifest, ModelMetadata, Package, TopologyItem } from '../../shared/modelPackage'
import type { LoadPackageRequest } from '../../shared/protocol'
import type { Box3Record, Vector3Record } from '../../shared/vectors'
import { filterFragments } from './filterFragments'
import type { PackageAssets } from './listAssets'
import { meshFragments } from './meshFragments'
import { type AnimationDocument, moveAnimations } from './moveAnimations'
import type { PackageFiles } from './PackageFiles'
import { readCameras } from './readCameras'
import { type FragmentColumns, readFragments } from './readFragments'
import { readGeometryMetadata } from './readGeometryMetadata'
import { readLights } from './readLights'

type Wishes = Pick<LoadPackageRequest, 'objectIds' | 'globalOffset' | 'placementTransform'>

/** Everything about a model but its meshes and its properties, with the global offset off all coordinates. */
export function readPackage(
  manifest: Manifest,
  { geompacks, propertydb, packFileTotalSize }: PackageAssets,
  files: PackageFiles,
  wishes: Wishes,
): Package {
  const metadata = files.metadata()
  // A package without metadata is accepted, but metadata without a proper box throws, even when
  // the caller brings an offset of its own.
  const worldBox = metadata && worldBoxOf(metadata)
  const globalOffset = wishes.globalOffset ?? (worldBox ? centerOf(worldBox) : { x: 0, y: 0, z: 0 })

  const list = readColumns(files, globalOffset, wishes)
  // A package with neither fragments nor geometry packs passes as an empty model.
  if (list.length === 0 && geompacks.length > 0) throw new Error('The geometry belongs to no fragment')
  // An empty list of ids is a filter too, since an empty array is truthy.
  const columns = wishes.objectIds ? filterFragments(list, wishes.objectIds) : list
  const packsInUse = wishes.objectIds && new Set(columns.packIds)
  // The metadata's box describes the whole model where it was built, so after filtering or placing
  // it the box is put together from the fragments instead.
  const isMoved = wishes.objectIds || wishes.placementTransform
  const bbox = worldBox && !isMoved ? without(worldBox, globalOffset) : boxAround(columns.boxes)
  // Without fragments the box may be just a cleared one, which has no size to check.
  if (columns.length > 0) requireSize(bbox)
  const materials = files.materials('materials')
  if (materials?.materials) addTransparencyFlagsToMaterials(materials.materials)
  const animations = files.json<AnimationDocument>('animations')
  // Changes the document in place, so it has to happen before the package is returned.
  if (animations) moveAnimations(animations, globalOffset)

  return {
    manifest,
    metadata,
    materials,
    nuvexMaterials: files.materials('nuvexMaterials'),
    fragments: { ...columns, mesh2frag: meshFragments(columns.packIds, columns.entityIndexes) },
    geompacks: packsInUse ? geompacks.filter(({ id }) => packsInUse.has(packNumber(id))) : geompacks,
    cameras: readCameras(
      files.pack('cameraList'),
      files.pack('cameraDefinitions'),
      globalOffset,
      wishes.placementTransform,
    ),
    lights: readLights(files.pack('lightList'), files.pack('lightDefinitions')),
    propertydb,
    bbox,
    globalOffset,
    doubleSided: metadata?.['double sided geometry']?.value || undefined,
    animations,
    topology: files.json<TopologyItem[]>('topology'),
    packFileTotalSize,
    primitiveCount: columns.polygonCounts?.reduce((sum, count) => sum + count, 0) ?? 0,
  }
}

function readColumns(files: PackageFiles, globalOffset: Vector3Record, wishes: Wishes): FragmentColumns {
  const meshes = files.pack('geometryMetadata')
  const list = files.pack('fragments')
  // Fragments are required, while geometry metadata may be absent and is then passed on as
  // undefined.
  if (!list) throw new Error('The package has no fragments')
  const metadata = meshes && readGeometryMetadata(meshes)
  return readFragments(list, metadata, globalOffset, wishes.placementTransform)
}

function worldBoxOf(metadata: ModelMetadata): Box3Record {
  const box = metadata['world bounding box']
  const corners = box ? [...box.minXYZ, ...box.maxXYZ] : []
  // All coordinates are counted from its centre: one that is no number would make the model invisible.
  if (corners.length !== 6 || !corners.every(Number.isFinite)) {
    throw new Error('The metadata has no bounding box')
  }
  return new JovBox3().setFromArray(corners, 0)
}

/** On their way to the screen lengths are squared in single precision. */
function requireSize({ min, max }: Box3Record): void {
  const corners = [min.x, min.y, min.z, max.x, max.y, max.z]
  // Single precision ends near 3.4e38, so a coordinate of 1e19 passes with its square of 1e38,
  // while 1e20 becomes Infinity and fails. NaN fails as well.
  if (!corners.every((length) => Number.isFinite(Math.fround(length * length)))) {
    throw new Error('The model is too large to be drawn')
  }
}

function centerOf({ min, max }: Box3Record): Vector3Record {
  return { x: (min.x + max.x) / 2, y: (min.y + max.y) / 2, z: (min.z + max.z) / 2 }
}

/**
 * A box from 2 to 10 along an axis has its centre at 6 and becomes -4 to 4.
 */
function without({ min, max }: Box3Record, { x, y, z }: Vector3Record): Box3Record {
  return {
    min: { x: min.x - x, y: min.y - y, z: min.z - z },
    max: { x: max.x - x, y: max.y - y, z: max.z - z },
  }
}

function boxAround(boxes: Float32Array): Box3Record {
  const union = new Float32Array(6)
  clearBox(union, 0)
  // Six numbers a fragment, the lower corner first.
  for (let at = 0; at < boxes.length; at += 6) addBox(union, 0, boxes, at)
  return new JovBox3().setFromArray(union, 0)
}
