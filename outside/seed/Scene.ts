import { cross, dot, minus, type Point, plus, unit } from './points'

/** 0 to 1 each. */
export type Color = readonly [red: number, green: number, blue: number]

export interface Face {
  corners: Point[]
  /** Points out of the body. */
  normal: Point
  color: Color
}

/** Boxes and bars: enough for a building site. */
export class Scene {
  readonly faces: Face[] = []

  /** A box by its lowest corner, turned about it by `turn` radians. */
  box(corner: Point, [width, depth, height]: Point, color: Color, turn = 0): this {
    const [cos, sin] = [Math.cos(turn), Math.sin(turn)]
    return this.body(
      corner,
      [width * cos, width * sin, 0],
      [-depth * sin, depth * cos, 0],
      [0, 0, height],
      color,
    )
  }

  /** A bar with a square section. */
  bar(from: Point, to: Point, thickness: number, color: Color): this {
    const along = minus(to, from)
    const isSteep = Math.abs(along[2]) > Math.hypot(along[0], along[1])
    const aside = plus([0, 0, 0], unit(cross(along, isSteep ? [1, 0, 0] : [0, 0, 1])), thickness)
    const across = plus([0, 0, 0], unit(cross(along, aside)), thickness)
    return this.body(plus(plus(from, aside, -0.5), across, -0.5), along, aside, across, color)
  }

  private body(corner: Point, ...[a, b, c, color]: [Point, Point, Point, Color]): this {
    for (const [u, v, w] of [
      [a, b, c],
      [b, c, a],
      [c, a, b],
    ]) {
      const normal = unit(cross(u, v))
      const out = Math.sign(dot(normal, w))
      for (const side of [0, 1]) {
        const start = plus(corner, w, side)
        const corners = [start, plus(start, u), plus(plus(start, u), v), plus(start, v)]
        this.faces.push({ corners, normal: plus([0, 0, 0], normal, side ? out : -out), color })
      }
    }
    return this
  }
}
