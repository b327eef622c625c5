/*
 * Builds one office floor into a storey: slab and carpet, columns and beams, core, facades,
 * services under the ceiling and furniture. addOfficeFloor runs these steps, and the level changes
 * only what addCore and furnish make of it. The parts share the storey's zero, which is the top of
 * the carpet, so the slab and the lower edge of the facade have negative heights. addFrame also
 * serves the lobby, with another height.
 */
import { block, type Storey } from '../Building'
import { fin, glassPanel, spandrel } from '../elements/facade'
import { cabinet, chair, monitor, officeChair, ovalTable, sofa, table } from '../elements/furniture'
import { pottedPlant } from '../elements/garden'
import { cableTray, diffuser, duct, linearLamp, pipe, sprinkler } from '../elements/services'
import { rectangle, wall, window } from '../elements/walls'
import type { MaterialName } from '../materials'
import { Solid } from '../Solid'
import { addCore, SHAFTS } from './core'
import { addMeetingRoom, meetingBay } from './meetingRoom'
import {
  BAY,
  BAYS_ACROSS,
  BAYS_ALONG,
  CORE,
  DEPTH,
  EAST,
  EDGE,
  FLOOR_EDGE,
  FLOOR_HEIGHT,
  LENGTH,
  NORTH,
  SLAB,
  WEST,
} from './plan'

const MODULE = BAY / 4
const FABRICS: MaterialName[] = ['blueFabric', 'greyFabric', 'ochreFabric']

export function addOfficeFloor(storey: Storey, level: number): void {
  addFloor(storey)
  addFrame(storey, FLOOR_HEIGHT)
  addCore(storey, FLOOR_HEIGHT, level)
  addLongFacades(storey)
  addEndWalls(storey)
  addServices(storey)
  furnish(storey, level)
}

/**
 * Slab and carpet are cut by the same SHAFTS, so the openings go through both. The slab fills -0.3
 * to -0.05 and the carpet the rest up to 0.
 */
function addFloor(storey: Storey): void {
  const whole = rectangle(-FLOOR_EDGE, -FLOOR_EDGE, LENGTH + 2 * FLOOR_EDGE, DEPTH + 2 * FLOOR_EDGE)
  storey.add('slab', [
    { material: 'concrete', solid: new Solid().extrude('xy', whole, [-SLAB - 0.05, -0.05], SHAFTS) },
  ])
  storey.add('flooring', [
    { material: 'carpet', solid: new Solid().extrude('xy', whole, [-0.05, 0], SHAFTS) },
  ])
}

/** Columns up to the next floor and the beams that carry it. */
export function addFrame(storey: Storey, height: number): void {
  // The underside of the next slab: 3.6 for an office floor, 4.8 for the lobby. Columns end there
  // and beams hang 0.4 below it.
  const under = height - SLAB - 0.05
  const column = [block('concrete', [-0.25, -0.25, 0], [0.25, 0.25, under])]
  // Starts and ends 0.25 from the axes, at the faces of the columns, so the two do not overlap.
  const beam = [block('concrete', [0.25, -0.15, -0.4], [BAY - 0.25, 0.15, 0])]
  for (let i = 0; i <= BAYS_ALONG; i++) {
    for (let j = 0; j <= BAYS_ACROSS; j++) {
      const [x, y] = [i * BAY, j * BAY]
      // The walls of the core carry what is above it.
      const isInCore = x > CORE.west && x < CORE.east && y >= CORE.south && y <= CORE.north
      // Leaves out the columns at x 21.6 with y 7.2 and 14.4. Those at the corners of the core
      // stay, because x is compared strictly; CORE is made of the same products of BAY, so
      // rounding cannot upset the comparison.
      if (!isInCore) storey.add('column', column, x, y)
      // A beam runs from its point to the next one, so the last row and column start none.
      if (i < BAYS_ALONG) storey.add('beam', beam, x, y, 0, under)
      if (j < BAYS_ACROSS) storey.add('beam', beam, x, y, EAST, under)
    }
  }
}

/** Glass in front and at the back. */
function addLongFacades(storey: Storey): void {
  // Band and glass together make up one storey: the band from -0.65 to 0.1, the glass on to 3.25,
  // where the band of the next floor begins (3.9 - 0.65). A change to one of these heights needs
  // the others to follow.
  const glass = glassPanel(MODULE, FLOOR_HEIGHT - 0.75)
  const band = spandrel(MODULE, 0.75)
  const blade = fin(FLOOR_HEIGHT)
  for (let i = 0; i < 4 * BAYS_ALONG; i++) {
    const x = i * MODULE
    // The back is laid from the east end westwards, because a panel turned by NORTH extends
    // towards smaller x.
    for (const [from, y, angle] of [
      [x, -EDGE, 0],
      [LENGTH - x, DEPTH + EDGE, NORTH],
    ]) {
      storey.add('glassPanel', glass, from, y, angle, 0.1)
      storey.add('spandrel', band, from, y, angle, -0.65)
      storey.add('mullion', blade, from, y, angle, -0.65)
    }
  }
}

/** Brick at both ends, two windows a bay. */
function addEndWalls(storey: Storey): void {
  // Sills count from the foot of the wall. As the wall hangs 0.65 below the floor, a sill of 0.9
  // lies 0.25 above the carpet, and the windows get the same shift.
  const openings = [1.3, 4.3].map((x) => ({ x, width: 1.6, sill: 0.9, height: 1.9 }))
  const bay = wall({ length: BAY, height: FLOOR_HEIGHT, thickness: EDGE, openings, material: 'brick' })
  const corner = [block('brick', [0, 0, 0], [EDGE, EDGE, FLOOR_HEIGHT])]
  const filling = window(1.6, 1.9, { panes: 2 })
  for (const [x, from, angle] of [
    [LENGTH + EDGE, 0, EAST],
    [-EDGE, DEPTH, WEST],
  ]) {
    // 1 for the east wall, which runs north from y 0, and -1 for the west wall, which runs south
    // from DEPTH.
    const along = Math.sin(angle)
    for (let i = 0; i < BAYS_ACROSS; i++) {
      const y = from + along * i * BAY
      storey.add('exteriorWall', bay, x, y, angle, -0.65)
      for (const opening of openings)
        storey.add('window', filling, x, y + along * opening.x, angle, opening.sill - 0.65)
    }
    // The corners fill the 0.4 beyond the outer axes: on the east side y from -0.4 to 0 and from
    // 21.6 to 22.
    storey.add('exteriorWall', corner, x, from - along * EDGE, angle, -0.65)
    storey.add('exteriorWall', corner, x, from + along * DEPTH, angle, -0.65)
  }
}

/**
 * Lays the same set of services in each bay, once along the south and once along the north. A
 * positive multiple of side leads towards the facade, a negative one towards the core: from the
 * south duct at 5.6 the outlets lie at 4.4 and 3.2, the cable tray at 6.4.
 */
function addServices(storey: Storey): void {
  const [main, branch] = [duct(BAY, 0.7, 0.35), duct(2.4, 0.35, 0.25)]
  const [outlet, tray, lamp, head] = [diffuser(), cableTray(BAY), linearLamp(1.5), sprinkler()]
  const [water, spray] = [pipe(BAY, 0.03, 'copper'), pipe(BAY, 0.025, 'redPaint')]
  for (let i = 0; i < BAYS_ALONG; i++) {
    const x = i * BAY
    for (const [y, side] of [
      [5.6, -1],
      [DEPTH - 5.6, 1],
    ]) {
      storey.add('duct', main, x, y, 0, 2.95)
      // Begins 0.35 from the axis of the main duct, half of its 0.7, and turns towards the facade.
      storey.add('duct', branch, x + BAY / 2, y + 0.35 * side, side * EAST, 2.95)
      storey.add('diffuser', outlet, x + BAY / 2, y + 2.4 * side, 0, 2.5)
      storey.add('diffuser', outlet, x + BAY / 2, y + 1.2 * side, 0, 2.5)
      storey.add('cableTray', tray, x, y - 0.8 * side, 0, 2.95)
      storey.add('sprinklerPipe', spray, x, y + 3.6 * side, 0, 3)
      storey.add('waterPipe', water, x, y - 1.15 * side, 0, 3.05)
      for (const along of [1.8, 5.4]) {
        storey.add('sprinkler', head, x + along, y + 3.6 * side, 0, 3)
        for (const away of [0.75, 3.1]) storey.add('lamp', lamp, x + along, y + away * side, 0, 2.7)
      }
    }
  }
}

function furnish(storey: Storey, level: number): void {
  const fabric = FABRICS[level % FABRICS.length]
  const [desk, seat, screen] = [table(1.6, 0.8), officeChair(fabric), monitor()]
  const place = (x: number, y: number, angle: number) => {
    // 1 or -1, the side on which the person sits. Only y is shifted, so place works for the angles
    // 0 and NORTH but not for a desk turned sideways.
    const back = Math.cos(angle)
    storey.add('desk', desk, x, y, angle)
    storey.add('computer', screen, x, y + 0.2 * back, angle, 0.74)
    // Whoever sits there looks at the screen.
    storey.add('officeChair', seat, x, y - 0.75 * back, angle + NORTH)
  }
  for (const y of [2.6, DEPTH - 2.6]) {
    for (let i = 0; i < BAYS_ALONG; i++) {
      // Asks the same function that places the meeting rooms below, so desks keep out of their
      // bays. On level 1 these are bay 0 in the south and bay 3 in the north.
      if (i !== meetingBay(level, y < BAY)) {
        for (const x of [1.9, 3.6, 5.3]) {
          // Two desks back to back: centres 0.84 apart and 0.8 deep leave a gap of 0.04.
          place(i * BAY + x, y - 0.42, 0)
          place(i * BAY + x, y + 0.42, NORTH)
        }
      }
    }
  }
  for (const south of [true, false]) addMeetingRoom(storey, meetingBay(level, south), south, fabric)
  addLounge(storey, fabric)
  for (const x of [1.2, LENGTH - 1.2]) {
    storey.add('pottedPlant', pottedPlant(1.5, level), x, DEPTH / 2)
    storey.add('sofa', sofa(1.6, fabric), x, DEPTH / 2 - 1.8, x < BAY ? EAST : WEST)
  }
  for (const x of [CORE.west - 0.3, CORE.east + 0.3]) {
    for (const y of [8.4, 10.2, 12])
      storey.add('wardrobe', cabinet(1.6, 0.45, 1.2, 4), x, y, x < LENGTH / 2 ? WEST : EAST)
  }
}

/** An oval table across the room, with six chairs that look at its middle. */
function addLounge(storey: Storey, fabric: MaterialName): void {
  const [x, y, turn] = [6.4, DEPTH / 2, Math.PI / 6]
  storey.add('ovalTable', ovalTable(2.8, 1.3), x, y, turn)
  for (const direction of [30, 90, 150, 210, 270, 330]) {
    const angle = (direction * Math.PI) / 180
    // The chairs stand on an ellipse wider than the table, which is then turned with it. For 90
    // degrees the offset (0, 1.1) becomes about (-0.55, 0.95), at 120 degrees; less EAST, the
    // chair is turned by 30.
    const [along, across] = [1.75 * Math.cos(angle), 1.1 * Math.sin(angle)]
    const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
    const [dx, dy] = [along * cos - across * sin, along * sin + across * cos]
    storey.add('chair', chair(fabric), x + dx, y + dy, Math.atan2(dy, dx) - EAST)
  }
}
