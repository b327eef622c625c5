import { Quaternion, type Vector2, Vector3 } from '../../foundation/three'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'

/** Turn of the view for a turn of the ball. */
const ORBIT_SCALE = 2

const start = new Vector3()
const end = new Vector3()
const fromPivot = new Vector3()
const fromTarget = new Vector3()
const axis = new Vector3()
const turn = new Quaternion()

/** Turns the camera about its pivot, as if the pointer dragged a ball that fills the window. */
export function turnWithBall(camera: UnifiedCamera, from: Vector2, to: Vector2): void {
  const { pivot, position, target, up } = camera
  if (!pivot) return
  fromPivot.subVectors(position, pivot)
  pointOnBall(from, up, fromPivot, start)
  pointOnBall(to, up, fromPivot, end)
  axis.crossVectors(start, end)
  // Neither a pointer that stays nor an eye on its pivot turns anything.
  if (!(axis.lengthSq() > 0)) return
  turn.setFromAxisAngle(axis.normalize(), -start.angleTo(end) * ORBIT_SCALE)
  fromTarget.subVectors(position, target).applyQuaternion(turn)
  up.applyQuaternion(turn)
  position.addVectors(pivot, fromPivot.applyQuaternion(turn))
  target.subVectors(position, fromTarget)
  camera.dirty = true
}

/** Canvas pixel to a unit vector of the world; `back` points from the pivot to the camera. */
function pointOnBall(pixel: Vector2, up: Vector3, back: Vector3, result: Vector3): void {
  let x = (pixel.x / window.innerWidth) * 2 - 1
  let y = 1 - (pixel.y / window.innerHeight) * 2
  const radius = Math.max(Math.hypot(x, y), 1)
  x /= radius
  y /= radius
  const z = Math.sqrt(Math.max(1 - x * x - y * y, 0))
  result.crossVectors(up, back).setLength(x)
  result.addScaledVector(up, y / up.length()).addScaledVector(back, z / back.length())
}
