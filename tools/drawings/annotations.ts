import type { Flat } from '../buildings/Solid'
import type { Ink, View } from './Sheet'

/** What is written around a plan. All lengths are in millimetres of paper. */

const SIZE = 3.5
/** Half the stroke that marks the end of a dimension. */
const TICK = 1
const [DASH, GAP, POINT] = [11, 1.2, 0.6]

/**
 * Measures from place to place, on a line so far to the left of the way from the first to the last. The numbers stand
 * over the middle of their part, or so far beside it.
 */
export function dimension(view: View, ink: Ink, places: readonly Flat[], away: number, aside = 0): void {
  const paper = view.onPaper
  const ends = places.map((place) => view.place(place))
  const last = ends[ends.length - 1]
  const beside = pointer(ends[0], last)
  const length = distance(ends[0], last)
  const angle = Math.atan2(last[1] - ends[0][1], last[0] - ends[0][0])
  // Legible from below or from the right: anything from just above -90 degrees to 90.
  const isUpright = angle > -1.57 && angle < 1.58
  const turn = isUpright ? angle : angle + Math.PI
  const side = Math.sign(away)

  paper.line(ink, beside(-2, away), beside(length + 2, away))
  let from = 0
  places.forEach((place, i) => {
    const to = distance(ends[0], ends[i])
    paper.line(ink, beside(to, away - side * 5), beside(to, away + side * 2))
    paper.line({ ...ink, weight: 0.5 }, beside(to - TICK, away - TICK), beside(to + TICK, away + TICK))
    if (i === 0) return
    const metres = distance(places[i - 1], place)
    const middle = beside((from + to) / 2 + aside, away + (isUpright ? 0.9 : -0.9))
    paper.text(ink, `${Math.round(metres * 1000)}`, middle, { size: SIZE, align: 'middle', turn })
    from = to
  })
}

/** Places side by side. */
export function row(xs: readonly number[], y: number): Flat[] {
  return xs.map((x) => [x, y])
}

/** Places one above the other. */
export function column(x: number, ys: readonly number[]): Flat[] {
  return ys.map((y) => [x, y])
}

/** A dash-dotted line with its number in a ring at both ends. */
export function axis(view: View, ink: Ink, number: string, from: Flat, to: Flat): void {
  const paper = view.onPaper
  const [start, end] = [view.place(from), view.place(to)]
  const length = distance(start, end)
  const beside = pointer(start, end)
  for (let at = 0; at < length; at += DASH + POINT + 2 * GAP) {
    paper.line(ink, beside(at, 0), beside(Math.min(at + DASH, length), 0))
    const point = at + DASH + GAP
    if (point + POINT < length) paper.line(ink, beside(point, 0), beside(point + POINT, 0))
  }
  for (const centre of [beside(-4, 0), beside(length + 4, 0)]) {
    paper.circle({ ...ink, weight: 0.25 }, centre, 4)
    paper.text(ink, number, centre, { size: 5, align: 'centre' })
  }
}

/** A name with its scale behind it, on a thick line and a thin one. */
export function title(paper: View, ink: Ink, name: string, scale: string, [x, y]: Flat): void {
  const half = name.length * 4
  paper.text(ink, name, [x - 4, y], { size: 8, align: 'middle' })
  paper.text(ink, scale, [x + half, y], { size: 5 })
  paper.line({ ...ink, weight: 0.7 }, [x - half - 5, y - 2.5], [x + half - 2, y - 2.5])
  paper.line({ ...ink, weight: 0.18 }, [x - half - 5, y - 3.7], [x + half - 2, y - 3.7])
}

/** A line that ends in a filled head. */
export function arrow(view: View, ink: Ink, ...places: Flat[]): void {
  const paper = view.onPaper
  const [before, tip] = places.slice(-2).map((place) => view.place(place))
  const beside = pointer(tip, before)
  view.line(ink, ...places)
  paper.area(ink, [tip, beside(3, -0.6), beside(3, 0.6)], [0, 1, 2])
}

/** Finds places by how far they lie along the way from one to another, and how far to its left. */
function pointer([x, y]: Flat, to: Flat): (along: number, left: number) => Flat {
  const length = distance([x, y], to)
  const [ux, uy] = [(to[0] - x) / length, (to[1] - y) / length]
  return (along, left) => [x + along * ux - left * uy, y + along * uy + left * ux]
}

function distance([x0, y0]: Flat, [x1, y1]: Flat): number {
  return Math.hypot(x1 - x0, y1 - y0)
}
