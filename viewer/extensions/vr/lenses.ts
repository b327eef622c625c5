import { MathUtils } from '../../foundation/three'

type Four = readonly [number, number, number, number]

/** A panel with a lens before each half, as worn on the head. Lengths in metres. */
export interface Lenses {
  /** Of the whole panel, in pixels. */
  hResolution: number
  vResolution: number
  /** Of the whole panel. */
  hScreenSize: number
  vScreenSize: number
  interpupillaryDistance: number
  /** Between their centres. */
  lensSeparationDistance: number
  eyeToScreenDistance: number
  /** How much farther out a point is seen, by powers of its squared distance from the lens's centre. */
  distortionK: Four
  /** Scale of red, its growth with the squared distance, then the same of blue. */
  chromaAbParameter: Four
}

export const DEFAULT_LENSES: Lenses = {
  hResolution: 1920,
  vResolution: 1080,
  hScreenSize: 0.12576,
  vScreenSize: 0.07074,
  interpupillaryDistance: 0.0635,
  lensSeparationDistance: 0.0635,
  eyeToScreenDistance: 0.041,
  distortionK: [1, 0.22, 0.24, 0],
  chromaAbParameter: [0.996, -0.004, 1.014, 0],
}

/** For host pages whose configuration says `useVR: 'wearality'`. */
export const WEARALITY_LENSES: Lenses = {
  ...DEFAULT_LENSES,
  interpupillaryDistance: 0.075,
  lensSeparationDistance: 0.075,
}

/** Width / height of one eye's half of the panel. */
export function panelAspect({ hResolution, vResolution }: Lenses): number {
  return hResolution / (2 * vResolution)
}

/** From the middle of the left half to the lens's centre, where half its width is 1. In the right half it is negated. */
export function lensShift({ hScreenSize, lensSeparationDistance }: Lenses): number {
  return offCentre(hScreenSize, lensSeparationDistance)
}

/** The same to where the left eye looks straight ahead. */
export function eyeShift({ hScreenSize, interpupillaryDistance }: Lenses): number {
  return offCentre(hScreenSize, interpupillaryDistance)
}

/** How much larger a picture must be for the lenses to fill the panel's outer edge. */
export function distortionScale(lenses: Lenses): number {
  const [k0, k1, k2, k3] = lenses.distortionK
  const square = (1 + lensShift(lenses)) ** 2
  return k0 + square * (k1 + square * (k2 + square * k3))
}

/** Vertical, in degrees, with what the lenses add. */
export function fieldOfView(lenses: Lenses): number {
  const { vScreenSize, eyeToScreenDistance } = lenses
  return 2 * Math.atan2(vScreenSize * distortionScale(lenses), 2 * eyeToScreenDistance) * MathUtils.RAD2DEG
}

function offCentre(width: number, distance: number): number {
  return (4 * (width / 4 - distance / 2)) / width
}
