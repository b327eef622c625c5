import { ShapeUtils, Vector2 } from 'three'
import type { TriangleMesh } from '../modelFiles/meshes'
import type { Point } from '../modelFiles/transforms'

export type Flat = readonly [number, number]
/** The plane that an outline is drawn in; it is then drawn out along the third axis. */
export type Plane = 'xy' | 'xz' | 'yz'

const LIFT: Record<Plane, (a: number, b: number, depth: number) => Point> = {
  xy: (a, b, depth) => [a, b, depth],
  xz: (a, b, depth) => [a, depth, b],
  yz: (a, b, depth) => [depth, a, b],
}

/**
 * A mesh put together from simple bodies, in metres with z up. Texture coordinates are metres too, so every
 * material keeps its scale; on walls v runs upwards.
 */
export class Solid {
  private readonly positions: number[] = []
  private readonly normals: number[] = []
  private readonly coordinates: number[] = []
  private readonly indices: number[] = []

  /** A flat convex face that looks to the given side, whichever way its corners run. */
  face(corners: readonly Point[], outward: Point): this {
    const normal = unit(outward)
    const first = this.addVertices(corners, () => normal)
    for (let i = 2; i < corners.length; i++) this.triangle(first, first + i - 1, first + i, outward)
    return this
  }

  box(from: Point, to: Point): this {
    const [x0, y0, z0] = from
    const [x1, y1, z1] = to
    return this.extrude(
      'xy',
      [
        [x0, y0],
        [x1, y0],
        [x1, y1],
        [x0, y1],
      ],
      [z0, z1],
    )
  }

  /** A box with softened edges, as cushions and cars have them. */
  softBox(from: Point, to: Point, radius: number): this {
    const centre = from.map((value, axis) => (value + to[axis]) / 2)
    const vertex = new Map<string, number>()
    const signs = [-1, 1]
    const corners = signs.flatMap((x) => signs.flatMap((y) => signs.map((z) => [x, y, z])))
    for (const corner of corners) {
      for (const axis of [0, 1, 2]) {
        const at = corner.map((sign, i) => (sign < 0 ? from[i] : to[i]) - (i === axis ? 0 : sign * radius))
        const normal = corner.map((sign, i) => (i === axis ? sign : 0))
        vertex.set(
          `${axis}:${corner}`,
          this.addVertices([at as unknown as Point], () => normal as unknown as Point),
        )
      }
    }
    const fill = (...keys: string[]) => {
      const [a, b, c, d] = keys.map((key) => vertex.get(key) as number)
      const outward = this.pointAt(a).map((value, axis) => value - centre[axis]) as unknown as Point
      this.triangle(a, b, c, outward)
      if (d !== undefined) this.triangle(a, c, d, outward)
    }
    for (const axis of [0, 1, 2]) {
      const [u, v] = [(axis + 1) % 3, (axis + 2) % 3]
      const corner = (w: number, s: number, t: number) => {
        const sign = [0, 0, 0]
        sign[axis] = w
        sign[u] = s
        sign[v] = t
        return sign
      }
      for (const s of signs) {
        fill(
          ...[corner(s, -1, -1), corner(s, 1, -1), corner(s, 1, 1), corner(s, -1, 1)].map(
            (c) => `${axis}:${c}`,
          ),
        )
        // The edge strips that run along this axis.
        for (const t of signs) {
          const [near, far] = [corner(-1, s, t), corner(1, s, t)]
          fill(`${u}:${near}`, `${u}:${far}`, `${v}:${far}`, `${v}:${near}`)
        }
      }
    }
    for (const corner of corners) fill(...[0, 1, 2].map((axis) => `${axis}:${corner}`))
    return this
  }

  /** A flat face with holes in it, which looks up or down the third axis. */
  sheet(
    plane: Plane,
    outline: readonly Flat[],
    depth: number,
    side: 1 | -1,
    holes: readonly (readonly Flat[])[] = [],
  ): this {
    const lift = LIFT[plane]
    const [contour, ...inner] = [outline, ...holes].map((ring) => ring.map(([a, b]) => new Vector2(a, b)))
    const outward = lift(0, 0, side)
    const first = this.addVertices(
      [contour, ...inner].flat().map(({ x, y }) => lift(x, y, depth)),
      () => outward,
    )
    for (const [a, b, c] of ShapeUtils.triangulateShape(contour, inner)) {
      this.triangle(first + a, first + b, first + c, outward)
    }
    return this
  }

  /** Draws an outline out along the third axis. Holes go right through. */
  extrude(
    plane: Plane,
    outline: readonly Flat[],
    [from, to]: Flat,
    holes: readonly (readonly Flat[])[] = [],
  ): this {
    const lift = LIFT[plane]
    const rings = [outline, ...holes]
    this.sheet(plane, outline, from, -1, holes).sheet(plane, outline, to, 1, holes)
    rings.forEach((ring, number) => {
      const side = areaOf(ring) > 0 === (number === 0) ? 1 : -1
      ring.forEach(([a, b], i) => {
        const [c, d] = ring[(i + 1) % ring.length]
        const corner = [lift(a, b, from), lift(c, d, from), lift(c, d, to), lift(a, b, to)]
        this.face(corner, lift(side * (d - b), side * (a - c), 0))
      })
    })
    return this
  }

  /**
   * Turns a profile of (radius, height) about an upright axis through `at`. The profile runs upwards on the
   * outside. Corners of the profile stay sharp unless it is smooth.
   */
  revolve(profile: readonly Flat[], { at = [0, 0, 0] as Point, sides = 16, smooth = false } = {}): this {
    const slopes = profile.slice(1).map(([r, z], i) => unit([z - profile[i][1], profile[i][0] - r, 0]))
    const slopeAt = (i: number) => {
      const [a, b] = [slopes[Math.max(i - 1, 0)], slopes[Math.min(i, slopes.length - 1)]]
      return unit([a[0] + b[0], a[1] + b[1], 0])
    }
    const circle = around(sides)
    const ring = ([radius, z]: Flat, [out, up]: Point) =>
      this.addVertices(
        circle.map(([x, y]) => [at[0] + radius * x, at[1] + radius * y, at[2] + z]),
        (i) => [out * circle[i][0], out * circle[i][1], up],
        Math.abs(up) > 0.99 ? undefined : (i) => [((2 * Math.PI * i) / sides) * Math.max(radius, 0.1), z],
      )
    let last = smooth ? ring(profile[0], slopeAt(0)) : 0
    for (let i = 1; i < profile.length; i++) {
      const low = smooth ? last : ring(profile[i - 1], slopes[i - 1])
      const high = ring(profile[i], smooth ? slopeAt(i) : slopes[i - 1])
      for (let side = 0; side < sides; side++) {
        if (profile[i - 1][0] > 0) this.indices.push(low + side, low + side + 1, high + side + 1)
        if (profile[i][0] > 0) this.indices.push(low + side, high + side + 1, high + side)
      }
      last = high
    }
    return this
  }

  cylinder(at: Point, radius: number, height: number, sides = 16): this {
    return this.revolve(
      [
        [0, 0],
        [radius, 0],
        [radius, height],
        [0, height],
      ],
      { at, sides },
    )
  }

  ball(centre: Point, radius: number, sides = 12): this {
    const steps = Math.ceil(sides / 2)
    const profile = Array.from({ length: steps + 1 }, (_, i): Flat => {
      const angle = (Math.PI * i) / steps
      return [i % steps === 0 ? 0 : radius * Math.sin(angle), -radius * Math.cos(angle)]
    })
    return this.revolve(profile, { at: centre, sides, smooth: true })
  }

  /** A round bar through the given points. */
  rod(path: readonly Point[], radius: number, sides = 8): this {
    for (let i = 1; i < path.length; i++) {
      const along = unit(minus(path[i], path[i - 1]))
      const right = unit(Math.abs(along[2]) > 0.9 ? cross(along, [1, 0, 0]) : cross(along, [0, 0, 1]))
      const up = cross(right, along)
      const normals = around(sides).map(([x, y]) => plus(scaled(right, x), scaled(up, y)))
      const [near, far] = [path[i - 1], path[i]].map((end) => {
        const corners = normals.map((normal) => plus(end, scaled(normal, radius)))
        return { corners, first: this.addVertices(corners, (side) => normals[side]) }
      })
      for (let side = 0; side < sides; side++) {
        const [a, b] = [near.first + side, far.first + side]
        this.triangle(a, a + 1, b + 1, normals[side])
        this.triangle(a, b + 1, b, normals[side])
      }
      this.face(near.corners.slice(1), scaled(along, -1))
      this.face(far.corners.slice(1), along)
    }
    return this
  }

  /** Takes in a copy of another solid, first turned about its upright axis by an angle in radians. */
  add(other: Solid, at: Point = [0, 0, 0], angle = 0): this {
    const first = this.positions.length / 3
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    for (let i = 0; i < other.positions.length; i += 3) {
      const [x, y, z] = other.positions.slice(i, i + 3)
      const [nx, ny, nz] = other.normals.slice(i, i + 3)
      this.positions.push(at[0] + cos * x - sin * y, at[1] + sin * x + cos * y, at[2] + z)
      this.normals.push(cos * nx - sin * ny, sin * nx + cos * ny, nz)
    }
    for (const value of other.coordinates) this.coordinates.push(value)
    for (const index of other.indices) this.indices.push(first + index)
    return this
  }

  /** Moves every vertex; the normals stay as they are. */
  bend(change: (point: Point) => Point): this {
    for (let i = 0; i < this.positions.length; i += 3) {
      const point = change(this.pointAt(i / 3))
      for (let axis = 0; axis < 3; axis++) this.positions[i + axis] = point[axis]
    }
    return this
  }

  /** Shades many bodies like one round one, by turning the normals away from its centre. */
  shadeAround(centre: Point, share: number): this {
    for (let i = 0; i < this.positions.length; i += 3) {
      const away = unit(minus(this.pointAt(i / 3), centre))
      const own = this.normals.slice(i, i + 3).map((value, axis) => value * (1 - share) + away[axis] * share)
      unit([own[0], own[1], own[2]]).forEach((value, axis) => {
        this.normals[i + axis] = value
      })
    }
    return this
  }

  mesh(): TriangleMesh {
    const { positions, normals, indices, coordinates } = this
    return { positions, normals, indices, uvs: [{ coordinates }] }
  }

  private pointAt(vertex: number): Point {
    const [x, y, z] = this.positions.slice(3 * vertex, 3 * vertex + 3)
    return [x, y, z]
  }

  private addVertices(
    points: readonly Point[],
    normalOf: (index: number) => Point,
    coordinatesOf = (index: number): Flat => metresOn(normalOf(index), points[index]),
  ): number {
    const first = this.positions.length / 3
    points.forEach((point, i) => {
      this.positions.push(...point)
      this.normals.push(...normalOf(i))
      this.coordinates.push(...coordinatesOf(i))
    })
    return first
  }

  private triangle(a: number, b: number, c: number, outward: Point): void {
    const [p, q, r] = [a, b, c].map((vertex) => this.pointAt(vertex))
    const normal = cross(minus(q, p), minus(r, p))
    if (dot(normal, normal) < 1e-20) return
    if (dot(normal, outward) < 0) this.indices.push(a, c, b)
    else this.indices.push(a, b, c)
  }
}

/** Points on the unit circle, the last the same as the first. */
function around(sides: number): Flat[] {
  return Array.from({ length: sides + 1 }, (_, i) => {
    const angle = (2 * Math.PI * (i % sides)) / sides
    return [Math.cos(angle), Math.sin(angle)]
  })
}

/** Place of a point on a surface: metres to the side and metres up the slope. */
function metresOn(normal: Point, point: Point): Flat {
  if (Math.abs(normal[2]) > 0.99) return [point[0], point[1]]
  const side = unit([-normal[1], normal[0], 0])
  return [dot(point, side), dot(point, cross(normal, side))]
}

function areaOf(ring: readonly Flat[]): number {
  return ring.reduce((sum, [x, y], i) => {
    const [nextX, nextY] = ring[(i + 1) % ring.length]
    return sum + x * nextY - nextX * y
  }, 0)
}

function plus(a: Point, b: Point): Point {
  return [a[0] + b[0], a[1] + b[1], a[2] + b[2]]
}

function minus(a: Point, b: Point): Point {
  return [a[0] - b[0], a[1] - b[1], a[2] - b[2]]
}

function scaled(a: Point, factor: number): Point {
  return [a[0] * factor, a[1] * factor, a[2] * factor]
}

function dot(a: Point, b: Point): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
}

function cross(a: Point, b: Point): Point {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]
}

function unit(a: Point): Point {
  const length = Math.hypot(...a)
  return length > 0 ? [a[0] / length, a[1] / length, a[2] / length] : [0, 0, 1]
}

/** Corners as x, y, x, y and so on. */
export function outline(...numbers: number[]): Flat[] {
  return Array.from({ length: numbers.length / 2 }, (_, i) => [numbers[2 * i], numbers[2 * i + 1]])
}

/** Points as x, y, z, x, y, z and so on. */
export function path(...numbers: number[]): Point[] {
  return Array.from({ length: numbers.length / 3 }, (_, i) => [
    numbers[3 * i],
    numbers[3 * i + 1],
    numbers[3 * i + 2],
  ])
}
