import { Vector3 } from '../../foundation/three'
import type { JovBufferGeometry } from '../../scene/JovBufferGeometry'

/** The corners of a triangle: vertex numbers of its mesh. */
export interface Corners {
  a: number
  b: number
  c: number
}

/**
 * Which triangles of a mesh lie side by side. Vertices in one place count as one, since sharp corners have a vertex for
 * each face. Made once for a geometry.
 */
export class MeshSides {
  /** Vertex numbers, three a triangle. */
  readonly corners: Int32Array
  /** By vertex, the first vertex in the same place. */
  private readonly places: Int32Array
  /** By the two places of a side: the last corner from which it starts. */
  private readonly sides = new Map<number, number>()
  /** From there to the one before; -1 ends the row. */
  private readonly before: Int32Array

  static of(geometry: JovBufferGeometry): MeshSides {
    const sides = known.get(geometry) ?? new MeshSides(geometry)
    known.set(geometry, sides)
    return sides
  }

  private constructor(private readonly geometry: JovBufferGeometry) {
    this.corners = cornersOf(geometry)
    this.places = placesOf(geometry)
    this.before = new Int32Array(this.corners.length)
    for (let corner = 0; corner < this.corners.length; corner++) {
      const side = this.sideAt(corner)
      this.before[corner] = this.sides.get(side) ?? -1
      this.sides.set(side, corner)
    }
  }

  get triangleCount(): number {
    return this.corners.length / 3
  }

  position(corner: number, out = new Vector3()): Vector3 {
    const { vb, vbstride } = this.geometry
    return out.fromArray(vb, this.corners[corner] * vbstride)
  }

  /** -1 when the mesh has no such triangle. */
  triangleOf({ a, b, c }: Corners): number {
    const { corners } = this
    for (let at = this.sides.get(this.sideOf(a, b)) ?? -1; at >= 0; at = this.before[at]) {
      const first = at - (at % 3)
      const found = corners.subarray(first, first + 3)
      if (found.includes(a) && found.includes(b) && found.includes(c)) return first / 3
    }
    return -1
  }

  /** Calls back for every other triangle at the side that starts from a corner. */
  forEachBeside(corner: number, callback: (triangle: number) => void): void {
    for (let at = this.sides.get(this.sideAt(corner)) ?? -1; at >= 0; at = this.before[at]) {
      if (at !== corner) callback(Math.floor(at / 3))
    }
  }

  private sideAt(corner: number): number {
    return this.sideOf(this.corners[corner], this.corners[nextCorner(corner)])
  }

  private sideOf(start: number, end: number): number {
    const { places } = this
    const low = Math.min(places[start], places[end])
    return low * places.length + Math.max(places[start], places[end])
  }
}

const known = new WeakMap<JovBufferGeometry, MeshSides>()

/** Round the triangle. */
export function nextCorner(corner: number): number {
  return corner % 3 === 2 ? corner - 2 : corner + 1
}

function cornersOf({ ib, offsets }: JovBufferGeometry): Int32Array {
  const ranges = offsets?.length ? offsets : [{ start: 0, count: ib.length, index: 0 }]
  const total = ranges.reduce((sum, { count }) => sum + count - (count % 3), 0)
  const corners = new Int32Array(total)
  let filled = 0
  for (const { start, count, index } of ranges) {
    for (let i = 0; i < count - (count % 3); i++) corners[filled++] = index + ib[start + i]
  }
  return corners
}

/** Finds equal positions by their bits, in a table that is never more than half full. */
function placesOf({ vb, vbstride }: JovBufferGeometry): Int32Array {
  const count = Math.floor(vb.length / vbstride)
  const places = new Int32Array(count)
  const size = 2 ** Math.ceil(Math.log2(2 * count + 1))
  const table = new Int32Array(size).fill(-1)
  const position = new Float32Array(3)
  const bits = new Int32Array(position.buffer)
  for (let vertex = 0; vertex < count; vertex++) {
    const at = vertex * vbstride
    // Added to 0, a negative 0 becomes a positive one.
    for (let axis = 0; axis < 3; axis++) position[axis] = vb[at + axis] + 0
    let slot = mix(mix(mix(0, bits[0]), bits[1]), bits[2]) & (size - 1)
    while (table[slot] >= 0 && !isSame(vb, table[slot] * vbstride, at)) slot = (slot + 1) & (size - 1)
    if (table[slot] < 0) table[slot] = vertex
    places[vertex] = table[slot]
  }
  return places
}

function mix(hash: number, bits: number): number {
  const mixed = Math.imul(hash ^ bits, 0x9e3779b1)
  return mixed ^ (mixed >>> 15)
}

function isSame(vb: Float32Array, one: number, other: number): boolean {
  return vb[one] === vb[other] && vb[one + 1] === vb[other + 1] && vb[one + 2] === vb[other + 2]
}
