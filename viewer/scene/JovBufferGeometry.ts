import { type Box3, EventDispatcher, type Sphere } from '../foundation/three'
import type { Vector2Record } from '../shared/vectors'

/** One attribute: a place in the interleaved vertex, or an array of its own. */
export interface GeometryAttribute {
  itemSize: number
  bytesPerItem: number
  normalize: boolean
  isPattern: boolean
  /** Vertices per step, for instanced drawing. */
  divisor?: number
  /** In floats from the vertex's start. */
  itemOffset?: number
  array?: Float32Array
}

/** One range of indices that is drawn in one call. */
export interface DrawRange {
  start: number
  count: number
  /** Added to every index. */
  index: number
}

let geometryCount = 0

/**
 * What the renderer draws: one interleaved vertex buffer and one index buffer. The 3D library's own ray casts and
 * meshes accept it, but its GPU side is the renderer's alone.
 */
export class JovBufferGeometry extends EventDispatcher<{ dispose: object }> {
  readonly isBufferGeometry = true
  readonly morphAttributes = {}
  readonly id = ++geometryCount
  /** Shared by geometries with the same layout: nothing may be kept on them. */
  attributes: Record<string, GeometryAttribute> = {}
  attributesKeys: readonly string[] = []
  /** None means one range over all indices. */
  offsets: DrawRange[] | null = null
  boundingBox: Box3 | null = null
  boundingSphere: Sphere | null = null
  numInstances: number | undefined
  /** The data stays in system memory and is sent at every draw. */
  streamingDraw = false
  streamingIndex = false
  /** Id in the model's list. */
  vktid = 0
  vb!: Float32Array
  /** Floats per vertex. */
  vbstride = 0
  ib!: Uint16Array | Uint32Array
  vbNeedsUpdate = true
  byteSize = 0
  isLines = false
  is2d = false
  /** Of a drawing's mesh, as `DrawingMesh` tells. */
  pieces: Float32Array | undefined
  origin: Vector2Record = { x: 0, y: 0 }

  dispose(): void {
    this.dispatchEvent({ type: 'dispose' })
  }
}
