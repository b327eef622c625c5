const FIRST_SIZE = 64 * 1024

/** A buffer on the GPU that takes more and more. All counts are in bytes. */
export class GrowingBuffer {
  handle: WebGLBuffer
  used = 0
  private size = FIRST_SIZE

  /** `kind` is `ARRAY_BUFFER` or `ELEMENT_ARRAY_BUFFER`. */
  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly kind: number,
  ) {
    this.handle = this.create()
  }

  /** Makes room, and answers whether the handle is another one now. */
  reserve(extra: number): boolean {
    const { gl, kind, used, handle } = this
    if (used + extra <= this.size) return false
    this.size = Math.max(2 * this.size, used + extra)
    this.handle = this.create()
    gl.bindBuffer(gl.COPY_READ_BUFFER, handle)
    gl.copyBufferSubData(gl.COPY_READ_BUFFER, kind, 0, 0, used)
    gl.deleteBuffer(handle)
    return true
  }

  /** Answers where the data begins. */
  append(data: ArrayBufferView): number {
    const { gl, kind, used } = this
    gl.bindBuffer(kind, this.handle)
    gl.bufferSubData(kind, used, data)
    this.used += data.byteLength
    return used
  }

  dispose(): void {
    this.gl.deleteBuffer(this.handle)
  }

  private create(): WebGLBuffer {
    const { gl, kind, size } = this
    const buffer = gl.createBuffer()
    gl.bindBuffer(kind, buffer)
    gl.bufferData(kind, size, gl.STATIC_DRAW)
    return buffer
  }
}
