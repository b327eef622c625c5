/*
 * Fills one storey of a tower whose floors are square, shrink and turn while the core stays put.
 * Slabs, facade, columns, ceiling and desks go through the `put` of `turned`, in the floor's own
 * frame; the core goes straight to `storey.add`, in the ground's frame. The two frames meet in the
 * hole of the slab, which is turned back, and in `isInCore`, which keeps tiles and desks clear of
 * the core at any turn.
 */
import { block, type Storey } from '../Building'
import { fin, glassPanel, spandrel } from '../elements/facade'
import { liftDoor } from '../elements/lifts'
import { airUnit } from '../elements/services'
import { flight } from '../elements/stairs'
import { door, rectangle, wall } from '../elements/walls'
import { type Flat, outline, Solid } from '../Solid'
import { CHAIR, DESK, DRAWERS, LAMP, OUTLET, SCREEN, SPRINKLER } from './parts'

export const HEIGHT = 4
const CORE = 13
const PANELS = 28
const TILE = 1.2
const CEILING = 2.9

/** Places an element in the frame of a floor that is turned against the ground. */
type Put = (...element: Parameters<Storey['add']>) => void

/** A square floor with the given side, turned by radians about a core that stands still. */
export function addTowerStorey(storey: Storey, side: number, turn: number): void {
  // The slab ends at -0.02 and the carpet fills the rest up to 0, so 0 is the surface that people
  // walk on.
  const put = turned(storey, turn)
  const floor = rectangle(-side / 2, -side / 2, side, side)
  const inner = CORE / 2 - 0.3
  // `put` will turn the hole along with the slab, so its corners are turned back by the same angle
  // first and end up square to the core. They lie 0.3 inside the core's outline, at 6.2 instead of
  // 6.5.
  const shaft = [0, 1, 2, 3].map((corner): Flat => {
    const angle = Math.PI / 4 + (corner * Math.PI) / 2 - turn
    return [inner * Math.SQRT2 * Math.cos(angle), inner * Math.SQRT2 * Math.sin(angle)]
  })
  put('slab', [{ material: 'concrete', solid: new Solid().extrude('xy', floor, [-0.3, -0.02], [shaft]) }])
  put('flooring', [{ material: 'carpet', solid: new Solid().extrude('xy', floor, [-0.02, 0], [shaft]) }])
  addFacades(put, side)
  addCore(storey)
  addColumns(put, side)
  addCeiling(put, side)
  addDesks(put, side)
}

/** The facade goes on above the last floor and hides the machines. */
export function addCrown(storey: Storey, side: number, turn: number): void {
  const put = turned(storey, turn)
  addFacades(put, side)
  put('slab', [block('concrete', [-side / 2, -side / 2, -0.3], [side / 2, side / 2, 0])])
  for (const x of [-8, 0, 8]) for (const y of [-9, -5, 5, 9]) put('airUnit', airUnit(), x, y)
  const mast = outline(0.9, 0, 0.5, 14, 0.12, 30, 0, 30)
  put('column', [{ material: 'aluminium', solid: new Solid().revolve(mast, { sides: 12 }) }])
}

/**
 * Turns the position about the origin and adds the turn to the element's own angle; both are
 * needed, or elements would stand in the right place but askew. With a quarter turn, (1, 0) lands
 * on (0, 1).
 */
function turned(storey: Storey, turn: number): Put {
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  return (kind, pieces, x = 0, y = 0, angle = 0, up = 0) => {
    storey.add(kind, pieces, cos * x - sin * y, sin * x + cos * y, angle + turn, up)
  }
}

function addFacades(put: Put, side: number): void {
  // The number of panels is fixed, so they grow narrower with the floor: 49.7 / 28 = 1.775 on the
  // lowest.
  const width = side / PANELS
  const [glass, band, blade] = [glassPanel(width, HEIGHT - 0.8), spandrel(width, 0.8), fin(HEIGHT, 0.35)]
  for (let i = 0; i < 4 * PANELS; i++) {
    const angle = (Math.floor(i / PANELS) * Math.PI) / 2
    const along = (i % PANELS) * width - side / 2
    const x = along * Math.cos(angle) + (side / 2) * Math.sin(angle)
    const y = along * Math.sin(angle) - (side / 2) * Math.cos(angle)
    // Offsets and heights interlock from storey to storey: the band is put at -0.7 and is 0.8
    // high, the glass at 0.1 and is 3.2 high, which ends at 3.3 = `HEIGHT` - 0.7, where the next
    // band is put.
    put('glassPanel', glass, x, y, angle, 0.1)
    put('spandrel', band, x, y, angle, -0.7)
    put('mullion', blade, x, y, angle, -0.7)
  }
}

function addCore(storey: Storey): void {
  const doorway = { width: 1, sill: 0, height: 2.1 }
  const lifts = [2.5, 5, 8, 10.5]
  // Openings are given by their near edge, lifts by their middle: 2.5 - 0.55 = 1.95, with a width
  // of 1.1. Only the door at 0.4 lies below 1 and gets the width 1.
  const openings = [0.4, ...lifts.map((x) => x - 0.55)].map((x) => ({
    ...doorway,
    x,
    width: x < 1 ? 1 : 1.1,
  }))
  const shape = { length: CORE, height: HEIGHT - 0.3, thickness: 0.3, material: 'concrete' } as const
  for (let quarter = 0; quarter < 4; quarter++) {
    const angle = (quarter * Math.PI) / 2
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    // Goes along one side of the core, from corner to corner as `along` runs from 0 to `CORE`:
    // first from (-6.5, -6.5) to (6.5, -6.5), then up the side at x = 6.5.
    const at = (along: number) => {
      const x = along - CORE / 2
      return [cos * x + (sin * CORE) / 2, sin * x - (cos * CORE) / 2] as const
    }
    storey.add('coreWall', wall({ ...shape, openings }), ...at(0), angle)
    storey.add('door', door(1, 2.1, 0.3, 'greenPaint'), ...at(0.4), angle)
    for (const x of lifts) storey.add('liftDoor', liftDoor(), ...at(x), angle)
  }
  const stair = flight({ width: 1.2, rise: HEIGHT, steps: 23, going: 0.26 })
  storey.add('stair', stair, -5.8, -3)
  storey.add('stair', stair, 5.8, 3, Math.PI)
}

function addColumns(put: Put, side: number): void {
  const column = [block('concrete', [-0.45, -0.45, 0], [0.45, 0.45, HEIGHT - 0.3])]
  const line = side / 2 - 1.6
  for (let quarter = 0; quarter < 4; quarter++) {
    const angle = (quarter * Math.PI) / 2
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    // There is no 1 here: that corner is the -1 of the next quarter, and a second column would
    // stand in the first.
    for (const part of [-1, -0.33, 0.33]) {
      put('column', column, cos * line - sin * part * line, sin * line + cos * part * line, angle)
    }
  }
}

/** Tiles, lamps, air outlets and sprinklers in one pattern. */
function addCeiling(put: Put, side: number): void {
  const tile = [block('paint', [0.01, 0.01, 0], [TILE - 0.01, TILE - 0.01, 0.02])]
  // Whole tiles only, with at least 0.5 left free at each edge: a side of 49.7 gives 40 tiles,
  // starting at -24.
  const count = Math.floor((side - 1) / TILE)
  const from = (-count * TILE) / 2
  for (let i = 0; i < count; i++) {
    for (let j = 0; j < count; j++) {
      const [x, y] = [from + i * TILE, from + j * TILE]
      if (isInCore(x, y, TILE)) continue
      put('ceilingTile', tile, x, y, 0, CEILING)
      const [middleX, middleY] = [x + TILE / 2, y + TILE / 2]
      if (i % 2 === 0 && j % 2 === 0) put('lamp', LAMP, middleX, middleY, 0, CEILING - 0.04)
      else if (i % 2 && j % 2) put('sprinkler', SPRINKLER, middleX, middleY, 0, CEILING)
      else if ((i + j) % 4 === 1) put('diffuser', OUTLET, middleX, middleY, 0, CEILING - 0.03)
    }
  }
}

/** Rows of desks, back to back, wherever there is room between facade and core. */
function addDesks(put: Put, side: number): void {
  const edge = side / 2 - 2.4
  for (let y = -edge + 1.2; y <= edge - 1.2; y += 3.9) {
    for (let x = -edge + 0.8; x <= edge - 0.8; x += 1.65) {
      if (isInCore(x - 0.8, y - 2, 4)) continue
      for (const [offset, angle] of [
        [-0.42, 0],
        [0.42, Math.PI],
      ]) {
        // 1 or -1: moves the screen towards the middle of the pair and the chair away from it. For
        // the first desk, at -0.42, they come to -0.22 and -1.17.
        const back = Math.cos(angle)
        put('desk', DESK, x, y + offset, angle)
        put('computer', SCREEN, x, y + offset + 0.2 * back, angle, 0.74)
        put('officeChair', CHAIR, x, y + offset - 0.75 * back, angle + Math.PI)
        put('wardrobe', DRAWERS, x + 0.5, y + offset, angle)
      }
    }
  }
}

/** Whether a square from x and y on touches the core, however that is turned. */
function isInCore(x: number, y: number, size: number): boolean {
  // Distance from 0 to the closest point of the span, or 0 if the span contains it. The limit,
  // about 9.19, is half the core's diagonal, the circle that its corners reach at any turn.
  const nearest = (from: number) => Math.max(from, -from - size, 0)
  return Math.hypot(nearest(x), nearest(y)) < CORE * Math.SQRT1_2
}
