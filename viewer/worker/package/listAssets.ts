/*
 * Sorts a manifest's assets into files to be read at once and files that are merely listed by
 * address. Each asset is tried as a geometry pack first, then as a property file, and last for a
 * role; what fits none of these is left out. The order matters, since geometry packs and packs
 * with a role share the kind 'PackFile'.
 */
import type { Manifest, Package } from '../../shared/modelPackage'
import { assetKind, PROPERTY_FILES } from '../assetKinds'

const EMBEDDED = 'embed:/'

/** Files that are read before the package goes to the page. */
export type FileRole =
  | 'fragments'
  | 'geometryMetadata'
  | 'cameraList'
  | 'cameraDefinitions'
  | 'lightList'
  | 'lightDefinitions'
  | 'materials'
  | 'nuvexMaterials'
  | 'animations'
  | 'topology'

export interface FilePlace {
  /** In the archive, or from the package's folder. */
  path: string
  isEmbedded: boolean
}

export interface PackageAssets extends Pick<Package, 'geompacks' | 'propertydb' | 'packFileTotalSize'> {
  files: Map<FileRole, FilePlace>
}

const ROLES = new Map<string, FileRole>([
  ['FragmentList', 'fragments'],
  ['GeometryMetadataList', 'geometryMetadata'],
  ['Animations', 'animations'],
  ['Topology', 'topology'],
])

/**
 * These share one kind, so a part of the path tells them apart.
 */
const PACK_FILES = new Map<string, FileRole>([
  ['CameraDefinitions.bin', 'cameraDefinitions'],
  ['CameraList.bin', 'cameraList'],
  ['LightDefinitions.bin', 'lightDefinitions'],
  ['LightList.bin', 'lightList'],
])

/** Sorts out what a manifest names. Geometry packs and property files are only listed, for other workers. */
export function listAssets({ assets, typesets }: Manifest): PackageAssets {
  if (!typesets) throw new Error('The manifest has no typesets')
  // A typeset's first type alone decides whether its packs hold geometry.
  const geometryTypesets = new Set(
    typesets.filter(({ types }) => assetKind(types[0]?.class ?? '') === 'Geometry').map(({ id }) => id),
  )
  const listed: PackageAssets = {
    geompacks: [],
    propertydb: { attrs: [], avs: [], ids: [], values: [], offsets: [] },
    packFileTotalSize: 0,
    files: new Map(),
  }
  for (const { id, type, URI, usize = 0, typeset } of assets) {
    const kind = assetKind(type)
    const isEmbedded = URI.startsWith(EMBEDDED)
    // 'embed:/a/b.bin' becomes 'a/b.bin', the name to look up in the archive.
    const path = isEmbedded ? URI.slice(EMBEDDED.length) : URI
    const propertyFile = PROPERTY_FILES.get(kind)
    const role = roleOf(kind, path)
    if (kind === 'PackFile' && typeset !== undefined && geometryTypesets.has(typeset)) {
      // Packs inside the archive are neither listed nor counted in the total size.
      if (isEmbedded) continue
      listed.geompacks.push({ id, uri: URI })
      // An asset that states no size adds 0.
      listed.packFileTotalSize += usize
    } else if (propertyFile) {
      if (!isEmbedded) listed.propertydb[propertyFile].push(URI)
    } else if (role) {
      // If two assets have the same role, the later one replaces the earlier.
      listed.files.set(role, { path, isEmbedded })
    }
  }
  return listed
}

function roleOf(kind: string, path: string): FileRole | undefined {
  if (kind === 'NuvexMaterials') return path.includes('Nuvex') ? 'nuvexMaterials' : 'materials'
  if (kind !== 'PackFile') return ROLES.get(kind)
  for (const [name, role] of PACK_FILES) if (path.includes(name)) return role
  return undefined
}
