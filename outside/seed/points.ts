/** Metres: x to the right, y away from the viewer, z up. */
export type Point = readonly [x: number, y: number, z: number]

export const dot = (a: Point, b: Point) => a[0] * b[0] + a[1] * b[1] + a[2] * b[2]

export const plus = (a: Point, b: Point, times = 1): Point => [
  a[0] + b[0] * times,
  a[1] + b[1] * times,
  a[2] + b[2] * times,
]

export const minus = (a: Point, b: Point) => plus(a, b, -1)

export const cross = (a: Point, b: Point): Point => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
]

export const unit = (a: Point): Point => plus([0, 0, 0], a, 1 / Math.hypot(...a))

/** Turns places that are told from a body's own corner into places on the site. */
export const turnedAt = ([x, y, z]: Point, turn: number) => {
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
  return (along: number, aside: number, up: number): Point => [
    x + along * cos - aside * sin,
    y + along * sin + aside * cos,
    z + up,
  ]
}
