import type { LayerTreeNode } from '../shared/drawing'
import { JovMatrix4 } from '../shared/JovMatrix4'
import type { PageDimensions, TopologyItem } from '../shared/modelPackage'
import type { AttributeMap, ObjectProperties } from '../shared/properties'
import { type ClipRegion, pointInPolygon, regionOf } from './clipRegions'
import { EventDispatcher } from './EventDispatcher'
import type { ModelCamera, ModelData, ObjectTree, PropertyFailure, Success } from './ModelData'
import { pageToModelTransform } from './pageToModelTransform'
import type { Box3 } from './three'
import { type ModelUnit, metresPer, unitOf } from './units'

interface PagePoint {
  x: number
  y: number
}

/** One loaded model: answers what the viewer asks about its data record, and nothing without a record. */
export class Model<Data extends ModelData = ModelData> extends EventDispatcher {
  constructor(private data?: Data | null) {
    super()
  }

  setData(data: Data | null): void {
    this.data = data
  }

  getData(): Data {
    return this.data as Data
  }

  /** The dbId of the tree's root, null without an object tree. */
  getRoot(): number | null {
    return this.data?.instanceTree?.getRootId() ?? null
  }

  /** The same, but 0 without an object tree. */
  getRootId(): number {
    return this.getRoot() ?? 0
  }

  getBoundingBox(): Box3 | null {
    return this.data?.bbox ?? null
  }

  geomPolyCount(): number | null {
    return this.data?.geomPolyCount ?? null
  }

  instancePolyCount(): number | null {
    return this.data?.instancePolyCount ?? null
  }

  is2d(): boolean {
    return Boolean(this.data?.is2d)
  }

  isLoadDone(): boolean {
    return Boolean(this.data?.loadDone)
  }

  isObjectTreeCreated(): boolean {
    return Boolean(this.data?.instanceTree)
  }

  getLayersRoot(): LayerTreeNode | null {
    if (!this.data || this.is2d()) return this.data?.layersRoot ?? null
    console.warn('Kelvoran.Viewing.Model.getLayersRoot is not yet implemented for 3D')
    return null
  }

  // --- Units and metadata -------------------------------------------------------------------------------

  /** An item of the metadata, or one value in it. A value that is there and null is no missing value. */
  getMetadata(itemName: string, subitemName?: string, defaultValue?: unknown): unknown {
    const { metadata } = this.data ?? {}
    const item = metadata && Object.hasOwn(metadata, itemName) ? metadata[itemName] : undefined
    if (!item) return defaultValue
    if (!subitemName) return item
    const value = Object.hasOwn(item, subitemName)
      ? (item as Record<string, unknown>)[subitemName]
      : undefined
    return value === undefined ? defaultValue : value
  }

  /** Metres in one unit of the model's coordinates. */
  getUnitScale(): number {
    return metresPer(this.is2d() ? this.getPage().model_units : this.getFileUnit())
  }

  /** The unit to measure in. Distances on a drawing are measured on its paper. */
  getUnitString(): ModelUnit | null {
    return unitOf(this.is2d() ? this.getPage().page_units : this.data?.overriddenUnits || this.getFileUnit())
  }

  getDisplayUnit(): ModelUnit | null {
    const { model_units, page_units } = this.getPage()
    return unitOf(this.is2d() ? model_units || page_units : this.getFileUnit())
  }

  /** The camera that the file names, else the first with perspective, else the first. */
  getDefaultCamera(): ModelCamera | null {
    const cameras = this.data?.cameras ?? []
    const named = cameras[this.getMetadata('default camera', 'index', -1) as number]
    return named ?? cameras.find((camera) => camera?.isPerspective) ?? cameras.find(Boolean) ?? null
  }

  getUpVector(): number[] | null {
    return this.getMetadata('world up vector', 'XYZ', null) as number[] | null
  }

  private getFileUnit(): unknown {
    return this.getMetadata('distance unit', 'value')
  }

  private getPage(): PageDimensions {
    return this.getMetadata('page_dimensions', undefined, {}) as PageDimensions
  }

  // --- Objects and their properties: the property client answers, and waits for the database by itself ------

  getProperties(dbId: number, onSuccess?: Success<ObjectProperties | null>, onError?: PropertyFailure): void {
    this.data?.propWorker?.getProperties(dbId, onSuccess, onError)
  }

  getBulkProperties(
    dbIds: number[],
    propFilter?: string[] | null,
    onSuccess?: Success<ObjectProperties[]>,
    onError?: PropertyFailure,
  ): void {
    this.data?.propWorker?.getBulkProperties(dbIds, propFilter, onSuccess, onError)
  }

  /** Answers the dbId of each external id. */
  getExternalIdMapping(onSuccess?: Success<Map<string, number>>, onError?: PropertyFailure): void {
    this.data?.propWorker?.getExternalIdMapping(onSuccess, onError)
  }

  getObjectTree(onSuccess?: Success<NonNullable<Data['instanceTree']>>, onError?: PropertyFailure): void {
    const { propWorker } = this.data ?? {}
    // Whose package has no properties will never have a tree.
    if (propWorker) propWorker.getObjectTree(onSuccess as Success<ObjectTree> | undefined, onError)
    else onError?.()
  }

  search(
    text: string,
    onSuccess?: Success<number[]>,
    onError?: PropertyFailure,
    attributeNames?: string[],
  ): void {
    this.data?.propWorker?.searchProperties(text, attributeNames, onSuccess, onError)
  }

  getAttributeToIdMap(onSuccess?: Success<AttributeMap>, onError?: PropertyFailure): void {
    this.data?.propWorker?.attributeToIdMap(onSuccess, onError)
  }

  // --- Drawings: viewports and their clip regions -----------------------------------------------------------

  /** From paper to the model of a viewport. Callers leave the matrix as it is: it is kept. */
  getPageToModelTransform(vpId: number): JovMatrix4 {
    const viewport = this.data?.viewports?.[vpId]
    if (!this.data || !viewport) return new JovMatrix4(true)
    this.data.viewportTransforms ??= []
    this.data.viewportTransforms[vpId] ??= pageToModelTransform(this.getPage(), viewport.transform)
    return this.data.viewportTransforms[vpId]
  }

  /** Moves two points of the paper into the model of a viewport. */
  pageToModel(point1: PagePoint, point2: PagePoint, vpId: number): void {
    const transform = this.getPageToModelTransform(vpId)
    for (const point of [point1, point2]) {
      const { x, y } = transform.transformPoint({ x: point.x, y: point.y, z: 0 })
      point.x = x
      point.y = y
    }
  }

  /** The other viewports whose clip region holds the point. */
  pointInClip({ x, y }: PagePoint, vpId: number): number[] {
    const { clips = [] } = this.data ?? {}
    return Array.from(clips.keys()).filter((id) => {
      if (id === 0 || id === vpId) return false
      const { contours, points } = regionOf(clips[id])
      return pointInPolygon(x, y, contours, points)
    })
  }

  getClip(vpId: number): ClipRegion {
    return regionOf(this.data?.clips?.[vpId])
  }

  pointInPolygon(x: number, y: number, contours: number[][], points: PagePoint[]): boolean {
    return pointInPolygon(x, y, contours, points)
  }

  // --- Topology ---------------------------------------------------------------------------------------------

  /** -1 for a fragment without topology. */
  getTopoIndex(fragId: number): number | undefined {
    return this.data?.fragments?.topoIndexes?.[fragId]
  }

  getTopology(index: number): TopologyItem | undefined {
    return this.data?.topology?.[index]
  }

  hasTopology(): boolean {
    return Boolean(this.data?.topology)
  }
}
