import { waitForModel } from '../engine/waitForModel'
import { Box3 } from '../foundation/three'
import type { RenderModel } from '../scene/RenderModel'
import { GEOMETRY_LOADED_EVENT, MODEL_UNLOADED_EVENT } from '../shared/eventNames'
import type { ViewOperations } from './ViewOperations'

/**
 * Moves the camera until the objects fill the view. Without any it is the selection, and with nothing selected all
 * that is visible. Waits for the objects and their geometry.
 */
export function fitObjects(viewer: ViewOperations, objectIds?: number[] | true | null): void {
  const { navigation, impl } = viewer
  const { model } = impl
  if (!model || model.is2d() || !model.getData().propertydb.attrs.length || objectIds == null) {
    navigation.fitBounds(false, impl.getFitBounds(true))
    return
  }
  whenComplete(viewer, model, () => {
    const wanted = Array.isArray(objectIds) ? model.getObjectBounds(objectIds) : new Box3()
    navigation.fitBounds(false, wanted.isEmpty() ? impl.getFitBounds() : wanted)
  })
}

/** At once, or as soon as the geometry is there and the tree has come or failed; never when the model goes. */
function whenComplete(viewer: ViewOperations, model: RenderModel, act: () => void): void {
  const types = [GEOMETRY_LOADED_EVENT, MODEL_UNLOADED_EVENT]
  const awaitGeometry = () => {
    if (!viewer.impl?.modelQueue().getModels().includes(model)) return
    if (model.isLoadDone()) act()
    else waitForModel(viewer, model, types, (type) => type === GEOMETRY_LOADED_EVENT && act())
  }
  model.getObjectTree(awaitGeometry, awaitGeometry)
}
