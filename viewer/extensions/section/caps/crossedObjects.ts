import { Box3, Plane, Vector3 } from '../../../foundation/three'
import type { RenderModel } from '../../../scene/RenderModel'
import { raisePlane } from './intersector'

/** An object that a plane may cut, and the fragments of it that lie there. */
export interface CrossedObject {
  model: RenderModel
  dbId: number
  fragIds: number[]
  /** Of the largest of them. */
  size: number
}

const raised = new Plane()
const box = new Box3()
const extent = new Vector3()

/** The visible ones, the largest last. A model without an object tree has none. */
export function crossedObjects(models: readonly RenderModel[], plane: Plane): CrossedObject[] {
  return models.flatMap((model) => crossedIn(model, plane)).sort((a, b) => a.size - b.size)
}

function crossedIn(model: RenderModel, plane: Plane): CrossedObject[] {
  const tree = model.getData().instanceTree
  if (!tree || model.is2d()) return []
  const frags = model.getFragmentList()
  const rounding = plane.constant - raisePlane(plane, model.getVisibleBounds(), raised).constant
  const objects = new Map<number, CrossedObject>()
  for (const fragId of frags.fragmentsAcross(plane, rounding)) {
    const dbId = frags.getDbId(fragId)
    const isKnown = tree.nodeAccess.getIndex(dbId) !== 0
    if (!isKnown || tree.isNodeHidden(dbId) || tree.isNodeOff(dbId)) continue
    const object = objects.get(dbId) ?? { model, dbId, fragIds: [], size: 0 }
    objects.set(dbId, object)
    frags.getWorldBounds(fragId, box)
    object.fragIds.push(fragId)
    object.size = Math.max(object.size, box.getSize(extent).length())
  }
  return [...objects.values()]
}
