import { type Flat, Solid } from '../../buildings/Solid'
import type { LineSet } from '../../modelFiles/meshes'
import { circle, edges, roundedRectangle, SIDES, walls } from './outlines'

/** Millimetres, like all of this part. The plate stands on the height 0, around the origin. */
export const PLATE = { width: 160, depth: 100, height: 24, corner: 7 }
export const POCKET = { width: 96, depth: 60, corner: 10, floor: 10 }
/** Stands in the middle of the pocket, with a bore right through. */
export const BOSS = { radius: 13, height: 20, bore: 6 }
/** For bolts, whose heads sink into the plate. */
export const BOLTS = { radius: 4.5, headRadius: 8, headDepth: 9 }
export const BOLT_PLACES: Flat[] = [
  [-65, -35],
  [-65, 35],
  [65, 35],
  [65, -35],
]
const PINS = { radius: 3 }
const PIN_PLACES: Flat[] = [
  [-65, 0],
  [65, 0],
]
/** No edge is left sharp. */
const CHAMFER = 0.8

const outer = (grown: number) => roundedRectangle(PLATE.width, PLATE.depth, PLATE.corner, grown)
const pocket = (grown: number) => roundedRectangle(POCKET.width, POCKET.depth, POCKET.corner, grown)
const atBolts = (radius: number) => BOLT_PLACES.map((at) => circle(at, radius))
const atPins = (radius: number) => PIN_PLACES.map((at) => circle(at, radius))
const shoulder = PLATE.height - BOLTS.headDepth

export function plate(): Solid {
  const { height } = PLATE
  const pins = atPins(PINS.radius + CHAMFER)
  const sides = walls([
    { ring: outer(-CHAMFER), height: 0 },
    { ring: outer(0), height: CHAMFER },
    { ring: outer(0), height: height - CHAMFER },
    { ring: outer(-CHAMFER), height },
  ])
  const pocketSides = walls(
    [
      { ring: pocket(0), height: POCKET.floor },
      { ring: pocket(0), height: height - CHAMFER },
      { ring: pocket(CHAMFER), height },
    ],
    true,
  )
  const solid = new Solid()
    .sheet('xy', outer(-CHAMFER), height, 1, [
      pocket(CHAMFER),
      ...atBolts(BOLTS.headRadius + CHAMFER),
      ...pins,
    ])
    .sheet('xy', pocket(0), POCKET.floor, 1, [circle([0, 0], BOSS.radius)])
    .sheet('xy', outer(-CHAMFER), 0, -1, [
      circle([0, 0], BOSS.bore + CHAMFER),
      ...atBolts(BOLTS.radius + CHAMFER),
      ...pins,
    ])
    .add(sides)
    .add(pocketSides)
    .revolve(
      [[BOSS.radius, POCKET.floor], ...rim(BOSS.radius, BOSS.height, -1), ...bore(BOSS.bore, BOSS.height)],
      { sides: SIDES },
    )
  for (const [x, y] of BOLT_PLACES) {
    const head = [...rim(BOLTS.headRadius, height, 1).reverse(), [BOLTS.headRadius, shoulder] as const]
    solid.revolve([...head, ...bore(BOLTS.radius, shoulder)], { at: [x, y, 0], sides: SIDES })
  }
  for (const [x, y] of PIN_PLACES) solid.revolve(bore(PINS.radius, height), { at: [x, y, 0], sides: SIDES })
  return solid
}

/** Without them, a pocket's floor and the face around it would look like one. */
export function plateEdges(): LineSet {
  const at = (height: number, ...rings: Flat[][]) => rings.map((ring) => ({ ring, height }))
  return edges([
    ...at(0, outer(-CHAMFER)),
    ...at(POCKET.floor, pocket(0), circle([0, 0], BOSS.radius)),
    ...at(shoulder, ...atBolts(BOLTS.headRadius), ...atBolts(BOLTS.radius + CHAMFER)),
    ...at(BOSS.height, circle([0, 0], BOSS.radius - CHAMFER), circle([0, 0], BOSS.bore + CHAMFER)),
    ...at(PLATE.height, outer(-CHAMFER), pocket(CHAMFER)),
    ...at(PLATE.height, ...atBolts(BOLTS.headRadius + CHAMFER), ...atPins(PINS.radius + CHAMFER)),
  ])
}

/** From below an edge at the given height to its top, which lies outside the radius for a hole. */
function rim(radius: number, height: number, side: 1 | -1): Flat[] {
  return [
    [radius, height - CHAMFER],
    [radius + side * CHAMFER, height],
  ]
}

/** The profile of a hole from its upper edge down through the plate. */
function bore(radius: number, height: number): Flat[] {
  return [...rim(radius, height, 1).reverse(), [radius, CHAMFER], [radius + CHAMFER, 0]]
}
