import type { Piece } from '../buildings/Building'
import type { Flat } from '../buildings/Solid'
import { isLineSet } from '../modelFiles/meshes'
import { combine, matrixOf, type Point, type Transform } from '../modelFiles/transforms'
import { meshOf } from './FloorRecord'

/** Outlines run counter-clockwise, the holes in them clockwise. */
export type Ring = Flat[]

/** The rings that a solid shows where it is cut at a height. `stand` is where its element stands. */
export function cutAt(height: number, piece: Piece, stand: Transform): Ring[] {
  const mesh = meshOf(piece)
  if (isLineSet(mesh)) return []
  const transform = combine(stand, piece.place ?? {})
  const m = matrixOf(transform)
  const isMirrored = m[0] * m[4] - m[1] * m[3] < 0
  const points = placed(mesh.positions, transform)

  const edges = new Map<string, Flat[]>()
  for (let i = 0; i < mesh.indices.length; i += 3) {
    const corners = [0, 1, 2].map((corner) => points[mesh.indices[i + corner]])
    // What lies just at the height counts as below, so that every ring closes.
    const isAbove = corners.map(([, , z]) => z > height)
    const count = isAbove.filter(Boolean).length
    if (count % 3 === 0) continue
    const alone = isAbove.indexOf(count === 1)
    const [a, b, c] = [0, 1, 2].map((step) => corners[(alone + step) % 3])
    const ends = [crossing(a, b, height), crossing(a, c, height)]
    if ((count === 1) === isMirrored) ends.reverse()
    const [from, to] = ends
    if (keyOf(from) === keyOf(to)) continue
    const others = edges.get(keyOf(from))
    if (others) others.push(to)
    else edges.set(keyOf(from), [to])
  }
  return chain(edges).map(withoutStraightCorners)
}

/** Follows edges from end to end until they close. */
function chain(edges: Map<string, Flat[]>): Ring[] {
  const rings: Ring[] = []
  for (const start of edges.keys()) {
    for (let next = edges.get(start)?.pop(); next; next = edges.get(start)?.pop()) {
      const ring: Ring = []
      while (next) {
        ring.push(next)
        next = keyOf(next) === start ? undefined : edges.get(keyOf(next))?.pop()
      }
      rings.push(ring)
    }
  }
  return rings
}

function withoutStraightCorners(ring: Ring): Ring {
  return ring.filter((corner, i) => {
    const before = ring[(i || ring.length) - 1]
    const after = ring[(i + 1) % ring.length]
    const [u, v] = [minus(corner, before), minus(after, corner)]
    return Math.abs(u[0] * v[1] - u[1] * v[0]) > 1e-6
  })
}

/** Where the line between two points has the height. The same in both directions, to the last bit. */
function crossing(a: Point, b: Point, height: number): Flat {
  const [low, high] = a[2] < b[2] ? [a, b] : [b, a]
  const share = (height - low[2]) / (high[2] - low[2])
  return [low[0] + share * (high[0] - low[0]), low[1] + share * (high[1] - low[1])]
}

/** Vertices given as x, y, z, x and so on, where they come to stand. */
export function placed(positions: ArrayLike<number>, transform: Transform): Point[] {
  const m = matrixOf(transform)
  const [ox, oy, oz] = transform.at ?? [0, 0, 0]
  return Array.from({ length: positions.length / 3 }, (_, i) => {
    const [x, y, z] = [positions[3 * i], positions[3 * i + 1], positions[3 * i + 2]]
    return [
      ox + m[0] * x + m[3] * y + m[6] * z,
      oy + m[1] * x + m[4] * y + m[7] * z,
      oz + m[2] * x + m[5] * y + m[8] * z,
    ]
  })
}

/** Tenths of a millimetre. */
function keyOf([x, y]: Flat): string {
  return `${Math.round(x * 1e4)} ${Math.round(y * 1e4)}`
}

function minus(a: Flat, b: Flat): Flat {
  return [a[0] - b[0], a[1] - b[1]]
}
