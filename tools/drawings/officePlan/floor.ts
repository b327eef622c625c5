/*
 * Puts the plan of a floor on a view measured in building metres, from the lowest shape to the
 * highest: room colours, elements, stair signs and names, then axes and sizes. The order of the
 * calls is the stacking, so fills have to come before the lines and words that lie on them. The
 * staircase detail uses the same stair signs at another letter size, hence the parameters for
 * place and size.
 */
import { STAIR_WIDTH, WALL } from '../../buildings/office/core'
import { BAY, BAYS_ACROSS, BAYS_ALONG, CORE, DEPTH, EDGE, LENGTH } from '../../buildings/office/plan'
import { type Flat, outline } from '../../buildings/Solid'
import { arrow, axis, column, dimension, row } from '../annotations'
import type { Element } from '../FloorRecord'
import { fill } from '../rings'
import type { View } from '../Sheet'
import { drawElements, PLAN } from './elements'
import { AXES, SIZES, TEXT } from './inks'
import type { Room } from './rooms'

const AREAS: [name: string, x: number, y: number][] = [
  ['开放办公区', 32.4, 10.6],
  ['休息区', 4.2, 12.9],
  ['电梯厅', 20.5, 6.1],
]

export function drawFloor(view: View, elements: readonly Element[], rooms: readonly Room[]): void {
  for (const { corners, color, object } of rooms)
    fill(view, { layer: '填充', color, weight: 0, object }, [corners])
  drawElements(view, elements, PLAN)
  // The eastern stair has no outer core wall on its western side, so its inner face is measured
  // back from the core's eastern end.
  for (const x of [CORE.west + WALL, CORE.east - STAIR_WIDTH]) drawWays(view, x, 3)
  for (const { name, label, object } of rooms)
    view.text({ ...TEXT, object }, name, label, { size: 4, align: 'centre' })
  for (const [name, x, y] of AREAS) view.text(TEXT, name, [x, y], { size: 5, align: 'centre' })

  const along = Array.from({ length: BAYS_ALONG + 1 }, (_, i) => i * BAY)
  const across = Array.from({ length: BAYS_ACROSS + 1 }, (_, i) => i * BAY)
  for (const [i, x] of along.entries()) axis(view, AXES, `${i + 1}`, [x, -3.9], [x, DEPTH + 1.9])
  // One axis more than there are bays; four letters are enough for three bays across.
  for (const [i, y] of across.entries()) axis(view, AXES, 'ABCD'[i], [-3.9, y], [LENGTH + 1.9, y])
  dimension(view, SIZES, row(along, 0), -20)
  dimension(view, SIZES, row([-EDGE, LENGTH + EDGE], 0), -29, 14)
  dimension(view, SIZES, column(0, across), 20)
  dimension(view, SIZES, column(0, [-EDGE, DEPTH + EDGE]), 29)
}

/**
 * Up to the break in the first flight, and down on the second. `x` is the inner face of the stair's western wall, the
 * size that of the letters.
 */
export function drawWays(view: View, x: number, size: number): void {
  // The same foot as FLIGHT in staircase.ts, so the two change together.
  const foot = CORE.south + 1.6
  for (const y of [foot + 1.45, foot + 1.54]) {
    const zigzag = outline(0, 0, 0.48, 0.21, 0.54, 0.1, 0.62, 0.4, 0.68, 0.29, 1.15, 0.5)
    view.line(TEXT, ...zigzag.map(([u, v]): Flat => [x + u, y + v]))
  }
  // 0.58 from either side wall. There the lower zigzag is 0.25 high and passes at foot + 1.7, so
  // the upward arrow, ending at foot + 1.5, stops 0.2 short of the break.
  for (const [name, across, length] of [
    ['上', 0.58, 1.5],
    ['下', STAIR_WIDTH - WALL - 0.58, 2.7],
  ] as const) {
    const start: Flat = [x + across, foot - 0.2]
    view.circle(TEXT, start, 0.03, true)
    arrow(view, TEXT, start, [start[0], foot + length])
    view.text(TEXT, name, [start[0] - 0.25, start[1]], { size, align: 'centre' })
  }
}
