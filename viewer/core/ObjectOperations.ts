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
import { type LayerStateRecord, layersIn, layersOfState, listLayerStates } from './layers'
import { refuseDrawing, refuseModel } from './refuseDrawing'
import { SettingsMixin } from './viewerSettings'

const NOT_YET = 'is not yet implemented for 2D'

type PropertyError = (error?: unknown, message?: string) => void

/** What a viewer answers about the objects of its model, and how they are selected, shown and hidden. */
export abstract class ObjectOperations extends SettingsMixin {
  declare impl: Viewer3DImpl
  model: RenderModel | null = null
  /** Text of the last search. */
  searchText = ''

  getProperties(dbId: number, onSuccess?: Success<ObjectProperties | null>, onError?: PropertyError): void {
    count('get_props_count')
    if (this.model) this.model.getProperties(dbId, onSuccess, onError)
    else onError?.(ErrorCodes.BAD_DATA, 'Properties failed to load since model does not exist')
  }

  getObjectTree(onSuccess?: Parameters<RenderModel['getObjectTree']>[0], onError?: PropertyError): void {
    if (this.model) this.model.getObjectTree(onSuccess, onError)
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
    if (this.model) this.model.search(text, onSuccess, onError, attributeNames)
    else onError?.(ErrorCodes.BAD_DATA, 'Search failed since model does not exist')
  }

  getAttributeToIdMap(onSuccess?: Success<AttributeMap>, onError?: PropertyError): void {
    if (this.model) this.model.getAttributeToIdMap(onSuccess, onError)
    else onError?.(ErrorCodes.UNKNOWN_FAILURE, 'Function getAttributeToIdMap failed')
  }

  setModelUnits(units: string): void {
    if (this.model) this.model.getData().overriddenUnits = units
  }

  modelHasTopology(): boolean {
    return this.model?.hasTopology() ?? false
  }

  // --- Selection ----------------------------------------------------------------------------------------------

  select(dbIds?: number | number[] | null): void {
    this.impl.selector.setSelection(typeof dbIds === 'number' ? [dbIds] : dbIds)
  }

  toggleSelect(dbId: number): void {
    if (refuseDrawing(this, 'toggleSelect', NOT_YET)) return
    this.impl.selector.toggleSelection(dbId)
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
  isolate(dbIds?: number | number[] | null): void {
    const { model } = this
    if (!model || refuseDrawing(this, 'isolate', NOT_YET)) return
    model.getObjectTree(() => {
      count('isolate_count')
      this.impl.visibilityManager.isolate(dbIds)
    })
  }

  isolateById(dbIds?: number | number[] | null): void {
    console.warn('isolateById() is deprecated. Use isolate() instead.')
    this.isolate(dbIds)
  }

  hide(dbIds: number | number[]): void {
    if (refuseDrawing(this, 'hide', NOT_YET)) return
    count('hide')
    this.impl.visibilityManager.hide(dbIds)
  }

  hideById(dbId: number): void {
    this.hide(dbId)
  }

  show(dbIds: number | number[]): void {
    if (refuseDrawing(this, 'show', NOT_YET)) return
    this.impl.visibilityManager.show(dbIds)
  }

  showAll(): void {
    this.impl.visibilityManager.isolate()
    if (this.model?.is2d()) this.setLayerVisible(null, true)
    count('showall')
  }

  toggleVisibility(dbId: number): void {
    if (refuseDrawing(this, 'toggleVisibility', NOT_YET)) return
    this.impl.visibilityManager.toggleVisibility(dbId)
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
    this.impl.explode(scale)
  }

  getExplodeScale(): number {
    return refuseDrawing(this, 'getExplodeScale') ? 0 : this.impl.getExplodeScale()
  }

  getCutPlanes(): Vector4[] {
    return refuseDrawing(this, 'getCutPlanes') ? [] : this.impl.getCutPlanes()
  }

  /** World space; what lies on the positive side of a plane is cut away. */
  setCutPlanes(planes?: Vector4Like[] | null): void {
    if (refuseDrawing(this, 'setCutPlanes')) return
    this.impl.setCutPlanes(planes?.map(({ x, y, z, w }) => new Vector4(x, y, z, w)))
  }

  // --- Layers of a drawing ------------------------------------------------------------------------------------

  /** Groups stand for their layers, and nothing for all of them. `isolate` shows these alone. */
  setLayerVisible(nodes?: LayerTreeNode | LayerTreeNode[] | null, visible = false, isolate = false): void {
    const root = refuseModel(this, 'setLayerVisible') ? null : this.model?.getLayersRoot()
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
    const root = refuseModel(this, 'anyLayerHidden') ? null : this.model?.getLayersRoot()
    return Boolean(root && layersIn(root).some((index) => !this.impl.isLayerVisible(index)))
  }

  /** Shows the layers that the drawing lists under this name, and no others. */
  activateLayerState(name?: string): void {
    const change = name && this.model ? layersOfState(this.model, name) : null
    if (!change) return
    this.impl.setLayerVisible(change.on, true)
    this.impl.setLayerVisible(change.off, false)
    this.fireEvent(LAYER_VISIBILITY_CHANGED_EVENT)
  }

  getLayerStates(): LayerStateRecord[] | null {
    return this.model && listLayerStates(this.model, (index) => this.impl.isLayerVisible(index))
  }
}

/** For the usage log. */
export function count(name: string): void {
  runtime.logger?.log({ name, aggregate: 'count' })
}
