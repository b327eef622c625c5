import {
  Camera,
  MathUtils,
  type Matrix4,
  OrthographicCamera,
  PerspectiveCamera,
  Vector3,
} from '../foundation/three'
import { CAMERA_CHANGE_EVENT } from '../shared/eventNames'
import { fovOfLens, positionForFov } from './lens'

export interface CameraChangedEvent {
  type: typeof CAMERA_CHANGE_EVENT
  camera: UnifiedCamera
}

declare module '../foundation/EventDispatcher' {
  interface ViewerEvents {
    /** One record for all frames, so listeners keep nothing of it. */
    [CAMERA_CHANGE_EVENT]: { camera: UnifiedCamera }
  }
}

/**
 * The viewer's one camera. It switches between perspective and orthographic projection so that what lies at
 * the target keeps its size. In an orthographic view the distance to the target is the height of the view.
 */
export class UnifiedCamera extends Camera {
  /** Degrees. At this vertical angle a view is as high as its target is far away. */
  static readonly ORTHO_FOV = 2 * Math.atan(0.5) * MathUtils.RAD2DEG

  /** Vertical, in degrees; `ORTHO_FOV` while orthographic. */
  fov = 45
  near = 0.1
  far = 100000
  /** Frustum extents: half the canvas in pixels at first, world units after an orthographic update. */
  left = -0.5
  right = 0.5
  top = 0.5
  bottom = -0.5
  /** Point looked at. */
  target = new Vector3(0, 0, -1)
  worldup = new Vector3(0, 1, 0)
  zoom = 1
  isPerspective = true
  /** Placement or projection changed and wait for `Navigation.updateCamera`. */
  dirty = false
  /** Perspective angle to come back to, in degrees. */
  saveFov?: number
  /** The view's own angle, in degrees, while a headset's lenses need another one. Whoever keeps a view keeps this. */
  ownFov?: number
  /** Height of the orthographic view in world units. */
  orthoScale?: number
  /** Carries the world up onto (0, 1, 0). */
  worldUpTransform?: Matrix4
  readonly perspectiveCamera: PerspectiveCamera
  readonly orthographicCamera: OrthographicCamera
  #aspect = 1

  constructor(
    public clientWidth: number,
    public clientHeight: number,
  ) {
    super()
    this.setSize(clientWidth, clientHeight)
    const { left, right, top, bottom, near, far } = this
    this.orthographicCamera = new OrthographicCamera(left, right, top, bottom, near, far)
    this.perspectiveCamera = new PerspectiveCamera(this.fov, this.aspect, near, far)
    this.toPerspective()
  }

  /** Width / height of the view. A page that is still hidden has no size, and the last value stays. */
  get aspect(): number {
    return this.#aspect
  }

  set aspect(aspect: number) {
    if (aspect > 0 && aspect < Number.POSITIVE_INFINITY) this.#aspect = aspect
  }

  /** Canvas size in pixels. */
  setSize(width: number, height: number): void {
    if (!(width > 0 && height > 0)) return
    this.aspect = width / height
    this.#setExtents(width / 2, height / 2)
  }

  setFov(fov: number): void {
    if (!(fov > 0 && fov < 180)) return
    this.fov = fov
    this.updateProjectionMatrix()
  }

  /** Both in millimetres. Answers the vertical angle in degrees. */
  setLens(focalLength: number, frameHeight = 24): number {
    const fov = fovOfLens(focalLength, frameHeight)
    this.setFov(fov)
    return fov
  }

  toPerspective(): void {
    if (!this.isPerspective && this.saveFov) {
      this.position.copy(this.__computeFovPosition(this.saveFov))
      this.fov = this.saveFov
    }
    const { perspectiveCamera, aspect, near, far } = this
    Object.assign(perspectiveCamera, { fov: this.fov / this.zoom, aspect, near, far })
    perspectiveCamera.updateProjectionMatrix()
    this.#project(true)
  }

  toOrthographic(): void {
    if (this.isPerspective) {
      this.saveFov = this.fov
      this.position.copy(this.__computeFovPosition(UnifiedCamera.ORTHO_FOV))
      this.fov = UnifiedCamera.ORTHO_FOV
    }
    // An eye on its target tells no height: the last one stays.
    this.orthoScale = this.position.distanceTo(this.target) || (this.orthoScale ?? this.top - this.bottom)
    this.#setExtents((this.orthoScale / 2) * this.aspect, this.orthoScale / 2)
    const { orthographicCamera, left, right, top, bottom, near, far } = this
    Object.assign(orthographicCamera, { left, right, top, bottom, near, far })
    orthographicCamera.updateProjectionMatrix()
    this.#project(false)
  }

  /** Applies the active projection again. */
  updateProjectionMatrix(): void {
    if (this.isPerspective) this.toPerspective()
    else this.toOrthographic()
  }

  /** Where the camera must stand for the target to keep its size at another angle, in degrees. */
  __computeFovPosition(fov: number): Vector3 {
    return positionForFov(this.position, this.target, this.fov, fov)
  }

  /** The library's matrix turns about `pivot`, which here is only the point that the user orbits. */
  override updateMatrix(): void {
    this.matrix.compose(this.position, this.quaternion, this.scale)
    this.matrixWorldNeedsUpdate = true
  }

  /** A camera of its own, without pivot, saved angle and orthographic height. */
  override clone(): this {
    const clone = new UnifiedCamera(2 * this.right, 2 * this.top)
    clone.#project(this.isPerspective)
    clone.copy(this, false)
    clone.pivot = null
    clone.target.copy(this.target)
    clone.worldup.copy(this.worldup)
    clone.worldUpTransform = this.worldUpTransform?.clone()
    const { left, right, top, bottom, near, far, fov, aspect, zoom } = this
    return Object.assign(clone, { left, right, top, bottom, near, far, fov, aspect, zoom }) as this
  }

  getCameraChangedEvent(): CameraChangedEvent {
    return { type: CAMERA_CHANGE_EVENT, camera: this }
  }

  #setExtents(halfWidth: number, halfHeight: number): void {
    this.left = -halfWidth
    this.right = halfWidth
    this.top = halfHeight
    this.bottom = -halfHeight
  }

  /** Readers hold the inner camera's own matrices, so that both are always those of the last update. */
  #project(isPerspective: boolean): void {
    const inner = isPerspective ? this.perspectiveCamera : this.orthographicCamera
    this.projectionMatrix = inner.projectionMatrix
    this.projectionMatrixInverse = inner.projectionMatrixInverse
    this.isPerspective = isPerspective
  }
}
