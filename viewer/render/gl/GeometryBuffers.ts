import type { DrawRange, JovBufferGeometry } from '../../scene/JovBufferGeometry'
import type { AttributeLocations } from './AttributeLocations'
import type { Device } from './Device'
import { madeEdges } from './edgesOf'
import type { GlState } from './GlState'
import { setPointers } from './vertexLayout'

interface Buffers {
  vertices: WebGLBuffer
  indices: WebGLBuffer
  /** By channel of texture coordinates. */
  vertexArrays: (WebGLVertexArrayObject | undefined)[]
}

/** The GPU side of geometries: uploads them, binds them for a draw and draws them. */
export class GeometryBuffers {
  /** Geometries that have buffers of their own. */
  count = 0
  private readonly records = new WeakMap<JovBufferGeometry, Buffers>()
  /** Refilled for every draw of a geometry that stays in system memory. */
  private readonly streamed: Buffers
  /** Attributes that are switched on outside of all vertex arrays, one bit each. */
  private enabled = 0

  constructor(
    private readonly device: Device,
    private readonly state: GlState,
    private readonly locations: AttributeLocations,
  ) {
    const { gl } = device
    this.streamed = { vertices: gl.createBuffer(), indices: gl.createBuffer(), vertexArrays: [] }
  }

  /** With a `uvChannel` above 0, shaders read that channel as `uv`. */
  bind(geometry: JovBufferGeometry, uvChannel: number): void {
    const buffers = geometry.streamingDraw ? this.streamed : this.buffersOf(geometry)
    const known = buffers.vertexArrays[uvChannel]
    if (known) {
      this.state.bindVertexArray(known)
      return
    }
    const { gl } = this.device
    if (geometry.streamingDraw) this.fill(buffers, geometry, gl.DYNAMIC_DRAW)
    gl.bindBuffer(gl.ARRAY_BUFFER, buffers.vertices)
    if (this.canKeepLayout(geometry)) {
      const made = gl.createVertexArray()
      buffers.vertexArrays[uvChannel] = made
      this.state.bindVertexArray(made)
      this.setPointers(geometry, uvChannel, 0)
    } else {
      this.state.bindVertexArray(null)
      this.enableOnly(this.setPointers(geometry, uvChannel, 0))
    }
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, buffers.indices)
  }

  /** Draws what `bind` has bound, all of it without ranges; `mode` is `TRIANGLES`, `LINES` or the like. */
  draw(
    geometry: JovBufferGeometry,
    uvChannel: number,
    mode: number,
    ranges?: readonly DrawRange[] | null,
  ): void {
    const { ib } = geometry
    const width = ib.BYTES_PER_ELEMENT
    if (!ranges?.length) {
      this.drawRange(mode, 0, ib.length, width)
      return
    }
    for (const { start, count, index } of ranges) {
      if (!this.canKeepLayout(geometry)) this.setPointers(geometry, uvChannel, index)
      this.drawRange(mode, start, count, width)
    }
  }

  private drawRange(mode: number, start: number, count: number, width: number): void {
    const { gl } = this.device
    gl.drawElements(mode, count, width === 4 ? gl.UNSIGNED_INT : gl.UNSIGNED_SHORT, start * width)
  }

  /** For geometries that no model's list releases. */
  releaseWith(geometry: JovBufferGeometry): void {
    geometry.addEventListener('dispose', this.onDispose)
  }

  private readonly onDispose = ({ target }: { target: JovBufferGeometry }): void => this.release(target)

  release(geometry: JovBufferGeometry): void {
    const edges = madeEdges(geometry)
    if (edges) this.release(edges)
    const buffers = this.records.get(geometry)
    if (!buffers || this.device.isLost) return
    const { gl } = this.device
    this.state.bindVertexArray(null)
    for (const array of buffers.vertexArrays) if (array) gl.deleteVertexArray(array)
    gl.deleteBuffer(buffers.vertices)
    gl.deleteBuffer(buffers.indices)
    this.records.delete(geometry)
    this.count--
  }

  private buffersOf(geometry: JovBufferGeometry): Buffers {
    const known = this.records.get(geometry)
    if (known && !geometry.vbNeedsUpdate) return known
    const { gl } = this.device
    const buffers = known ?? { vertices: gl.createBuffer(), indices: gl.createBuffer(), vertexArrays: [] }
    this.fill(buffers, geometry, gl.STATIC_DRAW)
    geometry.vbNeedsUpdate = false
    if (!known) {
      this.records.set(geometry, buffers)
      this.count++
    }
    return buffers
  }

  private fill(buffers: Buffers, { vb, ib }: JovBufferGeometry, usage: number): void {
    const { gl } = this.device
    // A bound vertex array would take the index buffer for its own.
    this.state.bindVertexArray(null)
    gl.bindBuffer(gl.ELEMENT_ARRAY_BUFFER, buffers.indices)
    gl.bufferData(gl.ELEMENT_ARRAY_BUFFER, ib, usage)
    gl.bindBuffer(gl.ARRAY_BUFFER, buffers.vertices)
    gl.bufferData(gl.ARRAY_BUFFER, vb, usage)
  }

  /** Whether a vertex array can hold the layout: it is the same for the whole geometry and for every draw. */
  private canKeepLayout({ streamingDraw, offsets }: JovBufferGeometry): boolean {
    if (streamingDraw || !this.device.has('OES_vertex_array_object')) return false
    return !offsets?.length || (offsets.length === 1 && offsets[0].index === 0)
  }

  private setPointers(geometry: JovBufferGeometry, uvChannel: number, first: number): number {
    return setPointers(this.device.gl, this.locations, geometry, uvChannel, first)
  }

  private enableOnly(used: number): void {
    const { gl } = this.device
    for (let location = 0, left = this.enabled & ~used; left !== 0; location++, left >>= 1) {
      if ((left & 1) !== 0) gl.disableVertexAttribArray(location)
    }
    this.enabled = used
  }
}
