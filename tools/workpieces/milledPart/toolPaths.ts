import type { Flat } from '../../buildings/Solid'
import type { Point } from '../../modelFiles/transforms'
import type { Piece } from '../Workpiece'
import { lines, roundedRectangle } from './outlines'
import { BOLT_PLACES, BOSS, PLATE, POCKET } from './plate'

const CUT = { color: [0.05, 0.35, 0.85] } as const
/** Through the air. */
const RAPID = { color: [0.95, 0.6, 0.05] } as const
/** No clamp reaches up to here. */
const SAFE_HEIGHT = 45
const PLUNGE = 3
const TURNS = 5

/** A tool's way. It flies from one cut to the next and enters each from above. */
export interface ToolPath {
  start: Point
  pieces: Piece[]
}

/** Back and forth over the whole plate. */
export function facing(radius: number): ToolPath {
  const end = PLATE.width / 2 + radius + 5
  const way = [-1, 0, 1].flatMap((row, i): Point[] => {
    const side = i % 2 === 0 ? 1 : -1
    const y = row * 1.4 * radius
    return [
      [-side * end, y, PLATE.height],
      [side * end, y, PLATE.height],
    ]
  })
  return toolPath([way])
}

/** Layer by layer, in a spiral that begins round and ends as the pocket's wall. */
export function clearing(radius: number): ToolPath {
  const outer = withShortEdges(roundedRectangle(POCKET.width, POCKET.depth, POCKET.corner, -radius))
  const layer = (height: number, from: number) =>
    Array.from({ length: outer.length * (TURNS + 1) + 1 }, (_, i): Point => {
      const [x, y] = outer[i % outer.length]
      const share = Math.min(i / (outer.length * TURNS), 1)
      const inner = from / Math.hypot(x, y)
      const scale = inner + (1 - inner) * share
      return [x * scale, y * scale, height]
    })
  return toolPath([layer(BOSS.height, 0), layer(POCKET.floor, BOSS.radius + radius)])
}

/** Right through the plate, hole by hole. */
export function drilling(): ToolPath {
  return toolPath(
    BOLT_PLACES.map(([x, y]): Point[] => [
      [x, y, PLATE.height],
      [x, y, -PLUNGE],
    ]),
  )
}

function toolPath(cuts: Point[][]): ToolPath {
  const entered = cuts.map(([first, ...others]) => [raised(first, first[2] + PLUNGE), first, ...others])
  const flights = entered.map((cut, i): Point[] => {
    const last = entered[i - 1]?.at(-1)
    const above = raised(cut[0], SAFE_HEIGHT)
    return last ? [last, raised(last, SAFE_HEIGHT), above, cut[0]] : [above, cut[0]]
  })
  return {
    start: cuts[0][0],
    pieces: [
      { material: CUT, solid: lines(entered) },
      { material: RAPID, solid: lines(flights) },
    ],
  }
}

function raised([x, y]: Point, height: number): Point {
  return [x, y, height]
}

/** The same ring with more corners, so that it can be drawn in towards a circle. */
function withShortEdges(ring: readonly Flat[]): Flat[] {
  return ring.flatMap(([x, y], i) => {
    const [nextX, nextY] = ring[(i + 1) % ring.length]
    const pieces = Math.max(Math.ceil(Math.hypot(nextX - x, nextY - y) / 3), 1)
    return Array.from({ length: pieces }, (_, piece): Flat => {
      const share = piece / pieces
      return [x + (nextX - x) * share, y + (nextY - y) * share]
    })
  })
}
