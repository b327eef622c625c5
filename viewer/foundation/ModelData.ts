import type { Clip2D, LayerTreeNode, Viewport2D } from '../shared/drawing'
import type { JovMatrix4 } from '../shared/JovMatrix4'
import type { CameraDefinition, ModelMetadata, TopologyItem } from '../shared/modelPackage'
import type { AttributeMap, ObjectProperties } from '../shared/properties'
import type { Box3, Vector3 } from './three'

/**
 * What is known of a loaded model. Its loader makes the record out of the worker's package or drawing; the
 * floors above add fields of their own by extending this type.
 */
export interface ModelData {
  metadata?: ModelMetadata
  bbox: Box3
  is2d?: boolean
  /** All geometry is in. */
  loadDone?: boolean
  /** Present once the property database has delivered it. */
  instanceTree?: ObjectTree
  propWorker?: PropertyClient
  /** Set by the host page; 3D only. */
  overriddenUnits?: string
  cameras?: (ModelCamera | undefined)[]
  geomPolyCount?: number
  instancePolyCount?: number
  fragments?: { topoIndexes?: Int32Array }
  topology?: TopologyItem[]

  /** The rest is there for drawings only. Entry 0 of both lists stands for the paper. */
  viewports?: (Viewport2D | 0)[]
  clips?: (Clip2D | 0)[]
  layersRoot?: LayerTreeNode
  /** From the page to each viewport's model, made at first use. */
  viewportTransforms?: (JovMatrix4 | undefined)[]
}

export interface ModelCamera extends CameraDefinition {
  position: Vector3
  target: Vector3
  up: Vector3
}

export interface ObjectTree {
  getRootId(): number
}

export type Success<Result> = (result: Result) => void
/** Gets the property loader's error record, or nothing when the model has no data. */
export type PropertyFailure = (error?: unknown) => void

/** The model's side of the property database. It holds requests back until the database is ready. */
export interface PropertyClient {
  getProperties(dbId: number, onSuccess?: Success<ObjectProperties | null>, onError?: PropertyFailure): void
  getBulkProperties(
    dbIds: number[],
    propFilter: string[] | null | undefined,
    onSuccess?: Success<ObjectProperties[]>,
    onError?: PropertyFailure,
  ): void
  getExternalIdMapping(onSuccess?: Success<Map<string, number>>, onError?: PropertyFailure): void
  getObjectTree(onSuccess?: Success<ObjectTree>, onError?: PropertyFailure): void
  searchProperties(
    searchText: string,
    attributeNames: string[] | undefined,
    onSuccess?: Success<number[]>,
    onError?: PropertyFailure,
  ): void
  attributeToIdMap(onSuccess?: Success<AttributeMap>, onError?: PropertyFailure): void
  dtor(): void
}
