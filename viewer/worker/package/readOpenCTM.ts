/*
 * Turns an uncompressed OpenCTM stream into a mesh whose vertex attributes are interleaved in one
 * Float32Array. The stream is read strictly forward, so header, indices and tagged blocks have to
 * be taken in file order, and unwanted data must be read past as well. The header's counts fix the
 * stride and the buffer before the first block is read; a running offset then gives each stored
 * attribute its place within a vertex.
 */
import type { AttributeLayout, MeshData } from '../../shared/meshData'
import type { InputStream } from '../InputStream'
import { computeBounds3D, deduceUVRepetition } from '../vertexBuffers'
import { packNormal } from './packNormal'

const HAS_NORMALS = 1

/** Above this indices take 32 bits: 65535 itself means "begin a new strip" to the GPU. */
export const MAX_NARROW_VERTICES = 65535

/** A triangle mesh. Nothing when it has another format, or a part of it doesn't stand where it belongs. */
export function readOpenCTM(stream: InputStream): MeshData | undefined {
  if (stream.getString(4) !== 'OCTM' || stream.getInt32() !== 5) return undefined
  const method = stream.getString(4).slice(0, 3)
  if (method === 'MG2') throw new Error('Meshes compressed with MG2 are not supported')
  if (method !== 'RAW') return undefined

  const vertexCount = stream.getUint32()
  const triangleCount = stream.getUint32()
  const texMapCount = stream.getUint32()
  const attribMapCount = stream.getUint32()
  const flags = stream.getUint32()
  const comment = readString(stream)
  const hasNormals = (flags & HAS_NORMALS) !== 0

  const vertexBytes = 12 + (hasNormals ? 12 : 0) + 8 * texMapCount + 16 * attribMapCount
  stream.expect(triangleCount * 12 + vertexCount * vertexBytes)
  // Counted in floats and tighter than the file: a normal shrinks from three floats to one, an
  // attribute map from four to three. With normals, one UV map and one attribute map a vertex
  // takes 3 + 1 + 2 + 3 = 9 floats, against 48 bytes in the file.
  const vbstride = 3 + (hasNormals ? 1 : 0) + 2 * texMapCount + 3 * attribMapCount
  const { vb, indices } = makeRoom(vertexCount, vbstride, triangleCount)
  const vblayout: Record<string, AttributeLayout> = { position: { offset: 0, itemSize: 3 } }
  const uvs: MeshData['uvs'] = []
  const attrs: MeshData['attrs'] = []

  if (stream.getString(4) !== 'INDX') return undefined
  for (let i = 0; i < indices.length; i++) {
    const index = stream.getUint32()
    // Of 8 vertices 7 is the last valid index; a larger one gives up the whole mesh.
    if (index >= vertexCount) return undefined
    indices[i] = index
  }

  if (stream.getString(4) !== 'VERT') return undefined
  stream.getVectorArray(vb, vertexCount, 0, vbstride, 3)

  let offset = 3
  if (hasNormals) {
    if (stream.getString(4) !== 'NORM') return undefined
    vblayout.normal = { offset, itemSize: 2, bytesPerItem: 2, normalize: true }
    readNormals(stream, vb, vertexCount, offset, vbstride)
    offset += 1
  }

  for (let map = 1; map <= texMapCount; map++) {
    if (stream.getString(4) !== 'TEXC') return undefined
    // The name precedes the file in the stream, and properties are evaluated as written, so their
    // order here matters.
    uvs.push({ name: readString(stream), file: readString(stream) })
    vblayout[map === 1 ? 'uv' : `uv${map}`] = { offset, itemSize: 2 }
    stream.getVectorArray(vb, vertexCount, offset, vbstride, 2)
    offset += 2
  }

  for (let map = 0; map < attribMapCount; map++) {
    if (stream.getString(4) !== 'ATTR') return undefined
    const name = readString(stream)
    const attribute = name.includes('Color') ? 'color' : name.includes('UVW') ? 'uvw' : undefined
    if (attribute) {
      vblayout[attribute] = { offset, itemSize: 3 }
      stream.getVectorArray(vb, vertexCount, offset, vbstride, 3, 4)
      offset += 3
    } else {
      // Only the name is kept. Its 16 bytes a vertex are still consumed to reach the next tag; as
      // the offset stays put, the room counted for it remains zero at the end of each vertex.
      attrs.push({ name })
      stream.getBytes(vertexCount * 16)
    }
  }

  const mesh = { vb, vbstride, vblayout, indices, vertexCount, triangleCount }
  deduceUVRepetition(mesh)
  return { ...mesh, texMapCount, attribMapCount, flags, comment, uvs, attrs, ...computeBounds3D(mesh) }
}

/** Vertices and indices share a buffer, so that the mesh moves to the page in one piece. */
function makeRoom(vertexCount: number, vbstride: number, triangleCount: number) {
  const Indices = vertexCount > MAX_NARROW_VERTICES ? Uint32Array : Uint16Array
  const indexBytes = triangleCount * 3 * Indices.BYTES_PER_ELEMENT
  // Rounded up to whole 4-byte words: one triangle of 16-bit indices needs 6 bytes and gets 8.
  const buffer = new ArrayBuffer(vertexCount * vbstride * 4 + Math.ceil(indexBytes / 4) * 4)
  const vb = new Float32Array(buffer, 0, vertexCount * vbstride)
  return { vb, indices: new Indices(buffer, vb.byteLength, triangleCount * 3) }
}

function readNormals(
  stream: InputStream,
  vb: Float32Array,
  vertexCount: number,
  offset: number,
  vbstride: number,
): void {
  // A view from byte 0 fits only because makeRoom puts the vertices first. Each float is two
  // 16-bit halves: vertex 2 with stride 6 and offset 3 begins at (2 * 6 + 3) * 2 = 30.
  const packed = new Uint16Array(vb.buffer)
  for (let vertex = 0; vertex < vertexCount; vertex++) {
    const at = (vertex * vbstride + offset) * 2
    packNormal(packed, at, stream.getFloat32(), stream.getFloat32(), stream.getFloat32())
  }
}

function readString(stream: InputStream): string {
  return stream.getString(stream.getUint32())
}
