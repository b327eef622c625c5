import { type Box3, type Camera, Frustum, Matrix4 } from '../foundation/three'
import { writeBox } from '../shared/flatBoxes'

/** How a box lies to the view. */
export const OUTSIDE = 0
export const INTERSECTS = 1
export const CONTAINS = 2

const numbers = new Float64Array(6)

/**
 * Answers what a traversal asks about the view of one camera position. Each question about a box comes in two
 * forms: for a box record, and for six numbers (min, then max) in a flat array.
 */
export class FrustumIntersector {
  static readonly OUTSIDE = OUTSIDE
  static readonly INTERSECTS = INTERSECTS
  static readonly CONTAINS = CONTAINS

  readonly frustum = new Frustum()
  readonly viewProj = new Matrix4()
  /** In the world. */
  readonly viewDir = [0, 0, 1]
  /** Four numbers each: normal, pointing inward, and constant. */
  private readonly planes = new Float64Array(24)

  reset(camera: Camera): void {
    const view = camera.matrixWorldInverse
    this.viewProj.multiplyMatrices(camera.projectionMatrix, view)
    this.frustum.setFromProjectionMatrix(this.viewProj)
    this.frustum.planes.forEach(({ normal, constant }, i) => {
      this.planes.set([normal.x, normal.y, normal.z, constant], i * 4)
    })
    for (let axis = 0; axis < 3; axis++) this.viewDir[axis] = -view.elements[2 + 4 * axis]
  }

  intersectsBox(box: Box3): number {
    return this.intersectsBoxAt(flat(box), 0)
  }

  /** Called for every node and for every fragment of a partly visible one. An empty box intersects: it may fill yet. */
  intersectsBoxAt(boxes: ArrayLike<number>, at: number): number {
    const { planes } = this
    let contained = 0
    for (let i = 0; i < 24; i += 4) {
      const x = planes[i]
      const y = planes[i + 1]
      const z = planes[i + 2]
      const constant = planes[i + 3]
      // The corner that lies deepest inside, and the one that lies farthest out.
      const most =
        x * boxes[x > 0 ? at + 3 : at] +
        y * boxes[y > 0 ? at + 4 : at + 1] +
        z * boxes[z > 0 ? at + 5 : at + 2]
      const least =
        x * boxes[x > 0 ? at : at + 3] +
        y * boxes[y > 0 ? at + 1 : at + 4] +
        z * boxes[z > 0 ? at + 2 : at + 5]
      if (most + constant < 0 && least + constant < 0) return OUTSIDE
      if (most + constant > 0 && least + constant > 0) contained++
    }
    return contained === 6 ? CONTAINS : INTERSECTS
  }

  projectedArea(box: Box3): number {
    return this.projectedAreaAt(flat(box), 0)
  }

  /** Share of the viewport under the box, where the whole viewport has the area 4; 0 for an empty box. */
  projectedAreaAt(boxes: ArrayLike<number>, at: number): number {
    if (!(boxes[at] <= boxes[at + 3])) return 0
    const e = this.viewProj.elements
    let left = Infinity
    let right = -Infinity
    let bottom = Infinity
    let top = -Infinity
    for (let corner = 0; corner < 8; corner++) {
      const x = boxes[corner & 1 ? at + 3 : at]
      const y = boxes[corner & 2 ? at + 4 : at + 1]
      const z = boxes[corner & 4 ? at + 5 : at + 2]
      // Without a sign, so that corners behind the camera are not mirrored.
      const w = 1 / Math.abs(e[3] * x + e[7] * y + e[11] * z + e[15])
      const u = (e[0] * x + e[4] * y + e[8] * z + e[12]) * w
      const v = (e[1] * x + e[5] * y + e[9] * z + e[13]) * w
      if (u < left) left = u
      if (u > right) right = u
      if (v < bottom) bottom = v
      if (v > top) top = v
    }
    return (clamp(right) - clamp(left)) * (clamp(top) - clamp(bottom))
  }

  estimateDepth(box: Box3): number {
    return this.estimateDepthAt(flat(box), 0)
  }

  /** Of the box's centre; larger is farther away. */
  estimateDepthAt(boxes: ArrayLike<number>, at: number): number {
    const e = this.viewProj.elements
    const x = (boxes[at] + boxes[at + 3]) / 2
    const y = (boxes[at + 1] + boxes[at + 4]) / 2
    const z = (boxes[at + 2] + boxes[at + 5]) / 2
    return (e[2] * x + e[6] * y + e[10] * z + e[14]) / (e[3] * x + e[7] * y + e[11] * z + e[15])
  }
}

function flat(box: Box3): Float64Array {
  writeBox(numbers, 0, box)
  return numbers
}

function clamp(value: number): number {
  return Math.min(Math.max(value, -1), 1)
}
