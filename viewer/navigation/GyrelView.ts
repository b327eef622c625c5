import { Vector3 } from '../foundation/three'
import { type CameraView, copyView, type InitialView, viewOfCamera } from './CameraView'
import { isAxisAligned, type WorldAxes } from './cubeViews'
import type { MovingView } from './handMotion'
import type { Navigation } from './Navigation'
import type { UnifiedCamera } from './UnifiedCamera'
import { orient, upOfView, worldFront, worldRight } from './viewAxes'

/** What the engine needs of the orientation cube. */
export interface OrientationCube {
  currentFace: string
  render(): void
  refreshCube(): void
}

/** Square of the distance between two unit vectors from which they are different world ups. */
export const NEW_WORLD_UP = 0.0001

/** The view as the camera engine knows it: a camera of its own, the frame of the world and the home view. */
export class GyrelView {
  cube: OrientationCube | null = null
  cameraChangedCallback: ((worldUpChanged: boolean) => void) | null = null

  /** Point looked at. */
  readonly center = new Vector3()
  readonly pivot = new Vector3()
  /** From the eye to the centre at the last `sync`. */
  readonly dir = new Vector3()
  readonly sceneUpDirection = new Vector3()
  readonly sceneFrontDirection = new Vector3()
  /** World right: the x axis of the cube's drawing. */
  readonly cubeFront = new Vector3()
  homeVector: CameraView
  initialHomeVector: InitialView
  /** Views of the cube's faces are orthographic, all others in perspective. */
  orthographicFaces = false

  /** The engine's own vectors, to be written to. */
  protected readonly moving: MovingView
  #isTelling = false
  #setHomeDeferred = false
  #cubeFrame = 0

  constructor(
    readonly camera: UnifiedCamera,
    readonly navApi: Navigation,
  ) {
    this.moving = { position: camera.position, center: this.center, up: camera.up }
    this.center.copy(camera.target)
    camera.pivot ??= camera.target.clone()
    this.pivot.copy(camera.pivot)
    this.#setWorldFrame(camera.worldup, worldFront(camera.worldup))
    this.dir.copy(this.getView())
    this.setCameraUp(camera.up)
    this.homeVector = viewOfCamera(camera)
    this.initialHomeVector = { ...viewOfCamera(camera), worldFront: this.sceneFrontDirection.clone() }
    this.#aim()
  }

  dtor(): void {
    this.setCube(null)
    this.cameraChangedCallback = null
  }

  /** Takes over the viewer's camera. Tells nobody. */
  sync(camera: UnifiedCamera): void {
    this.setCameraOrtho(!camera.isPerspective)
    if (camera.saveFov) this.camera.saveFov = camera.saveFov
    this.camera.fov = camera.fov
    this.camera.ownFov = camera.ownFov
    this.camera.aspect = camera.aspect
    this.camera.position.copy(camera.position)
    this.center.copy(camera.target)
    if (camera.pivot) this.pivot.copy(camera.pivot)
    this.dir.copy(this.center).sub(camera.position)
    this.setCameraUp(camera.up)
    if (camera.worldup.distanceToSquared(this.sceneUpDirection) > NEW_WORLD_UP) {
      this.setWorldUpVector(camera.worldup)
    }
    this.#aim()
    if (this.#setHomeDeferred && !this.navApi.getTransitionActive()) this.setCurrentViewAsHome(false)
    this.drawCube()
  }

  /** Without a cube, a drawing that waits is dropped. */
  setCube(cube: OrientationCube | null): void {
    this.cube = cube
    if (cube || !this.#cubeFrame) return
    cancelAnimationFrame(this.#cubeFrame)
    this.#cubeFrame = 0
  }

  /** The cube measures its container again. */
  refresh(): void {
    this.cube?.refreshCube()
  }

  // Frame of the world

  /** Also puts the world's front back to the one that follows from its up. */
  setWorldUpVector(up: Vector3): void {
    if (this.#isTelling || !up?.lengthSq()) return
    const unit = up.clone().normalize()
    if (unit.equals(this.sceneUpDirection)) return
    this.#setWorldFrame(unit, worldFront(unit))
    this.drawCube()
  }

  getWorldUpVector(): Vector3 {
    return this.sceneUpDirection.clone()
  }

  getWorldRightVector(): Vector3 {
    return worldRight(this.sceneUpDirection)
  }

  /** The front that follows from the up, whatever view was set as front. */
  getWorldFrontVector(): Vector3 {
    return worldFront(this.sceneUpDirection)
  }

  setCurrentViewAsFront(): void {
    if (this.cube) this.cube.currentFace = 'front'
    this.#setWorldFrame(this.camera.up, this.getView())
    if (this.orthographicFaces) this.setCameraOrtho(true)
    this.changed(true)
  }

  setCurrentViewAsTop(): void {
    if (this.cube) this.cube.currentFace = 'top'
    this.#setWorldFrame(this.getView().negate(), this.camera.up)
    this.changed(true)
  }

  /** World and projection as in the initial home view. */
  resetOrientation(): void {
    const { isOrtho, worldUp, worldFront } = this.initialHomeVector
    this.setCameraOrtho(isOrtho)
    this.#setWorldFrame(worldUp, worldFront)
    this.setCameraUp(worldUp)
    this.changed(true)
  }

  // View

  /** From the eye to the centre. */
  getView(): Vector3 {
    return new Vector3().subVectors(this.center, this.camera.position)
  }

  getCurrentView(): CameraView {
    const { camera, center, pivot, sceneUpDirection } = this
    return copyView({ ...viewOfCamera(camera), center, pivot, worldUp: sceneUpDirection })
  }

  /** The camera looks straight at a face of the cube and is not rolled between two sides. */
  isFaceView(): boolean {
    const axes = this.worldAxes()
    return isAxisAligned(this.getView().normalize(), axes) && isAxisAligned(this.camera.up, axes)
  }

  /** Makes the up orthogonal to the view of the last `sync`. */
  setCameraUp(up: Vector3): void {
    upOfView(this.dir, up, this.camera.up)
  }

  /** `focusFirst` asks for a fit and takes the view that it ends on. */
  setCurrentViewAsHome(focusFirst: boolean): void {
    this.#setHomeDeferred = focusFirst
    if (focusFirst) this.navApi.setRequestFitToView(true)
    else this.homeVector = this.getCurrentView()
  }

  setHomeViewFrom(camera: UnifiedCamera): void {
    this.homeVector = viewOfCamera(camera)
    this.initialHomeVector = { ...viewOfCamera(camera), worldFront: this.sceneFrontDirection.clone() }
  }

  /** The view that `setHomeViewFrom` took has another place now. A home that the user has set stays where it is. */
  moveHomeView(position: Vector3, center: Vector3): void {
    const { homeVector, initialHomeVector: initial } = this
    const isInitial = homeVector.position.equals(initial.position) && homeVector.center.equals(initial.center)
    initial.position.copy(position)
    initial.center.copy(center)
    initial.pivot.copy(center)
    if (isInitial) this.homeVector = copyView(initial)
  }

  // Projection

  toPerspective(): void {
    if (this.setCameraOrtho(false)) this.changed(false)
  }

  toOrthographic(): void {
    if (this.setCameraOrtho(true)) this.changed(false)
  }

  setOrthographicFaces(state: boolean): void {
    this.orthographicFaces = state
  }

  /** Tells nobody, but answers whether the projection has changed. */
  setCameraOrtho(yes: boolean): boolean {
    if (yes !== this.camera.isPerspective) return false
    // The switch keeps the size of what lies at the target.
    this.camera.target.copy(this.center)
    if (yes) this.camera.toOrthographic()
    else this.camera.toPerspective()
    return true
  }

  /** Every move of the engine ends here. */
  protected changed(worldUpChanged: boolean): void {
    this.#isTelling = true
    try {
      this.#aim()
      this.cameraChangedCallback?.(worldUpChanged)
    } finally {
      this.#isTelling = false
    }
  }

  protected worldAxes(): WorldAxes {
    return { up: this.sceneUpDirection, front: this.sceneFrontDirection, right: this.cubeFront }
  }

  /** At the next display frame, once however often it was asked for. */
  drawCube(): void {
    if (!this.cube || this.#cubeFrame) return
    this.#cubeFrame = requestAnimationFrame(() => {
      this.#cubeFrame = 0
      this.cube?.render()
    })
  }

  #aim(): void {
    const { camera, center, pivot, sceneUpDirection } = this
    camera.target.copy(center)
    camera.pivot?.copy(pivot)
    camera.worldup.copy(sceneUpDirection)
    orient(camera, center, camera.position, camera.up)
  }

  #setWorldFrame(up: Vector3, front: Vector3): void {
    this.sceneUpDirection.copy(up).normalize()
    this.sceneFrontDirection.copy(front).normalize()
    this.cubeFront.crossVectors(this.sceneFrontDirection, this.sceneUpDirection).normalize()
  }
}
