/*
 * Builds the storey under the roof: a floor with a hole for the stair, gable and knee walls,
 * partitions that follow the slope, and the furniture. Its heights come from the same KNEE and
 * PITCH as the roof's, which is what makes the wall tops meet the rafters' upper side; a separate
 * number here would open a gap or push a wall through the tiles.
 */
import { block, type Storey } from '../Building'
import { basin, bath, mirror, pendant, toilet } from '../elements/fittings'
import { bed, bookcase, cabinet, chair, rug, table } from '../elements/furniture'
import { pottedPlant } from '../elements/garden'
import { railing } from '../elements/stairs'
import { door, rectangle, wall, window } from '../elements/walls'
import { outline, Solid } from '../Solid'
import { DEPTH, EAST, type FilledOpening, KNEE, LENGTH, NORTH, outerWall, PITCH, WALL, WEST } from './plan'

export function addUpperFloor(storey: Storey): void {
  const floor = rectangle(WALL, WALL, LENGTH - 2 * WALL, DEPTH - 2 * WALL)
  // Cut through slab and flooring alike. It spans y = 3.28 to 7.72 and has to enclose the flight
  // from below, which covers 7.7 - 17 * 0.26 = 3.28 to 7.7.
  const stairwell = rectangle(7.06, 3.28, 0.98, 4.44)
  storey.add('slab', [
    { material: 'paint', solid: new Solid().extrude('xy', floor, [-0.25, -0.02], [stairwell]) },
  ])
  storey.add('flooring', [
    { material: 'wood', solid: new Solid().extrude('xy', floor, [-0.02, 0], [stairwell]) },
  ])
  // The railings guard the east and north edges, 0.04 outside the hole. A partition closes the
  // west side, and the south end stays open because the flight arrives there.
  storey.add('railing', railing([8.08, 3.28, 0], [8.08, 7.72, 0]))
  storey.add('railing', railing([7.1, 7.76, 0], [8.08, 7.76, 0]))
  addOuterWalls(storey)
  addInnerWalls(storey)
  furnish(storey)
}

function addOuterWalls(storey: Storey): void {
  // The peak reaches RIDGE: 1.2 + 4.2 * 0.839 = 4.72.
  const gable = { length: DEPTH, height: KNEE, gable: (DEPTH / 2) * Math.tan(PITCH) }
  // Both openings are centred, 2.9 + 1.3 = 3.75 + 0.45 = DEPTH / 2, so one list serves both gables
  // although they run in opposite directions.
  const openings: FilledOpening[] = [
    {
      x: 2.9,
      width: 2.6,
      sill: 0.75,
      height: 1.6,
      kind: 'window',
      fill: (w, h) => window(w, h, { panes: 3 }),
    },
    { x: 3.75, width: 0.9, sill: 2.85, height: 0.7, kind: 'window', fill: window },
  ]
  outerWall(storey, [LENGTH, 0, EAST], gable, openings)
  outerWall(storey, [0, DEPTH, WEST], gable, openings)
  // The long walls end in the slope of the roof.
  const section = outline(0, 0, WALL, 0, WALL, KNEE + WALL * Math.tan(PITCH), 0, KNEE)
  // One solid serves both sides; the half turn of the second puts its lower, outer edge to the
  // north.
  const knee = new Solid().extrude('yz', section, [0, LENGTH - 2 * WALL])
  storey.add('exteriorWall', [{ material: 'plaster', solid: knee }], WALL, 0)
  storey.add('exteriorWall', [{ material: 'plaster', solid: knee }], LENGTH - WALL, DEPTH, NORTH)
}

/**
 * These walls start at the inner faces, where the slope is already at 1.2 + 0.36 * 0.839 = 1.50.
 * The gable rises over the shorter half depth and still ends at RIDGE.
 */
function addInnerWalls(storey: Storey): void {
  const shape = {
    length: DEPTH - 2 * WALL,
    height: KNEE + WALL * Math.tan(PITCH),
    gable: (DEPTH / 2 - WALL) * Math.tan(PITCH),
    thickness: 0.12,
    material: 'paint',
  } as const
  // Each pair is the wall's x and the doorway's distance along it, not a point on the plan.
  for (const [x, y] of [
    [4.4, 1.8],
    [7, 1.8],
    [9.4, 1.8],
  ]) {
    const doorway = { x: y, width: 0.9, sill: 0, height: 2.05 }
    storey.add('interiorWall', wall({ ...shape, openings: [doorway] }), x, WALL, EAST)
    storey.add('door', door(0.9, 2.05, 0.12), x, WALL + y, EAST)
  }
}

function furnish(storey: Storey): void {
  storey.add('bed', bed(1.8), 3.1, 4.6, -EAST)
  storey.add('rug', rug(2.4, 2.9, 'linen'), 2.6, 4.6)
  for (const y of [3.4, 5.8]) {
    storey.add('wardrobe', cabinet(0.45, 0.4, 0.5, 1, 2), 4, y, -EAST)
    storey.add('lamp', pendant(2.6, 1.6, 'linen'), 4, y)
  }
  // At y = 7.4 the slope's underside is only about 2.04 high, so tall pieces don't fit here.
  storey.add('wardrobe', cabinet(2.2, 0.58, 1.35, 4), 2.4, 7.4)
  storey.add('pottedPlant', pottedPlant(1.1, 8), 0.8, 1.4)

  storey.add('bed', bed(0.95, 'ochreFabric'), 5, 6.2)
  storey.add('table', table(1.2, 0.6, 0.74, 'whiteWood'), 5.5, 1, NORTH)
  storey.add('chair', chair('bluePaint'), 5.5, 1.55)
  storey.add('shelf', bookcase(0.9, 1.5, 9), 6.82, 5.4, -EAST)
  storey.add('rug', rug(1.4, 1.8, 'blueFabric'), 5.8, 3.6)

  storey.add('bath', bath(), 11.2, 4.2, EAST)
  storey.add('toilet', toilet(), 10.2, 7.1)
  storey.add('basin', basin(), 11.3, 6.5, -EAST)
  storey.add('basin', mirror(0.7, 0.6), 11.3, 6.5, -EAST)
  storey.add('wardrobe', cabinet(1.2, 0.5, 1.2, 2), 10.6, 0.95, NORTH)
  storey.add('rug', [block('linen', [-0.4, -0.3, 0], [0.4, 0.3, 0.02])], 10.3, 4.2)
}
