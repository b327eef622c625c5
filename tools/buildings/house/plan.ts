import type { Piece, Storey } from '../Building'
import { type Opening, wall } from '../elements/walls'

/** x runs east and y north, from the house's south-west corner; the street lies south. Metres. */
export const LENGTH = 12
export const DEPTH = 8.4
/** Thickness of the outer walls. */
export const WALL = 0.36

/** Heights of the floors above the garden. */
export const GROUND = 0.3
export const UPPER = 3.3
export const CEILING = 2.75

/** Height of the long upper walls at their outer face. */
export const KNEE = 1.2
export const PITCH = (40 * Math.PI) / 180
export const OVERHANG = 0.6
/** Of the ridge above the upper floor. */
export const RIDGE = KNEE + (DEPTH / 2) * Math.tan(PITCH)

export const EAST = Math.PI / 2
export const NORTH = Math.PI
export const WEST = -Math.PI / 2

export interface FilledOpening extends Opening {
  kind: 'window' | 'door' | 'glassDoor'
  fill: (width: number, height: number) => Piece[]
}

/** A straight outer wall, turned about its lower left corner, with whatever fills its openings. */
export function outerWall(
  storey: Storey,
  [x, y, angle]: readonly [number, number, number],
  shape: { length: number; height: number; gable?: number },
  openings: readonly FilledOpening[],
): void {
  storey.add('exteriorWall', wall({ ...shape, thickness: WALL, openings }), x, y, angle)
  for (const { x: along, sill, width, height, fill, kind } of openings) {
    storey.add(
      kind,
      fill(width, height),
      x + along * Math.cos(angle),
      y + along * Math.sin(angle),
      angle,
      sill,
    )
  }
}
