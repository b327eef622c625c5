import { Frustum, Matrix4, type Object3D, Vector3 } from '../foundation/three'
import { fovOfLens, lensOfFov, MAX_FOV, MIN_FOV } from './lens'
import { EPSILON, isFiniteVector, keepHeight } from './motion'
import { NavigationSettings } from './NavigationSettings'
import { UnifiedCamera } from './UnifiedCamera'
import { levelRightOfView, orient, rightOfView, upOfView, worldRight } from './viewAxes'

/** The canvas on the page, in CSS pixels. */
export interface ScreenViewport {
  left: number
  top: number
  width: number
  height: number
}

/** What the getters answer from while no camera is held. */
const NO_CAMERA = new UnifiedCamera(1, 1)
NO_CAMERA.position.set(0, 0, 1)
NO_CAMERA.target.set(0, 0, 0)

const frustum = new Frustum()
const projection = new Matrix4()
const direction = new Vector3()

/** Reads and writes the fields of the held camera. Writing only marks it as dirty. */
export class CameraAccess extends NavigationSettings {
  #camera: UnifiedCamera | null = null
  #viewport: ScreenViewport = { left: 0, top: 0, width: 1, height: 1 }
  /** The pivot was chosen by a fit, a click or the wheel, so motion may refer to it. */
  private __pivotIsSetFlag = false

  constructor(camera: UnifiedCamera | null) {
    super()
    this.setCamera(camera)
  }

  uninitialize(): void {
    this.setCamera(null)
  }

  /** The camera's up becomes the world up. */
  setCamera(camera: UnifiedCamera | null): void {
    if (camera === this.#camera) return
    this.#camera = camera
    if (!camera) return
    camera.target ??= new Vector3()
    camera.pivot ??= new Vector3()
    camera.worldup = camera.up.clone()
    camera.dirty = true
  }

  getCamera(): UnifiedCamera | null {
    return this.#camera
  }

  /** The rectangle itself is kept, not a copy. */
  setScreenViewport(viewport: ScreenViewport): void {
    this.#viewport = viewport
  }

  getScreenViewport(): ScreenViewport {
    return this.#viewport
  }

  // Placement

  setView(position: Vector3, target: Vector3): void {
    if (!position || !target) return
    this.setPosition(position)
    this.setTarget(target)
  }

  setPosition(position: Vector3): void {
    this.write('position', position)
  }

  setTarget(target: Vector3): void {
    this.write('target', target)
  }

  setPivotPoint(pivot: Vector3): void {
    this.write('pivot', pivot)
  }

  getPosition(): Vector3 {
    return this.view.position.clone()
  }

  getTarget(): Vector3 {
    return this.view.target.clone()
  }

  getPivotPoint(): Vector3 {
    return this.view.pivot?.clone() ?? new Vector3()
  }

  /** From the camera to its target, as long as the distance. */
  getEyeVector(): Vector3 {
    return new Vector3().subVectors(this.view.target, this.view.position)
  }

  /** Whether the point was in view when the camera was last applied. */
  isPointVisible(point: Vector3): boolean {
    const { projectionMatrix, matrixWorldInverse } = this.view
    frustum.setFromProjectionMatrix(projection.multiplyMatrices(projectionMatrix, matrixWorldInverse))
    return frustum.containsPoint(point)
  }

  setPivotSetFlag(state: boolean): void {
    this.__pivotIsSetFlag = !!state
  }

  getPivotSetFlag(): boolean {
    return this.__pivotIsSetFlag
  }

  // Directions

  getWorldUpVector(): Vector3 {
    return this.view.worldup.clone()
  }

  setWorldUpVector(up: Vector3, reorient?: boolean): void {
    if (!this.isActionEnabled('roll')) return
    if (up?.lengthSq() && !direction.copy(up).normalize().equals(this.view.worldup))
      this.write('worldup', direction)
    if (reorient) this.orientCameraUp()
  }

  /** Levels the camera with the world up. */
  orientCameraUp(): void {
    if (this.isActionEnabled('roll')) this.write('up', this.getAlignedUpVector())
  }

  setCameraUpVector(up: Vector3): void {
    if (this.isActionEnabled('roll')) this.write('up', up)
  }

  getCameraRightVector(worldAligned?: boolean): Vector3 {
    const { up, worldup } = this.view
    return worldAligned
      ? levelRightOfView(this.getEyeVector(), worldup)
      : rightOfView(this.getEyeVector(), up)
  }

  /** The camera's up made orthogonal to the view. */
  getCameraUpVector(): Vector3 {
    return upOfView(this.getEyeVector(), this.view.up)
  }

  /** The world up made orthogonal to the view. */
  getAlignedUpVector(): Vector3 {
    return this.getCameraRightVector(true).cross(this.getEyeVector()).normalize()
  }

  getWorldRightVector(): Vector3 {
    return worldRight(this.view.worldup)
  }

  orient(object: Object3D, target: Vector3, from: Vector3, up: Vector3): void {
    orient(object, target, from, up)
  }

  // Field of view in degrees, focal length in millimetres

  getFovMin(): number {
    return MIN_FOV
  }

  getFovMax(): number {
    return MAX_FOV
  }

  getVerticalFov(): number {
    return this.view.fov
  }

  getHorizontalFov(): number {
    return this.getVerticalFov() * this.aspect
  }

  /** `adjustPosition` moves the camera so that what it looks at keeps its size. */
  setVerticalFov(fov: number, adjustPosition?: boolean): void {
    const camera = this.#camera
    if (!camera?.isPerspective || !this.isActionEnabled('fov')) return
    const clamped = Math.min(Math.max(fov, MIN_FOV), MAX_FOV)
    if (!(Math.abs(camera.fov - clamped) > EPSILON)) return
    if (adjustPosition) keepHeight(camera, clamped, this.visiblePivot())
    camera.setFov(clamped)
    camera.dirty = true
  }

  /** For a view that is shown again: the limits are for new angles, and not for those that a file brought. */
  restoreVerticalFov(fov: number): void {
    const camera = this.#camera
    if (!camera?.isPerspective || camera.fov === fov || !this.isActionEnabled('fov')) return
    camera.setFov(fov)
    camera.dirty = true
  }

  fov2fl(fov: number): number {
    return lensOfFov(fov)
  }

  fl2fov(focalLength: number): number {
    return fovOfLens(focalLength <= 0 ? 0.0001 : focalLength)
  }

  getFocalLength(): number {
    return lensOfFov(this.getVerticalFov())
  }

  setFocalLength(millimetres: number, adjustPosition?: boolean): void {
    this.setVerticalFov(this.fl2fov(millimetres), adjustPosition)
  }

  protected get view(): UnifiedCamera {
    return this.#camera ?? NO_CAMERA
  }

  protected get aspect(): number {
    const { width, height } = this.#viewport
    return width > 0 && height > 0 ? width / height : this.view.aspect
  }

  protected write(field: 'position' | 'target' | 'pivot' | 'up' | 'worldup', value: Vector3): void {
    if (!this.#camera || !value || !isFiniteVector(value)) return
    this.#camera[field]?.copy(value)
    this.#camera.dirty = true
  }

  protected visiblePivot(): Vector3 | null {
    const { pivot } = this.view
    return this.__pivotIsSetFlag && pivot && this.isPointVisible(pivot) ? pivot : null
  }
}
