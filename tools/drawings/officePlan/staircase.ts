import { MIDDLE, STAIR_WIDTH, WALL } from '../../buildings/office/core'
import { CORE } from '../../buildings/office/plan'
import type { Flat } from '../../buildings/Solid'
import { axis, dimension } from '../annotations'
import type { Element } from '../FloorRecord'
import type { View } from '../Sheet'
import { drawElements, staircaseLooks } from './elements'
import { drawWays } from './floor'
import { AXES, SIZES, TEXT } from './inks'

const { west, south, north } = CORE
const [LEFT, RIGHT] = [west + WALL, west + STAIR_WIDTH]
/** Where the walls that go on break off. */
const EAST = RIGHT + WALL + 0.2
const FLIGHT = { width: 1.15, foot: south + 1.6, run: 2.97 }

/** The western staircase with all its sizes. */
export function drawStaircase(view: View, elements: readonly Element[]): void {
  const near = elements.filter(
    ({ kind, at: [x, y] }) => kind === 'coreWall' || (x >= west && x <= RIGHT && y >= south && y <= north),
  )
  for (const looks of staircaseLooks(EAST)) drawElements(view, near, looks)
  for (const y of [south, MIDDLE, north - WALL]) drawBreak(view, y)
  drawWays(view, LEFT, 6)

  const { foot, run, width } = FLIGHT
  const rows = [south, south + WALL, foot, foot + run, north - WALL, north]
  const columns = [west, LEFT, LEFT + width, RIGHT - width, RIGHT, RIGHT + WALL]
  dimension(
    view,
    SIZES,
    rows.map((y): Flat => [west, y]),
    24,
  )
  dimension(
    view,
    SIZES,
    columns.map((x): Flat => [x, north]),
    22,
  )
  axis(view, AXES, '3', [west, south - 0.5], [west, north + 0.65])
}

/** Across a wall that goes on. */
function drawBreak(view: View, y: number): void {
  const middle = y + WALL / 2
  view.line(
    TEXT,
    [EAST, y - 0.12],
    [EAST, middle - 0.05],
    [EAST - 0.04, middle - 0.02],
    [EAST + 0.04, middle + 0.02],
    [EAST, middle + 0.05],
    [EAST, y + WALL + 0.12],
  )
}
