import { Vector3 } from '../../foundation/three'
import { KeyCode } from '../../shared/keyCodes'

const AHEAD = new Vector3(0, 0, -1)
const BACK = new Vector3(0, 0, 1)
const LEFT = new Vector3(-1, 0, 0)
const RIGHT = new Vector3(1, 0, 0)

/** Directions in the camera's frame. */
export const DIRECTIONS = new Map([
  [KeyCode.w, AHEAD],
  [KeyCode.UP, AHEAD],
  [KeyCode.s, BACK],
  [KeyCode.DOWN, BACK],
  [KeyCode.a, LEFT],
  [KeyCode.LEFT, LEFT],
  [KeyCode.d, RIGHT],
  [KeyCode.RIGHT, RIGHT],
  [KeyCode.q, new Vector3(0, 1, 0)],
  [KeyCode.e, new Vector3(0, -1, 0)],
])

/** What `adjustSpeed` gets. */
export const SPEEDS = new Map([
  [KeyCode.EQUALS, 1],
  [KeyCode.DASH, -1],
  [KeyCode.ZERO, 0],
])

const OTHERS = [KeyCode.SHIFT, KeyCode.CONTROL, KeyCode.ALT, KeyCode.SPACE, KeyCode.g, KeyCode.F1]

/** All that the tools below do not get. */
export const WALKING_KEYS: ReadonlySet<number> = new Set([...DIRECTIONS.keys(), ...SPEEDS.keys(), ...OTHERS])
