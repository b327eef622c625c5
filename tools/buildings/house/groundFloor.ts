/*
 * Builds the ground floor of the house in coordinates taken from its south-west corner, with z = 0
 * on top of the flooring. addGroundFloor lays foundation and floors, has the helpers add outer
 * walls, partitions and furniture to the same storey, and places the stair that climbs to the
 * upper floor. The furniture stands at literal positions, so it has to be moved by hand when a
 * wall moves.
 */
import { block, mirrored, type Storey } from '../Building'
import {
  basin,
  floorLamp,
  fridge,
  hob,
  kitchenUnit,
  mirror,
  pendant,
  sink,
  toilet,
  wallUnit,
} from '../elements/fittings'
import {
  bookcase,
  cabinet,
  chair,
  monitor,
  officeChair,
  rug,
  sofa,
  stool,
  table,
} from '../elements/furniture'
import { pottedPlant } from '../elements/garden'
import { flight, railing } from '../elements/stairs'
import { door, glassDoor, wall, window } from '../elements/walls'
import { CEILING, DEPTH, EAST, GROUND, LENGTH, NORTH, outerWall, UPPER, WALL, WEST } from './plan'

/**
 * Floor to floor, 3.3 - 0.3 = 3. The partitions stop at CEILING, 2.75, which is where the slab of
 * the upper floor begins.
 */
const HEIGHT = UPPER - GROUND

export function addGroundFloor(storey: Storey): void {
  // The top at -0.02 meets the underside of the flooring, which fills the last two centimetres up
  // to zero.
  storey.add('foundation', [block('darkConcrete', [0.03, 0.03, -0.7], [LENGTH - 0.03, DEPTH - 0.03, -0.02])])
  storey.add('flooring', [block('wood', [WALL, WALL, -0.02], [7, DEPTH - WALL, 0])])
  storey.add('flooring', [block('paving', [7, WALL, -0.02], [LENGTH - WALL, DEPTH - WALL, 0])])
  addOuterWalls(storey)
  addInnerWalls(storey)
  // One flight along the living room's wall, up towards the street.
  storey.add('stair', flight({ width: 0.98, rise: HEIGHT, steps: 17, going: 0.26 }, 'oak'), 8.02, 7.7, NORTH)
  // Starts and ends one going inside the flight: 7.7 - 0.26 = 7.44, and 7.7 - 16 * 0.26 = 3.54.
  // The 0.18 is roughly one riser, 3 / 17.
  storey.add('railing', railing([8.04, 7.44, 0.18], [8.04, 3.54, HEIGHT - 0.18], 0.9))
  furnishLivingRoom(storey)
  furnishKitchen(storey)
  furnishEastSide(storey)
}

/**
 * The walls go round the house anticlockwise, each turned so that its thickness grows inwards. The
 * short walls take the full depth and own the corners; the long ones fit between them, 12 - 0.72 =
 * 11.28.
 */
function addOuterWalls(storey: Storey): void {
  const long = { length: LENGTH - 2 * WALL, height: HEIGHT }
  const short = { length: DEPTH, height: HEIGHT }
  // Fixes the number of panes and returns a function of width and height, the form that
  // FilledOpening asks of fill.
  const panes = (count: number) => (width: number, height: number) => window(width, height, { panes: count })
  outerWall(storey, [WALL, 0, 0], long, [
    { x: 0.9, width: 4.2, sill: 0, height: 2.35, kind: 'glassDoor', fill: (w, h) => glassDoor(w, h, 4) },
    { x: 7.1, width: 1.1, sill: 0, height: 2.25, kind: 'door', fill: (w, h) => door(w, h, WALL, 'redPaint') },
    { x: 8.35, width: 0.5, sill: 0.1, height: 2.15, kind: 'window', fill: panes(1) },
    { x: 9.5, width: 1.2, sill: 0.9, height: 1.35, kind: 'window', fill: panes(2) },
  ])
  outerWall(storey, [LENGTH, 0, EAST], short, [
    { x: 1.6, width: 1.4, sill: 0.9, height: 1.35, kind: 'window', fill: panes(2) },
    { x: 6.2, width: 0.9, sill: 1.5, height: 0.75, kind: 'window', fill: panes(1) },
  ])
  // Openings count from where the wall starts, here the east end. The one at 8.6 thus runs from x
  // = 11.64 - 8.6 = 3.04 west to 1.24, with the sink at 1.86 in front of it.
  outerWall(storey, [LENGTH - WALL, DEPTH, NORTH], long, [
    { x: 1, width: 0.9, sill: 1.5, height: 0.75, kind: 'window', fill: panes(1) },
    { x: 5.6, width: 1.8, sill: 0.3, height: 1.95, kind: 'window', fill: panes(2) },
    { x: 8.6, width: 1.8, sill: 1.15, height: 1.1, kind: 'window', fill: panes(2) },
  ])
  outerWall(storey, [0, DEPTH, WEST], short, [
    { x: 1.3, width: 1.2, sill: 1.15, height: 1.1, kind: 'window', fill: panes(1) },
    { x: 4.9, width: 2, sill: 0.5, height: 1.75, kind: 'window', fill: panes(2) },
  ])
}

function addInnerWalls(storey: Storey): void {
  const partition = { height: CEILING, thickness: 0.12, material: 'paint' } as const
  const doorway = { sill: 0, width: 0.95, height: 2.1 }
  const along = { ...partition, length: DEPTH - 2 * WALL }
  // The later width of 1.6 overrides the doorway's 0.95. This opening gets no door and stays a
  // passage.
  storey.add(
    'interiorWall',
    wall({ ...along, openings: [{ ...doorway, x: 1.2, width: 1.6 }] }),
    7,
    WALL,
    EAST,
  )
  const doors = [1.3, 5.6].map((x) => ({ ...doorway, x }))
  storey.add('interiorWall', wall({ ...along, openings: doors }), 9.4, WALL, EAST)
  // The depth has to equal the partition's thickness, because the lining is drawn to stand out
  // 0.01 on both faces.
  const leaf = door(doorway.width, doorway.height, 0.12)
  storey.add('door', leaf, 9.4, WALL + doors[0].x, EAST)
  // A mirrored leaf is placed from the far edge of its opening, 0.36 + 5.6 + 0.95 = 6.91, the
  // other one from the near edge, 0.36 + 1.3 = 1.66.
  storey.add('door', mirrored(leaf), 9.4, WALL + doors[1].x + doorway.width, EAST)
  // Runs from the partition to the inner face of the east wall, 12 - 0.36 - 9.4 = 2.24, and leaves
  // one of the two doors on either side.
  storey.add('interiorWall', wall({ ...partition, length: LENGTH - WALL - 9.4 }), 9.4, 4.9)
}

function furnishLivingRoom(storey: Storey): void {
  storey.add('rug', rug(3, 2, 'linen'), 2.8, 2.1)
  storey.add('sofa', sofa(2.3), 2.8, 3.25)
  storey.add('sofa', sofa(0.95, 'ochreFabric'), 5, 2.5, -EAST)
  storey.add('table', table(1.1, 0.6, 0.38, 'walnut'), 2.8, 2)
  storey.add('wardrobe', cabinet(1.6, 0.42, 0.55, 3), 0.6, 2, EAST)
  storey.add('computer', monitor(1.25), 0.58, 2, EAST, 0.55)
  storey.add('lamp', floorLamp(), 4.4, 3.4)
  storey.add('shelf', bookcase(1.2, 2.2, 1), 6.8, 3.85, -EAST)
  storey.add('shelf', bookcase(1.2, 2.2, 2), 6.8, 5.85, -EAST)
  storey.add('pottedPlant', pottedPlant(1.5, 3), 0.85, 0.85)
  storey.add('pottedPlant', pottedPlant(1, 4), 6.5, 0.8)

  storey.add('table', table(2, 0.95), 4.9, 6.2)
  for (const x of [4.3, 4.9, 5.5]) {
    storey.add('chair', chair(), x, 5.6, NORTH)
    storey.add('chair', chair(), x, 6.8)
  }
  for (const x of [4.4, 5.4]) storey.add('lamp', pendant(CEILING, 1.15), x, 6.2)
}

function furnishKitchen(storey: Storey): void {
  const west = WALL + 0.3
  const north = DEPTH - WALL - 0.3
  for (const x of [west, 1.26, 1.86, 2.46]) storey.add('kitchenUnit', kitchenUnit(0.6), x, north)
  for (const y of [7.14, 6.54, 5.94]) storey.add('kitchenUnit', kitchenUnit(0.6), west, y, EAST)
  for (const y of [5.34, 4.74]) storey.add('kitchenUnit', wallUnit(0.6), west, y, EAST)
  storey.add('appliance', sink(), 1.86, north)
  storey.add('appliance', hob(), west, 6.54, EAST)
  storey.add('appliance', fridge(), 3.08, north)
  for (const y of [5.1, 5.7]) storey.add('kitchenUnit', kitchenUnit(0.6), 2.5, y, EAST)
  for (const y of [5.05, 5.75]) storey.add('chair', stool(), 3.05, y)
}

/** Hall, study and bath. */
function furnishEastSide(storey: Storey): void {
  storey.add('wardrobe', cabinet(1, 0.35, 1, 2), 9.18, 6.9, -EAST)
  storey.add('lamp', pendant(CEILING, 0.6, 'linen'), 8.5, 2)
  storey.add('table', table(1.5, 0.7, 0.74, 'whiteWood'), 10.9, 0.78, NORTH)
  storey.add('officeChair', officeChair('blueFabric'), 10.9, 1.5)
  // 0.74 repeats the table's height, as 0.55 does for the screen in the living room.
  storey.add('computer', monitor(), 10.9, 0.65, NORTH, 0.74)
  storey.add('shelf', bookcase(1, 2, 5), 11.48, 4, -EAST)
  storey.add('pottedPlant', pottedPlant(0.9, 6), 9.85, 4.5)
  storey.add('toilet', toilet(), 11.3, 5.6, -EAST)
  storey.add('basin', basin(), 11.33, 6.9, -EAST)
  // Shares the basin's position and its kind, as KINDS has no entry for mirrors.
  storey.add('basin', mirror(0.6, 0.8), 11.33, 6.9, -EAST)
}
