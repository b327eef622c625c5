/*
 * Times intersectMeshPlane on a torus of separate faces, and divides that by the time of a bare
 * loop over the same vertices. The loop does the arithmetic by which findSides sorts vertices, so
 * the quotient tells how much the whole cut costs beside it, and depends less on the machine than
 * a time would.
 */
import { test } from 'vitest'
import { fastest, figure } from '../../../../test/figure'
import { type BufferAttribute, Matrix4, Plane, TorusGeometry, Vector3 } from '../../../foundation/three'
import type { FragmentMesh } from '../../../scene/FragmentMesh'
import { intersectMeshPlane } from './intersector'

/** A torus of so many flat faces with two triangles each. Every face has four vertices of its own, as in buildings. */
function facets(count: number) {
  const { index, attributes } = new TorusGeometry(3, 1, 250, count / 250)
  const vb = new Float32Array(count * 4 * 3)
  const ib = new Uint32Array(count * 6)
  for (let face = 0; face < count; face++) {
    // The torus lists a face as a, b, d and b, c, d, so the fifth of its six indices is c.
    const [a, b, d, , c] = (index as BufferAttribute).array.subarray(6 * face, 6 * face + 6)
    const corners = [a, b, c, d].flatMap((corner) =>
      new Vector3().fromBufferAttribute(attributes.position, corner).toArray(),
    )
    vb.set(corners, 12 * face)
    ib.set(
      [0, 1, 3, 1, 2, 3].map((corner) => 4 * face + corner),
      6 * face,
    )
  }
  return { vb, vbstride: 3, ib, offsets: null }
}

test('cutting a mesh of 250,000 triangles', () => {
  const geometry = facets(125_000)
  const { vb } = geometry
  const mesh = { geometry, fragId: 0, matrixWorld: new Matrix4() } as unknown as FragmentMesh
  const plane = new Plane(new Vector3(1, 2, 3).normalize(), 0.3)
  const { x, y, z } = plane.normal
  const distances = new Float64Array(vb.length / 3)
  const measuring = fastest(() => {
    for (let vertex = 0, at = 0; vertex < distances.length; vertex++, at += 3) {
      distances[vertex] = x * vb[at] + y * vb[at + 1] + z * vb[at + 2] + plane.constant
    }
  }, 30)
  // Each run gets a new list, or the edges of earlier runs would pile up in it.
  const cutting = fastest(() => intersectMeshPlane(plane, mesh, []), 30)
  figure('cutting 250,000 triangles ÷ the distances of their vertices', cutting / measuring, 8)
})
