import type { JovBufferGeometry } from '../../scene/JovBufferGeometry'
import type { AttributeLocations } from './AttributeLocations'

/** Where the attributes of a geometry lie in its vertices. */
export type VertexLayout = Pick<JovBufferGeometry, 'attributes' | 'attributesKeys' | 'vbstride'>

/** Texture coordinates after the first channel: a decal reads one of them in place of the first. */
const FURTHER_CHANNEL = /^uv\d+$/

/** Whether one vertex array can serve both. */
export function haveSameLayout(one: VertexLayout, other: VertexLayout): boolean {
  const { attributes, attributesKeys: names, vbstride } = one
  return (
    vbstride === other.vbstride &&
    names.length === other.attributesKeys.length &&
    names.every((name) => attributes[name] === other.attributes[name])
  )
}

/**
 * Tells how to read the buffer that is bound, from the vertex `first` on. With a `uvChannel` above 0, shaders read that
 * channel as `uv`. Answers the attributes that it switched on, one bit each.
 */
export function setPointers(
  gl: WebGL2RenderingContext,
  locations: AttributeLocations,
  { attributes, attributesKeys, vbstride }: VertexLayout,
  uvChannel: number,
  first: number,
): number {
  let used = 0
  for (const name of attributesKeys) {
    const source = name === 'uv' && uvChannel > 0 ? `uv${uvChannel + 1}` : name
    const attribute = attributes[source]
    if (FURTHER_CHANNEL.test(name) || !attribute) continue
    const { itemSize, itemOffset = 0, bytesPerItem, normalize } = attribute
    const location = locations.of(name)
    const type = bytesPerItem === 1 ? gl.UNSIGNED_BYTE : bytesPerItem === 2 ? gl.UNSIGNED_SHORT : gl.FLOAT
    gl.enableVertexAttribArray(location)
    gl.vertexAttribPointer(
      location,
      itemSize,
      type,
      normalize,
      vbstride * 4,
      (itemOffset + first * vbstride) * 4,
    )
    used |= 1 << location
  }
  return used
}
