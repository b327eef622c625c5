import { Box3, Sphere } from '../../../foundation/three'
import type { DrawRange, JovBufferGeometry } from '../../../scene/JovBufferGeometry'
import { meshToGeometry } from '../../../scene/meshToGeometry'
import type { TriangulatedSurface } from './TriangulatedSurface'

/** Floats per vertex: a place and a normal. */
const STRIDE = 6
const LAYOUT = { position: { offset: 0, itemSize: 3 }, normal: { offset: 3, itemSize: 3 } }

/**
 * Collects the surfaces that close a cut, in the plane's own coordinates, where they face +Z. Thousands of them with
 * buffers of their own would cost more than the model.
 */
export class CapBuffer {
  private readonly vertices: number[] = []
  private readonly indices: number[] = []
  private readonly extent = new Box3()

  /** Answers what of the geometry is the surface's. */
  add({ pts, indices, cset }: TriangulatedSurface): DrawRange {
    const first = this.vertices.length / STRIDE
    const start = this.indices.length
    for (const { x, y } of pts) this.vertices.push(x, y, 0, 0, 0, 1)
    for (const index of indices) this.indices.push(first + index)
    this.extent.union(cset.bbox)
    return { start, count: indices.length, index: 0 }
  }

  toGeometry(): JovBufferGeometry {
    const { vertices, indices, extent } = this
    const isLarge = vertices.length / STRIDE > 0xffff
    return meshToGeometry({
      vb: Float32Array.from(vertices),
      vbstride: STRIDE,
      vblayout: LAYOUT,
      indices: isLarge ? Uint32Array.from(indices) : Uint16Array.from(indices),
      boundingBox: extent,
      boundingSphere: extent.getBoundingSphere(new Sphere()),
    })
  }
}
