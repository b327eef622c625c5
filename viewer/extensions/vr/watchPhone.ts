import { MathUtils, Vector3 } from '../../foundation/three'

const { DEG2RAD } = MathUtils

/**
 * Where the back of a phone points, in a frame of east, north and up. The angles, in degrees, are those of the browser's
 * orientation events: turns about the phone's z axis, then its x, then its y.
 */
export function lookOfPhone(alpha: number, beta: number, gamma: number): Vector3 {
  const [a, b, c] = [alpha * DEG2RAD, beta * DEG2RAD, gamma * DEG2RAD]
  const east = Math.sin(c)
  const north = -Math.sin(b) * Math.cos(c)
  return new Vector3(
    north * Math.sin(a) - east * Math.cos(a),
    -north * Math.cos(a) - east * Math.sin(a),
    -Math.cos(b) * Math.cos(c),
  )
}

/** Tells where the back of the phone points, whenever that changes. Must begin in a user's click. */
export async function watchPhone(tell: (look: Vector3) => void, signal: AbortSignal): Promise<void> {
  const events = globalThis.DeviceOrientationEvent as unknown as { requestPermission?(): Promise<string> }
  // Some phones ask the user first. Who refuses gets no events.
  await events?.requestPermission?.().catch(() => {})
  let isKnown = false
  const listen = ({ alpha, beta, gamma }: DeviceOrientationEvent) => {
    // Computers send one event without a value, or with zeros.
    isKnown ||= Boolean(alpha)
    if (isKnown && alpha !== null && beta !== null && gamma !== null) tell(lookOfPhone(alpha, beta, gamma))
  }
  addEventListener('deviceorientation', listen, { signal, capture: true })
}
