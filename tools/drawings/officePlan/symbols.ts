import { rectangle } from '../../buildings/elements/walls'
import type { Flat } from '../../buildings/Solid'
import { boxOf, type Element, meshOf, onFloor } from '../FloorRecord'
import type { Ink, View } from '../Sheet'

/** What a plan shows by a sign and not by its outline. */

/** An open leaf and the way it takes. Doors open towards their own y, about the end that stands at the origin. */
export function drawDoor(view: View, ink: Ink, element: Element): void {
  const [x0, , , x1, y1] = boxOf(element.pieces)
  const [width, side] = x1 > -x0 ? [x1, 1] : [-x0, -1]
  drawRectangle(view, ink, element, [0, y1], [side * 0.04, y1 + width])
  // A quarter turn that begins between -180 and 180 degrees.
  const turn = element.angle + (side > 0 ? 0 : Math.PI / 2)
  const start = Math.atan2(Math.sin(turn), Math.cos(turn))
  view.arc({ ...ink, weight: 0.13 }, onFloor(element, [0, y1]), width, start, start + Math.PI / 2)
}

/** The cabin behind the doors, crossed out. */
export function drawLift(view: View, ink: Ink, element: Element): void {
  drawBox(view, ink, element)
  const [left, right, front, back] = [-0.95, 0.95, 0.35, 1.95]
  drawRectangle(view, ink, element, [left, front], [right, back])
  const cross: Ink = { ...ink, weight: 0.13 }
  view.line(cross, onFloor(element, [left, front]), onFloor(element, [right, back]))
  view.line(cross, onFloor(element, [left, back]), onFloor(element, [right, front]))
}

export function drawOval(view: View, ink: Ink, element: Element): void {
  const [, , , x, y] = boxOf(element.pieces)
  view.ellipse(ink, element.at, [x, y], element.angle)
}

export function drawPlant(view: View, ink: Ink, element: Element): void {
  const [, , , x] = boxOf(element.pieces)
  view.circle(ink, element.at, x)
  view.circle(ink, element.at, 0.4 * x)
  for (let i = 0; i < 8; i++) {
    const [cos, sin] = [Math.cos((i * Math.PI) / 4), Math.sin((i * Math.PI) / 4)]
    view.line(ink, ...[0.4, 0.85].map((share) => onFloor(element, [share * x * cos, share * x * sin])))
  }
}

/** The outermost lines of what is straight, whatever is in it. */
export function drawBox(view: View, ink: Ink, element: Element): void {
  const [x0, y0, , x1, y1] = boxOf(element.pieces)
  drawRectangle(view, ink, element, [x0, y0], [x1, y1])
}

/** A line for the edge of each step of a flight that climbs towards its own y. */
export function drawSteps(view: View, ink: Ink, element: Element): void {
  const [x0, , , x1] = boxOf(element.pieces)
  const { positions } = meshOf(element.pieces[0])
  const edges = new Set(Array.from(positions).filter((_, i) => i % 3 === 1))
  for (const y of edges) view.line(ink, onFloor(element, [x0, y]), onFloor(element, [x1, y]))
}

function drawRectangle(view: View, ink: Ink, element: Element, [x0, y0]: Flat, [x1, y1]: Flat): void {
  const corners = rectangle(x0, y0, x1 - x0, y1 - y0).map((corner) => onFloor(element, corner))
  view.ring(ink, corners)
}
