import type { JovBufferGeometry } from '../../scene/JovBufferGeometry'
import type { AttributeLocations } from './AttributeLocations'
import type { GlState } from './GlState'
import { GrowingBuffer } from './GrowingBuffer'
import { haveSameLayout, setPointers, type VertexLayout } from './vertexLayout'

/** Bytes of vertices from which on the next buffer is begun: one that grows is copied, and stands there twice. */
const FULL = 32 * 1024 * 1024

/** Where a mesh lies: what a call needs to draw it. */
export interface MeshRange {
  geometry: JovBufferGeometry
  buffer: MeshBuffer
  firstVertex: number
  /** Of the first index, in bytes. */
  start: number
  /** The same of its triangles turned round, -1 until somebody asks for them. */
  turned: number
}

/** Meshes with one layout of vertices, one after the other, so that a single call can draw many of them. */
export class MeshBuffer {
  private readonly vertices: GrowingBuffer
  /** Four bytes each; they count from the first vertex of all. */
  private readonly indices: GrowingBuffer
  /** By channel of texture coordinates. */
  private vertexArrays: WebGLVertexArrayObject[] = []

  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly state: GlState,
    private readonly locations: AttributeLocations,
    private readonly layout: VertexLayout,
  ) {
    this.vertices = new GrowingBuffer(gl, gl.ARRAY_BUFFER)
    this.indices = new GrowingBuffer(gl, gl.ELEMENT_ARRAY_BUFFER)
  }

  canTake(geometry: JovBufferGeometry): boolean {
    return this.vertices.used < FULL && haveSameLayout(this.layout, geometry)
  }

  add(geometry: JovBufferGeometry): MeshRange {
    const firstVertex = this.append(this.vertices, geometry.vb) / (4 * geometry.vbstride)
    const start = this.addIndices(geometry, firstVertex, false)
    return { geometry, buffer: this, firstVertex, start, turned: -1 }
  }

  /** Where the triangles begin that show the mesh's back to those who see only fronts. */
  turnedStart(range: MeshRange): number {
    if (range.turned < 0) range.turned = this.addIndices(range.geometry, range.firstVertex, true)
    return range.turned
  }

  bind(uvChannel: number): void {
    const { gl, state } = this
    const known = this.vertexArrays[uvChannel]
    if (known) {
      state.bindVertexArray(known)
      return
    }
    const made = gl.createVertexArray()
    this.vertexArrays[uvChannel] = made
    state.bindVertexArray(made)
    gl.bindBuffer(gl.ARRAY_BUFFER, this.vertices.handle)
    setPointers(gl, this.locations, this.layout, uvChannel, 0)
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, this.indices.handle)
  }

  dispose(): void {
    this.forgetArrays()
    this.vertices.dispose()
    this.indices.dispose()
  }

  private addIndices({ ib }: JovBufferGeometry, firstVertex: number, isTurned: boolean): number {
    const indices = new Uint32Array(ib.length)
    const [second, third] = isTurned ? [2, 1] : [1, 2]
    for (let i = 0; i + 2 < ib.length; i += 3) {
      indices[i] = ib[i] + firstVertex
      indices[i + 1] = ib[i + second] + firstVertex
      indices[i + 2] = ib[i + third] + firstVertex
    }
    return this.append(this.indices, indices)
  }

  private append(buffer: GrowingBuffer, data: Float32Array | Uint32Array): number {
    // A bound vertex array would take an index buffer for its own.
    this.state.bindVertexArray(null)
    if (buffer.reserve(data.byteLength)) this.forgetArrays()
    return buffer.append(data)
  }

  private forgetArrays(): void {
    for (const array of this.vertexArrays) if (array) this.gl.deleteVertexArray(array)
    this.vertexArrays = []
  }
}
