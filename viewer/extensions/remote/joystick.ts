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
