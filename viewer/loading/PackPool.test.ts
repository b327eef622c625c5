/*
 * Drives a `PackPool` through scripted workers, whose replies and crashes the tests give by hand,
 * and compares what the pool's owner hears with what became of the packs. `poolOf` joins a reader
 * and recording callbacks to a pool and starts it; the tests then answer the requests gathered in
 * the workers. `ScriptedWorker.all` and `alive` are shared state, so they are set up anew before
 * each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ScriptedWorker, useScriptedWorkers } from '../../test/fixtures/scriptedWorkers'
import { LoadFailure } from '../shared/LoadFailure'
import { FIRST_PACKS } from '../shared/packWorkers'
import type { FetchSettings, LoadGeometryRequest, MeshMessage, WorkerReply } from '../shared/protocol'
import { PackPool, type PackPoolOwner } from './PackPool'
import { startWorker } from './workerFactory'

beforeEach(useScriptedWorkers)

const MESH = {} as MeshMessage['mesh']
const ERROR = { code: 2, msg: 'bad', args: {} } as const

/** Every way in which a pack can end, as the messages that follow the request. */
const ENDINGS: Record<string, (ids: { packId: number; workerId: number }) => WorkerReply[]> = {
  // The reply with an address takes the pack from downloading to reading, which frees its worker
  // for another download; `ended` is what takes it to over.
  loaded: (ids) => [
    { url: '', ...ids, progress: 0.5 },
    { ...ids, meshIndex: 0, mesh: MESH, progress: 0.75 },
    { ...ids, meshIndex: 1, mesh: MESH, progress: 1, ended: true },
  ],
  empty: (ids) => [{ url: '', ...ids, progress: 0.5, ended: true }],
  'not found': (ids) => [{ error: ERROR, ...ids, ended: true }],
  // The closing null names no pack, so `receive` has to drop it without ending anything a second
  // time.
  unreadable: (ids) => [{ url: '', ...ids, progress: 0.5 }, { error: ERROR, ...ids, ended: true }, null],
  'one mesh unreadable': (ids) => [
    { url: '', ...ids, progress: 0.5 },
    { error: ERROR, ...ids },
    { ...ids, meshIndex: 0, mesh: null, progress: 0.75 },
    { ...ids, meshIndex: 1, mesh: MESH, progress: 1, ended: true },
  ],
}

/**
 * A pack's id is its index, so `0.pf` is pack 0; callbacks in `owner` replace the recording ones.
 */
function poolOf(count: number, owner: Partial<PackPoolOwner> = {}) {
  const percents: number[] = []
  const onEnd = vi.fn()
  const onAllRequested = vi.fn()
  const takeMesh = vi.fn()
  const geompacks = Array.from({ length: count }, (_, id) => ({ id: `${id}.pf`, uri: `${id}` }))
  const reader = startWorker()
  const pool = new PackPool(reader, {
    settingsFor: (url) => ({ url }) as FetchSettings,
    missingPacks: () => [],
    takeMesh,
    onProgress: (percent) => percents.push(percent),
    onAllRequested,
    onEnd,
    ...owner,
  })
  reader.listen({
    onReply: (reply) => pool.receive(0, reply),
    onCrash: (message) => pool.loseWorker(0, message),
  })
  // The reader asks itself for its first packs.
  const [{ requests }] = ScriptedWorker.all
  // `start` books these packs at the reader without sending a request, so they are put in its list
  // here for the tests to answer.
  for (const packId of geompacks.keys()) {
    if (packId < FIRST_PACKS) requests.push({ packId, workerId: 0 } as LoadGeometryRequest)
  }
  pool.start(geompacks)
  return { pool, percents, onEnd, onAllRequested, takeMesh }
}

const requestsOf = (worker: ScriptedWorker) => worker.requests as LoadGeometryRequest[]

test('every pack ends once, in whatever way and order, and the load ends with the last one', () => {
  for (let round = 0; round < 200; round++) {
    useScriptedWorkers()
    const count = round % 20
    const { percents, onEnd, onAllRequested, takeMesh } = poolOf(count)
    const kinds = Object.keys(ENDINGS)
    const chosen = Array.from({ length: count }, () => kinds[Math.floor(Math.random() * kinds.length)])
    const scripts = new Map<LoadGeometryRequest, WorkerReply[]>()

    while (ScriptedWorker.alive.length > 0) {
      const [worker] = ScriptedWorker.alive.sort(() => Math.random() - 0.5)
      for (const request of requestsOf(worker)) {
        if (!scripts.has(request)) scripts.set(request, ENDINGS[chosen[request.packId]](request))
      }
      // One worker answers its requests in order, each to its last reply; only the workers are
      // mixed.
      const script = requestsOf(worker)
        .map((request) => scripts.get(request) ?? [])
        .find((replies) => replies.length > 0)
      if (!script) continue
      // While a worker is alive the end is still owed: the pool terminates its workers just before
      // it calls `onEnd`.
      expect(onEnd).not.toHaveBeenCalled()
      worker.reply(script.shift() as WorkerReply)
    }

    const isDamaged = chosen.some((kind) => kind !== 'loaded' && kind !== 'empty')
    expect(onEnd.mock.calls).toEqual([[isDamaged ? new LoadFailure(2, 'bad') : undefined]])
    // With 4 packs this is 25, 50, 75, 100, so a pack counted twice or left out would show.
    expect(percents).toEqual(Array.from({ length: count }, (_, i) => (100 * (i + 1)) / count))
    expect(onAllRequested).toHaveBeenCalledTimes(count > 0 ? 1 : 0)
    expect(takeMesh.mock.calls.length).toBe(
      chosen.reduce((sum, kind) => sum + (kind === 'loaded' ? 2 : kind === 'one mesh unreadable' ? 1 : 0), 0),
    )
  }
})

test('what the picture lacks is sent next, to the worker with the least to do', () => {
  let missing: number[] = []
  poolOf(20, { missingPacks: () => missing })
  // Pack 2 is already with the reader and 99 does not exist, so the search passes over both and
  // takes 18.
  missing = [2, 99, 18]
  const third = ScriptedWorker.all[2]
  const [request] = requestsOf(third)
  // Pack 7 is now only read, a load of 1, while a worker that still downloads has at least 2; so
  // the next pack comes here.
  third.reply({ url: '', packId: request.packId, workerId: 2, progress: 0.5 })
  expect(requestsOf(third).map(({ packId }) => packId)).toEqual([7, 18])
})

test('a server that says nothing to any worker is not asked for the rest', () => {
  const { onEnd, percents } = poolOf(99)
  const error = { code: 3, msg: 'Network failure', args: { isSilent: true } } as const
  const answer = (worker: ScriptedWorker, place: number, replies: object[]) => {
    const { packId } = requestsOf(worker).shift()!
    for (const reply of replies) worker.reply({ ...reply, packId, workerId: place } as WorkerReply)
  }
  const [first, ...others] = ScriptedWorker.all
  answer(first, 0, [{ error, ended: true }])
  // The address sets the row of silent packs back to 0, so the failures of the other workers leave
  // it one short of the number that makes the pool give up.
  answer(first, 0, [{ url: '', progress: 0.5, ended: true }])
  for (const [i, worker] of others.entries()) answer(worker, i + 1, [{ error, ended: true }])
  expect(onEnd).not.toHaveBeenCalled()
  answer(first, 0, [{ error, ended: true }])
  expect(onEnd.mock.calls).toEqual([[new LoadFailure(3, 'Network failure')]])
  expect([percents.at(-1), ScriptedWorker.alive]).toEqual([100, []])
})

test('a worker that breaks down loses what it was reading, and others download the rest', () => {
  const { onEnd, percents } = poolOf(9)
  const [reader] = ScriptedWorker.all
  // Pack 0 is being read when the worker breaks down and is lost; the reader's other packs were
  // still downloading and go back to waiting.
  reader.reply({ url: '', packId: 0, workerId: 0, progress: 0.5 })
  reader.crash()
  expect(percents).toHaveLength(1)
  for (const worker of ScriptedWorker.alive) {
    // An answer lets the pool hand out another pack, which may join this same list during the loop
    // and is then answered too.
    for (const request of requestsOf(worker)) {
      for (const reply of ENDINGS.loaded(request)) worker.reply(reply)
    }
  }
  expect([percents.length, onEnd.mock.calls]).toEqual([9, [[new LoadFailure(3, 'no script')]]])
})

test('with no worker left all packs fail', () => {
  const { onEnd } = poolOf(9)
  // A place that has lost its worker gets no new one, so this loop comes to an end.
  while (ScriptedWorker.alive.length > 0) ScriptedWorker.alive[0].crash()
  expect(onEnd.mock.calls).toEqual([[new LoadFailure(3, 'no script')]])
})

test('a mesh that the model can not take damages its pack, the rest goes on', () => {
  const { onEnd } = poolOf(1, {
    takeMesh: () => {
      throw new Error('no room')
    },
  })
  const [worker] = ScriptedWorker.all
  for (const reply of ENDINGS.loaded(requestsOf(worker)[0])) worker.reply(reply)
  expect(onEnd.mock.calls).toEqual([[new LoadFailure(2, 'Error: no room')]])
})

test('nothing is heard of a pool that was ended', () => {
  const { pool, onEnd, percents } = poolOf(3)
  const workers = ScriptedWorker.alive
  pool.end()
  pool.end()
  for (const worker of workers) for (const reply of ENDINGS.loaded(requestsOf(worker)[0])) worker.reply(reply)
  // `end` tells the owner nothing: `onEnd` is called by `finish`, which returns early once the
  // pool has ended.
  expect([ScriptedWorker.alive, percents, onEnd.mock.calls]).toEqual([[], [], []])
})
