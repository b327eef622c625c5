/*
 * Runs whole loads of a small drawing through `Q2DLoader`, from the files to the model, and
 * compares what the host was told. `writeDrawing` makes the files, and `filesOf` puts them under
 * the addresses that the loader will ask for. `MemoryWorkers` serves these files and hands over
 * messages when the test says so. `ScriptedWorker` leaves every reply to the test, which can then
 * break a load at a chosen point. `startLoad` begins each load and notes the outcome in
 * `host.heard`, next to the host's own steps.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { MemoryWorkers } from '../../test/fixtures/memoryWorkers'
import { recordingHost } from '../../test/fixtures/recordingHost'
import { ScriptedWorker, useScriptedWorkers } from '../../test/fixtures/scriptedWorkers'
import { type DrawingChoices, type DrawingDescription, writeDrawing } from '../../tools/modelFiles/drawing'
import { Matrix4 } from '../foundation/three'
import { drawingOf } from '../scene/DrawingData'
import type { WorkerReply } from '../shared/protocol'
import type { LoadOptions } from './LoadOptions'
import { Q2DLoader } from './Q2DLoader'

/**
 * What `/plans/` becomes when resolved against the page address set in `beforeEach`.
 */
const FOLDER = 'https://site.example/plans/'

/** Two meshes: object 5 appears in both, 9 in the second one only. */
const PLAN: DrawingDescription = {
  ops: [
    { objectId: 5 },
    { polyline: Array.from({ length: 17_000 }, (_, i) => i % 1000) },
    { objectId: 9 },
    { polyline: [0, 0, 2000, 1000] },
  ],
  paperColor: 0xff102030,
  metadata: { page_dimensions: { page_width: 20, page_height: 10, plot_width: 2000, plot_height: 1000 } },
  objects: [{ name: 'Sheet' }, { name: 'Wall' }],
}

/**
 * The keys are full addresses: `drawing.q2d` is filed as the folder followed by that name.
 */
function filesOf(drawing: DrawingDescription, choices?: DrawingChoices): Map<string, Uint8Array> {
  const files = Array.from(writeDrawing(drawing, choices), ([name, bytes]) => [FOLDER + name, bytes] as const)
  return new Map(files)
}

beforeEach(() => {
  vi.stubGlobal('ENABLE_TRACE', false)
  vi.stubGlobal('location', new URL('https://site.example/Model/index.html'))
  vi.stubGlobal('window', globalThis)
  // Loads that fail on purpose may write to the console; that would clutter the test output.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

function startLoad(options: LoadOptions = {}) {
  const host = recordingHost()
  const loader = new Q2DLoader(host)
  const started = loader.loadFile(
    '/plans/drawing.q2d',
    options,
    () => host.heard.push('success'),
    (code) => host.heard.push(`error ${code}`),
  )
  // The load is accepted and nothing is heard yet, so callbacks come only after `loadFile` has
  // returned. This holds for the failing loads below as well.
  expect([started, host.heard]).toEqual([true, []])
  return { host, loader }
}

test.each([
  ['streamed', {}],
  ['compressed', { compressed: true }],
])('a %s drawing tells its steps in order and leaves only the property worker', async (_, choices) => {
  const workers = new MemoryWorkers(filesOf(PLAN, choices))
  // Classic pages have no matrices to give, but records like them.
  const { elements } = new Matrix4().makeScale(2, 2, 2).setPosition(100, 0, 0)
  const placementTransform = { elements } as Matrix4
  const { host, loader } = startLoad({ placementTransform, modelSpace: true })
  await workers.deliverAll()
  // Percentages and background steps are left out, so that only the order of the main steps is
  // compared.
  const steps = host.heard.filter((step) => !/^\d+ %|^background/.test(step))
  expect(steps).toEqual(['success', 'vktLoaded', 'complete', 'propertyDbLoaded'])
  expect(workers.alive).toBe(1)

  const [model] = host.loaded
  const data = drawingOf(model)
  // The paper's bytes 10, 20, 30 come out as 30, 20, 10, and the leading ff is dropped. The scale
  // of 2 is that of the placement matrix.
  expect(data).toMatchObject({ bgColor: 0x302010, maxObjectNumber: 9, modelScale: 2, layerCount: 1 })
  // The page is 20 by 10. Doubled it is 40 by 20, and the shift of 100 along x makes it reach from
  // 100 to 140.
  expect([data.bbox.min.x, data.bbox.max.x, data.bbox.max.y]).toEqual([100, 140, 20])
  expect(data.fragments).toMatchObject({ length: 2, numLoaded: 2 })
  expect(data.fragments.fragId2dbId).toEqual([Int32Array.of(5), Int32Array.of(5, 9)])
  expect(data.fragments.dbId2fragId).toEqual(
    new Map([
      [5, [0, 1]],
      [9, [1]],
    ]),
  )
  const list = model.getFragmentList()
  // Fragment 1 holds objects 5 and 9, so there is no single id to give and the answer is 0.
  expect([list.getDbId(0), list.getDbId(1), list.isFragVisible(1)]).toEqual([5, 0, true])
  loader.dtor()
  // Releasing the loader also ends the property worker, which had outlived the load.
  expect(workers.alive).toBe(0)
})

test.each([undefined, 0xffffffff])(
  'a drawing on which nothing is drawn says so, paper %s',
  async (paperColor) => {
    // The page size is kept, so the drawing has a sheet and lacks only content.
    const { metadata } = PLAN
    const workers = new MemoryWorkers(filesOf({ ops: [], paperColor, metadata }))
    const { host } = startLoad()
    await workers.deliverAll()
    expect(host.heard.filter((step) => /^(complete|error)/.test(step))).toEqual(['complete', 'error 9'])
  },
)

test('options that no worker can be told are an error', async () => {
  const workers = new MemoryWorkers(filesOf(PLAN))
  // A function cannot be copied into a worker message, so sending the options fails.
  const { host } = startLoad({ bgColor: (() => 0) as unknown as number })
  await workers.deliverAll()
  expect([host.heard, workers.alive]).toEqual([['error 2'], 0])
})

/** Lets the workers' own code answer the requests that are open. */
async function answersOf(worker: ScriptedWorker): Promise<WorkerReply[]> {
  // Imported at the time of the call, so that after `vi.resetModules()` the worker code starts
  // with fresh state.
  const { askWorker } = await import('../../test/fixtures/askWorker')
  const atOnce = { pause: () => Promise.resolve(), cut: (bytes: Uint8Array) => [bytes] }
  // `splice` empties the list, so a later call answers only the requests that came since.
  const replies = worker.requests.splice(0).map((request) => askWorker(request, filesOf(PLAN), atOnce))
  return (await Promise.all(replies)).flat()
}

const BROKEN = { error: { code: 3, msg: 'Network failure', args: {} } } as const

// The number after the name is the worker's place in `ScriptedWorker.all`: 0 reads the drawing, 1
// downloads it. The last number is the expected error code.
test.each([
  ['the download breaks', 1, (worker: ScriptedWorker) => worker.reply(BROKEN), 3],
  ['the download’s worker breaks down', 1, (worker: ScriptedWorker) => worker.crash(), 3],
  ['the download says nonsense', 1, (worker: ScriptedWorker) => worker.reply(null), 1],
  ['the reader fails', 0, (worker: ScriptedWorker) => worker.reply(BROKEN), 3],
  ['the reader breaks down', 0, (worker: ScriptedWorker) => worker.crash(), 3],
  ['the reader says nonsense', 0, (worker: ScriptedWorker) => worker.reply(null), 1],
])('%s: one error, and what has arrived is kept', async (_, place, fail, code) => {
  // First round: the failure comes before any data, so there is one error and no worker is left.
  useScriptedWorkers()
  const early = startLoad()
  fail(ScriptedWorker.all[place])
  expect([early.host.heard, ScriptedWorker.alive]).toEqual([[`error ${code}`], []])

  // A worker keeps the drawing that it is reading.
  vi.resetModules()
  useScriptedWorkers()
  const { host } = startLoad()
  const [parser, streamer] = ScriptedWorker.all
  // Only the first reply of the download is passed on, so the failure below strikes in the middle
  // of the file.
  const [frames] = await answersOf(streamer)
  streamer.reply(frames)
  for (const reply of await answersOf(parser)) parser.reply(reply)
  fail(ScriptedWorker.all[place])
  // When the download broke, the reader still finishes what it was given. When the reader itself
  // broke, these replies must change nothing.
  for (const reply of await answersOf(parser)) parser.reply(reply)
  expect(host.heard.slice(-2)).toEqual(['complete', `error ${code}`])
  const data = drawingOf(host.loaded[0])
  // With the reader intact the second mesh arrives too, and with it object 9. Without it the model
  // stays at the first mesh and object 5.
  expect(data.maxObjectNumber).toBe(place === 1 ? 9 : 5)
  expect(data.fragments.length).toBe(place === 1 ? 2 : 1)
  expect(ScriptedWorker.alive).toHaveLength(1)
})

test('a drawing cut in half shows its first half, and tells so once', async () => {
  const files = filesOf(PLAN)
  const bytes = files.get(`${FOLDER}drawing.q2d`)!
  // An odd length gives a fraction here, which `subarray` cuts down to a whole number.
  files.set(`${FOLDER}drawing.q2d`, bytes.subarray(0, bytes.length / 2))
  const workers = new MemoryWorkers(files)
  const { host } = startLoad()
  await workers.deliverAll()
  expect(host.heard.filter((step) => /complete|error/.test(step))).toEqual(['complete', 'error 2'])
})

test('released after any message, a load is never heard again', async () => {
  const files = filesOf(PLAN)
  const complete = new MemoryWorkers(files)
  startLoad()
  // The first load runs undisturbed, just to learn how many messages a full load takes.
  const messages = await complete.deliverAll()
  // Both ends are included: released before the first message and after the last. With 3 messages
  // that makes four loads.
  for (let count = 0; count <= messages; count++) {
    const workers = new MemoryWorkers(files)
    const { host, loader } = startLoad()
    for (let i = 0; i < count; i++) await workers.deliver()
    loader.dtor()
    // Steps up to the release are allowed; only what comes after this mark counts.
    const heard = host.heard.length
    await workers.deliverAll()
    expect([workers.alive, host.heard.slice(heard)]).toEqual([0, []])
  }
})
