import { Vector3 } from '../../foundation/three'
import type { Navigation } from '../../navigation/Navigation'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { UnitPoint } from '../../shared/screenSpaces'
import type { ViewingUtilities } from '../ViewingUtilities'
import type { TwoFingers } from './TwoFingers'

/** Distances from the camera below this say nothing. */
const EPSILON = 0.00001
/** Share of the target's depth that one unit of dolly input covers. */
export const DOLLY_SPEED = 0.025
/** Share of the way to the target that one update may go, however much input came since the last one. */
const MOST_SHARE = 0.5
/** The least it covers, in world units. */
const LEAST_DOLLY = 0.01
const ROLL_SCALE = 1.2

const view = new Vector3()
const offset = new Vector3()
const CENTER: UnitPoint = { x: 0.5, y: 0.5 }

/** Pans, dollies and rolls the camera for the standard tool. */
export class CameraMoves {
  dollySpeed = DOLLY_SPEED
  /** Depth at which the scene follows the pointer. */
  private trackingDistance = 1

  constructor(
    private readonly navigation: Navigation,
    private readonly camera: UnifiedCamera,
  ) {}

  /** Finds out how deep lies what the pointer takes hold of. */
  takeHold(at: UnitPoint, utilities: ViewingUtilities): void {
    const { camera } = this
    if (!camera.isPerspective) {
      this.trackingDistance = camera.position.distanceTo(camera.target)
      return
    }
    const hit = utilities.getHitPoint(at.x, at.y)
    const toPivot = !hit && this.isPivotActive() ? this.navigation.getPivotPlaneDistance() : 0
    if (hit) this.trackingDistance = Math.abs(this.depthOf(hit))
    else this.trackingDistance = toPivot > EPSILON ? toPivot : (camera.near + camera.far) / 2
  }

  /** By shares of the canvas, y down: the scene at the tracking distance goes with the pointer. */
  pan(x: number, y: number): void {
    this.navigation.panRelative(-x, y, this.trackingDistance)
  }

  /** Away from what lies under the point, or towards it when `amount` is negative. */
  dolly(amount: number, at: UnitPoint): void {
    const { navigation } = this
    const towardsPivot = !navigation.getIs2D() && navigation.getZoomTowardsPivot()
    const { x, y } = towardsPivot ? CENTER : at
    const pivot = towardsPivot && this.isPivotActive() ? this.camera.pivot : null
    const target = pivot ?? navigation.getWorldPoint(x, y)
    const kept = Math.max(amount, -MOST_SHARE / this.dollySpeed)
    navigation.dollyFromPoint(kept * this.getDollySpeed(target), target)
  }

  getDollySpeed(target: Vector3): number {
    const speed = this.depthOf(target) * this.dollySpeed
    return Math.abs(speed) < LEAST_DOLLY ? Math.sign(speed || 1) * LEAST_DOLLY : speed
  }

  /** Two fingers pan, zoom and roll at once. What lay between them at the start stays there. */
  follow(fingers: TwoFingers, x: number, y: number, middle: UnitPoint): void {
    const { navigation } = this
    if (x || y) this.pan(x, y)
    const ratio = fingers.useSpread()
    if (ratio !== 1 && navigation.isActionEnabled('zoom')) this.zoom(ratio, middle)
    const turn = fingers.useTurn()
    if (turn && !navigation.getIs2D() && navigation.isActionEnabled('roll')) this.roll(turn, middle)
  }

  private zoom(ratio: number, at: UnitPoint): void {
    const held = this.rayTo(at)
    const amount = (ratio - 1) * held.length()
    const { camera } = this
    this.navigation.dollyFromPoint(amount, held.add(camera.position))
    // A drawing may have come to the end of its zoom.
    if (camera.isPerspective) this.trackingDistance *= ratio
    else this.trackingDistance = camera.position.distanceTo(camera.target)
  }

  private roll(turn: number, at: UnitPoint): void {
    const { camera, navigation } = this
    const back = this.viewDirection().clone().negate()
    const angle = turn * ROLL_SCALE
    const held = this.rayTo(at)
    navigation.setCameraUpVector(navigation.getCameraUpVector().applyAxisAngle(back, angle))
    if (!navigation.isActionEnabled('pan')) return
    // The view turns about its own middle. The camera steps aside for what is held to stay under the fingers.
    const step = held.clone().sub(held.applyAxisAngle(back, angle))
    navigation.setView(step.clone().add(camera.position), step.add(camera.target))
  }

  /** From the camera to what is held under a point. */
  private rayTo(at: UnitPoint): Vector3 {
    const ray = this.navigation.getWorldPoint(at.x, at.y).sub(this.camera.position)
    return ray.multiplyScalar(this.trackingDistance / ray.dot(this.viewDirection()))
  }

  isPivotActive(): boolean {
    const { pivot } = this.camera
    return this.navigation.getPivotSetFlag() && pivot !== null && this.navigation.isPointVisible(pivot)
  }

  isPivotBehind(): boolean {
    const { pivot } = this.camera
    return pivot !== null && this.depthOf(pivot) <= 0
  }

  /** Along the view, from the camera. */
  private depthOf(point: Vector3): number {
    return offset.subVectors(point, this.camera.position).dot(this.viewDirection())
  }

  private viewDirection(): Vector3 {
    return view.subVectors(this.camera.target, this.camera.position).normalize()
  }
}
