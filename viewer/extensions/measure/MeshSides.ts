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
  /** A corner for each side, in the slot that its two places give. -1 in empty ones. */
  private readonly sides: Int32Array
  /** By corner, the next one with the same side; the last leads back to the first. */
  private readonly next: Int32Array

  static of(geometry: JovBufferGeometry): MeshSides {
    const sides = known.get(geometry) ?? new MeshSides(geometry)
    known.set(geometry, sides)
    return sides
  }

  private constructor(private readonly geometry: JovBufferGeometry) {
    this.corners = cornersOf(geometry)
    this.places = placesOf(geometry)
    this.sides = emptyTable(this.corners.length)
    this.next = new Int32Array(this.corners.length)
    for (let corner = 0; corner < this.corners.length; corner++) {
      const slot = this.slotOf(this.corners[corner], this.corners[nextCorner(corner)])
      const known = this.sides[slot]
      if (known < 0) {
        this.sides[slot] = this.next[corner] = corner
      } else {
        this.next[corner] = this.next[known]
        this.next[known] = corner
      }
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
    const { corners, next } = this
    const start = this.sides[this.slotOf(a, b)]
    if (start < 0) return -1
    let at = start
    do {
      const first = at - (at % 3)
      const found = corners.subarray(first, first + 3)
      if (found.includes(a) && found.includes(b) && found.includes(c)) return first / 3
      at = next[at]
    } while (at !== start)
    return -1
  }

  /** The next corner from which a side between the same places starts. The last one leads back to the first. */
  beside(corner: number): number {
    return this.next[corner]
  }

  /** Where the side between two vertices is, or would be. */
  private slotOf(start: number, end: number): number {
    const { corners, places, sides } = this
    const low = Math.min(places[start], places[end])
    const high = Math.max(places[start], places[end])
    let slot = mix(mix(0, low), high) & (sides.length - 1)
    for (;;) {
      const corner = sides[slot]
      if (corner < 0) return slot
      const from = places[corners[corner]]
      const to = places[corners[nextCorner(corner)]]
      if (Math.min(from, to) === low && Math.max(from, to) === high) return slot
      slot = (slot + 1) & (sides.length - 1)
    }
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

/** Slots for so many things, a power of two. Half of them stay empty, so that the next free one is never far. */
function emptyTable(count: number): Int32Array {
  return new Int32Array(2 ** Math.ceil(Math.log2(2 * count + 1))).fill(-1)
}

/** Finds equal positions by their bits. */
function placesOf({ vb, vbstride }: JovBufferGeometry): Int32Array {
  const count = Math.floor(vb.length / vbstride)
  const places = new Int32Array(count)
  const table = emptyTable(count)
  const position = new Float32Array(3)
  const bits = new Int32Array(position.buffer)
  for (let vertex = 0; vertex < count; vertex++) {
    const at = vertex * vbstride
    // Added to 0, a negative 0 becomes a positive one.
    for (let axis = 0; axis < 3; axis++) position[axis] = vb[at + axis] + 0
    let slot = mix(mix(mix(0, bits[0]), bits[1]), bits[2]) & (table.length - 1)
    while (table[slot] >= 0 && !isSame(vb, table[slot] * vbstride, at)) slot = (slot + 1) & (table.length - 1)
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
