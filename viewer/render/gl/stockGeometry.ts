/*
 * Converts a geometry of the 3D library into one interleaved float buffer with one index, and
 * keeps the result for as long as the source stays the same. A call compares the attributes, their
 * versions and the draw range with those noted at the last conversion. On a difference it disposes
 * the old result and converts again.
 */
import type { BufferAttribute, BufferGeometry, InterleavedBufferAttribute } from '../../foundation/three'
import { JovBufferGeometry } from '../../scene/JovBufferGeometry'

type Attribute = BufferAttribute | InterleavedBufferAttribute

interface Adapted {
  geometry: JovBufferGeometry
  /** What it was made from: attributes with their versions. */
  parts: Map<Attribute, number>
  start: number
  count: number
}

/**
 * Weak keys: an entry doesn't keep its source alive.
 */
const known = new WeakMap<BufferGeometry, Adapted>()

/** The 3D library's shapes in the form in which models come: one interleaved buffer and one index. */
export function adaptGeometry(source: BufferGeometry): JovBufferGeometry {
  const old = known.get(source)
  if (old && isCurrent(old, source)) return old.geometry
  // The listener is added at the first conversion only. It looks the entry up when it fires, so it
  // frees the newest result.
  if (old) old.geometry.dispose()
  else source.addEventListener('dispose', () => known.get(source)?.geometry.dispose())
  const { start, count } = source.drawRange
  const parts = new Map(partsOf(source).map((part) => [part, versionOf(part)]))
  const geometry = interleave(source)
  known.set(source, { geometry, parts, start, count })
  return geometry
}

function isCurrent({ parts, start, count }: Adapted, source: BufferGeometry): boolean {
  if (start !== source.drawRange.start || count !== source.drawRange.count) return false
  const now = partsOf(source)
  // A replaced attribute isn't in the map, so its lookup gives undefined and never equals a
  // version.
  return now.length === parts.size && now.every((part) => parts.get(part) === versionOf(part))
}

function partsOf({ attributes, index }: BufferGeometry): Attribute[] {
  return index ? [...Object.values(attributes), index] : Object.values(attributes)
}

function versionOf(part: Attribute): number {
  // Interleaved attributes have their version on the buffer that they share.
  return 'data' in part ? part.data.version : part.version
}

function interleave(source: BufferGeometry): JovBufferGeometry {
  const geometry = new JovBufferGeometry()
  const attributes = Object.entries(source.attributes)
  const vertexCount = source.attributes.position?.count ?? 0
  const stride = attributes.reduce((sum, [, { itemSize }]) => sum + itemSize, 0)
  geometry.vb = new Float32Array(vertexCount * stride)
  geometry.vbstride = stride
  let itemOffset = 0
  for (const [name, attribute] of attributes) {
    const { itemSize } = attribute
    geometry.attributes[name] = { itemSize, itemOffset, bytesPerItem: 4, normalize: false, isPattern: false }
    for (let i = 0; i < vertexCount; i++) {
      for (let part = 0; part < itemSize; part++) {
        // Offsets count floats. With position 3, normal 3 and uv 2 the stride is 8, and the uv of
        // vertex 2 begins at 2 * 8 + 6 = 22.
        geometry.vb[i * stride + itemOffset + part] = attribute.getComponent(i, part)
      }
    }
    itemOffset += itemSize
  }
  geometry.attributesKeys = Object.keys(geometry.attributes)

  const { index, drawRange } = source
  const indices = Array.from({ length: index?.count ?? vertexCount }, (_, i) => index?.getX(i) ?? i)
  // With 65535 vertices the highest index is 65534. Index 65535 is left out of 16 bits, as WebGL 2
  // reads it there as a primitive restart.
  geometry.ib = vertexCount > 65535 ? Uint32Array.from(indices) : Uint16Array.from(indices)
  if (drawRange.start > 0 || drawRange.count < geometry.ib.length) {
    const { start } = drawRange
    // An open range has the count Infinity: from 6 on, 36 indices leave 30.
    geometry.offsets = [{ start, count: Math.min(drawRange.count, geometry.ib.length - start), index: 0 }]
  }
  return geometry
}
