import { type Camera, Frustum, Matrix4 } from '../../foundation/three'

/** One camera as shaders read it during one call of `render`. */
export class View {
  /** World to camera. Kept in doubles: products with survey coordinates need them. */
  readonly toCamera = new Matrix4()
  readonly frustum = new Frustum()
  /** What programs have received. */
  version = 0
  readonly uniforms = {
    projectionMatrix: { value: new Float32Array(16) },
    viewMatrix: { value: new Float32Array(16) },
    viewMatrixInverse: { value: new Float32Array(16) },
    /** World to the screen. */
    mvpMatrix: { value: new Float32Array(16) },
  }
  isMirrored = false
  private readonly scratch = new Matrix4()

  update(camera: Camera & { worldUpTransform?: Matrix4 | null }): void {
    if (!camera.parent) camera.updateMatrixWorld()
    // The camera's own inverse lacks its scale, and a mirrored camera has a negative one.
    this.toCamera.copy(camera.matrixWorld).invert()
    const { projectionMatrix, viewMatrix, viewMatrixInverse, mvpMatrix } = this.uniforms
    this.isMirrored = this.toCamera.determinant() < 0
    projectionMatrix.value.set(camera.projectionMatrix.elements)
    viewMatrix.value.set(this.toCamera.elements)
    this.scratch.multiplyMatrices(camera.projectionMatrix, this.toCamera)
    mvpMatrix.value.set(this.scratch.elements)
    this.frustum.setFromProjectionMatrix(this.scratch)
    // Environments have their vertical along y, whatever the model's is.
    this.scratch.copy(camera.matrixWorld)
    if (camera.worldUpTransform) this.scratch.premultiply(camera.worldUpTransform)
    viewMatrixInverse.value.set(this.scratch.elements)
    this.version++
  }
}
