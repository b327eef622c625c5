/*
 * Turns a triangle index into a line index and keeps the result in a weak map, so that an entry
 * lasts no longer than its source geometry.
 */
import { JovBufferGeometry } from '../../scene/JovBufferGeometry'

const known = new WeakMap<JovBufferGeometry, JovBufferGeometry>()

/** The edges of a geometry's triangles as lines over the same vertices; made once. */
export function edgesOf(geometry: JovBufferGeometry): JovBufferGeometry {
  if (geometry.isLines) return geometry
  const old = known.get(geometry)
  if (old) return old
  const { vb, vbstride, attributes, attributesKeys, streamingDraw, ib } = geometry
  const edges = new JovBufferGeometry()
  Object.assign(edges, { vb, vbstride, attributes, attributesKeys, streamingDraw, isLines: true })
  edges.ib = new (ib.BYTES_PER_ELEMENT === 4 ? Uint32Array : Uint16Array)(ib.length * 2)
  for (let i = 0; i + 2 < ib.length; i += 3) {
    const [a, b, c] = ib.subarray(i, i + 3)
    edges.ib.set([a, b, b, c, c, a], i * 2)
  }
  edges.offsets =
    geometry.offsets?.map(({ start, count, index }) => ({ start: start * 2, count: count * 2, index })) ??
    null
  known.set(geometry, edges)
  return edges
}

/** The edges that were made, if any. */
export function madeEdges(geometry: JovBufferGeometry): JovBufferGeometry | undefined {
  return known.get(geometry)
}
