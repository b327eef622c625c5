import { Vector3 } from '../../../foundation/three'
import { KeyCode } from '../../../shared/keyCodes'

const AHEAD = new Vector3(0, 0, -1)
const BACK = new Vector3(0, 0, 1)
const LEFT = new Vector3(-1, 0, 0)
const RIGHT = new Vector3(1, 0, 0)

/** What each key adds to a step, in the camera's frame. */
export type StepKeys = ReadonlyMap<number, Vector3>

/** The same for all tools that walk by keys. */
export const STEP_KEYS: StepKeys = new Map([
  [KeyCode.w, AHEAD],
  [KeyCode.UP, AHEAD],
  [KeyCode.s, BACK],
  [KeyCode.DOWN, BACK],
  [KeyCode.a, LEFT],
  [KeyCode.LEFT, LEFT],
  [KeyCode.d, RIGHT],
  [KeyCode.RIGHT, RIGHT],
])

/** Writes the step of all held keys into a vector: from -1 to 1 along each axis. */
export function stepOf(held: ReadonlySet<number>, keys: StepKeys, into: Vector3): Vector3 {
  into.set(0, 0, 0)
  for (const [key, direction] of keys) if (held.has(key)) into.add(direction)
  return into.clampScalar(-1, 1)
}

/** What these keys ask of such a tool's speed: more, less, or with 0 that of the start. */
export const SPEED_KEYS: ReadonlyMap<number, number> = new Map([
  [KeyCode.EQUALS, 1],
  [KeyCode.DASH, -1],
  [KeyCode.ZERO, 0],
])

interface SpeedRange {
  first: number
  slowest: number
}

export function speedAfter(speed: number, direction: number, { first, slowest }: SpeedRange): number {
  if (direction === 0) return first
  return direction > 0 ? speed * 1.1 : Math.max(speed * 0.9, slowest)
}
