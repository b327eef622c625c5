import type { BvhBuildOptions, BvhTransfer } from './bvh'
import type {
  DrawingCounts,
  DrawingManifest,
  DrawingMesh,
  DrawingMetadata,
  Q2D,
  Q2DCumulativeProps,
  Q2DLoadOptions,
} from './drawing'

import type { ErrorCode } from './errorCodes'
import type { MeshData } from './meshData'
import type { Manifest, Package, PropertyDbFileList } from './modelPackage'
import type { AttributeMap, ObjectProperties, ObjectTreeResult } from './properties'
import type { Vector3Record } from './vectors'

/** Everything that page and workers say to each other. Large arrays move with their message. */

/** How a worker fetches files: the page's settings travel with each request. */
export interface FetchSettings {
  /** The file to read, absolute. Its folder is the base of everything that it names. */
  url: string
  headers: Record<string, string>
  /** For a server that asks for it. */
  token?: string | null
  /** Send credentials along. */
  auth: boolean
  viewing_url: string
  vlt_url: string
  /** Added to every address; may be empty. */
  queryParams: string
}

// --- Requests -------------------------------------------------------------------------------------------

export interface LoadPackageRequest extends FetchSettings {
  operation: 'LOAD_VKT'
  /** The objects to keep; all when absent. */
  objectIds?: number[]
  /** The centre of the model when absent. */
  globalOffset?: Vector3Record
  /** Applied to the fragments' boxes; `elements` in column-major order. */
  placementTransform?: { elements: ArrayLike<number> }
  bvhOptions?: BvhBuildOptions
  /** Stop after the manifest and let the page see it first. */
  interceptManifest?: boolean
  /** Geometry packs that the worker goes on with by itself, as if it were asked for them; none when absent. */
  firstPacks?: number
}

export interface ContinuePackageRequest extends Omit<LoadPackageRequest, 'operation'> {
  operation: 'LOAD_VKT_CONTD'
  manifest: Manifest
}

export interface LoadGeometryRequest extends FetchSettings {
  operation: 'LOAD_GEOMETRY'
  packId: number
  /** Place of the worker in the loader's pool; echoed in the replies. */
  workerId: number
}

export interface ObjectTreeRequest extends FetchSettings {
  operation: 'GET_OBJECT_TREE'
  cbId: number
  propertydb?: PropertyDbFileList
  /** The object of each fragment; a fragment of a drawing can have several. */
  fragToDbId?: Int32Array | Int32Array[]
  /** Six per fragment. */
  fragBoxes?: Float32Array
}

export interface PropertiesRequest {
  operation: 'GET_PROPERTIES'
  cbId: number
  dbId?: number
  dbIds?: number[]
  /** Names of the properties wanted; all when absent or empty. */
  propFilter?: string[]
}

export interface SearchRequest {
  operation: 'SEARCH_PROPERTIES'
  cbId: number
  searchText: string
  attributeNames?: string[]
}

export interface ExternalIdsRequest {
  operation: 'BUILD_EXTERNAL_ID_MAPPING'
  cbId: number
}

export interface AttributesRequest {
  operation: 'ATTRIBUTES_MAP'
  cbId: number
}

/** Fetches a drawing and cuts it, as it arrives, into frames for another worker. */
export interface StreamDrawingRequest extends FetchSettings {
  operation: 'STREAM_Q2D'
}

export interface ParseDrawingRequest {
  operation: 'PARSE_Q2D'
  url: string
  /** The whole drawing. */
  data: Uint8Array
  metadata?: DrawingMetadata
  manifest?: DrawingManifest
  q2dLoadOptions?: Q2DLoadOptions
}

/** Frames come in their order. Metadata and manifest come with the first. */
export interface ParseFrameRequest extends Omit<ParseDrawingRequest, 'operation' | 'data'> {
  operation: 'PARSE_Q2D_FRAME'
  /** Absent in a last request that only ends the drawing. */
  data?: Uint8Array
  finalFrame?: boolean
}

export interface DecompressDeltaRequest {
  operation: 'DECOMPRESS_DELTA'
  cbId: number
  /** Base64 of a zlib stream of JSON. */
  delta: string
  index: unknown
}

/** Reserved: gets no reply. */
export interface PopulateCacheRequest {
  operation: 'POPULATE_CACHE'
}

export type PropertyRequest =
  ObjectTreeRequest | PropertiesRequest | SearchRequest | ExternalIdsRequest | AttributesRequest

export type WorkerRequest =
  | LoadPackageRequest
  | ContinuePackageRequest
  | LoadGeometryRequest
  | PropertyRequest
  | StreamDrawingRequest
  | ParseDrawingRequest
  | ParseFrameRequest
  | DecompressDeltaRequest
  | PopulateCacheRequest

export type RequestOf<Operation extends WorkerRequest['operation']> = Extract<
  WorkerRequest,
  { operation: Operation }
>

// --- Replies: told apart by the members they have -------------------------------------------------------

/** The first message of every worker, which comes by itself. */
export interface WorkerRunningMessage {
  isRunning: true
}

export interface ErrorArgs {
  url?: string
  httpStatus?: number
  httpStatusText?: string
  exception?: string
  stack?: string
  /** The server has taken the request and said nothing more. */
  isSilent?: boolean
}

export interface WorkerErrorMessage {
  error: { code: ErrorCode; msg: string; args: ErrorArgs }
  /** The three below only in errors about a geometry pack. */
  packId?: number
  workerId?: number
  ended?: boolean
}

/** Follows an error in the data when the operation ends with it. */
export type EndOfOperationMessage = null

/** Up to 0.5 while the file arrives, 1 when the load is complete. */
export interface ProgressMessage {
  progress: number
}

export interface ManifestMessage {
  manifest: Manifest
}

export interface PackageLoadedMessage {
  vkt: Package
  /** Comes along when memory is short; else a message of its own follows. */
  bvh?: BvhTransfer
  progress: number
}

export interface BvhMessage {
  bvh: BvhTransfer
  progress: number
}

/** The bytes of a pack are here, its meshes will follow. */
export interface PackDownloadedMessage {
  url: string
  packId: number
  workerId: number
  progress: number
  /** An empty pack ends with this message. */
  ended?: boolean
}

export interface MeshMessage {
  packId: number
  /** Entry in the pack. */
  meshIndex: number
  /** Null when the entry could not be read. */
  mesh: MeshData | null
  workerId: number
  progress: number
  /** True on the pack's last message: exactly one for each request. */
  ended?: boolean
}

/** What each property operation answers. */
export interface PropertyResults {
  GET_OBJECT_TREE: ObjectTreeResult
  /** A list when `dbIds` was asked for. */
  GET_PROPERTIES: ObjectProperties | ObjectProperties[] | null
  SEARCH_PROPERTIES: number[]
  /** External id to dbId. */
  BUILD_EXTERNAL_ID_MAPPING: Map<string, number>
  ATTRIBUTES_MAP: AttributeMap
}

export type PropertyError = { code: ErrorCode; msg: string } | { instanceTree: null; maxTreeDepth: 0 }

export type PropertyReplyMessage =
  { cbId: number; result: PropertyResults[keyof PropertyResults] } | { cbId: number; error: PropertyError }

/** Comes with the first message about a drawing's bytes. */
export interface DrawingFolder {
  manifest?: DrawingManifest
  metadata: DrawingMetadata
  basePath: string
}

export interface Q2DStreamMessage extends Partial<DrawingFolder> {
  type: 'Q2DSTREAM'
  /** Whole operations of the drawing; absent in the last message. */
  frames?: Uint8Array
  finalFrame: boolean
  finished?: boolean
  /** 0 to 1; absent when nobody knows how long the drawing is. */
  progress?: number
  /** The drawing ends too early, or has parts that can't be read. Only in the last message. */
  damaged?: boolean
}

/** The whole drawing, when it arrived compressed and could not be cut. */
export interface Q2DBlobMessage extends DrawingFolder {
  type: 'Q2DBLOB'
  progress: number
  buffer: Uint8Array
}

export interface Q2DAssetUrlMessage {
  type: 'Q2DAssetURL'
  urls: string[]
}

export interface Q2DResultMessage {
  q2d: Q2D & Q2DCumulativeProps & DrawingCounts & { meshes: DrawingMesh[] }
  damaged?: boolean
}

/** What was read from one frame. */
export interface DrawingPortion extends Pick<Q2D, 'bbox' | 'bgColor'> {
  q2dframe: true
  meshes: DrawingMesh[]
  /** Number of the first of these meshes in the drawing. */
  baseIndex: number
  /** The rest only in the last message. */
  cumulativeProps?: Q2DCumulativeProps
  finalFrame?: boolean
  damaged?: boolean
}

/** The drawing as it is before any of it has been read, and then its portions. */
export type Q2DFrameMessage = { q2dframe: Q2D } | DrawingPortion

export interface DeltaResultMessage {
  cbId: number
  index: unknown
  res: unknown
}

/** Sent for every file that a worker fetches. */
export interface AssetRequestMessage {
  assetRequest: [url: string, headers: Record<string, string>, sessionId: null]
}

export type WorkerReply =
  | WorkerRunningMessage
  | WorkerErrorMessage
  | EndOfOperationMessage
  | ProgressMessage
  | ManifestMessage
  | PackageLoadedMessage
  | BvhMessage
  | PackDownloadedMessage
  | MeshMessage
  | PropertyReplyMessage
  | Q2DStreamMessage
  | Q2DBlobMessage
  | Q2DAssetUrlMessage
  | Q2DResultMessage
  | Q2DFrameMessage
  | DeltaResultMessage
  | AssetRequestMessage
