import { Vector3 } from '../../../foundation/three'
import type { Navigation } from '../../../navigation/Navigation'
import { upOfView } from '../../../navigation/viewAxes'
import { isSteep, turnView } from './turnView'

/** What a device wants of the camera in one frame, whichever tool walks by it. */
export interface Step {
  /** Units along the view's own axes: into the picture, to the right and up. */
  ahead: number
  aside: number
  upwards: number
  /** Radians: to the right about the world's up, and up about the view's own right. */
  turn: number
  tilt: number
}

/** What a walk makes of its steps. */
export interface Gait {
  /** The horizon becomes level. A view that comes from straight above has none yet, and keeps its up. */
  isLevel?: boolean
  /** Only `upwards` changes the height, also for whoever looks up or down. */
  keepsHeight?: boolean
  /** The view may tilt past straight up, and over. */
  mayTipOver?: boolean
}

const eye = new Vector3()
const up = new Vector3()
const right = new Vector3()
const place = new Vector3()

/** Moves the camera by what a device wants. Answers whether it wants anything. */
export function takeStep(navigation: Navigation, step: Step, gait: Gait): boolean {
  const { ahead, aside, upwards, turn, tilt } = step
  const camera = navigation.getCamera()
  if (!camera || !(ahead || aside || upwards || turn || tilt)) return false
  const { position, target, worldup } = camera
  eye.subVectors(target, position)
  upOfView(eye, gait.isLevel && !isSteep(eye, worldup) ? worldup : camera.up, up)
  right.crossVectors(eye, up).normalize()
  place.copy(position).addScaledVector(right, aside)
  place.addScaledVector(eye, ahead / eye.length())
  if (gait.keepsHeight) {
    const risen = place.dot(worldup) - position.dot(worldup)
    place.addScaledVector(worldup, upwards - risen)
  } else {
    place.addScaledVector(up, upwards)
  }
  // A sheet that is tilted can't be read.
  const mayTurn = !navigation.getIs2D()
  if (mayTurn) turnView(eye, up, worldup, -turn, tilt, gait.mayTipOver)
  navigation.setView(place, eye.add(place))
  if (mayTurn) navigation.setCameraUpVector(up)
  return true
}

/** Moves the camera by a way in the world, wherever it looks. */
export function glide(navigation: Navigation, way: Vector3): void {
  const camera = navigation.getCamera()
  if (camera) navigation.setView(place.addVectors(camera.position, way), eye.addVectors(camera.target, way))
}
