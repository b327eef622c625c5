import type { Step } from '../walking/takeStep'

/** Sticks and triggers rest nowhere exactly. */
export const DEAD_ZONE = 0.1

/**
 * The left stick walks and the right one looks round. `way` and `angle` are what a full stick does in this frame, in
 * units and in radians.
 */
export function readSticks({ axes }: Gamepad, way: number, angle: number): Step {
  // In the standard layout of the browsers. To the right and down is positive.
  const [right, back, lookRight, lookDown] = [0, 1, 2, 3].map((axis) => {
    const value = axes[axis] ?? 0
    return Math.abs(value) > DEAD_ZONE ? value : 0
  }) as [number, number, number, number]
  return {
    ahead: -back * way,
    aside: right * way,
    upwards: 0,
    turn: lookRight * angle,
    tilt: -lookDown * angle,
  }
}
