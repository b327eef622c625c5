/*
 * Builds the ground floor into the storey it is given: foundation and floor, frame, core and
 * facades first, then reception and café. addLobby calls the other functions in turn; they share
 * only that storey, to which they add pieces at a place, an angle and sometimes a height. The
 * street front follows the grid from plan, while the café and the seating stand at fixed
 * coordinates that do not move with it.
 */
import { block, type Piece, type Storey } from '../Building'
import { glassPanel } from '../elements/facade'
import { pendant } from '../elements/fittings'
import { BOARD, floorboards } from '../elements/floorboards'
import { chair, monitor, officeChair, rug, sofa, table } from '../elements/furniture'
import { pottedPlant } from '../elements/garden'
import { glassDoor, rectangle, wall } from '../elements/walls'
import { Solid } from '../Solid'
import { addCore } from './core'
import { addFrame } from './officeFloor'
import {
  BAY,
  BAYS_ACROSS,
  BAYS_ALONG,
  CORE,
  DEPTH,
  EAST,
  EDGE,
  FLOOR_EDGE,
  LENGTH,
  LOBBY_HEIGHT,
  NORTH,
  WEST,
} from './plan'

const MODULE = BAY / 4
/** Up to the band that hides the next floor. */
const GLASS = LOBBY_HEIGHT - 0.65
/**
 * Four modules in the middle of the front: x from 18 to 25.2 at a length of 43.2.
 */
const ENTRANCE = { x: LENGTH / 2 - 2 * MODULE, width: 4 * MODULE }
/** From there to the lifts the floor is of oak. */
const BOARDS = {
  across: Math.floor(ENTRANCE.width / BOARD.width),
  along: Math.round(CORE.south / BOARD.length),
}

export function addLobby(storey: Storey): void {
  const whole = rectangle(-FLOOR_EDGE, -FLOOR_EDGE, LENGTH + 2 * FLOOR_EDGE, DEPTH + 2 * FLOOR_EDGE)
  storey.add('foundation', [
    { material: 'darkConcrete', solid: new Solid().extrude('xy', whole, [-0.8, -0.05]) },
  ])
  // The hole is as wide as the whole boards that fit, not as the entrance, so no gap opens beside
  // them.
  const hall = rectangle(ENTRANCE.x, 0, BOARDS.across * BOARD.width, CORE.south)
  const paving = new Solid().extrude('xy', whole, [-0.05, 0], [hall])
  storey.add('flooring', [{ material: 'paving', solid: paving }])
  const boards = floorboards(BOARDS.across, BOARDS.along, 0.05)
  storey.add('flooring', [{ material: 'oakBoards', solid: boards }], ENTRANCE.x)
  addFrame(storey, LOBBY_HEIGHT)
  addCore(storey, LOBBY_HEIGHT, 0)
  addFacades(storey)
  addReception(storey)
  addCafe(storey)
}

/** Glass at the street with the entrance in its middle, brick behind and at the ends. */
function addFacades(storey: Storey): void {
  // Half the number of panes, 12 of 24. The loop leaves out 10 to 13, which is exactly the width
  // of ENTRANCE.
  const middle = 2 * BAYS_ALONG
  const pane = glassPanel(MODULE, GLASS, 'glass')
  for (let i = 0; i < 4 * BAYS_ALONG; i++) {
    if (i < middle - 2 || i >= middle + 2) storey.add('glassPanel', pane, i * MODULE, -EDGE)
  }
  const { x: entrance, width } = ENTRANCE
  storey.add('glassDoor', glassDoor(width, 2.6, 4), entrance, -EDGE)
  storey.add('glassPanel', glassPanel(width, GLASS - 2.6, 'glass'), entrance, -EDGE, 0, 2.6)
  storey.add('canopy', canopy(), entrance + width / 2, -EDGE, 0, 2.9)

  const strip = { x: 1.1, width: 5, sill: 2.4, height: 1.4 }
  const bay = wall({ length: BAY, height: GLASS, thickness: 0.3, openings: [strip], material: 'brick' })
  const corner = [block('brick', [0, 0, 0], [EDGE, 0.3, GLASS])]
  // Each side starts where its angle leads along the wall, anticlockwise seen from above, so that
  // local y points into the building.
  const sides = [
    { x: LENGTH + EDGE, y: 0, angle: EAST, bays: BAYS_ACROSS },
    { x: -EDGE, y: DEPTH, angle: WEST, bays: BAYS_ACROSS },
    { x: LENGTH, y: DEPTH + EDGE, angle: NORTH, bays: BAYS_ALONG },
  ]
  for (const { x, y, angle, bays } of sides) {
    // The tuple from "as const" is what lets TypeScript spread the pair into the fixed parameters
    // of add.
    const at = (along: number) => [x + along * Math.cos(angle), y + along * Math.sin(angle)] as const
    for (let i = 0; i < bays; i++) {
      storey.add('exteriorWall', bay, ...at(i * BAY), angle)
      storey.add(
        'glassPanel',
        glassPanel(strip.width, strip.height),
        ...at(i * BAY + strip.x),
        angle,
        strip.sill,
      )
    }
    // The corners of the two end walls already fill the 0.4 beyond the outer axes at the back, so
    // the north wall adds none.
    if (angle === NORTH) continue
    storey.add('exteriorWall', corner, ...at(-EDGE), angle)
    storey.add('exteriorWall', corner, ...at(bays * BAY), angle)
  }
}

/**
 * Drawn around the point where it meets the facade, with negative y towards the street. The posts
 * reach 2.9 down, the height at which addFacades hangs it, so their feet end at the storey's zero;
 * change both together.
 */
function canopy(): Piece[] {
  const posts = new Solid()
  for (const x of [-4.6, 4.6]) posts.cylinder([x, -3, -2.9], 0.08, 2.9, 12)
  return [
    block('darkMetal', [-5, -3.4, 0], [5, 0, 0.22]),
    block('wood', [-4.9, -3.3, -0.03], [4.9, 0, 0]),
    { material: 'darkMetal', solid: posts },
  ]
}

function addReception(storey: Storey): void {
  const desk = [
    block('walnut', [-2, -0.3, 0], [2, 0.1, 1.1]),
    block('whiteWood', [-2.1, -0.4, 1.1], [2.1, 0.15, 1.15]),
    block('oak', [-2, 0.1, 0.7], [2, 0.7, 0.74]),
  ]
  const x = LENGTH / 2
  storey.add('counter', desk, x, 4.2)
  // The monitors stand at 0.74, the top of the low oak desk behind the counter.
  for (const along of [-1, 1]) {
    storey.add('computer', monitor(), x + along, 4.55, NORTH, 0.74)
    storey.add('officeChair', officeChair('greyFabric'), x + along, 5.4)
  }
  for (const along of [-3, -1, 1, 3]) storey.add('lamp', pendant(LOBBY_HEIGHT - 0.3, 1.8), x + along, 4.2)
  storey.add('rug', rug(5, 4, 'greyFabric'), 30.6, 3)
  for (const [seatX, seatY, angle] of [
    [30.6, 4.6, 0],
    [30.6, 1.4, NORTH],
    [32.6, 3, WEST],
  ]) {
    storey.add('sofa', sofa(1.9, 'ochreFabric'), seatX, seatY, angle)
  }
  storey.add('table', table(1.1, 0.7, 0.38, 'walnut'), 30.6, 3)
  for (const plantX of [16.4, 26.8, 34.2]) storey.add('pottedPlant', pottedPlant(1.9, plantX), plantX, 1)
}

function addCafe(storey: Storey): void {
  storey.add(
    'counter',
    [block('greenPaint', [-3, -0.35, 0], [3, 0.35, 1]), block('wood', [-3.1, -0.45, 1], [3.1, 0.45, 1.05])],
    4.4,
    9,
  )
  // Eight tables of two chairs; each lamp hangs at y 3.4, midway between the rows at 1.8 and 5.
  for (const x of [2, 5, 8, 11]) {
    for (const y of [1.8, 5]) {
      storey.add('table', table(0.8, 0.8), x, y)
      storey.add('chair', chair(), x, y + 0.65)
      storey.add('chair', chair(), x, y - 0.65, NORTH)
    }
    storey.add('lamp', pendant(LOBBY_HEIGHT - 0.3, 2, 'redPaint'), x, 3.4)
  }
}
