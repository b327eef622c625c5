import { Matrix4, Vector3 } from '../../foundation/three'
import { MESH_MOVED } from '../../scene/flags'
import { writeTransform } from '../../scene/fragmentTransforms'
import type { RenderBatch } from '../../scene/RenderBatch'
import type { GlState } from './GlState'
import type { Program } from './Program'
import { PARTS_PER_LINE } from './programHeaders'
import type { View } from './View'

/** Numbers of a place: three columns of a matrix and its translation. */
const PLACE_SIZE = 12

/** Refilled for each table: they are sent at once. */
let places = new Float32Array()
let ids = new Int32Array()
const matrix = new Matrix4()
const fromCamera = new Vector3()

/**
 * What differs from part to part of a batch, in textures for the shaders: its place and the id of its object. Parts
 * have the order of the batch.
 */
export class PartTable {
  /** 1 for parts that are mirrored. */
  readonly isTurned: Uint8Array
  /** Places are relative to it, or what stands far from the world's origin would shake. */
  private readonly origin = new Vector3()
  private readonly placesTexture: WebGLTexture
  private readonly idsTexture: WebGLTexture

  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly state: GlState,
    private readonly batch: RenderBatch,
  ) {
    this.isTurned = new Uint8Array(batch.count)
    this.placesTexture = gl.createTexture()
    this.idsTexture = gl.createTexture()
  }

  /** Reads all parts anew, and answers whether other ones are mirrored now. */
  fill(): boolean {
    let isOther = false
    const { gl, batch, origin } = this
    const { frags, start, lastItem } = batch
    const { transforms, vizflags } = frags
    const order = batch.getIndices()
    const count = lastItem - start
    const lines = Math.ceil(count / PARTS_PER_LINE)
    const width = lines > 1 ? PARTS_PER_LINE : count
    if (ids.length < lines * PARTS_PER_LINE) {
      ids = new Int32Array(lines * PARTS_PER_LINE)
      places = new Float32Array(lines * PARTS_PER_LINE * PLACE_SIZE)
    }
    origin.fromArray(transforms, order[start] * PLACE_SIZE + 9)
    for (let i = 0; i < count; i++) {
      const fragId = order[start + i]
      const from = fragId * PLACE_SIZE
      const at = i * PLACE_SIZE
      if ((vizflags[fragId] & MESH_MOVED) === 0) {
        for (let k = 0; k < PLACE_SIZE; k++) places[at + k] = transforms[from + k]
        places[at + 9] = transforms[from + 9] - origin.x
        places[at + 10] = transforms[from + 10] - origin.y
        places[at + 11] = transforms[from + 11] - origin.z
      } else {
        frags.getWorldMatrix(fragId, matrix)
        const { elements } = matrix
        elements[12] -= origin.x
        elements[13] -= origin.y
        elements[14] -= origin.z
        writeTransform(places, i, matrix)
      }
      const isTurned = Number(isMirrored(places, at))
      isOther ||= isTurned !== this.isTurned[i]
      this.isTurned[i] = isTurned
      ids[i] = frags.idInPicture(frags.getDbId(fragId))
    }
    this.send(this.placesTexture, gl.RGBA32F, 3 * width, lines, gl.FLOAT, places)
    this.send(this.idsTexture, gl.RGBA8, width, lines, gl.UNSIGNED_BYTE, new Uint8Array(ids.buffer))
    return isOther
  }

  /** For the program that draws next. */
  bind({ parts }: Program, view: View): void {
    const { gl, state, origin } = this
    state.bindTexture(parts.places, gl.TEXTURE_2D, this.placesTexture)
    if (parts.ids >= 0) state.bindTexture(parts.ids, gl.TEXTURE_2D, this.idsTexture)
    // In doubles, and only then rounded.
    fromCamera.copy(origin).applyMatrix4(view.toCamera)
    gl.uniform3f(parts.batchFromCamera, fromCamera.x, fromCamera.y, fromCamera.z)
    if (parts.batchOrigin) gl.uniform3f(parts.batchOrigin, origin.x, origin.y, origin.z)
  }

  dispose(): void {
    this.gl.deleteTexture(this.placesTexture)
    this.gl.deleteTexture(this.idsTexture)
  }

  private send(
    texture: WebGLTexture,
    texels: number,
    width: number,
    height: number,
    type: number,
    data: ArrayBufferView,
  ): void {
    const { gl } = this
    this.state.editTexture(0, gl.TEXTURE_2D, texture)
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false)
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false)
    gl.pixelStorei(gl.UNPACK_ALIGNMENT, 4)
    gl.texImage2D(gl.TEXTURE_2D, 0, texels, width, height, 0, gl.RGBA, type, data)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.NEAREST)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.NEAREST)
  }
}

function isMirrored(m: Float32Array, at: number): boolean {
  const x = m[at + 4] * m[at + 8] - m[at + 5] * m[at + 7]
  const y = m[at + 5] * m[at + 6] - m[at + 3] * m[at + 8]
  const z = m[at + 3] * m[at + 7] - m[at + 4] * m[at + 6]
  return m[at] * x + m[at + 1] * y + m[at + 2] * z < 0
}
