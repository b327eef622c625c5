import type { Box3Record, SphereRecord, Vector2Record } from './vectors'

/** Where one attribute lies within an interleaved vertex. */
export interface AttributeLayout {
  /** In floats from the vertex's start. */
  offset: number
  itemSize: number
  /** Per component; 4 when absent. */
  bytesPerItem?: number
  /** Integer components read as 0 to 1. */
  normalize?: boolean
  /** Texture coordinates that repeat. */
  isPattern?: boolean
  /** 1 when the attribute moves on once an instance. */
  divisor?: number
}

/** What it takes to draw a mesh: its vertices are interleaved in a single buffer. */
export interface DrawableMesh {
  vb: Float32Array
  /** Floats per vertex. */
  vbstride: number
  vblayout: Record<string, AttributeLayout>
  indices: Uint16Array | Uint32Array
  isLines?: boolean
  /** Of a flat mesh. */
  pieces?: Float32Array
  origin?: Vector2Record
  boundingBox: Box3Record
  boundingSphere: SphereRecord
}

/** One mesh of a 3D package. Its attributes are "position", "normal", "uv", "uv2", …, "color", "uvw". */
export interface MeshData extends DrawableMesh {
  /**
   * Three per triangle, in the same buffer as `vb`; or two per line segment, in a buffer of their own.
   * 32 bits wide when the mesh has more than 65535 vertices.
   */
  indices: Uint16Array | Uint32Array
  vertexCount: number
  triangleCount?: number
  texMapCount?: number
  attribMapCount?: number
  flags?: number
  comment?: string
  /** One per texture-coordinate map. */
  uvs: { name: string; file: string }[]
  /** Attribute maps that nobody reads. */
  attrs: { name: string }[]
}
