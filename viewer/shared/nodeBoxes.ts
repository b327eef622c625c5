import { addBox, clearBox } from './flatBoxes'
import { NODE_SIZE } from './InstanceTreeStorage'
import type { InstanceTreeArrays } from './properties'

/**
 * The box around each object, six numbers per record. Children were stored before their parents, so one pass in
 * order is enough.
 */
export function nodeBoxes({ nodes, children }: InstanceTreeArrays, fragBoxes: Float32Array): Float32Array {
  const count = nodes.length / NODE_SIZE
  const boxes = new Float32Array(count * 6)
  for (let index = 1; index < count; index++) {
    const first = nodes[index * NODE_SIZE + 2]
    const size = nodes[index * NODE_SIZE + 3]
    clearBox(boxes, index * 6)
    for (let i = first; i < first + Math.abs(size); i++) {
      addBox(boxes, index * 6, size < 0 ? fragBoxes : boxes, children[i] * 6)
    }
  }
  return boxes
}
