/*
 * Both ways a worker can start are played through with scripted workers and fake time: a file that
 * fails or stays silent gives way to the copy in memory, and a file that reports in keeps its
 * worker.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ScriptedWorker, useScriptedWorkers } from '../../test/fixtures/scriptedWorkers'
import type { WorkerRequest } from '../shared/protocol'

beforeEach(() => {
  vi.useFakeTimers()
  // The module remembers that a file was useless. Without this reset, and the import inside each
  // test, the second case would begin with the copy and have no file to fail.
  vi.resetModules()
  useScriptedWorkers()
  vi.stubGlobal('ENABLE_INLINE_WORKER', false)
  // An element of the page with this id, which is no setting.
  vi.stubGlobal('JOV_WORKER_URL', {})
})

const request: WorkerRequest = { operation: 'GET_PROPERTIES', cbId: 1, dbId: 7 }

test.each([
  ['is missing', (worker: ScriptedWorker) => worker.crash()],
  ['is empty', () => vi.advanceTimersByTime(5000)],
])('when the script’s file %s, the copy takes over with the requests that wait', async (_, fail) => {
  const { createWorkerWithIntercept } = await import('./workerFactory')
  const onCrash = vi.fn()
  const worker = createWorkerWithIntercept(vi.fn(), onCrash)
  worker.doOperation(request)
  const [file] = ScriptedWorker.all
  fail(file)
  const [copy] = ScriptedWorker.alive
  expect(copy.requests).toEqual([request])
  expect(copy.url).toMatch(/^blob:/)

  // Nobody waits for the file again.
  createWorkerWithIntercept(vi.fn(), onCrash)
  // The second call adds only one worker, a copy: file, copy, copy.
  expect(ScriptedWorker.all.map(({ url }) => url.slice(0, 5))).toEqual(['src/w', 'blob:', 'blob:'])
  expect(onCrash).not.toHaveBeenCalled()
  copy.crash()
  expect(onCrash).toHaveBeenCalledOnce()
})

test('a script that runs gets its requests at once, and keeps its worker', async () => {
  const { createWorkerWithIntercept } = await import('./workerFactory')
  const onCrash = vi.fn()
  const worker = createWorkerWithIntercept(vi.fn(), onCrash)
  worker.doOperation(request)
  const [file] = ScriptedWorker.all
  file.reply({ isRunning: true })
  // The whole wait passes, yet nothing is replaced, since the reply has ended it. From then on a
  // crash goes to the owner.
  vi.advanceTimersByTime(5000)
  worker.doOperation(request)
  expect([ScriptedWorker.alive, file.requests]).toEqual([[file], [request, request]])
  file.crash()
  expect(onCrash).toHaveBeenCalledOnce()
})
