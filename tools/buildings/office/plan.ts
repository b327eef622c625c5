/** x runs east and y north, from the crossing of the first two axes; the street lies south. Metres. */
export const BAY = 7.2
export const BAYS_ALONG = 6
export const BAYS_ACROSS = 3
export const LENGTH = BAY * BAYS_ALONG
export const DEPTH = BAY * BAYS_ACROSS

/** The facade stands this far outside the outer axes. */
export const EDGE = 0.4
/** The floors themselves end a little behind it. */
export const FLOOR_EDGE = EDGE - 0.1

export const LOBBY_HEIGHT = 5.1
export const FLOOR_HEIGHT = 3.9
export const OFFICE_FLOORS = 7
/** Of the lobby's floor above the street. */
export const GROUND = 0.15
export const SLAB = 0.25

/** Stairs, lifts and washrooms stand between the third and the fifth axis, in the middle bay. */
export const CORE = { west: 2 * BAY, east: 4 * BAY, south: BAY, north: 2 * BAY }

export const EAST = Math.PI / 2
export const NORTH = Math.PI
export const WEST = -Math.PI / 2
