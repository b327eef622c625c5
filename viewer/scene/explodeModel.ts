import { Vector3 } from '../foundation/three'
import type { InstanceTree } from './InstanceTree'
import type { RenderModel } from './RenderModel'

/** Moves the parts of a model away from each other: 0 puts them back, 1 is the farthest. */
export function explodeModel(model: RenderModel, scale: number): void {
  const { instanceTree } = model.getData()
  if (scale !== 0 && instanceTree) explodeTree(model, instanceTree, 2 * scale)
  else explodeFragments(model, 2 * scale)
}

/** Level by level: an object moves away from the one above it, and takes along what is below. */
function explodeTree(model: RenderModel, tree: InstanceTree, scale: number): void {
  const frags = model.getFragmentList()
  // A single level below the root moves as a whole.
  const depthReached = tree.maxDepth > 1 ? scale * (tree.maxDepth - 1) + 1 : 2
  const lastLevel = Math.trunc(depthReached)
  const box = new Float32Array(6)

  const visit = (node: number, depth: number, parentCentre: Vector3, parentShift: Vector3): void => {
    tree.getNodeBox(node, box)
    const centre = new Vector3(box[0] + box[3], box[1] + box[4], box[2] + box[5]).multiplyScalar(0.5)
    const shift = parentShift.clone()
    if (depth > 0 && depth <= lastLevel) {
      // The last level comes in gradually.
      const share = depth === lastLevel ? depthReached - lastLevel : 1
      shift.addScaledVector(centre, 2 * scale * share).addScaledVector(parentCentre, -2 * scale * share)
    }
    tree.enumNodeChildren(node, (child) => visit(child, depth + 1, centre, shift), false)
    tree.enumNodeFragments(node, (fragId) => frags.updateAnimTransform(fragId, null, null, shift), false)
  }
  visit(tree.getRootId(), 0, new Vector3(), new Vector3())
}

/** Every fragment by itself, away from the middle of the model as it stands when nothing has moved. */
function explodeFragments(model: RenderModel, scale: number): void {
  const frags = model.getFragmentList()
  const { boxes } = frags
  const count = frags.getCount()
  const middle = frags.getStoredBounds().getCenter(new Vector3())
  const shift = new Vector3()
  for (let fragId = 0; fragId < count; fragId++) {
    if (scale === 0) {
      frags.updateAnimTransform(fragId, null, null, null)
      continue
    }
    const at = fragId * 6
    shift
      .set(boxes[at] + boxes[at + 3], boxes[at + 1] + boxes[at + 4], boxes[at + 2] + boxes[at + 5])
      .multiplyScalar(0.5)
      .sub(middle)
      .multiplyScalar(scale)
    frags.updateAnimTransform(fragId, null, null, shift)
  }
}
