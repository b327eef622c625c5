/**
 * The theory of slender beams, for a square steel bar that is held at one end. Metres, newtons, pascals and hertz; x
 * runs from the held end to the free one, z up from the bar's middle.
 */

export const LENGTH = 1
export const SIDE = 0.05
/** Across the free end, downwards. */
export const FORCE = 1000

const ELASTICITY = 210e9
const DENSITY = 7850
const AREA = SIDE ** 2
const SECOND_MOMENT = SIDE ** 4 / 12
const STIFFNESS = ELASTICITY * SECOND_MOMENT

/** What the force does to the bar: pulls its upper half and presses the lower one. */
export function bendingStress(x: number, z: number): number {
  return (FORCE * (LENGTH - x) * z) / SECOND_MOMENT
}

/** How far the force moves the bar's middle down. */
export function deflection(x: number): number {
  return (FORCE * x ** 2 * (3 * LENGTH - x)) / (6 * STIFFNESS)
}

export interface Mode {
  frequency: number
  /** How far the bar's middle moves, as a share of what its free end does. */
  shape(x: number): number
}

/** The first one has the number 1. */
export function bendingMode(number: number): Mode {
  const k = waveNumber(number)
  const frequency = ((k / LENGTH) ** 2 * Math.sqrt(STIFFNESS / (DENSITY * AREA))) / (2 * Math.PI)
  const ratio = (Math.cosh(k) + Math.cos(k)) / (Math.sinh(k) + Math.sin(k))
  const shape = (x: number) => {
    const at = (k * x) / LENGTH
    return Math.cosh(at) - Math.cos(at) - ratio * (Math.sinh(at) - Math.sin(at))
  }
  return { frequency, shape: (x) => shape(x) / shape(LENGTH) }
}

/** Half-waves along the bar, in radians: the root of cos k + 1 / cosh k between two multiples of pi. */
function waveNumber(mode: number): number {
  let [low, high] = [(mode - 1) * Math.PI, mode * Math.PI]
  const excess = (k: number) => Math.cos(k) + 1 / Math.cosh(k)
  const isAboveAtFirst = excess(low) > 0
  while (high - low > 1e-12) {
    const middle = (low + high) / 2
    if (excess(middle) > 0 === isAboveAtFirst) low = middle
    else high = middle
  }
  return low
}
