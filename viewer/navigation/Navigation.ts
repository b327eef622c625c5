import { type Box3, Frustum, Matrix4, type Object3D, Vector2, Vector3 } from '../foundation/three'
import { unitToViewport } from '../shared/screenSpaces'
import { fitBox, type Placement } from './fitBox'
import { fovOfLens, halfHeight, lensOfFov, MAX_FOV, MIN_FOV } from './lens'
import { dolly, EPSILON, keepHeight, pan, pivotPlaneDistance } from './motion'
import { NavigationSettings, warnNotFor2D } from './NavigationSettings'
import { UnifiedCamera } from './UnifiedCamera'
import {
  levelRightOfView,
  orient,
  orthogonalUp,
  rightOfView,
  snapToAxis,
  upOfView,
  worldRight,
} from './viewAxes'
import { worldPoint } from './worldPoint'

/** The canvas on the page, in CSS pixels. */
export interface ScreenViewport {
  left: number
  top: number
  width: number
  height: number
}

/** A view that the camera engine is to go to. */
export interface TransitionRequest {
  position: Vector3
  /** Point looked at, and the new pivot. */
  coi: Vector3
  /** Degrees. */
  fov: number
  up: Vector3
  worldUp: Vector3
  /** Level the view with the world up. */
  reorient: boolean
}

/** What the getters answer from while no camera is held. */
const NO_CAMERA = new UnifiedCamera(1, 1)
NO_CAMERA.position.set(0, 0, 1)
NO_CAMERA.target.set(0, 0, 0)

const frustum = new Frustum()
const projection = new Matrix4()
const direction = new Vector3()

/**
 * The one way to read and move the viewer's camera. Changes only mark the camera as dirty; `updateCamera`
 * applies them once a frame.
 */
export class Navigation extends NavigationSettings {
  static snapToAxis = snapToAxis
  readonly __kEpsilon = EPSILON

  #camera: UnifiedCamera | null = null
  #viewport: ScreenViewport = { left: 0, top: 0, width: 1, height: 1 }
  /** The pivot was chosen by a fit, a click or the wheel, so motion may refer to it. */
  private __pivotIsSetFlag = false
  #fitRequested = false
  #homeRequested = false
  #transition: TransitionRequest | null = null
  #transitionActive = false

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
    this.setPosition(position)
    this.setTarget(target)
  }

  setPosition(position: Vector3): void {
    this.#write('position', position)
  }

  setTarget(target: Vector3): void {
    this.#write('target', target)
  }

  setPivotPoint(pivot: Vector3): void {
    this.#write('pivot', pivot)
  }

  getPosition(): Vector3 {
    return this.#view.position.clone()
  }

  getTarget(): Vector3 {
    return this.#view.target.clone()
  }

  getPivotPoint(): Vector3 {
    return this.#view.pivot?.clone() ?? new Vector3()
  }

  /** From the camera to its target, as long as the distance. */
  getEyeVector(): Vector3 {
    return new Vector3().subVectors(this.#view.target, this.#view.position)
  }

  /** Whether the point was in view when the camera was last applied. */
  isPointVisible(point: Vector3): boolean {
    const { projectionMatrix, matrixWorldInverse } = this.#view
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
    return this.#view.worldup.clone()
  }

  setWorldUpVector(up: Vector3, reorient?: boolean): void {
    if (!this.isActionEnabled('roll')) return
    if (up && !direction.copy(up).normalize().equals(this.#view.worldup)) this.#write('worldup', direction)
    if (reorient) this.orientCameraUp()
  }

  /** Levels the camera with the world up. */
  orientCameraUp(): void {
    if (this.isActionEnabled('roll')) this.#write('up', this.getAlignedUpVector())
  }

  setCameraUpVector(up: Vector3): void {
    if (this.isActionEnabled('roll')) this.#write('up', up)
  }

  getCameraRightVector(worldAligned?: boolean): Vector3 {
    const { up, worldup } = this.#view
    return worldAligned
      ? levelRightOfView(this.getEyeVector(), worldup)
      : rightOfView(this.getEyeVector(), up)
  }

  /** The camera's up made orthogonal to the view. */
  getCameraUpVector(): Vector3 {
    return upOfView(this.getEyeVector(), this.#view.up)
  }

  /** The world up made orthogonal to the view. */
  getAlignedUpVector(): Vector3 {
    return this.getCameraRightVector(true).cross(this.getEyeVector()).normalize()
  }

  getWorldRightVector(): Vector3 {
    return worldRight(this.#view.worldup)
  }

  /** The level up of a view from a position to a target. */
  computeOrthogonalUp(position: Vector3, target: Vector3): Vector3 {
    return orthogonalUp(position, target, this.#view.worldup)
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
    return this.#view.fov
  }

  getHorizontalFov(): number {
    return this.getVerticalFov() * this.#aspect
  }

  /** `adjustPosition` moves the camera so that what it looks at keeps its size. */
  setVerticalFov(fov: number, adjustPosition?: boolean): void {
    const camera = this.#camera
    if (!camera?.isPerspective || !this.isActionEnabled('fov')) return
    const clamped = Math.min(Math.max(fov, MIN_FOV), MAX_FOV)
    if (!(Math.abs(camera.fov - clamped) > EPSILON)) return
    if (adjustPosition) keepHeight(camera, clamped, this.#visiblePivot())
    camera.setFov(clamped)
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

  // Fits

  /** Where the camera must stand to see the whole box along its present line of sight. */
  computeFit(position: Vector3, target: Vector3, fov: number, bounds?: Box3 | null): Placement {
    if (!bounds || bounds.isEmpty()) return { position, target }
    return fitBox({ position, target }, fov, bounds, this.#aspect, this.getIs2D())
  }

  /** Fits at once or by a transition. The pivot moves to the middle of the box in both cases. */
  fitBounds(immediate: boolean, bounds?: Box3 | null, reorient?: boolean): Placement {
    const position = this.getPosition()
    const target = this.getTarget()
    if (!this.isActionEnabled('gotoview') || !bounds || bounds.isEmpty()) return { position, target }
    const fov = this.getVerticalFov()
    const fit = this.computeFit(position, target, fov, bounds)
    const up = reorient ? this.computeOrthogonalUp(position, target) : this.#view.up
    if (immediate) {
      this.#write('up', up)
      this.setView(fit.position, fit.target)
    } else {
      this.setRequestTransitionWithUp(true, fit.position, fit.target, fov, up)
    }
    this.setPivotPoint(fit.target)
    this.setPivotSetFlag(true)
    return fit
  }

  // Measures

  /** Width and height of the view in world units, at a distance from the camera. */
  getWorldSize(atDistance: number): Vector2 {
    const height = 2 * atDistance * halfHeight(this.#view.fov)
    return new Vector2(height * this.#aspect, height)
  }

  /** To the plane through the pivot that faces the camera; negative when the pivot lies behind it. */
  getPivotPlaneDistance(): number {
    return pivotPlaneDistance(this.#view, this.getPivotPoint())
  }

  /** The world point at a place on the screen, in shares of the view from its top left corner. */
  getWorldPoint(x: number, y: number): Vector3 {
    const camera = this.#view
    let pivot = this.__pivotIsSetFlag && this.getIs2D() ? camera.pivot : null
    if (camera.isPerspective) pivot ??= this.#visiblePivot()
    return worldPoint(camera, unitToViewport({ x, y }), pivot)
  }

  // Motion

  /** In shares of the view at a distance: right and up are positive. */
  panRelative(deltaX: number, deltaY: number, atDistance: number): void {
    const camera = this.#camera
    if (!camera || !this.isActionEnabled('pan')) return
    const height = 2 * atDistance * halfHeight(camera.fov)
    pan(camera, deltaX * height * this.#aspect, deltaY * height)
    camera.dirty = true
  }

  /** World units away from the point; negative moves towards it. */
  dollyFromPoint(distance: number, point: Vector3): void {
    const camera = this.#camera
    if (camera && this.isActionEnabled('zoom') && dolly(camera, distance, point)) camera.dirty = true
  }

  toPerspective(): void {
    if (this.getIs2D()) warnNotFor2D('toPerspective')
    else this.#switchTo(true)
  }

  toOrthographic(): void {
    this.#switchTo(false)
  }

  // Requests, which the viewing utilities serve once a frame

  setRequestFitToView(state: boolean): void {
    this.#fitRequested = this.#mayRequest(state, this.#fitRequested)
  }

  getRequestFitToView(): boolean {
    return this.#fitRequested
  }

  setRequestHomeView(state: boolean): void {
    this.#homeRequested = this.#mayRequest(state, this.#homeRequested)
  }

  getRequestHomeView(): boolean {
    return this.#homeRequested
  }

  /** Keeps the camera's up, or levels the new view when `reorient` is set. */
  setRequestTransition(
    state: boolean,
    position?: Vector3,
    target?: Vector3,
    fov?: number,
    reorient = false,
  ): void {
    this.setRequestTransitionWithUp(state, position, target, fov, this.#view.up)
    if (this.#transition) this.#transition.reorient = reorient
  }

  /** The given world up is kept as it is: later changes to it count. */
  setRequestTransitionWithUp(
    state: boolean,
    position = this.#view.position,
    target = this.#view.target,
    fov = this.#view.fov,
    up = this.#view.up,
    worldUp = this.getWorldUpVector(),
  ): void {
    this.#transition = state
      ? { position: position.clone(), coi: target.clone(), fov, up: up.clone(), worldUp, reorient: false }
      : null
  }

  getRequestTransition(): TransitionRequest | null {
    return this.#transition
  }

  /** The camera engine is animating the view. */
  setTransitionActive(state: boolean): void {
    this.#transitionActive = !!state
  }

  getTransitionActive(): boolean {
    return this.#transitionActive
  }

  /** Applies what has changed, up to the world matrix, so that hit tests before the next drawing are right. */
  updateCamera(): void {
    const camera = this.#camera
    if (!camera) return
    camera.updateProjectionMatrix()
    orient(camera, camera.target, camera.position, camera.up)
    camera.updateMatrixWorld()
    camera.dirty = false
  }

  get #view(): UnifiedCamera {
    return this.#camera ?? NO_CAMERA
  }

  get #aspect(): number {
    const { width, height } = this.#viewport
    return width > 0 && height > 0 ? width / height : this.#view.aspect
  }

  #write(field: 'position' | 'target' | 'pivot' | 'up' | 'worldup', value: Vector3): void {
    if (!this.#camera || !value) return
    this.#camera[field]?.copy(value)
    this.#camera.dirty = true
  }

  #visiblePivot(): Vector3 | null {
    const { pivot } = this.#view
    return this.__pivotIsSetFlag && pivot && this.isPointVisible(pivot) ? pivot : null
  }

  #switchTo(isPerspective: boolean): void {
    const camera = this.#camera
    if (!camera || camera.isPerspective === isPerspective) return
    if (isPerspective) camera.toPerspective()
    else camera.toOrthographic()
    camera.dirty = true
  }

  #mayRequest(state: boolean, present: boolean): boolean {
    return state ? present || this.isActionEnabled('gotoview') : false
  }
}
