import { type Box3, Vector2, type Vector3 } from '../foundation/three'
import { unitToViewport } from '../shared/screenSpaces'
import { CameraAccess } from './CameraAccess'
import {
  fitBox,
  fitIntoPart,
  isInPart,
  isSamePlace,
  type Lens,
  type Placement,
  type ViewPart,
  WHOLE_VIEW,
} from './fitBox'
import { halfHeight } from './lens'
import { dolly, EPSILON, isFiniteVector, pan, pivotPlaneDistance } from './motion'
import { warnNotFor2D } from './NavigationSettings'
import { limitHeight } from './sheetLimits'
import type { UnifiedCamera } from './UnifiedCamera'
import { orient, orthogonalUp, snapToAxis } from './viewAxes'
import { worldPoint } from './worldPoint'

/** Share of its distance up to which a view may be nearer than one of the whole building, and still be meant so. */
const NEARLY_WHOLE = 0.6

/** A view that the camera engine is to go to. */
export interface TransitionRequest {
  position: Vector3
  /** Point looked at. */
  coi: Vector3
  pivot: Vector3
  /** Degrees. */
  fov: number
  up: Vector3
  worldUp: Vector3
  /** Level the view with the world up. */
  reorient: boolean
}

function hasSize(bounds?: Box3 | null): bounds is Box3 {
  return Boolean(bounds && !bounds.isEmpty() && isFiniteVector(bounds.min) && isFiniteVector(bounds.max))
}

/**
 * The one way to read and move the viewer's camera. Changes only mark the camera as dirty; `updateCamera`
 * applies them once a frame.
 */
export class Navigation extends CameraAccess {
  static snapToAxis = snapToAxis
  readonly __kEpsilon = EPSILON
  /** What a fit may fill. Asked each time; none is the whole view. */
  freePart: () => ViewPart | null = () => null
  /** Nobody zooms out until a drawing is a speck, or in until its numbers fail. Without one there are no such limits. */
  sheet: () => Box3 | null = () => null
  /** Around all that is shown. */
  wholeBounds: () => Box3 | null = () => null

  #lastFit: { bounds: Box3; place: Placement } | undefined
  #fitRequested = false
  #homeRequested = false
  #transition: TransitionRequest | null = null
  #transitionActive = false

  // Fits

  /** Where the camera must stand to see the whole box along its present line of sight. */
  computeFit(position: Vector3, target: Vector3, fov: number, bounds?: Box3 | null): Placement {
    if (!hasSize(bounds)) return { position, target }
    return fitBox({ position, target }, fov, bounds, this.aspect, this.getIs2D())
  }

  /** Fits at once or by a transition. The pivot moves to the middle of the box in both cases. */
  fitBounds(immediate: boolean, bounds?: Box3 | null, reorient?: boolean): Placement {
    const position = this.getPosition()
    const target = this.getTarget()
    if (!this.isActionEnabled('gotoview') || !hasSize(bounds)) return { position, target }
    const fov = this.getVerticalFov()
    const whole = this.computeFit(position, target, fov, bounds)
    const up = reorient ? this.computeOrthogonalUp(position, target) : this.view.up
    const lens = this.#lens()
    const fit = fitIntoPart(whole, up, bounds, lens, this.freePart() ?? WHOLE_VIEW, this.getIs2D())
    if (immediate) {
      this.write('up', up)
      this.setView(fit.position, fit.target)
    } else {
      this.setRequestTransitionWithUp(true, fit.position, fit.target, this.view.ownFov ?? fov, up)
      this.#transition?.pivot.copy(whole.target)
    }
    this.setPivotPoint(whole.target)
    this.setPivotSetFlag(true)
    this.#lastFit = { bounds: bounds.clone(), place: fit }
    return fit
  }

  /**
   * Where to see the whole building from, if a view shows nearly all of it and the interface covers a part. Views of a
   * detail stay as they are.
   */
  makeRoom(place: Placement, up: Vector3): Placement {
    const bounds = this.wholeBounds()
    if (!hasSize(bounds)) return place
    const lens = this.#lens()
    const part = this.freePart() ?? WHOLE_VIEW
    const isWhole = isInPart(place, up, bounds, lens, part)
    const fit = isWhole ? place : fitIntoPart(place, up, bounds, lens, part, false)
    const nearness = place.position.distanceTo(place.target) / fit.position.distanceTo(fit.target)
    if (nearness < NEARLY_WHOLE) return place
    const { position, target } = fit
    this.#lastFit = { bounds: bounds.clone(), place: { position: position.clone(), target: target.clone() } }
    return fit
  }

  /**
   * The view has another shape: what was fitted, or is asked to be, fills it again. Answers false when somebody has moved it
   * since.
   */
  renewFit(): boolean {
    const fit = this.#lastFit
    const asked = this.#transition
    const place = asked ? { position: asked.position, target: asked.coi } : this.view
    if (!fit || this.#transitionActive || !isSamePlace(place, fit.place)) return false
    this.fitBounds(!asked, fit.bounds)
    return true
  }

  /** An orthographic view has become higher by that factor: what it shows keeps its size on the screen. */
  keepScale(factor: number): void {
    if (!(factor > 0 && factor < Number.POSITIVE_INFINITY)) return
    this.setPosition(this.getEyeVector().multiplyScalar(-factor).add(this.getTarget()))
  }

  /** The level up of a view from a position to a target. */
  computeOrthogonalUp(position: Vector3, target: Vector3): Vector3 {
    return orthogonalUp(position, target, this.view.worldup)
  }

  // Measures

  /** Width and height of the view in world units, at a distance from the camera. */
  getWorldSize(atDistance: number): Vector2 {
    const height = this.#heightAt(atDistance)
    return new Vector2(height * this.aspect, height)
  }

  /** To the plane through the pivot that faces the camera; negative when the pivot lies behind it. */
  getPivotPlaneDistance(): number {
    return pivotPlaneDistance(this.view, this.getPivotPoint())
  }

  /** The world point at a place on the screen, in shares of the view from its top left corner. */
  getWorldPoint(x: number, y: number): Vector3 {
    const camera = this.view
    let pivot = this.getPivotSetFlag() && this.getIs2D() ? camera.pivot : null
    if (camera.isPerspective) pivot ??= this.visiblePivot()
    return worldPoint(camera, unitToViewport({ x, y }), pivot)
  }

  // Motion

  /** In shares of the view at a distance: right and up are positive. */
  panRelative(deltaX: number, deltaY: number, atDistance: number): void {
    const camera = this.getCamera()
    if (!camera || !this.isActionEnabled('pan')) return
    const height = this.#heightAt(atDistance)
    if (pan(camera, deltaX * height * this.aspect, deltaY * height)) camera.dirty = true
  }

  /** World units away from the point; negative moves towards it. */
  dollyFromPoint(distance: number, point: Vector3): void {
    const camera = this.getCamera()
    if (!camera || !this.isActionEnabled('zoom')) return
    if (dolly(camera, this.#limitDolly(distance, point), point)) camera.dirty = true
  }

  /** What lies under the pointer stays there, also where the way ends. */
  #limitDolly(distance: number, point: Vector3): number {
    if (!this.getIs2D()) return distance
    const away = this.view.position.distanceTo(point)
    const height = this.getEyeVector().length()
    const wanted = (height * Math.max(away + distance, 0)) / away
    // A page may have put the camera beyond the end.
    const growth = Math.max(Math.min(wanted, height), this.#limit(wanted)) / height
    return Number.isFinite(growth) ? (growth - 1) * away : distance
  }

  #limit(height: number): number {
    return limitHeight(height, this.sheet(), this.aspect)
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
    this.setRequestTransitionWithUp(state, position, target, fov, this.view.up)
    if (this.#transition) this.#transition.reorient = reorient
  }

  /**
   * The given world up is kept as it is: later changes to it count. A request with a number that is not finite changes
   * nothing.
   */
  setRequestTransitionWithUp(
    state: boolean,
    position = this.view.position,
    target = this.view.target,
    fov = this.view.fov,
    up = this.view.up,
    worldUp = this.getWorldUpVector(),
  ): void {
    if (state && !(Number.isFinite(fov) && [position, target, up, worldUp].every(isFiniteVector))) return
    this.#transition = state
      ? {
          position: position.clone(),
          coi: target.clone(),
          pivot: target.clone(),
          fov,
          up: up.clone(),
          worldUp,
          reorient: false,
        }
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
    const camera = this.getCamera()
    if (!camera) return
    if (this.getIs2D()) this.#keepHeight(camera)
    camera.updateProjectionMatrix()
    orient(camera, camera.target, camera.position, camera.up)
    camera.updateMatrixWorld()
    camera.dirty = false
  }

  /** Of a drawing's view that is too near for its numbers, whoever has asked for it. */
  #keepHeight({ position, target }: UnifiedCamera): void {
    const height = position.distanceTo(target)
    const kept = this.#limit(height)
    if (height > 0 && kept > height) position.lerp(target, 1 - kept / height)
  }

  #lens(): Lens {
    return { fov: this.getVerticalFov(), aspect: this.aspect, isPerspective: this.view.isPerspective }
  }

  #heightAt(distance: number): number {
    return 2 * distance * halfHeight(this.view.fov)
  }

  #switchTo(isPerspective: boolean): void {
    const camera = this.getCamera()
    if (!camera || camera.isPerspective === isPerspective) return
    if (isPerspective) camera.toPerspective()
    else camera.toOrthographic()
    camera.dirty = true
  }

  #mayRequest(state: boolean, present: boolean): boolean {
    return state ? present || this.isActionEnabled('gotoview') : false
  }
}
