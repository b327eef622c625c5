/*
 * Checks how geometry packs become mesh messages. Most tests write a pack, send it through
 * `askWorker` and look at the replies; the foreign mesh and the normals are tested by calling
 * their functions directly. `readMesh` builds on `readPack` and keeps one mesh, while `kindOf`
 * boils a reply down to a word, so that whole sequences can be compared.
 */
import { expect, test } from 'vitest'
import { askWorker, FETCHING } from '../../../test/fixtures/askWorker'
import { box } from '../../../test/fixtures/tinyPackage'
import { type Mesh, writeGeometryPack } from '../../../tools/modelFiles/meshes'
import type { MeshData } from '../../shared/meshData'
import type { MeshMessage, WorkerReply } from '../../shared/protocol'
import { InputStream } from '../InputStream'
import { packNormal } from './packNormal'
import { readOpenCTM } from './readOpenCTM'

/** A square by another writer; its texture repeats three times. */
const FOREIGN =
  'T0NUTQUAAABSQVcABAAAAAIAAAABAAAAAAAAAAEAAAACAAAAaGlJTkRYAAAAAAEAAAACAAAAAAAAAAIAAAADAAAAVkVSVAAAAAAAAAAAAAAA' +
  'AAAAgD8AAAAAAAAAAAAAgD8AAIA/AAAAAAAAAAAAAIA/AAAAAE5PUk0AAAAAAAAAAAAAgD8AAAAAAAAAAAAAgD8AAAAAAAAAAAAAgD8AAAAA' +
  'AAAAAAAAgD9URVhDDQAAAERpZmZ1c2UgY29sb3IAAAAAAAAAAAAAAAAAAEBAAAAAAAAAQEAAAIA/AAAAAAAAgD8='

const SQUARE = { positions: [0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0], indices: [0, 1, 2, 0, 2, 3] }
/**
 * The empty polyline in the middle must add no segment; the others give 0-1, 1-2 and 3-4.
 */
const LINES = { positions: [0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0, 2, 2, 2], polylines: [[0, 1, 2], [], [3, 4]] }

function readPack(bytes: Uint8Array): Promise<WorkerReply[]> {
  const request = { operation: 'LOAD_GEOMETRY', url: '3.pf', packId: 3, workerId: 1, ...FETCHING } as const
  return askWorker(request, new Map([['3.pf', bytes]]))
}

/**
 * The pack has a single entry, so the last reply is the one that carries its mesh, or null if it
 * couldn't be read.
 */
async function readMesh(mesh: Mesh, lineVersion?: number): Promise<MeshData | null> {
  const replies = await readPack(writeGeometryPack([mesh], { lineVersion }))
  return (replies.at(-1) as MeshMessage).mesh
}

/**
 * Looks only at which keys a reply has: a message whose mesh is null still counts as 'mesh'. Null
 * has to be ruled out first, because `in` throws on it.
 */
const kindOf = (reply: WorkerReply) =>
  reply === null
    ? 'end'
    : 'error' in reply
      ? (reply.error as { msg: string }).msg
      : 'mesh' in reply
        ? 'mesh'
        : 'notice'

test('a mesh of another writer', () => {
  const mesh = readOpenCTM(new InputStream(Buffer.from(FOREIGN, 'base64'))) as MeshData
  expect(mesh).toMatchObject({
    vbstride: 6,
    vblayout: {
      position: { offset: 0, itemSize: 3 },
      normal: { offset: 3, itemSize: 2, bytesPerItem: 2, normalize: true },
      uv: { offset: 4, itemSize: 2, isPattern: true },
    },
    indices: Uint16Array.of(0, 1, 2, 0, 2, 3),
    comment: 'hi',
    uvs: [{ name: 'Diffuse color', file: '' }],
    boundingSphere: { center: { x: 0.5, y: 0.5, z: 0 }, radius: Math.SQRT1_2 },
  })
  // With a stride of 6 the third vertex begins at 2 * 6 = 12. Its position takes 12 to 14, its
  // packed normal 15, its texture coordinates 16 and 17.
  expect(Array.from(mesh.vb.slice(12, 15))).toEqual([1, 1, 0])
  expect(Array.from(mesh.vb.slice(16, 18))).toEqual([3, 1])
  // Byte 12 is the fourth float of the first vertex, where two 16-bit numbers hold the normal.
  expect(Array.from(new Uint16Array(mesh.vb.buffer, 12, 2))).toEqual([0, 65535])
})

// The first number follows the angle around the z axis: 32767 along x, 49151 along y, 65535 along
// -x, and 0 where x and y are both 0. The second follows z, from 0 at -1 to 65535 at 1, and a z
// beyond that range ends at its bound.
test.each([
  [
    [1, 0, 0],
    [32767, 32767],
  ],
  [
    [0, 1, 0],
    [49151, 32767],
  ],
  [
    [-1, 0, 0],
    [65535, 32767],
  ],
  [
    [0, 0, 1.00004],
    [0, 65535],
  ],
  [
    [0, 0, -3],
    [0, 0],
  ],
  [
    [0, 0, 0],
    [0, 32767],
  ],
])('normal %j is packed as %j', ([x, y, z], expected) => {
  const packed = new Uint16Array(2)
  packNormal(packed, 0, x, y, z)
  expect(Array.from(packed)).toEqual(expected)
})

test('attributes that nobody knows leave room at the end of a vertex', async () => {
  const values = (first: number) => Array.from({ length: 16 }, (_, i) => first + i)
  const attributes = [
    { name: 'Foo', values: values(100) },
    { name: 'Vertex Color', values: values(0) },
  ]
  const mesh = await readMesh({ ...SQUARE, attributes })
  expect(mesh).toMatchObject({ vbstride: 9, vblayout: { color: { offset: 3 } }, attrs: [{ name: 'Foo' }] })
  // The second vertex: its position, three of its four colour values, then three zeros where Foo
  // would be. The values of Foo don't get into the buffer.
  expect(Array.from(mesh?.vb.slice(9, 18) ?? [])).toEqual([1, 0, 0, 4, 5, 6, 0, 0, 0])
})

test.each([1, 2])('lines of version %i become segments', async (version) => {
  const colors = Array.from({ length: 20 }, (_, i) => i)
  const mesh = await readMesh({ ...LINES, colors }, version)
  expect(mesh).toMatchObject({ isLines: true, vbstride: 6, indices: Uint16Array.of(0, 1, 1, 2, 3, 4) })
  // Colours have four values per point, so the second point's start at 4; the fourth, 7, is
  // dropped.
  expect(Array.from(mesh?.vb.slice(6, 12) ?? [])).toEqual([1, 0, 0, 4, 5, 6])
})

// The polylines have 3, 0 and 2 points, hence the 5. A bound of 1 would run backwards, and 9 goes
// past the points there are.
test.each([1, 9])('lines whose last bound is %i instead of 5 are no mesh', async (bound) => {
  const pack = writeGeometryPack([LINES])
  const view = new DataView(pack.buffer)
  const endOfLines = view.getUint32(pack.length - 8, true)
  view.setUint16(endOfLines - 2, bound, true)
  expect((await readPack(pack)).map(kindOf)).toEqual(['notice', 'Unable to load geometry', 'mesh'])
})

// The wide type starts at 65536 vertices, although their last index, 65535, would still fit into
// 16 bits.
test.each([
  [65535, Uint16Array],
  [65536, Uint32Array],
])('%i vertices take %o', async (count, Indices) => {
  const mesh = await readMesh({ positions: new Float32Array(count * 3), indices: [0, 1, count - 1] })
  expect(mesh?.indices).toEqual(Indices.of(0, 1, count - 1))
})

test('every entry of a pack is answered, the first failure reported, the last reply marked', async () => {
  // Four vertices end at index 3, so index 4 makes the mesh unreadable.
  const outside = { ...SQUARE, indices: [0, 1, 4] }
  const replies = await readPack(writeGeometryPack([box([1, 1, 1]), outside, outside, LINES]))
  // Half of the progress belongs to the download, and each of the four entries adds 0.125. The
  // second bad mesh gets its null but no further error.
  expect(replies).toMatchObject([
    { url: '3.pf', packId: 3, workerId: 1, progress: 0.5 },
    { packId: 3, meshIndex: 0, mesh: { vertexCount: 24 }, workerId: 1, progress: 0.625 },
    { packId: 3, workerId: 1, error: { code: 2, msg: 'Unable to load geometry', args: { url: '3.pf' } } },
    { meshIndex: 1, mesh: null },
    { meshIndex: 2, mesh: null },
    { meshIndex: 3, mesh: { isLines: true }, progress: 1, ended: true },
  ])
  // Without entries no mesh message follows, so the notice itself has to carry the end mark.
  expect(await readPack(writeGeometryPack([]))).toEqual([
    { url: '3.pf', packId: 3, workerId: 1, progress: 0.5, ended: true },
  ])
})

test('a pack that is cut anywhere or has a wrong byte still ends, once', async () => {
  const whole = writeGeometryPack([box([1, 1, 1]), LINES])
  const packs = Array.from(whole, (_, length) => whole.subarray(0, length))
  // Taking a byte from 255 flips all its bits, so the copy is sure to differ from the original.
  for (let at = 0; at < whole.length; at++)
    packs.push(whole.map((byte, place) => (place === at ? 255 - byte : byte)))

  const heard = new Set<string>()
  for (const replies of await Promise.all(packs.map(readPack))) {
    expect(replies.filter((reply) => reply && 'ended' in reply)).toHaveLength(1)
    const kinds = replies.map(kindOf)
    // A closing null is expected exactly when the pack couldn't be opened; otherwise the replies
    // close with a mesh or, for a pack without entries, the notice.
    const isOpen = kinds.at(-1) !== 'end'
    expect(isOpen).toBe(!kinds.includes('Unhandled exception while reading pack file'))
    for (const kind of kinds) heard.add(kind)
  }
  // Shows that the damage reached every one of these outcomes.
  expect([...heard].sort()).toEqual([
    'Unable to load geometry',
    'Unhandled exception while reading geometry',
    'Unhandled exception while reading pack file',
    'end',
    'mesh',
    'notice',
  ])
})

// No notice comes first, because the fetch fails before anything is posted.
test('a pack that the server does not have ends with the error alone', async () => {
  const request = { operation: 'LOAD_GEOMETRY', url: 'a.pf', packId: 3, workerId: 1, ...FETCHING } as const
  expect(await askWorker(request, new Map())).toMatchObject([
    { error: { code: 5, msg: 'Remote resource not found' }, packId: 3, workerId: 1, ended: true },
  ])
})
