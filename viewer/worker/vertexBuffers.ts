/*
 * Examines interleaved vertex data, in which stride and offsets count floats, not bytes. One
 * function marks repeating texture coordinates in the layout it is given; the other returns new
 * bounds and changes nothing. Both step from an attribute's offset by the stride, which must be
 * above zero or the loops would not end.
 */
import { JovBox3 } from '../shared/JovBox3'
import type { AttributeLayout, MeshData } from '../shared/meshData'

type Vertices = Pick<MeshData, 'vb' | 'vbstride' | 'vblayout'>

/** Marks texture coordinates that leave 0 to 2: their texture repeats. */
export function deduceUVRepetition({ vb, vbstride, vblayout }: Vertices): void {
  for (const [name, attribute] of Object.entries(vblayout)) {
    // Names with `uvw` also start with `uv` and have to be ruled out separately.
    if (name.startsWith('uv') && !name.startsWith('uvw') && repeats(vb, vbstride, attribute)) {
      attribute.isPattern = true
    }
  }
}

function repeats(vb: Float32Array, stride: number, { offset }: AttributeLayout): boolean {
  for (let at = offset; at < vb.length; at += stride) {
    // Exactly 0 and 2 are still inside; one coordinate of 2.5 is enough to stop the search.
    if (vb[at] < 0 || vb[at] > 2 || vb[at + 1] < 0 || vb[at + 1] > 2) return true
  }
  return false
}

/** The box around all positions and the sphere about its centre; both empty without vertices. */
export function computeBounds3D({
  vb,
  vbstride,
  vblayout,
}: Vertices): Pick<MeshData, 'boundingBox' | 'boundingSphere'> {
  const { offset } = vblayout.position
  const boundingBox = new JovBox3()
  // These are the box's own corners, so writing to them grows the box itself.
  const { min, max } = boundingBox
  for (let at = offset; at < vb.length; at += vbstride) {
    min.x = Math.min(min.x, vb[at])
    min.y = Math.min(min.y, vb[at + 1])
    min.z = Math.min(min.z, vb[at + 2])
    max.x = Math.max(max.x, vb[at])
    max.y = Math.max(max.y, vb[at + 1])
    max.z = Math.max(max.z, vb[at + 2])
  }
  // Without vertices the corners were never set, and no centre can be worked out from them.
  if (boundingBox.isEmpty())
    return { boundingBox, boundingSphere: { center: { x: 0, y: 0, z: 0 }, radius: 0 } }

  const center = { x: (min.x + max.x) / 2, y: (min.y + max.y) / 2, z: (min.z + max.z) / 2 }
  let farthest = 0
  for (let at = offset; at < vb.length; at += vbstride) {
    const x = vb[at] - center.x
    const y = vb[at + 1] - center.y
    const z = vb[at + 2] - center.z
    // Squares are compared and the root is taken once at the end: for corners (0, 0, 0) and (6, 8,
    // 0) the centre is (3, 4, 0), the largest square 25 and the radius 5.
    farthest = Math.max(farthest, x * x + y * y + z * z)
  }
  return { boundingBox, boundingSphere: { center, radius: Math.sqrt(farthest) } }
}
