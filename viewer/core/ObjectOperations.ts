import type { ExtensionEngine } from '../engine/ExtensionEngine'
import type { Viewer3DImpl } from '../engine/Viewer3DImpl'
import type { Success } from '../foundation/ModelData'
import { runtime } from '../foundation/runtime'
import { Vector4, type Vector4Like } from '../foundation/three'
import type { SelectionMode } from '../scene/flags'
import type { RenderModel } from '../scene/RenderModel'
import type { LayerTreeNode } from '../shared/drawing'
import { ErrorCodes } from '../shared/errorCodes'
import { LAYER_VISIBILITY_CHANGED_EVENT } from '../shared/eventNames'
import type { AttributeMap, ObjectProperties } from '../shared/properties'
import { isUsable } from './hostValues'
import { idsIn, type ObjectIds } from './idsIn'
import { type LayerStateRecord, layersIn, layersOfState, listLayerStates } from './layers'
import { refuseDrawing, refuseModel } from './refuseDrawing'
import { SettingOperations } from './SettingOperations'

const NOT_YET = 'is not yet implemented for 2D'

type PropertyError = (error?: unknown, message?: string) => void

/** What a viewer answers about the objects of its model, and how they are selected, shown and hidden. */
export abstract class ObjectOperations extends SettingOperations {
  /** The whole engine, for this floor and for host pages. */
  declare impl: Viewer3DImpl
  /** The one that was loaded last. Operations that name none are about the engine's main model. */
  model: RenderModel | null = null
  /** Text of the last search. */
  searchText = ''
  /** The first plane of a cut that is not the user's own section. */
  private givenCut: Vector4 | undefined

  /** The engine as extensions and panels may use it. */
  get engine(): ExtensionEngine {
    return this.impl
  }

  private get mainModel(): RenderModel | null {
    return this.impl?.model ?? null
  }

  getProperties(dbId: number, onSuccess?: Success<ObjectProperties | null>, onError?: PropertyError): void {
    count('get_props_count')
    const { mainModel } = this
    const [id] = idsIn(dbId)
    if (mainModel && id === undefined) onSuccess?.(null)
    else if (mainModel) mainModel.getProperties(id, onSuccess, onError)
    else onError?.(ErrorCodes.BAD_DATA, 'Properties failed to load since model does not exist')
  }

  getObjectTree(onSuccess?: Parameters<RenderModel['getObjectTree']>[0], onError?: PropertyError): void {
    if (this.mainModel) this.mainModel.getObjectTree(onSuccess, onError)
    else onError?.(ErrorCodes.BAD_DATA, 'ObjectTree failed to load since model does not exist')
  }

  /** Answers the ids of objects with a property that holds the text. */
  search(
    text: string,
    onSuccess?: Success<number[]>,
    onError?: PropertyError,
    attributeNames?: string[],
  ): void {
    this.searchText = text
    if (this.mainModel) this.mainModel.search(text, onSuccess, onError, attributeNames)
    else onError?.(ErrorCodes.BAD_DATA, 'Search failed since model does not exist')
  }

  getAttributeToIdMap(onSuccess?: Success<AttributeMap>, onError?: PropertyError): void {
    if (this.mainModel) this.mainModel.getAttributeToIdMap(onSuccess, onError)
    else onError?.(ErrorCodes.UNKNOWN_FAILURE, 'Function getAttributeToIdMap failed')
  }

  setModelUnits(units: string): void {
    if (this.mainModel) this.mainModel.getData().overriddenUnits = units
  }

  modelHasTopology(): boolean {
    return this.mainModel?.hasTopology() ?? false
  }

  // --- Selection ----------------------------------------------------------------------------------------------

  select(dbIds?: ObjectIds | null, model?: RenderModel): void {
    this.impl.selector.setSelection(idsIn(dbIds), model)
  }

  toggleSelect(dbId: number): void {
    if (refuseDrawing(this, 'toggleSelect', NOT_YET)) return
    for (const id of idsIn(dbId)) this.impl.selector.toggleSelection(id)
  }

  clearSelection(): void {
    this.impl.selector.clearSelection()
    count('clearselection')
  }

  getSelection(): number[] {
    return this.impl.selector.getSelection()
  }

  getSelectionCount(): number {
    return this.impl.selector.getSelectionLength()
  }

  getSelectionVisibility(): { hasVisible: boolean; hasHidden: boolean } {
    return this.impl.selector.getSelectionVisibility()
  }

  setSelectionMode(mode: SelectionMode): void {
    this.impl.selector.setSelectionMode(mode)
  }

  getAggregateSelection(
    callback?: (model: RenderModel, dbId: number) => void,
  ): { model: RenderModel; selection: number[] }[] {
    const records = this.impl.selector.getAggregateSelection()
    for (const { model, selection } of records) for (const dbId of selection) callback?.(model, dbId)
    return records
  }

  // --- Visibility ---------------------------------------------------------------------------------------------

  /** Shows these objects alone; nothing, an empty list or the root shows all. Waits for the object tree. */
  isolate(dbIds?: ObjectIds | null, model = this.mainModel): void {
    if (!model || refuseDrawing(this, 'isolate', NOT_YET, model)) return
    const ids = idsIn(dbIds)
    // A name that means nothing is no wish to see everything.
    if (ids.length === 0 && [dbIds ?? []].flat().length > 0) return
    model.getObjectTree(() => {
      count('isolate_count')
      this.impl.visibilityManager.isolate(Array.isArray(dbIds) ? ids : ids[0], model)
    })
  }

  isolateById(dbIds?: ObjectIds | null): void {
    console.warn('isolateById() is deprecated. Use isolate() instead.')
    this.isolate(dbIds)
  }

  hide(dbIds: ObjectIds, model?: RenderModel): void {
    if (refuseDrawing(this, 'hide', NOT_YET, model)) return
    count('hide')
    this.impl.visibilityManager.hide(idsIn(dbIds), model)
  }

  hideById(dbId: number): void {
    this.hide(dbId)
  }

  show(dbIds: ObjectIds, model?: RenderModel): void {
    if (refuseDrawing(this, 'show', NOT_YET, model)) return
    this.impl.visibilityManager.show(idsIn(dbIds), model)
  }

  showAll(): void {
    this.endGivenCut()
    this.impl.visibilityManager.showAll()
    if (this.impl.drawing) this.setLayerVisible(null, true)
    count('showall')
  }

  toggleVisibility(dbId: number, model?: RenderModel): void {
    if (refuseDrawing(this, 'toggleVisibility', NOT_YET, model)) return
    for (const id of idsIn(dbId)) this.impl.visibilityManager.toggleVisibility(id, model)
  }

  areAllVisible(): boolean {
    return this.impl.isWholeModelVisible()
  }

  getHiddenNodes(): number[] {
    return this.impl.visibilityManager.getHiddenNodes() as number[]
  }

  getIsolatedNodes(): number[] {
    return refuseDrawing(this, 'getIsolatedNodes', NOT_YET)
      ? []
      : (this.impl.visibilityManager.getIsolatedNodes() as number[])
  }

  /** From 0, as built, to 1. */
  explode(scale: number): void {
    if (refuseDrawing(this, 'explode')) return
    count('explode_count')
    if (isUsable('explode', scale, 'number')) this.impl.explode(scale)
  }

  getExplodeScale(): number {
    return refuseDrawing(this, 'getExplodeScale') ? 0 : this.impl.getExplodeScale()
  }

  getCutPlanes(): Vector4[] {
    return refuseDrawing(this, 'getCutPlanes') ? [] : this.impl.getCutPlanes()
  }

  /** World space; what lies on the positive side of a plane is cut away. */
  setCutPlanes(given?: readonly Vector4Like[] | null): void {
    const planes = given ?? []
    if (refuseDrawing(this, 'setCutPlanes') || !isUsable('setCutPlanes', planes, 'planes')) return
    this.impl.setCutPlanes(planes.map((plane) => new Vector4().copy(plane)))
    this.givenCut = this.impl.getCutPlanes()[0]
  }

  /** Ends the cut of a page, a saved view or a review, which the user has no button for. His own section stays. */
  endGivenCut(): void {
    if (this.givenCut && this.givenCut === this.impl.getCutPlanes()[0]) this.impl.setCutPlanes()
    this.givenCut = undefined
  }

  // --- Layers of a drawing ------------------------------------------------------------------------------------

  /** Groups stand for their layers, and nothing for all of them. `isolate` shows these alone. */
  setLayerVisible(nodes?: LayerTreeNode | LayerTreeNode[] | null, visible = false, isolate = false): void {
    const root = refuseModel(this, 'setLayerVisible') ? null : this.impl?.drawing?.getLayersRoot()
    if (!root?.childCount) return
    if (isolate) this.impl.setLayerVisible(layersIn(root), false)
    this.impl.setLayerVisible([nodes ?? root].flat().flatMap(layersIn), visible || isolate)
    this.fireEvent(LAYER_VISIBILITY_CHANGED_EVENT)
  }

  /** Groups are never visible. */
  isLayerVisible(node?: LayerTreeNode | null): boolean {
    if (refuseModel(this, 'isLayerVisible') || !node?.isLayer) return false
    return this.impl.isLayerVisible(node.index as number)
  }

  anyLayerHidden(): boolean {
    const root = refuseModel(this, 'anyLayerHidden') ? null : this.impl?.drawing?.getLayersRoot()
    return Boolean(root && layersIn(root).some((index) => !this.impl.isLayerVisible(index)))
  }

  /** Shows the layers that the drawing lists under this name, and no others. */
  activateLayerState(name?: string): void {
    const drawing = this.impl?.drawing
    const change = name && drawing ? layersOfState(drawing, name) : null
    if (!change) return
    this.impl.setLayerVisible(change.on, true)
    this.impl.setLayerVisible(change.off, false)
    this.fireEvent(LAYER_VISIBILITY_CHANGED_EVENT)
  }

  getLayerStates(): LayerStateRecord[] | null {
    const drawing = this.impl?.drawing
    return drawing ? listLayerStates(drawing, (index) => this.impl.isLayerVisible(index)) : null
  }
}

/** For the usage log. */
export function count(name: string): void {
  runtime.logger?.log({ name, aggregate: 'count' })
}
