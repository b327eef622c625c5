import type { Matrix4 } from '../../foundation/three'
import type { JovBufferGeometry } from '../../scene/JovBufferGeometry'
import { edgesOf } from './edgesOf'
import type { GeometryBuffers } from './GeometryBuffers'
import type { GlState } from './GlState'
import { place } from './place'
import type { Pass } from './Surfaces'
import type { View } from './View'

/** Draws single placed geometries. What differs from one object to the next is sent here. */
export class Objects {
  private readonly modelView = new Float32Array(16)
  private readonly normal = new Float32Array(9)
  private readonly world = new Float32Array(16)

  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly state: GlState,
    private readonly view: View,
    private readonly geometries: GeometryBuffers,
  ) {}

  /** `mode` joins the vertices of what is neither triangles nor pairs of points. */
  draw(pass: Pass, geometry: JovBufferGeometry, world: Matrix4, dbId: number, mode?: number): void {
    const { gl, modelView, normal, view } = this
    const { program, sides, uvChannel } = pass
    const isTurned = place(view.toCamera.elements, world.elements, modelView, normal)
    gl.uniformMatrix4fv(program.modelViewMatrix, false, modelView)
    if (program.normalMatrix) gl.uniformMatrix3fv(program.normalMatrix, false, normal)
    if (program.modelMatrix) {
      this.world.set(world.elements)
      gl.uniformMatrix4fv(program.modelMatrix, false, this.world)
    }
    if (program.dbId) this.sendId(program.dbId, dbId)

    const shown = pass.isWireframe ? edgesOf(geometry) : geometry
    this.geometries.bind(shown, uvChannel)
    // A mirrored view makes up for it in its projection, a mirrored object does not.
    const isMirrored = isTurned !== view.isMirrored
    for (let i = 0; i < sides.length; i++) {
      this.state.setSide(sides[i], isMirrored)
      this.geometries.draw(shown, uvChannel, shown.isLines ? gl.LINES : (mode ?? gl.TRIANGLES))
    }
  }

  /** As a colour with the lowest byte in red. */
  private sendId(location: WebGLUniformLocation, id: number): void {
    const unit = 1 / 255
    const blue = (id >> 16) & 255
    this.gl.uniform4f(location, (id & 255) * unit, ((id >> 8) & 255) * unit, blue * unit, (id >>> 24) * unit)
  }
}
