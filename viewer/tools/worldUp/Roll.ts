import { MathUtils, Vector3 } from '../../foundation/three'
import type { Navigation } from '../../navigation/Navigation'
import { AXES, angleBetween, isSameDirection, NO_SNAP, snapAngles } from './snapAngles'

/** Radians at which the up jumps onto an axis, and at which it leaves it. */
const SNAP_IN = MathUtils.degToRad(5)
const SNAP_OUT = MathUtils.degToRad(7)
/** So close to the line of sight the world's up hardly turns with a roll. */
const UNSTABLE = MathUtils.degToRad(30)
const TURN = 2 * Math.PI

/** Turns the world's up about the line of sight, and holds it at the axes. The camera's up follows. */
export class Roll {
  /** Of each axis, as seen when the roll began. */
  angles: number[] = AXES.map(() => NO_SNAP)
  /** Since the roll began, from -π to π; positive turns the picture clockwise. */
  angle = 0
  private snappedAt = 0
  private isSnapped = false

  constructor(private readonly navigation: Navigation) {}

  /** Counts from the present view. */
  begin(): void {
    const { navigation } = this
    const worldUp = navigation.getWorldUpVector()
    this.angles = snapAngles(navigation.getEyeVector(), navigation.getCameraUpVector(), worldUp)
    this.angle = this.snappedAt = 0
    this.isSnapped = this.angles.some((_, i) => this.isOn(i))
  }

  /** The world's up is that axis, and the view has not turned away from it. */
  isOn(axis: number): boolean {
    const isNear = this.distanceTo(axis) < (this.isSnapped ? SNAP_OUT : SNAP_IN)
    return isNear && isSameDirection(AXES[axis] as Vector3, this.navigation.getWorldUpVector())
  }

  distanceTo(axis: number): number {
    return angleBetween(this.angles[axis] as number, this.angle)
  }

  /** Answers whether the up has changed. */
  turn(by: number): boolean {
    this.angle = MathUtils.euclideanModulo(this.angle + by + Math.PI, TURN) - Math.PI
    const nearest = this.nearestAxis()
    const distance = this.distanceTo(nearest)
    if (!this.isSnapped && distance < SNAP_IN) {
      this.isSnapped = true
      this.angle = this.snappedAt = this.angles[nearest] as number
      this.navigation.setWorldUpVector(AXES[nearest] as Vector3, true)
      return true
    }
    if (this.isSnapped && distance < SNAP_OUT) return false
    this.apply(this.isSnapped ? this.angle - this.snappedAt : by)
    this.isSnapped = false
    return true
  }

  private nearestAxis(): number {
    const distances = AXES.map((_, i) => this.distanceTo(i))
    return distances.indexOf(Math.min(...distances))
  }

  /** Begins where the camera's up is, which may lean: the picture never jumps. */
  private apply(angle: number): void {
    const { navigation } = this
    const towardsEye = navigation.getEyeVector().negate().normalize()
    const cameraUp = navigation.getCameraUpVector()
    const worldUp = navigation.getWorldUpVector()
    const slope = towardsEye.angleTo(worldUp)
    if (slope < UNSTABLE || slope > Math.PI - UNSTABLE) {
      navigation.setWorldUpVector(cameraUp.applyAxisAngle(towardsEye, angle), true)
      return
    }
    const level = navigation.getAlignedUpVector()
    const lean = Math.atan2(new Vector3().crossVectors(level, cameraUp).dot(towardsEye), level.dot(cameraUp))
    navigation.setWorldUpVector(worldUp.applyAxisAngle(towardsEye, angle + lean), true)
  }
}
