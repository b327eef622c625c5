/*
 * Builds the pitched roof on a storey at the upper floor's level: two slopes, a ridge and a
 * chimney. addSlope draws its sheets, rafters and windows flat and lets TILT raise them, while
 * gutter and drainpipes stay level and untilted. Both slopes come from the same code; the northern
 * one starts at the opposite corner and is turned by half a circle.
 */
import type { Quaternion } from '../../modelFiles/transforms'
import { block, type Piece, type Storey } from '../Building'
import { rectangle } from '../elements/walls'
import { type Flat, outline, path, Solid } from '../Solid'
import { DEPTH, GROUND, KNEE, LENGTH, NORTH, OVERHANG, PITCH, RIDGE, UPPER } from './plan'

/** A slope lies flat while it is drawn: x along the eaves, y up to the ridge. Then it is tilted. */
const TILT = { turn: [Math.sin(PITCH / 2), 0, 0, Math.cos(PITCH / 2)] as Quaternion }
/**
 * Length along the tilted slope, 4.8 / cos 40° = 6.27, and not its width on plan.
 */
const SLOPE = (DEPTH / 2 + OVERHANG) / Math.cos(PITCH)
/**
 * The slope passes through KNEE at the wall's outer face, so the overhang drops it to 1.2 - 0.6 *
 * 0.839 = 0.70.
 */
const EAVES = KNEE - OVERHANG * Math.tan(PITCH)
/** The roof stands over the gables by half a metre. */
const VERGE = 0.5
const SPAN = LENGTH + 2 * VERGE

/** Heights are those above the upper floor. */
export function addRoof(storey: Storey): void {
  addSlope(storey, [2.2, 5.2, 9.6], -VERGE, -OVERHANG, 0)
  // Windows count from this slope's own start in the east: 9.6 puts the left edge at x = 12.5 -
  // 9.6 = 2.9.
  addSlope(storey, [9.6], LENGTH + VERGE, DEPTH + OVERHANG, NORTH)
  const ridge = path(-VERGE, DEPTH / 2, RIDGE + 0.26, LENGTH + VERGE, DEPTH / 2, RIDGE + 0.26)
  storey.add('roofTrim', [{ material: 'roofTiles', solid: new Solid().rod(ridge, 0.11, 10) }])
  addChimney(storey)
}

/** Windows are given by their left edges; the slope starts at its lower left corner. */
function addSlope(storey: Storey, windows: number[], x: number, y: number, angle: number): void {
  const holes = windows.map((left) => rectangle(left, 2.6, 0.95, 1.4))
  const layer = (material: Piece['material'], from: number, to: number, inset: number): Piece => {
    // The inset holds at the eaves and both verges but not at the ridge: starting at inset with
    // SLOPE - inset to go, the sheet still ends at SLOPE.
    const sheet = rectangle(inset, inset, SPAN - 2 * inset, SLOPE - inset)
    return { material, solid: new Solid().extrude('xy', sheet, [from, to], holes), place: TILT }
  }
  storey.add(
    'roof',
    [layer('whiteWood', 0, 0.16, 0.04), layer('roofTiles', 0.16, 0.24, 0)],
    x,
    y,
    angle,
    EAVES,
  )
  for (const [corner] of holes) storey.add('roofWindow', roofWindow(corner), x, y, angle, EAVES)

  const spacing = SPAN / 14
  const rafter = [{ ...block('oak', [-0.04, 0.1, -0.16], [0.04, SLOPE - 0.1, 0]), place: TILT }]
  for (let i = 0; i <= 14; i++) {
    // Fifteen rafters for fourteen gaps; the outermost are pulled in to 0.1 and 12.9. The cosine
    // is 1 or -1 and reverses the direction on the north side.
    const along = Math.min(Math.max(i * spacing, 0.1), SPAN - 0.1) * Math.cos(angle)
    storey.add('rafter', rafter, x + along, y, angle, EAVES)
  }

  // biome-ignore format: x and y of a corner stand together
  const trough = outline(
    -0.13, 0.02,  0, 0.02,
    0, 0.14,  -0.02, 0.14,
    -0.02, 0.04,  -0.11, 0.04,
    -0.11, 0.14,  -0.13, 0.14,
  )
  const gutter = new Solid().extrude('yz', trough, [0, SPAN])
  storey.add('gutter', [{ material: 'galvanised', solid: gutter }], x, y, angle, EAVES)
  const wall = OVERHANG - 0.06
  // Bends back from the gutter to 0.06 off the wall, then drops by EAVES and UPPER, which ends it
  // at garden level.
  const pipe = path(0, -0.06, 0.02, 0, 0.05, -0.12, 0, wall, -0.35, 0, wall, -EAVES - UPPER)
  for (const along of [VERGE + 0.12, SPAN - VERGE - 0.12]) {
    const drain: Piece = { material: 'galvanised', solid: new Solid().rod(pipe, 0.04) }
    storey.add('gutter', [drain], x + along * Math.cos(angle), y, angle, EAVES)
  }
}

function roofWindow([x, y]: Flat): Piece[] {
  // Laps the hole by 0.06 outside and 0.03 inside, hence 0.95 + 0.12 = 1.07 and 0.95 - 0.06 =
  // 0.89. These sizes follow the holes cut in addSlope.
  const frame = new Solid().extrude(
    'xy',
    rectangle(x - 0.06, y - 0.06, 1.07, 1.52),
    [0.02, 0.3],
    [rectangle(x + 0.03, y + 0.03, 0.89, 1.34)],
  )
  return [
    { material: 'darkMetal', solid: frame, place: TILT },
    { ...block('glass', [x + 0.02, y + 0.02, 0.24], [x + 0.93, y + 1.38, 0.26]), place: TILT },
  ]
}

function addChimney(storey: Storey): void {
  const pots = new Solid()
  for (const x of [0.2, 0.6])
    pots.revolve(outline(0.11, 0, 0.09, 0.3, 0.07, 0.3, 0.07, 0.05), { at: [x, 0.35, 0.95] })
  // Placed at RIDGE, so the brick's lower end cancels that height and comes down to the ground
  // floor.
  const chimney: Piece[] = [
    block('brick', [0, 0, GROUND - UPPER - RIDGE], [0.8, 0.7, 0.85]),
    block('concrete', [-0.08, -0.08, 0.85], [0.88, 0.78, 0.95]),
    { material: 'roofTiles', solid: pots },
  ]
  storey.add('chimney', chimney, 6.15, 4.5, 0, RIDGE)
}
