/*
 * Runs VktLoader on a tiny package held in memory and compares the steps a host page hears with
 * the expected ones. `startLoad` prepares the files, takes away or damages some, limits the
 * workers and starts a load; the test then lets the workers' messages through with `deliver` or
 * `deliverAll`. Going message by message allows a load to be released at any point between two of
 * them. `host.heard` collects steps, errors and successes in one list, and `workers.alive` shows
 * whether a worker was left behind.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { MemoryWorkers } from '../../test/fixtures/memoryWorkers'
import { recordingHost } from '../../test/fixtures/recordingHost'
import { box, tinyPackage } from '../../test/fixtures/tinyPackage'
import { writeInstances } from '../../tools/modelFiles/camerasAndLights'
import { writeFragmentList } from '../../tools/modelFiles/fragments'
import { PackFileWriter } from '../../tools/modelFiles/packFile'
import type { RenderModel } from '../scene/RenderModel'
import type { Vector3Record } from '../shared/vectors'
import type { LoadOptions } from './LoadOptions'
import { readAhead } from './packageWorkers'
import { VktLoader } from './VktLoader'

/**
 * Must agree with the stubbed `location`: the tests ask for "/models/tiny.vkt", which has to
 * become a key of the map from `files`.
 */
const FOLDER = 'https://site.example/models/'

/** Three meshes, a pack each; files by their address. */
function files(): Map<string, Uint8Array> {
  // Mesh 0 stands at x = 0, mesh 1 at 5 and mesh 2 at 10.
  const part = (mesh: number) => ({
    mesh,
    material: 0,
    place: { at: [mesh * 5, 0, 0] as [number, number, number] },
  })
  // With one mesh per pack, a lost pack costs exactly one fragment. The storey is object 1, the
  // parent of the walls, so the first wall is object 2, which the property tests ask for.
  const { vkt, beside } = tinyPackage(
    {
      meshes: [box([1, 1, 1]), box([2, 1, 1]), box([1, 3, 1])],
      objects: [
        { name: 'Storey' },
        ...[0, 1, 2].map((mesh) => ({ name: 'Wall', parent: 1, parts: [part(mesh)] })),
      ],
    },
    { meshesPerPack: 1, compressedProperties: false, assets: 'beside' },
  )
  const all = new Map([[`${FOLDER}tiny.vkt`, vkt]])
  for (const [path, bytes] of beside) all.set(FOLDER + path, bytes)
  return all
}

beforeEach(() => {
  vi.stubGlobal('ENABLE_TRACE', false)
  vi.stubGlobal('location', new URL('https://site.example/Model/index.html'))
  vi.stubGlobal('window', globalThis)
})

interface Conditions {
  /**
   * Tested against the whole address of each file; those that match are removed before the load
   * starts.
   */
  missing?: RegExp
  /** How many workers the browser makes. */
  room?: number
  damage?: (files: Map<string, Uint8Array>, loader: VktLoader) => void
}

function startLoad({ missing, room = Infinity, damage }: Conditions = {}) {
  const available = files()
  // Deleting the current key while going through a Map is allowed and skips none of the others.
  for (const path of available.keys()) if (missing?.test(path)) available.delete(path)
  const workers = new MemoryWorkers(available)
  let made = 0
  const { Worker } = globalThis
  // A function called with `new` that returns an object yields that object, so callers get a real
  // worker from the class it wraps. With room for 1, the first call succeeds and the second
  // throws.
  vi.stubGlobal('Worker', function makeWorker(url: string) {
    if (made === room) throw new Error('No room for another worker')
    made++
    return new Worker(url)
  })
  const host = recordingHost()
  const loader = new VktLoader(host)
  // Has to come before `loadFile`: it changes the map the workers were given, or sets the loader's
  // manifest hook.
  damage?.(available, loader)
  const started = loader.loadFile(
    '/models/tiny.vkt',
    {},
    () => host.heard.push('success'),
    (code) => host.heard.push(`error ${code}`),
  )
  // A load that starts returns true and reports nothing before `loadFile` has returned, not even
  // its first percentage.
  expect([started, host.heard]).toEqual([true, []])
  return { workers, host, loader }
}

test('a load tells its steps in order and leaves only the property worker', async () => {
  const { workers, host, loader } = startLoad()
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  // A loader that is busy refuses a second file with false and one line in the log, and the first
  // load goes on.
  expect(loader.loadFile('/models/other.vkt')).toBe(false)
  expect(log).toHaveBeenCalledOnce()
  await workers.deliverAll()
  // The properties have a worker of their own, so their step has no fixed place among the others
  // and is checked separately.
  const steps = host.heard.filter((step) => step !== 'propertyDbLoaded')
  // Three packs give 1/3, 2/3 and 3/3 of the progress, rounded to 33, 67 and 100. The 5 % comes
  // before there is a model.
  expect(steps).toEqual(['5 %', 'success', 'vktLoaded', '33 %', '67 %', '100 %', 'textures', 'complete'])
  expect(host.heard).toContain('propertyDbLoaded')
  expect(workers.alive).toBe(1)
  const [model] = host.loaded
  expect(Array.from(model.getFragmentList().geomids)).toEqual([
    expect.any(Number),
    expect.any(Number),
    expect.any(Number),
  ])
  expect(model.getGeomScenes().length).toBeGreaterThan(1)
  loader.dtor()
  expect(workers.alive).toBe(0)
})

test('options that a host page leaves null are not given', async () => {
  const workers = new MemoryWorkers(files())
  const host = recordingHost()
  const loader = new VktLoader(host)
  // Only then is there a use for a common property database.
  loader.interceptManifest = (manifest) => {
    // The package then names no property files, and the load must still tell that the property
    // database is loaded.
    manifest.assets = manifest.assets.filter(({ type }) => !type.includes('.Property'))
  }
  const options = { placementTransform: null, bvhOptions: null, sharedPropertyDbPath: null }
  loader.loadFile('/models/tiny.vkt', options as unknown as LoadOptions)
  await workers.deliverAll()
  expect(host.heard).toEqual(expect.arrayContaining(['complete', 'propertyDbLoaded']))
})

test('with a pack missing the model stays, with a hole and one error', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { workers, host } = startLoad({ missing: /\/1\.pf$/ })
  await workers.deliverAll()
  const steps = host.heard.filter((step) => step !== 'propertyDbLoaded')
  expect(steps.slice(-2)).toEqual(['complete', 'error 5'])
  expect(host.heard.filter((step) => step.startsWith('error'))).toHaveLength(1)
  // The fragment of the lost pack keeps its entry in the list, but its id doesn't rise above 0.
  expect(Array.from(host.loaded[0].getFragmentList().geomids).filter((id) => id > 0)).toHaveLength(2)
})

/** Each is sound as far as it can be read, and yet the building has holes or is gone. */
test.each<[string, string[], Conditions['damage']]>([
  [
    'a geometry pack cut so that it reads as an empty one',
    ['complete', 'error 2'],
    (files) => files.set(`${FOLDER}1.pf`, new PackFileWriter('PackFile').finish()),
  ],
  [
    'a manifest that no longer tells which packs hold geometry',
    ['complete', 'error 2'],
    (_, loader) => {
      loader.interceptManifest = (manifest) => manifest.typesets?.pop()
    },
  ],
  [
    'a fragment list without fragments',
    ['error 2'],
    (files) => files.set(`${FOLDER}FragmentList.pack`, writeFragmentList([])),
  ],
  [
    'another pack in the place of the fragment list',
    ['error 2'],
    (files) => files.set(`${FOLDER}FragmentList.pack`, writeInstances([{ definition: 0 }])),
  ],
])('does not take for whole: %s', async (_, steps, damage) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { workers, host } = startLoad({ damage })
  await workers.deliverAll()
  // Where a model could be built, "complete" comes before the error; without fragments there is
  // only the error.
  expect(host.heard.filter((step) => /complete|error/.test(step))).toEqual(steps)
})

test('models that are loaded at once share the offset of the first one that comes', async () => {
  const { workers, host, loader: gone } = startLoad()
  const offsets: unknown[] = []
  const load = (globalOffset?: Vector3Record) => {
    // The object is kept because the loader writes the offset it used back into it. The later
    // loads pass undefined here and still read 1, 2, 3.
    const options: LoadOptions = { globalOffset }
    new VktLoader(host).loadFile('/models/tiny.vkt', options, (model) => {
      // The first model to come becomes the host's current one and is not replaced by the others.
      host.model ??= model
      // Host pages read it in their own record.
      offsets.push(model.getData().globalOffset, options.globalOffset)
    })
  }
  const offset = { x: 1, y: 2, z: 3 }
  load(offset)
  load()
  gone.dtor()
  load()
  await Promise.resolve()
  await workers.deliverAll()
  // Three loads push two offsets each; the one released before its first message adds none.
  expect(offsets).toEqual(Array(6).fill(offset))
})

test('what was read ahead is not read again; what nobody wants is dropped', async () => {
  const workers = new MemoryWorkers(files())
  // Counts how often a worker is told to read a package. Reading ahead the same path leaves one
  // request; another path costs its own request plus a new one.
  const post = vi.spyOn(Worker.prototype, 'postMessage')
  for (const [path, reads] of [
    ['/models/tiny.vkt', 1],
    ['/models/other.vkt', 2],
  ] as const) {
    post.mockClear()
    // Not awaited, since the promise waits for the worker, whose messages come through only with
    // the next line.
    void readAhead(path)
    await workers.deliverAll()
    const host = recordingHost()
    const loader = new VktLoader(host)
    loader.loadFile('/models/tiny.vkt')
    expect(host.heard).toEqual([])
    // What the worker has said before comes by itself.
    await new Promise((wait) => setTimeout(wait))
    await workers.deliverAll()
    expect(host.heard).toContain('complete')
    expect(post.mock.calls.filter(([{ operation }]) => operation === 'LOAD_VKT')).toHaveLength(reads)
    loader.dtor()
    expect(workers.alive).toBe(0)
  }
})

test('a missing package fails once and leaves no worker', async () => {
  const { workers, host } = startLoad({ missing: /tiny/ })
  await workers.deliverAll()
  expect([host.heard, workers.alive]).toEqual([['error 5'], 0])
})

test.each([
  [0, ['error 3']],
  [1, ['5 %', 'success', 'vktLoaded', '100 %', 'textures', 'complete', 'propertyDbUnavailable']],
])('with room for %i workers a load still ends', async (room, steps) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { workers, host } = startLoad({ room })
  await workers.deliverAll()
  // Drops percentages of two digits, such as 33 % and 67 %, but keeps 5 % and 100 %. With a single
  // worker the building completes and only the properties are unavailable.
  expect(host.heard.filter((step) => !/^[1-9][0-9] %/.test(step))).toEqual(steps)
  expect(workers.alive).toBe(0)
})

test('released after any message, a load is never heard again', async () => {
  // A complete run first tells how many messages there are, so the loop can release a load before
  // the first, after the last and at each point between.
  const messages = await startLoad().workers.deliverAll()
  expect(messages).toBeGreaterThan(10)
  for (let count = 0; count <= messages; count++) {
    const { workers, host, loader } = startLoad()
    for (let i = 0; i < count; i++) await workers.deliver()
    loader.dtor()
    // Releasing twice must do no more than releasing once.
    loader.dtor()
    const heard = host.heard.length
    await workers.deliverAll()
    expect([workers.alive, host.heard.slice(heard)]).toEqual([0, []])
  }
})

test('released by whoever hears of a step, a load says nothing more', async () => {
  const complete = startLoad()
  await complete.workers.deliverAll()
  for (let count = 1; count <= complete.host.heard.length; count++) {
    const { workers, host, loader } = startLoad()
    const { heard } = host
    heard.push = (step) => {
      // Writes by index, because calling `push` here would call this function again. The loader is
      // thus released from inside its own callback.
      heard[heard.length] = step
      if (heard.length === count) loader.dtor()
      return heard.length
    }
    await workers.deliverAll()
    // The second argument names the last step heard in the failure message.
    expect([workers.alive, heard.length], heard.at(-1)).toEqual([0, count])
  }
})

test('faults of the page keep neither the building nor its properties from loading', async () => {
  const { workers, host } = startLoad()
  const { heard } = host
  const fault = () => {
    throw new Error('fault of the page')
  }
  host.api.addEventListener('vktLoaded', ({ model }: { type: string; model?: RenderModel }) => {
    model?.getObjectTree(fault)
    model?.getProperties(2, (result) => heard.push(String(result?.name)))
    fault()
  })
  heard.push = (step) => {
    // The step is stored before the fault is thrown, so the list still shows that it was reached.
    heard[heard.length] = step
    return /100 %|propertyDbLoaded/.test(step) ? fault() : heard.length
  }
  const faults: unknown[] = []
  // `push` returns the new length, which is truthy, so a thrown fault doesn't end the loop; it
  // ends when `deliver` yields something falsy.
  while (await workers.deliver().catch((thrown) => faults.push(thrown)));
  expect(faults).toHaveLength(3)
  expect(heard).toEqual(expect.arrayContaining(['complete', 'Wall']))
})

test('property questions wait for the database, and fail with it', async () => {
  const answers: unknown[] = []
  const ask = (model: RenderModel) =>
    model.getProperties(
      2,
      (result) => answers.push(result?.name),
      (error) => answers.push(error),
    )
  // Each round asks three times: before the database is there, after the load has ended and after
  // the release. The second round lacks a property file, so its first two answers are errors.
  for (const missing of [undefined, /objects_/]) {
    const { workers, host, loader } = startLoad({ missing })
    host.api.addEventListener('vktLoaded', ({ model }: { type: string; model?: RenderModel }) => ask(model!))
    await workers.deliverAll()
    ask(host.loaded[0])
    await workers.deliverAll()
    loader.dtor()
    ask(host.loaded[0])
  }
  const released = { code: 1, msg: 'Failed to load properties' }
  expect(answers).toEqual(['Wall', 'Wall', released, expect.anything(), expect.anything(), released])
})
