import type { Step } from '../shared/walking/takeStep'

/** What a full stick does in one frame: a share of the model's diagonal, and radians. */
const MOVE_SCALE = 0.02
const LOOK_SCALE = 0.05

/** What a controller tells: where its sticks are, and what else it wants. All speeds are per frame. */
export interface JoystickState {
  /** Walking: to the right, and ahead. */
  x1: number
  y1: number
  /** Looking: to the right, and up. */
  x2: number
  y2: number
  explode: number
  command?: unknown
}

export const AT_REST: JoystickState = { x1: 0, y1: 0, x2: 0, y2: 0, explode: 0 }

/** Whatever is missing or no number stands still. */
export function readJoystick(content: unknown): JoystickState {
  const given = (content ?? {}) as Record<keyof JoystickState, unknown>
  const speed = (name: keyof JoystickState) => (Number.isFinite(given[name]) ? (given[name] as number) : 0)
  return {
    x1: speed('x1'),
    y1: speed('y1'),
    x2: speed('x2'),
    y2: speed('y2'),
    explode: speed('explode'),
    command: given.command,
  }
}

/** What the sticks want in a model with this diagonal. */
export function stepOfSticks({ x1, y1, x2, y2 }: JoystickState, size: number): Step {
  return {
    ahead: y1 * MOVE_SCALE * size,
    aside: x1 * MOVE_SCALE * size,
    upwards: 0,
    turn: x2 * LOOK_SCALE,
    tilt: y2 * LOOK_SCALE,
  }
}
