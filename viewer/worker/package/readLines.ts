/*
 * Turns an entry of polylines into a mesh of separate line segments. The stream is read strictly
 * in order: three counts, the colour flag, positions, colours, point indices and bounds. Indices
 * and bounds are checked before any segment is cut, so the loop at the end can't read outside its
 * arrays.
 */
import type { AttributeLayout, MeshData } from '../../shared/meshData'
import { computeBounds3D } from '../vertexBuffers'
import type { PackFileReader } from './PackFileReader'
import { MAX_NARROW_VERTICES } from './readOpenCTM'

/** A set of polylines, cut into segments. Nothing when its indices or bounds lead outside. */
export function readLines({ stream }: PackFileReader, version: number): MeshData | undefined {
  const isNarrow = version > 1
  // The shift by zero makes the count unsigned, so a high bit can't turn it negative.
  const readCount = () => (isNarrow ? stream.getUint16() : stream.getVarints() >>> 0)
  const readIndex = () => (isNarrow ? stream.getUint16() : stream.getUint32())

  const vertexCount = readCount()
  const indexCount = readCount()
  const boundCount = readCount()
  const hasColors = stream.getUint8() !== 0
  const vbstride = hasColors ? 6 : 3
  // Compares the counts with the data before arrays of that size are made. A vertex takes 12
  // bytes, and 16 more for a colour of four floats, of which the mesh has room for three.
  stream.expect(vertexCount * (hasColors ? 28 : 12) + (indexCount + boundCount) * (isNarrow ? 2 : 4))

  const vb = new Float32Array(vertexCount * vbstride)
  const vblayout: Record<string, AttributeLayout> = { position: { offset: 0, itemSize: 3 } }
  stream.getVectorArray(vb, vertexCount, 0, vbstride, 3)
  if (hasColors) {
    vblayout.color = { offset: 3, itemSize: 3 }
    stream.getVectorArray(vb, vertexCount, 3, vbstride, 3, 4)
  }

  const points = Uint32Array.from({ length: indexCount }, readIndex)
  const bounds = Uint32Array.from({ length: boundCount }, readIndex)
  if (points.some((point) => point >= vertexCount)) return undefined
  // For the first bound bounds[i - 1] is undefined and the comparison false, so only its upper
  // limit is checked.
  if (bounds.some((bound, i) => bound > indexCount || bound < bounds[i - 1])) return undefined

  const Indices = vertexCount > MAX_NARROW_VERTICES ? Uint32Array : Uint16Array
  const indices = new Indices(2 * countSegments(bounds))
  let end = 0
  // Bounds 0, 3, 5 cut five points into two polylines with the segments 0-1, 1-2 and 3-4: six
  // indices, and no line from 2 to 3.
  for (let polyline = 1; polyline < boundCount; polyline++) {
    for (let i = bounds[polyline - 1] + 1; i < bounds[polyline]; i++) {
      indices[end++] = points[i - 1]
      indices[end++] = points[i]
    }
  }
  const mesh = { vb, vbstride, vblayout, indices, vertexCount, isLines: true }
  return { ...mesh, uvs: [], attrs: [], ...computeBounds3D(mesh) }
}

/** A polyline of n points has n - 1 segments, an empty one none. */
function countSegments(bounds: Uint32Array): number {
  let count = 0
  // Two equal bounds would count as -1 without the maximum and make the index array too short.
  for (let i = 1; i < bounds.length; i++) count += Math.max(bounds[i] - bounds[i - 1] - 1, 0)
  return count
}
