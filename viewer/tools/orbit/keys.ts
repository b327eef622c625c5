import { KeyCode } from '../../shared/keyCodes'

/** Slots of the keys that move the view for as long as they are held: pairs of opposite ways in x, y and depth. */
export const MOVE_KEYS = new Map([
  [KeyCode.LEFT, 0],
  [KeyCode.RIGHT, 1],
  [KeyCode.PAGEUP, 2],
  [KeyCode.PAGEDOWN, 3],
  [KeyCode.UP, 4],
  [KeyCode.DOWN, 5],
])

/** Faster, slower, and back to the start. */
export const SPEED_KEYS = new Map([
  [KeyCode.EQUALS, 1],
  [KeyCode.DASH, -1],
  [KeyCode.ZERO, 0],
])
