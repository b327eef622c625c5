/*
 * Builds one level of the office's core: concrete walls around two stairs, a row of lifts and two
 * washrooms. addCore works out the openings first, as distances along their walls, and uses the
 * same numbers again to hang the doors, so the two agree. SHAFTS repeats the outlines of stairs
 * and lifts for the floors; a change to the stairs' start or width has to be made there too.
 */
import { block, mirrored, type Storey } from '../Building'
import { basin, mirror, toilet } from '../elements/fittings'
import { lift, liftDoor } from '../elements/lifts'
import { flight, railing } from '../elements/stairs'
import { door, rectangle, wall } from '../elements/walls'
import type { Flat } from '../Solid'
import { CORE, EAST, NORTH } from './plan'

export const WALL = 0.25
/**
 * Counts one wall as well; the clear width is 2.7 - 0.25 = 2.45.
 */
export const STAIR_WIDTH = 2.7
/**
 * A target, not the final riser: addStair rounds to whole steps.
 */
const RISER = 0.17
const GOING = 0.27
const LIFTS = [18.9, 21.6, 24.3]
const LIFT_DOOR = { width: 1.1, sill: 0, height: 2.1 }
const DOOR = { width: 1, sill: 0, height: 2.1 }
/** Between the lifts and the washrooms. */
export const MIDDLE = CORE.south + 2.7

/** Openings that the floors leave for the two stairs and the lifts. */
export const SHAFTS: Flat[][] = [
  rectangle(CORE.west + WALL, CORE.south + 1.6, STAIR_WIDTH - WALL, 5.35),
  rectangle(CORE.east - STAIR_WIDTH, CORE.south + 1.6, STAIR_WIDTH - WALL, 5.35),
  rectangle(CORE.west + STAIR_WIDTH + WALL, CORE.south + WALL, 14.4 - 2 * (STAIR_WIDTH + WALL), 2.2),
]

/** The height is that up to the next floor. */
export function addCore(storey: Storey, height: number, level: number): void {
  const { west, east, south, north } = CORE
  const shape = { height, thickness: WALL, material: 'concrete' } as const
  const length = east - west
  // LIFTS holds centres on the plan, while wall wants left edges counted from its own start.
  const lifts = LIFTS.map((x) => ({ ...LIFT_DOOR, x: x - west - LIFT_DOOR.width / 2 }))
  // 1.9 is 0.9 plus the door's width, which makes the two doors symmetrical.
  const stairDoors = [0.9, length - 1.9].map((x) => ({ ...DOOR, x }))
  storey.add('coreWall', wall({ ...shape, length, openings: [...stairDoors, ...lifts] }), west, south)
  const washrooms = [6.05, 10.2].map((x) => ({ ...DOOR, x }))
  storey.add('coreWall', wall({ ...shape, length, openings: washrooms }), east, north, NORTH)
  // Turned EAST, a wall grows thick towards the west, so each x is its eastern face.
  for (const x of [west + WALL, west + STAIR_WIDTH + WALL, east - STAIR_WIDTH, east]) {
    storey.add('coreWall', wall({ ...shape, length: north - south - 2 * WALL }), x, south + WALL, EAST)
  }
  storey.add(
    'coreWall',
    wall({ ...shape, length: length - 2 * STAIR_WIDTH - 2 * WALL }),
    west + STAIR_WIDTH + WALL,
    MIDDLE,
  )

  // Both open away from the lifts.
  const [left, right] = stairDoors
  const fireDoor = door(DOOR.width, DOOR.height, WALL, 'greenPaint')
  storey.add('door', fireDoor, west + left.x, south)
  storey.add('door', mirrored(fireDoor), west + right.x + DOOR.width, south)
  const [women, men] = washrooms
  const woodenDoor = door(DOOR.width, DOOR.height, WALL, 'oak')
  // The north wall runs west from the east corner, so distances are subtracted; the mirrored door
  // also goes back by its width to the far edge.
  storey.add('door', woodenDoor, east - women.x, north, NORTH)
  storey.add('door', mirrored(woodenDoor), east - men.x - DOOR.width, north, NORTH)
  // Landing doors are added on every level, cabins at levels 0, 2 and 4 for the first, second and
  // third lift.
  for (const x of LIFTS) storey.add('liftDoor', liftDoor(), x, south)
  // The three cabins wait on different floors.
  if (level < LIFTS.length * 2 && level % 2 === 0) storey.add('lift', lift(), LIFTS[level / 2], south + 0.1)
  for (const x of [west + WALL, east - STAIR_WIDTH]) addStair(storey, x, height)
  addWashrooms(storey)
}

/** Half of the way up north, then back. */
function addStair(storey: Storey, x: number, height: number): void {
  const width = 1.15
  // With a height of 3.6, 1.8 / 0.17 = 10.6 gives 11 steps of about 0.164 and a run of 2.97.
  const steps = Math.round(height / 2 / RISER)
  const half = { width, rise: height / 2, steps, going: GOING }
  const y = CORE.south + 1.6
  const run = steps * GOING
  storey.add('stair', flight(half), x, y)
  storey.add(
    'landing',
    [block('concrete', [0, 0, -0.2], [STAIR_WIDTH - WALL, CORE.north - WALL - y - run, 0])],
    x,
    y + run,
    0,
    height / 2,
  )
  // Starts at the landing's edge from the shaft's other side and comes back. Two flights of 1.15
  // leave a gap of 0.15 in the 2.45, and both railings stand in it.
  storey.add('stair', flight(half), x + STAIR_WIDTH - WALL, y + run, NORTH, height / 2)
  storey.add('railing', railing([0, 0, 0.15], [0, run - GOING, height / 2], 0.95), x + width + 0.04, y)
  storey.add(
    'railing',
    railing([0, 0, 0.15], [0, run - GOING, height / 2], 0.95),
    x + width + 0.11,
    y + run,
    NORTH,
    height / 2,
  )
}

function addWashrooms(storey: Storey): void {
  const left = CORE.west + STAIR_WIDTH + WALL
  for (const room of [0, 1]) {
    for (let i = 0; i < 3; i++) {
      const x = left + 0.75 + room * 4.25 + i * 1.15
      storey.add('toilet', toilet(), x, MIDDLE + 0.6, NORTH)
      storey.add(
        'interiorWall',
        [block('whiteWood', [-0.015, 0, 0.12], [0.015, 1.5, 2])],
        x + 0.57,
        MIDDLE + WALL,
      )
      // The basins are centred on left + 2.65, the middle of the mirror they share.
      storey.add('basin', basin(), left + 1.8 + room * 4.25 + i * 0.85, CORE.north - WALL - 0.32)
    }
    storey.add('basin', mirror(2.3, 0.8), left + 2.65 + room * 4.25, CORE.north - WALL - 0.32)
  }
  // Fits between the inner faces of the two walls; its height is fixed at 2.9 and does not follow
  // the storey's.
  const partition = block('paint', [0, 0, 0], [0.12, CORE.north - MIDDLE - 2 * WALL, 2.9])
  storey.add('interiorWall', [partition], left + 4.1, MIDDLE + WALL)
}
