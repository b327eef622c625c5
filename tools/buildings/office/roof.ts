/*
 * Closes the building at the top: a paved slab with a parapet round it, a brick house over the
 * core, and air units, ducts and solar panels. addOfficeRoof places these directly and leaves the
 * house to addHouseOnRoof. The storey's zero is the top of the paving.
 */
import { block, type Storey } from '../Building'
import { airUnit, duct, solarPanel } from '../elements/services'
import { railing } from '../elements/stairs'
import { door, rectangle, wall } from '../elements/walls'
import { Solid } from '../Solid'
import { SHAFTS } from './core'
import { CORE, DEPTH, EAST, EDGE, FLOOR_EDGE, LENGTH, NORTH, SLAB, WEST } from './plan'

export function addOfficeRoof(storey: Storey): void {
  // Only the first two shafts stay open and the slab covers the others, so this depends on the
  // order of SHAFTS.
  const stairwells = SHAFTS.slice(0, 2)
  const whole = rectangle(-FLOOR_EDGE, -FLOOR_EDGE, LENGTH + 2 * FLOOR_EDGE, DEPTH + 2 * FLOOR_EDGE)
  storey.add('slab', [
    { material: 'concrete', solid: new Solid().extrude('xy', whole, [-SLAB - 0.05, -0.05], stairwells) },
  ])
  storey.add('flooring', [
    { material: 'paving', solid: new Solid().extrude('xy', whole, [-0.05, 0], stairwells) },
  ])
  // The parapet goes round anticlockwise, each side starting where the one before ends, 44 and
  // 22.4 long in turn. It reaches down to -0.65, where the glass of the top floor ends.
  const [long, short] = [LENGTH + 2 * EDGE, DEPTH + 2 * EDGE]
  for (const [x, y, angle, length] of [
    [-EDGE, -EDGE, 0, long],
    [LENGTH + EDGE, -EDGE, EAST, short],
    [LENGTH + EDGE, DEPTH + EDGE, NORTH, long],
    [-EDGE, DEPTH + EDGE, WEST, short],
  ]) {
    const parapet = [
      block('whiteWood', [0, -0.03, -0.65], [length, 0.22, 1]),
      block('aluminium', [0, -0.07, 1], [length, 0.26, 1.05]),
    ]
    storey.add('parapet', parapet, x, y, angle)
  }
  addHouseOnRoof(storey)
  for (const x of [5, 10.5]) storey.add('airUnit', airUnit(), x, 10.8)
  // Mirrors the two units in the west about the middle: 43.2 - 10.5 = 32.7 and 43.2 - 5 = 38.2.
  for (const x of [32.7, 38.2]) storey.add('airUnit', airUnit(), x, 10.8, NORTH)
  storey.add('duct', duct(3.4, 0.9, 0.6), 12.7, 10.8, 0, 1.2)
  // Half of the 3.4 lies on each side of the house's wall, as for the western duct, which starts
  // at 12.7 = 14.4 - 1.7.
  storey.add('duct', duct(3.4, 0.9, 0.6), CORE.east - 1.7, 10.8, 0, 1.2)
  const panel = solarPanel()
  for (let row = 0; row < 3; row++) {
    for (let i = 0; i < 20; i++) storey.add('solarPanel', panel, 2.4 + i * 2.02, 1.8 + row * 1.7)
  }
}

/** Covers stairs and lifts. */
function addHouseOnRoof(storey: Storey): void {
  const { west, east, south, north } = CORE
  const height = 2.9
  const shape = { height, thickness: 0.25, material: 'brick' } as const
  const doorway = { x: 1, width: 1, sill: 0, height: 2.1 }
  storey.add('exteriorWall', wall({ ...shape, length: east - west, openings: [doorway] }), west, south)
  storey.add('exteriorWall', wall({ ...shape, length: east - west }), east, north, NORTH)
  // The side walls fit between the front and back walls: 0.5 shorter for two thicknesses of 0.25,
  // and started 0.25 in.
  storey.add('exteriorWall', wall({ ...shape, length: north - south - 0.5 }), east, south + 0.25, EAST)
  storey.add('exteriorWall', wall({ ...shape, length: north - south - 0.5 }), west, north - 0.25, WEST)
  storey.add('door', door(1, 2.1, 0.25, 'darkMetal'), west + 1, south)
  storey.add(
    'slab',
    [block('concrete', [-0.2, -0.2, height], [east - west + 0.2, north - south + 0.2, height + 0.25])],
    west,
    south,
  )
  storey.add('railing', railing([0, 0, 0], [6, 0, 0], 1.1), 17, 18.8)
}
