/*
 * Draws the western staircase in building metres, cut off a little east of its own wall. The
 * elements near it are picked first and drawn in two passes, outlines and then concrete over them;
 * break lines, signs and sizes follow on top.
 */
import { MIDDLE, STAIR_WIDTH, WALL } from '../../buildings/office/core'
import { CORE } from '../../buildings/office/plan'
import { type Flat, outline } from '../../buildings/Solid'
import { axis, column, dimension, row } from '../annotations'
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
  // Core walls are kept wherever their origin is; other kinds count as near by their origin.
  const near = elements.filter(
    ({ kind, at: [x, y] }) => kind === 'coreWall' || (x >= west && x <= RIGHT && y >= south && y <= north),
  )
  for (const looks of staircaseLooks(EAST)) drawElements(view, near, looks)
  for (const y of [south, MIDDLE, north - WALL]) drawBreak(view, y)
  drawWays(view, LEFT, 6)

  const { foot, run, width } = FLIGHT
  const rows = [south, south + WALL, foot, foot + run, north - WALL, north]
  // The flights lean on opposite walls, which leaves the well between LEFT + width and RIGHT -
  // width.
  const columns = [west, LEFT, LEFT + width, RIGHT - width, RIGHT, RIGHT + WALL]
  dimension(view, SIZES, column(west, rows), 24)
  dimension(view, SIZES, row(columns, north), 22)
  // The plan numbers its axes from 1 at x = 0, so "3" holds while CORE.west is two bays.
  axis(view, AXES, '3', [west, south - 0.5], [west, north + 0.65])
}

/** Across a wall that goes on. */
function drawBreak(view: View, y: number): void {
  // Starts and ends 0.12 outside the wall, whose lower face is at `y`.
  const zigzag = outline(0, -0.12, 0, 0.075, -0.04, 0.105, 0.04, 0.145, 0, 0.175, 0, WALL + 0.12)
  view.line(TEXT, ...zigzag.map(([u, v]): Flat => [EAST + u, y + v]))
}
