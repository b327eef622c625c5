import type { Matrix4 } from '../../foundation/three'
import type { DrawRange, JovBufferGeometry } from '../../scene/JovBufferGeometry'
import { edgesOf } from './edgesOf'
import type { GeometryBuffers } from './GeometryBuffers'
import type { GlState } from './GlState'
import { LAYER_DEPTH } from './layers'
import { piecesInView } from './piecesInView'
import { place } from './place'
import type { Pass } from './Surfaces'
import type { View } from './View'

/** Draws placed geometries, each by itself. What differs from one object to the next is sent here. */
export class Objects {
  private readonly modelView = new Float32Array(16)
  private readonly world = new Float32Array(16)

  constructor(
    private readonly gl: WebGL2RenderingContext,
    private readonly state: GlState,
    private readonly view: View,
    private readonly geometries: GeometryBuffers,
  ) {}

  /**
   * `id` is that in the picture. A drawing has its objects' ids in its vertices: there it is what is added to them.
   * `layer` counts where faces coincide. `mode` is what the vertices make: `TRIANGLES` or the like; in a geometry of
   * lines they are pairs anyway. Without a `range` all is drawn, but for the pieces of a drawing that are out of view.
   */
  draw(
    { program, sides, uvChannel, isWireframe }: Pass,
    geometry: JovBufferGeometry,
    world: Matrix4,
    id: number,
    layer = 0,
    mode: number = this.gl.TRIANGLES,
    range?: DrawRange,
  ): void {
    const { gl, modelView } = this
    const isTurned = place(this.view.toCamera.elements, world.elements, modelView)
    modelView[15] -= layer * LAYER_DEPTH
    gl.uniformMatrix4fv(program.modelViewMatrix, false, modelView)
    if (program.modelMatrix) {
      this.world.set(world.elements)
      gl.uniformMatrix4fv(program.modelMatrix, false, this.world)
    }
    if (program.dbId) this.sendId(program.dbId, id)
    if (program.idShift) gl.uniform1f(program.idShift, id)

    const shown = isWireframe ? edgesOf(geometry) : geometry
    const { pieces } = shown
    const projection = this.view.uniforms.projectionMatrix.value
    const ranges = range ? [range] : pieces ? piecesInView(pieces, projection, modelView) : shown.offsets
    if (ranges?.length === 0 && pieces) return
    this.geometries.bind(shown, uvChannel)
    // A mirrored view makes up for it in its projection, a mirrored object does not.
    const isMirrored = isTurned !== this.view.isMirrored
    for (let i = 0; i < sides.length; i++) {
      this.state.setSide(sides[i], isMirrored)
      this.geometries.draw(shown, uvChannel, shown.isLines ? gl.LINES : mode, ranges)
    }
  }

  /** As a colour with the lowest byte in red. */
  private sendId(location: WebGLUniformLocation, id: number): void {
    const byte = (shift: number) => ((id >>> shift) & 255) / 255
    this.gl.uniform4f(location, byte(0), byte(8), byte(16), byte(24))
  }
}
