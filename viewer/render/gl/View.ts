import { type Camera, Frustum, Matrix4 } from '../../foundation/three'

/** What a picture needs of a camera of the 3D library. */
type ViewCamera = Camera & { worldUpTransform?: Matrix4 | null }

const IDENTITY = new Matrix4()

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
  /** The camera's matrices at the last change: one picture takes thousands of calls. */
  private readonly seen = { world: new Matrix4(), projection: new Matrix4(), up: new Matrix4() }

  update(camera: ViewCamera): void {
    if (!camera.parent) camera.updateMatrixWorld()
    if (!this.hasMoved(camera)) return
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
    this.scratch.copy(camera.matrixWorld).premultiply(camera.worldUpTransform ?? IDENTITY)
    viewMatrixInverse.value.set(this.scratch.elements)
    this.version++
  }

  private hasMoved({ matrixWorld, projectionMatrix, worldUpTransform }: ViewCamera): boolean {
    const { world, projection, up } = this.seen
    const upward = worldUpTransform ?? IDENTITY
    const isSame = world.equals(matrixWorld) && projection.equals(projectionMatrix) && up.equals(upward)
    if (isSame && this.version > 0) return false
    world.copy(matrixWorld)
    projection.copy(projectionMatrix)
    up.copy(upward)
    return true
  }
}
