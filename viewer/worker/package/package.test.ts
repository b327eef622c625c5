/*
 * Runs packages through the worker and compares its replies with the description that they were
 * written from. The helpers form a chain: writeModel turns the description into bytes, filesAt
 * gives these their paths, askWorker collects the replies and recordIn picks the package out of
 * them. Most tests share one model, whose expected fragments come from fragmentsOf, and vary only
 * how it is written or what is asked of the worker. Failures are checked as whole sequences of
 * replies, since their order and their end matter too.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { askWorker, FETCHING } from '../../../test/fixtures/askWorker'
import { box } from '../../../test/fixtures/tinyPackage'
import { writeFragmentList } from '../../../tools/modelFiles/fragments'
import {
  fragmentsOf,
  type ModelDescription,
  type PackageChoices,
  writeModel,
} from '../../../tools/modelFiles/model'
import { PackFileWriter } from '../../../tools/modelFiles/packFile'
import { matrixOf } from '../../../tools/modelFiles/transforms'
import { type PackageFiles, writePackage } from '../../../tools/modelFiles/vktPackage'
import { fragmentsOf as fragmentsOfMesh } from '../../shared/fragments'
import type { Manifest, Package } from '../../shared/modelPackage'
import type { LoadPackageRequest, WorkerReply } from '../../shared/protocol'
import { PackFileReader } from './PackFileReader'

/**
 * Sine and cosine of 45°: as z and w of a quaternion they make a quarter turn about z.
 */
const QUARTER = Math.SQRT1_2
const camera = {
  isPerspective: true,
  position: { x: 0, y: -50, z: 10 },
  target: { x: 0, y: 0, z: 5 },
  up: { x: 0, y: 0, z: 1 },
  aspect: 1.5,
  fov: 60,
  orthoScale: 1,
}
/**
 * The fractions here are exact in 32-bit floats, so the light can be compared without a tolerance.
 */
const light = {
  position: { x: 1, y: 2, z: 3 },
  dir: { x: 0, y: 0, z: -1 },
  r: 1,
  g: 0.5,
  b: 0.25,
  intensity: 2,
  spotAngle: 0.5,
  size: 1,
  type: 3,
}

/** Four objects with five parts, placed in each way that a file knows. */
const model: ModelDescription = {
  meshes: [box([4, 2, 8]), box([1, 1, 1]), box([2, 2, 2])],
  materials: [{ color: [1, 0, 0] }, { color: [0, 0, 1], opacity: 0.5 }],
  objects: [
    { name: 'House' },
    { name: 'Wall', parent: 1, parts: [{ mesh: 0, material: 0, place: { at: [100, 200, 0] } }] },
    {
      name: 'Window',
      parent: 1,
      parts: [
        { mesh: 1, material: 1, place: { at: [104, 208, 4], turn: [0, 0, QUARTER, QUARTER] } },
        { mesh: 1, material: 0, place: { at: [112, 208, 4], scale: 2, turn: [0, 0, 0, 1] } },
      ],
    },
    {
      name: 'Roof',
      parent: 1,
      parts: [
        { mesh: 2, material: 0, place: { at: [100, 200, 8], matrix: [0, 4, 0, -2, 0, 0, 0, 0, 1] } },
        { mesh: 2, material: 0 },
      ],
    },
  ],
  cameras: [camera],
  lights: [light],
  animation: { duration: 1, animations: [] },
  topology: [undefined, { faces: [], edges: [], vertices: [] }],
}

/**
 * The query holds a slash on purpose: files beside the package are served from models/, so a
 * folder cut at the last slash of the whole address would find none of them.
 */
const URL = 'models/house.vkt?v=1/2'

function filesAt({ vkt, beside }: PackageFiles): Map<string, Uint8Array> {
  return new Map([[URL, vkt], ...[...beside].map(([path, bytes]) => [`models/${path}`, bytes] as const)])
}

/**
 * The wishes are spread last and so override the defaults of the request.
 */
async function load(files: PackageFiles, wishes: Partial<LoadPackageRequest> = {}): Promise<WorkerReply[]> {
  return askWorker({ operation: 'LOAD_VKT', url: URL, ...FETCHING, ...wishes }, filesAt(files))
}

async function packageOf(choices?: PackageChoices, wishes?: Partial<LoadPackageRequest>): Promise<Package> {
  return recordIn(await load(writeModel(model, choices), wishes))
}

/**
 * When no reply has a package, the error shows all the replies, so a failed test tells what the
 * worker said instead.
 */
function recordIn(replies: WorkerReply[]): Package {
  for (const reply of replies) if (reply && 'vkt' in reply) return reply.vkt
  throw new Error(JSON.stringify(replies))
}

/**
 * Numbers pass through 32-bit floats on their way, so they are compared to four decimals.
 */
const near = (numbers: Iterable<number>) => Array.from(numbers, (n) => expect.closeTo(n, 4))

afterEach(() => vi.unstubAllGlobals())

test('a package holds what its maker described, less the global offset', async () => {
  const globalOffset = { x: 100, y: 200, z: 4 }
  const { fragments, ...vkt } = await packageOf({ meshesPerPack: 2 }, { globalOffset })
  const described = fragmentsOf(model)
  const offset = [100, 200, 4]

  expect(Array.from(fragments.fragId2dbId)).toEqual(described.map(({ dbId }) => dbId))
  expect(Array.from(fragments.materials)).toEqual(described.map(({ material }) => material))
  // A box is two corners of three numbers, so i % 3 takes the same offset from the minimum and the
  // maximum.
  expect(Array.from(fragments.boxes)).toEqual(
    near(described.flatMap((fragment) => fragment.box.map((n, i) => n - offset[i % 3]))),
  )
  // Twelve numbers for each fragment: nine of the matrix, then the place less the offset. A part
  // without a place stands at the origin and so ends at -100, -200, -4.
  expect(Array.from(fragments.transforms)).toEqual(
    near(
      described.flatMap(({ transform }) => [
        ...matrixOf(transform),
        ...(transform.at ?? [0, 0, 0]).map((n, i) => n - offset[i]),
      ]),
    ),
  )
  // Five parts of twelve triangles each, and three meshes at two per pack, which makes two packs.
  // The camera loses the offset, for example 10 - 4 = 6 for its height, but the light stays where
  // its definition puts it.
  expect(vkt).toMatchObject({
    globalOffset,
    primitiveCount: 5 * 12,
    geompacks: [
      { id: '0.pf', uri: '0.pf' },
      { id: '1.pf', uri: '1.pf' },
    ],
    cameras: [
      {
        ...camera,
        fov: expect.closeTo(60, 4),
        position: { x: -100, y: -250, z: 6 },
        target: { x: -100, y: -200, z: 1 },
      },
    ],
    lights: [light],
    materials: { materials: { 0: { transparent: false }, 1: { transparent: true } } },
  })
})

test('a mesh finds its fragments', async () => {
  const { fragments } = await packageOf({ meshesPerPack: 2 })
  for (let fragment = 0; fragment < fragments.length; fragment++) {
    const mesh = [fragments.packIds[fragment], fragments.entityIndexes[fragment]] as const
    // flatMap drops the empty arrays, which leaves the indices of the fragments that share this
    // mesh.
    const sameMesh = fragmentsOf(model).flatMap((other, i, all) =>
      other.mesh === all[fragment].mesh ? i : [],
    )
    expect(Array.from(fragmentsOfMesh(fragments.mesh2frag, ...mesh))).toEqual(sameMesh)
  }
  // A mesh that doesn't exist has an empty list of fragments.
  expect(fragmentsOfMesh(fragments.mesh2frag, 9, 9)).toHaveLength(0)
})

/** Everything that was posted, in one record; the manifest aside. */
function contents(replies: WorkerReply[]): object {
  // Later replies overwrite earlier ones, so progress ends at its last value, and Object.assign
  // skips a null reply. The manifest is blanked because it depends on how the files were packed.
  return { ...Object.assign({}, ...replies), vkt: { ...recordIn(replies), manifest: null } }
}

test('by whichever road a package comes, it is the same', async () => {
  const embedded = contents(await load(writeModel(model, { folder: 'output/' })))
  expect(embedded).toMatchObject({ progress: 1, bvh: { primitives: expect.any(Int32Array) } })
  const beside = writeModel(model, { assets: 'beside', folder: 'output/' })
  for (let time = 0; time < 5; time++) expect(contents(await load(beside))).toEqual(embedded)

  // With interceptManifest the second reply hands over the manifest, and LOAD_VKT_CONTD goes on
  // from there.
  const [, first] = await load(beside, { interceptManifest: true })
  const { manifest } = first as { manifest: Manifest }
  const [list] = manifest.assets.filter(({ type }) => type.endsWith('FragmentList'))
  // Only the stated size grows, not the file. Seven megabytes are above the limit of six in
  // postPackage, and together with the Android user agent that makes it post package and hierarchy
  // in one reply.
  list.size = 7 * 1024 * 1024
  vi.stubGlobal('navigator', { userAgent: 'Android' })
  const request = { operation: 'LOAD_VKT_CONTD', url: URL, ...FETCHING, manifest } as const
  const onSmallPhone = await askWorker(request, filesAt(beside))
  expect(onSmallPhone.map((reply) => Object.keys(reply ?? {}))).toEqual([
    ['vkt', 'bvh', 'progress'],
    ['progress'],
  ])
  expect(contents(onSmallPhone)).toEqual(embedded)

  // The same request can't be continued twice: the second time ends in an error and a closing
  // null.
  const [error, end] = await askWorker(request, filesAt(beside))
  expect([error, end]).toMatchObject([
    { error: { code: 2, msg: 'Unhandled exception while loading VKT' } },
    null,
  ])
})

// The versions differ in what they store: 4 lacks the visibility byte, 3 also has its boxes in
// model coordinates, and 2 names pack and entry instead of a mesh. All must give the same columns
// as the newest.
test('older fragment lists place their parts alike, in a turned model too', async () => {
  const wishes = {
    globalOffset: { x: 100, y: 200, z: 4 },
    placementTransform: { elements: [0, 1, 0, 0, -1, 0, 0, 0, 0, 0, 1, 0, 10, 20, 30, 1] },
  }
  const newest = await packageOf({}, wishes)
  for (const fragmentVersion of [4, 3, 2]) {
    const { fragments, bbox } = await packageOf({ fragmentVersion }, wishes)
    expect(Array.from(fragments.boxes)).toEqual(near(newest.fragments.boxes))
    expect(fragments.entityIndexes).toEqual(newest.fragments.entityIndexes)
    expect(fragments.fragId2dbId).toEqual(newest.fragments.fragId2dbId)
    expect(bbox.max.x).toBeCloseTo(newest.bbox.max.x, 4)
  }
  // The camera goes where the building went.
  expect(newest.cameras[0].target).toEqual({ x: 210, y: -80, z: 31 })
})

// Without metadata there are no polygon counts, so postPackage sends the package at 0.8 and no
// hierarchy. Version 2 still works because it stores pack 12 and entry 7 itself; version 3 stores
// only an index into the metadata, and useMesh throws.
test('without geometry metadata only fragments that name their mesh can be read, and get no hierarchy', async () => {
  const bounds = [0, 0, 0, 1, 1, 1] as const
  const fragment = { material: 0, geometry: 0, transform: {}, box: bounds, dbId: 1 }
  const geometries = [{ pack: '12.pf', entry: 7, primitives: 12, box: bounds }]
  const listOf = (version: number) => {
    const bytes = writeFragmentList([fragment], { version, geometries })
    return writePackage({ assets: [{ kind: 'FragmentList', path: 'FragmentList.pack', bytes }] })
  }
  expect(await load(listOf(2))).toMatchObject([
    { progress: 0.5 },
    { vkt: { fragments: { packIds: Int32Array.of(12), entityIndexes: Int32Array.of(7) } }, progress: 0.8 },
    { progress: 1 },
  ])
  expect(await load(listOf(3))).toMatchObject([{ progress: 0.5 }, { error: { code: 2 } }, null])
})

test('a material may say null for what it hasn’t got, and be null itself', async () => {
  const files = writeModel(model, { assets: 'beside' })
  const [path] = [...files.beside.keys()].filter((name) => name.endsWith('Materials.json'))
  const asset = { definition: 'SimplePhong', textures: null, properties: { colors: { generic_bump: null } } }
  // Material 0 has to vanish, while material 1 stays and loses just the nulls inside it.
  const materials = { 0: null, 1: { userassets: ['1'], materials: { 1: asset } } }
  for (const document of [{ materials }, { materials: null }, null]) {
    files.beside.set(path, new TextEncoder().encode(JSON.stringify(document)))
    const read = recordIn(await load(files)).materials
    // Searching the text finds a null at any depth.
    expect(JSON.stringify(read ?? {})).not.toContain('null')
    expect(Object.keys(read?.materials ?? {})).toEqual(document?.materials ? ['1'] : [])
  }
})

test('meshes are told by the entries of a pack, not by its table of types', () => {
  const typeOf = (name: string) => ({
    entryClass: '',
    entryType: `Kelvoran.CloudPlatform.${name}`,
    version: 1,
  })
  const hasMeshes = (...names: string[]) => {
    const pack = new PackFileWriter('')
    // Each pack names the mesh types in its table, whether an entry uses them or not, so a reader
    // that trusted the table would answer true both times.
    for (const name of ['OpenCTM', 'Lines', 'Fragment']) pack.nameType(typeOf(name))
    for (const name of names) pack.entry(typeOf(name))
    return new PackFileReader(pack.finish()).hasMeshes()
  }
  expect([hasMeshes('Fragment', 'Instance'), hasMeshes('Fragment', 'Lines')]).toEqual([false, true])
})

test('keeps only the objects that were asked for, each once', async () => {
  const whole = await packageOf({ meshesPerPack: 1 })
  const part = await packageOf({ meshesPerPack: 1 }, { objectIds: [3, 2, 3] })
  // Objects come in the order of their first mention and the repeated 3 adds nothing: two parts of
  // the window, then the wall. Three boxes make 36 triangles.
  expect(Array.from(part.fragments.fragId2dbId)).toEqual([3, 3, 2])
  expect(part.geompacks.map(({ id }) => id)).toEqual(['0.pf', '2.pf'])
  expect(part.primitiveCount).toBe(36)
  const wall = whole.fragments.fragId2dbId.indexOf(2)
  // The wall is the third fragment kept, so its transform starts at 2 * 12 = 24.
  expect(part.fragments.transforms.slice(24)).toEqual(
    whole.fragments.transforms.slice(wall * 12, wall * 12 + 12),
  )

  // An unknown object gives an empty package rather than an error, and its bounding box stays
  // inverted, with a minimum of Infinity.
  const nothing = await packageOf({}, { objectIds: [77] })
  expect(nothing).toMatchObject({ fragments: { length: 0 }, geompacks: [], bbox: { min: { x: Infinity } } })
})

test('damage or a missing file gives an error and no package', async () => {
  const files = writeModel(model, { assets: 'beside' })
  const damaged = { code: 2, msg: 'Unhandled exception while loading VKT' }
  const needed = [...files.beside.keys()].filter((path) => /List|Metadata|\.bin|Materials/.test(path))
  // Guards the pattern above: if file names changed, the loop might otherwise test fewer files and
  // still pass.
  expect(needed).toHaveLength(7)
  for (const path of needed) {
    const beside = new Map(files.beside)
    // Cuts the last five bytes off one file; the copied map keeps the others whole for the next
    // round.
    beside.set(path, beside.get(path)?.subarray(0, -5) as Uint8Array)
    const [, error, end, ...rest] = await load({ ...files, beside })
    expect([error, end, rest]).toMatchObject([{ error: damaged }, null, []])

    // A missing file has its own code, 5, and here no null follows the error.
    beside.delete(path)
    expect(await load({ ...files, beside })).toMatchObject([{ progress: 0.5 }, { error: { code: 5 } }])
  }
  expect(await load({ ...files, vkt: files.vkt.subarray(1) })).toMatchObject([
    { progress: 0.5 },
    { error: damaged },
    null,
  ])
  // Text is no coordinate, and 1e308 is finite as a double but far beyond the largest 32-bit
  // float, about 3.4e38.
  for (const maxXYZ of [
    [1, 'far', 1],
    [1, 1e308, 1],
  ]) {
    const metadata = { 'world bounding box': { minXYZ: [0, 0, 0], maxXYZ } }
    const [, error] = await load(writeModel({ ...model, metadata } as never))
    expect(error).toMatchObject({ error: damaged })
  }
})
