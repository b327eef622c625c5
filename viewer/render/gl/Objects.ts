import type { Matrix4 } from '../../foundation/three'
import type { JovBufferGeometry } from '../../scene/JovBufferGeometry'
import { edgesOf } from './edgesOf'
import type { GeometryBuffers } from './GeometryBuffers'
import type { GlState } from './GlState'
import { place, placeNormals } from './place'
import type { Pass } from './Surfaces'
import type { View } from './View'

/** Draws placed geometries. What differs from one object to the next is sent here. */
export class Objects {
  private readonly modelView = new Float32Array(16)
  private readonly normal = new Float32Array(9)
  private readonly world = new Float32Array(16)
  private readonly id = new Float32Array(4)

  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly state: GlState,
    private readonly view: View,
    private readonly geometries: GeometryBuffers,
  ) {}

  /** `mode` is what the vertices make: `TRIANGLES` or the like. In a geometry of lines they are pairs anyway. */
  draw(
    pass: Pass,
    geometry: JovBufferGeometry,
    world: Matrix4,
    dbId: number,
    mode: number = this.gl.TRIANGLES,
  ): void {
    const { gl, modelView, normal, id } = this
    const { program } = pass
    const isTurned = place(this.view.toCamera.elements, world.elements, modelView)
    gl.uniformMatrix4fv(program.modelViewMatrix, false, modelView)
    if (program.normalMatrix) {
      placeNormals(modelView, normal)
      gl.uniformMatrix3fv(program.normalMatrix, false, normal)
    }
    if (program.modelMatrix) {
      this.world.set(world.elements)
      gl.uniformMatrix4fv(program.modelMatrix, false, this.world)
    }
    if (program.dbId) {
      writeId(dbId, id, 0, 1)
      gl.uniform4fv(program.dbId, id)
    }
    this.drawSides(pass, geometry, isTurned, mode, 0)
  }

  /** Draws a geometry `count` times at once, for a program that reads `copies`. */
  drawCopies(
    pass: Pass,
    geometry: JovBufferGeometry,
    copies: Float32Array,
    count: number,
    isTurned: boolean,
  ): void {
    this.gl.uniform4fv(pass.program.copies, copies, 0, count * 16)
    this.drawSides(pass, geometry, isTurned, this.gl.TRIANGLES, count)
  }

  private drawSides(
    { sides, uvChannel, isWireframe }: Pass,
    geometry: JovBufferGeometry,
    isTurned: boolean,
    mode: number,
    copies: number,
  ): void {
    const shown = isWireframe ? edgesOf(geometry) : geometry
    this.geometries.bind(shown, uvChannel)
    // A mirrored view makes up for it in its projection, a mirrored object does not.
    const isMirrored = isTurned !== this.view.isMirrored
    for (let i = 0; i < sides.length; i++) {
      this.state.setSide(sides[i], isMirrored)
      this.geometries.draw(shown, uvChannel, shown.isLines ? this.gl.LINES : mode, copies)
    }
  }
}

/** As a colour with the lowest byte in red. Its four numbers lie `step` apart. */
export function writeId(id: number, into: Float32Array, at: number, step: number): void {
  const unit = 1 / 255
  into[at] = (id & 255) * unit
  into[at + step] = ((id >> 8) & 255) * unit
  into[at + 2 * step] = ((id >> 16) & 255) * unit
  into[at + 3 * step] = (id >>> 24) * unit
}
