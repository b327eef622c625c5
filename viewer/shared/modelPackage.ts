import type { FragList } from './fragments'
import type { Box3Record, Vector3Record } from './vectors'

/** "manifest.json" of a package: which files make up the model. */
export interface Manifest {
  assets: ManifestAsset[]
  typesets?: ManifestTypeset[]
  manifestversion?: number
}

export interface ManifestAsset {
  id: string
  /** "Kelvoran.CloudPlatform." and the kind. */
  type: string
  /** "embed:/" and the name inside the archive, or a path from the package's folder. */
  URI: string
  /** Compressed bytes. */
  size?: number
  /** Uncompressed bytes. */
  usize?: number
  typeset?: string
}

export interface ManifestTypeset {
  id: string
  types: { class: string }[]
}

/** Items that the viewer reads; a file may hold more. */
export interface ModelMetadata {
  'world bounding box'?: { minXYZ: number[]; maxXYZ: number[] }
  'double sided geometry'?: { value: boolean }
  'distance unit'?: { value: string }
  'default camera'?: { index: number }
  'world up vector'?: { XYZ: number[] }
  page_dimensions?: PageDimensions
  [item: string]: unknown
}

export interface PageDimensions {
  page_units?: string
  model_units?: string
  page_width?: number
  page_height?: number
  logical_width?: number
  logical_height?: number
  logical_offset_x?: number
  logical_offset_y?: number
  /** The paper in the units of the drawing's file. */
  plot_width?: number
  plot_height?: number
  hide_paper?: boolean
}

/** The materials file; conversion reads more of a definition than what stands here. */
export interface MaterialsDocument {
  materials: Record<string, MaterialDefinition>
  [item: string]: unknown
}

export interface MaterialDefinition {
  /** Copied from the inner material when the package is read. */
  transparent?: boolean
  /** Names of the inner materials in use, the first one counts. */
  userassets?: string[]
  materials?: Record<string, MaterialDefinition>
  [item: string]: unknown
}

/** Addresses of the property files, from the package's folder. */
export interface PropertyDbFileList {
  attrs: string[]
  avs: string[]
  ids: string[]
  values: string[]
  offsets: string[]
}

export interface CameraDefinition {
  isPerspective: boolean
  position: Vector3Record
  target: Vector3Record
  up: Vector3Record
  aspect: number
  /** Degrees. */
  fov: number
  orthoScale: number
}

export interface LightDefinition {
  position: Vector3Record
  dir: Vector3Record
  r: number
  g: number
  b: number
  intensity: number
  spotAngle: number
  size: number
  type: number
}

/** Everything about a model but its meshes and its properties. */
export interface Package {
  manifest: Manifest
  metadata?: ModelMetadata
  /** Simple materials. */
  materials?: MaterialsDocument
  /** Library materials. */
  nuvexMaterials?: MaterialsDocument
  fragments: FragList
  /** Geometry packs outside the archive. */
  geompacks: { id: string; uri: string }[]
  cameras: CameraDefinition[]
  /** Not moved by the global offset. An unreadable light leaves its place empty. */
  lights: (LightDefinition | undefined)[]
  propertydb: PropertyDbFileList
  /** Less the global offset. */
  bbox: Box3Record
  /** What was subtracted from all coordinates, so that single precision is enough for them. */
  globalOffset: Vector3Record
  doubleSided?: boolean
  animations?: unknown
  topology?: TopologyItem[]
  /** Uncompressed bytes of all geometry packs. */
  packFileTotalSize: number
  primitiveCount: number
}

/** Faces and edges of the solid that a mesh was made from; the measuring tools snap to them. */
export interface TopologyItem {
  faces?: TopologyPart[]
  edges?: TopologyPart[]
  vertices?: unknown[]
}

export interface TopologyPart {
  id: number
  /** Vertex numbers of the mesh: three for each triangle of a face, and the strip of an edge. */
  indexList: number[]
}
