import { MathUtils, Vector2, Vector3 } from '../foundation/three'
import { approach, type CameraView, copyView, easeClamp } from './CameraView'
import { CubeMenu, menuPlace, type PageBox, type RowState } from './CubeMenu'
import { convertCoordsToWindow } from './convertCoordsToWindow'
import {
  type CubeFace,
  type CubeMove,
  type CubeOrientation,
  cubeMove,
  faceBeyond,
  orientationOn,
  turnCube,
} from './cubeViews'
import { FrameSteps } from './FrameSteps'
import { GyrelView, NEW_WORLD_UP } from './GyrelView'
import { lookAround, orbitFrom, type StartState } from './handMotion'

/** Milliseconds of a transition whose duration is 1. */
const TRANSITION_UNIT = 500
/** The camera counts as upside down when its up lies this far below the horizon. */
const kFlipTolerance = 0.009
/** Share of the eye's distance to the centre by which the view may drift before an orbit starts anew. */
const DRIFT = 1e-6

/** Pixels since the last movement. */
export interface Movement {
  x: number
  y: number
}

/**
 * The camera engine: every motion that is animated or refers to the frame of the world. It moves a camera of its
 * own and tells `cameraChangedCallback`; what moves the viewer's camera otherwise comes in by `sync`.
 */
export class Gyrel extends GyrelView {
  /** The menu of the cube stays on it. */
  canvas: HTMLElement | null = null
  pivotDisplayCallback: ((state: boolean) => void) | null = null

  /** In units of `shotParams.duration`. Whoever starts a transition sets it to 0. */
  elapsedTime = 0
  currentlyAnimating = false
  shotParams = { duration: 1, destinationPercent: 1 }

  startState?: StartState
  startCursor?: Vector2
  orbitMultiplier = 5
  userLookSpeed = 2
  /** Radians turned since the start frame. */
  lastSnapRotateX = 0
  lastSnapRotateY = 0

  cubrixMenuOpen = false
  readonly menuSize = new Vector2()
  /** In the container of the cube. */
  readonly menuOrigin = new Vector2()

  readonly #transition = new FrameSteps()
  #cubeMove?: CubeMove
  #menu?: CubeMenu
  /** Where the last step of an orbit left the view. */
  readonly #leftEye = new Vector3()
  readonly #leftCenter = new Vector3()

  override dtor(): void {
    this.canvas = null
    this.pivotDisplayCallback = null
    this.endTransition()
    super.dtor()
  }

  showPivot(state: boolean): void {
    this.pivotDisplayCallback?.(state)
  }

  // Transitions

  goToView(view: CameraView): void {
    if (!this.navApi.isActionEnabled('gotoview')) return
    this.elapsedTime = 0
    this.animateTransition(view)
  }

  goHome(): void {
    if (!this.navApi.isActionEnabled('gotoview')) return
    this.navApi.setPivotSetFlag(false)
    this.goToView(this.homeVector)
  }

  resetHome(): void {
    this.homeVector = copyView(this.initialHomeVector)
    this.goHome()
  }

  /** An eased move to a copy of the view. Ends a transition that is running. */
  animateTransition(destination: CameraView): void {
    if (!destination) return
    const view = copyView(destination)
    this.#transition.start((milliseconds) => this.#easedStep(view, milliseconds))
  }

  /** The view stays where it is now. */
  endTransition(): void {
    this.#transition.stop()
    this.currentlyAnimating = false
    this.#announce(false)
  }

  /** Prepares the turn to a region of the cube, such as "front" or "top,front". */
  calculateCubeTransform(region: string): void {
    const move = cubeMove(region, this.moving, this.worldAxes())
    const { position, center, up } = move.end
    const { position: eye, target } = this.navApi.makeRoom({ position, target: center }, up)
    position.copy(eye)
    center.copy(target)
    this.#cubeMove = move
  }

  /** Makes the prepared turn. Ends a transition that is running. */
  sphericallyInterpolateTransition(completion?: () => void): void {
    const move = this.#cubeMove
    if (move) this.#transition.start((milliseconds) => this.#cubeStep(move, milliseconds, completion))
  }

  /** How the camera is rolled on the face that the cube shows. */
  getOrientation(): CubeOrientation | undefined {
    return this.cube ? orientationOn(this.cube.currentFace, this.camera.up, this.worldAxes()) : undefined
  }

  /** The face that lies beyond the cube's edge in that direction of the screen. */
  faceBeyond(edge: CubeOrientation): CubeFace {
    return faceBeyond(edge, this.moving, this.worldAxes())
  }

  // The user's hand

  /** Begins an orbit at the present view. */
  startInteraction(x: number, y: number): void {
    this.startCursor = new Vector2(x, y)
    this.startState = {
      saveCenter: new Vector3(),
      saveEye: new Vector3(),
      savePivot: new Vector3(),
      saveUp: new Vector3(),
    }
    this.#takeStartFrame(this.startState)
  }

  /** Turns the view about the pivot. The movement's x counts to the left, its y down. */
  orbit(
    _currentCursor: Vector2 | undefined,
    _startCursor: Vector2 | undefined,
    distance: Movement,
    startState: StartState,
  ): void {
    const { navApi, sceneUpDirection } = this
    if (!navApi.isActionEnabled('orbit') || this.currentlyAnimating) return
    const hasLeftFace = this.orthographicFaces && this.setCameraOrtho(false)
    if (hasLeftFace || this.#hasDrifted()) this.#takeStartFrame(startState)

    const part = convertCoordsToWindow(distance.x, distance.y)
    const speed = this.orbitMultiplier / 2
    const isUpsideDown = sceneUpDirection.dot(startState.saveUp) < -kFlipTolerance
    this.lastSnapRotateX += part.x * speed * (isUpsideDown ? 1 : -1)
    this.lastSnapRotateY = orbitFrom(
      startState,
      sceneUpDirection,
      this.lastSnapRotateX,
      this.lastSnapRotateY + part.y * speed,
      navApi.getOrbitPastWorldPoles(),
      this.moving,
    )
    this.#keepPlace()
    this.changed(false)
  }

  /** The start frame stays until the next interaction. */
  endInteraction(): void {}

  /** Turns the view about the eye. The movement's x counts to the right, its y down. */
  look(distance: Movement): void {
    if (!this.navApi.isActionEnabled('walk')) return
    const part = convertCoordsToWindow(distance.x, distance.y)
    const yaw = part.x * Math.PI * this.userLookSpeed
    const pitch = ((part.y * Math.PI) / this.camera.aspect) * this.userLookSpeed
    lookAround(this.sceneUpDirection, yaw, pitch, this.navApi.getOrbitPastWorldPoles(), this.moving)
    this.changed(false)
  }

  // Menu of the cube

  /** `mouseX` and `mouseY` are the click's place on the page, `position` is the container's. */
  drawDropdownMenu(
    menuOptions: (string | null)[],
    menuEnables: boolean[],
    menuCallbacks: RowState[],
    mouseX: number,
    mouseY: number,
    container: HTMLElement,
    position: PageBox,
  ): void {
    if (this.#menu) this.#menu.open(container)
    else this.#menu = new CubeMenu(menuOptions, menuEnables, menuCallbacks, container)
    this.menuSize.copy(this.#menu.size)
    const place = menuPlace(mouseX, mouseY, this.menuSize, this.canvas?.getBoundingClientRect())
    this.menuOrigin.set(place.x - position.x, place.y - position.y)
    this.#menu.moveTo(this.menuOrigin.x, this.menuOrigin.y)
  }

  /** Index of the option at a place on the page, -1 beside the menu. */
  menuRowAt(x: number, y: number): number {
    return this.#menu?.rowAt(x, y) ?? -1
  }

  removeDropdownMenu(_container: HTMLElement): void {
    this.#menu?.close()
  }

  // Steps

  #easedStep(view: CameraView, milliseconds: number): boolean {
    const share = this.#advance(milliseconds)
    this.setCameraOrtho(view.isOrtho)
    if (this.currentlyAnimating) this.#announce(true)

    approach(this.center, view.center, share)
    approach(this.pivot, view.pivot, share)
    approach(this.moving.position, view.position, share)
    approach(this.moving.up, view.up, share)
    if (!view.isOrtho) this.camera.fov = MathUtils.lerp(this.camera.fov, view.fov, share)

    const worldUp = this.getWorldUpVector()
    approach(worldUp, view.worldUp, share)
    const threshold = this.currentlyAnimating ? NEW_WORLD_UP : 0
    const isNewUp = worldUp.distanceToSquared(this.sceneUpDirection) > threshold
    if (isNewUp) this.setWorldUpVector(worldUp)

    this.changed(isNewUp)
    if (!this.currentlyAnimating) this.#announce(false)
    this.drawCube()
    return this.currentlyAnimating
  }

  #cubeStep(move: CubeMove, milliseconds: number, completion?: () => void): boolean {
    turnCube(move, this.#advance(milliseconds), this.moving)
    if (!this.navApi.getUsePivotAlways()) this.pivot.copy(this.center)
    this.#announce(this.currentlyAnimating)
    if (!this.currentlyAnimating) {
      if (this.orthographicFaces && this.isFaceView()) this.setCameraOrtho(true)
      completion?.()
    }
    this.changed(false)
    this.drawCube()
    return this.currentlyAnimating
  }

  /** Moves the clock on and answers the eased share of the way, which is 1 in the last step. */
  #advance(milliseconds: number): number {
    const { duration, destinationPercent } = this.shotParams
    this.elapsedTime += milliseconds / TRANSITION_UNIT
    this.currentlyAnimating = this.elapsedTime < duration
    return this.currentlyAnimating ? easeClamp(this.elapsedTime / duration, 0, destinationPercent) : 1
  }

  #announce(isActive: boolean): void {
    this.showPivot(isActive)
    this.navApi.setTransitionActive(isActive)
  }

  #takeStartFrame(state: StartState): void {
    state.saveCenter.copy(this.center)
    state.saveEye.copy(this.moving.position)
    state.savePivot.copy(this.pivot)
    state.saveUp.copy(this.moving.up)
    this.lastSnapRotateX = 0
    this.lastSnapRotateY = 0
    this.#keepPlace()
  }

  #keepPlace(): void {
    this.#leftEye.copy(this.moving.position)
    this.#leftCenter.copy(this.center)
  }

  /** Something else has moved the view since the last step: a pan, a fit, another tool. */
  #hasDrifted(): boolean {
    const limit = DRIFT * this.moving.position.distanceTo(this.center)
    return (
      this.#leftEye.distanceTo(this.moving.position) > limit ||
      this.#leftCenter.distanceTo(this.center) > limit
    )
  }
}
