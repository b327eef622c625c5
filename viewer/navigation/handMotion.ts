import { Vector3 } from '../foundation/three'

/** How a drag turns the view. Angles in radians, right-handed about their axis. */

/** The view when an orbit began; every step starts from here, so that rounding does not add up. */
export interface StartState {
  saveCenter: Vector3
  saveEye: Vector3
  savePivot: Vector3
  saveUp: Vector3
}

/** A view that is written to. */
export interface MovingView {
  position: Vector3
  center: Vector3
  up: Vector3
}

/** Share of the right vector that must be level for a vertical turn to have an axis. */
const LEVEL = 1e-6

const arm = new Vector3()
const back = new Vector3()
const up = new Vector3()
const right = new Vector3()
const turned = new Vector3()

/**
 * Turns the view about the pivot: `horizontal` about the world up, `vertical` about the level part of its right.
 * Answers the vertical angle, which a pole may have cut short.
 */
export function orbitFrom(
  start: StartState,
  worldUp: Vector3,
  horizontal: number,
  vertical: number,
  pastPoles: boolean,
  view: MovingView,
): number {
  arm.subVectors(start.saveEye, start.savePivot).applyAxisAngle(worldUp, -horizontal)
  back.subVectors(start.saveEye, start.saveCenter).applyAxisAngle(worldUp, -horizontal)
  up.copy(start.saveUp).applyAxisAngle(worldUp, -horizontal)

  const level = right.crossVectors(up, back).normalize().projectOnPlane(worldUp).length()
  if (level > LEVEL) {
    right.normalize()
    if (!pastPoles) vertical -= beyondPole(back, up, worldUp, right, -vertical)
    for (const vector of [arm, back, up]) vector.applyAxisAngle(right, -vertical)
  }
  view.position.addVectors(start.savePivot, arm)
  view.center.subVectors(view.position, back)
  view.up.copy(up).normalize()
  return vertical
}

/** Turns the view about the eye: `yaw` about the world up, `pitch` about its right. */
export function lookAround(
  worldUp: Vector3,
  yaw: number,
  pitch: number,
  pastPoles: boolean,
  view: MovingView,
): void {
  back.subVectors(view.center, view.position)
  right.crossVectors(back, view.up).normalize()
  if (!pastPoles) pitch -= beyondPole(back, view.up, worldUp, right, pitch)
  back.applyAxisAngle(right, pitch).applyAxisAngle(worldUp, yaw)
  view.up.applyAxisAngle(right, pitch).applyAxisAngle(worldUp, yaw).normalize()
  view.center.addVectors(view.position, back)
}

/** How far a turn about `axis` leads a view beyond the pole; 0 while its up keeps pointing up. */
function beyondPole(view: Vector3, up: Vector3, worldUp: Vector3, axis: Vector3, angle: number): number {
  if (turned.copy(up).applyAxisAngle(axis, angle).dot(worldUp) >= 0) return 0
  turned.copy(view).applyAxisAngle(axis, angle)
  const along = turned.dot(worldUp)
  const fromUp = Math.atan2(turned.cross(worldUp).length(), along)
  return fromUp > Math.PI / 2 ? fromUp - Math.PI : fromUp
}
