/*
 * Runs the property handlers against a pretended server that holds one tiny database, and checks
 * what they fetch and post. The helper keeps a list of addresses and a list of replies, so the
 * tests can count fetches to see whether a load was shared, repeated or given up.
 */
import { expect, test } from 'vitest'
import { FETCHING } from '../../../test/fixtures/askWorker'
import { ErrorCodes } from '../../shared/errorCodes'
import { LoadFailure } from '../../shared/LoadFailure'
import type { ObjectTreeRequest, WorkerReply, WorkerRequest } from '../../shared/protocol'
import type { Handler, WorkerSide } from '../WorkerSide'
import { createPropertyHandlers } from './propertyHandlers'

/**
 * Object 1 is "House" with pairs 0 and 1, the second of which names object 2 as its child; object
 * 2 is "Wall" with pair 2. Object 0 has no pairs.
 */
const FILES: Record<string, string> = {
  'objects_attrs.json': '[["name","__name__"],["child","__child__"]]',
  'objects_vals.json': '["House",\n2,\n"Wall"]',
  'objects_avs.json': '[0,0,1,1,0,2]',
  'objects_offs.json': '[0,0,2]',
  'objects_ids.json': '["",\n"h",\n"w"]',
}

/**
 * Empty lists name no file, so the loader falls back on its own names.
 */
const NO_FILES = { attrs: [], avs: [], ids: [], values: [], offsets: [] }
const TREE: ObjectTreeRequest = {
  operation: 'GET_OBJECT_TREE',
  cbId: 1,
  url: 'm/',
  ...FETCHING,
  propertydb: NO_FILES,
  fragToDbId: Int32Array.of(2),
}

/** A worker whose server has only the files with this ending, or fails for the rest. */
function worker(has: (name: string) => boolean, otherwise = 404) {
  // New handlers for each worker, because the loaded database lives in their closure and would
  // otherwise leak into the next test.
  const handlers = createPropertyHandlers() as unknown as Record<string, Handler<WorkerRequest>>
  const replies: WorkerReply[] = []
  const fetched: string[] = []
  const side: WorkerSide = {
    post: (reply) => replies.push(reply),
    fetch: async (url) => {
      fetched.push(url)
      // A zipped name and its plain one lead to the same text; only `has` tells them apart.
      const text = FILES[url.replace('m/', '').replace('.gz', '')]
      if (has(url) && text) return new TextEncoder().encode(text)
      const code = otherwise === 404 ? ErrorCodes.NETWORK_FILE_NOT_FOUND : ErrorCodes.NETWORK_ACCESS_DENIED
      throw new LoadFailure(code, 'no', { httpStatus: otherwise })
    },
  }
  const ask = (request: WorkerRequest) => handlers[request.operation](request, side)
  return { ask, replies, fetched }
}

test('takes the zipped files, or all plain ones when one is missing', async () => {
  const zipped = worker(() => true)
  await zipped.ask(TREE)
  expect(zipped.fetched).toHaveLength(5)
  expect(zipped.replies).toMatchObject([{ cbId: 1, result: { rootId: 1, objectCount: 3, maxTreeDepth: 1 } }])

  // One missing zipped file spoils the first five, so all five are fetched again by plain name.
  // The single reply shows that a missing file is not reported.
  const plain = worker((url) => !url.endsWith('attrs.json.gz'))
  await plain.ask(TREE)
  expect(plain.fetched).toHaveLength(10)
  expect(plain.replies).toMatchObject([{ cbId: 1, result: { rootId: 1 } }])
})

test('a request during the load waits for it; one without any load fails and spoils nothing', async () => {
  const { ask, replies, fetched } = worker(() => true)
  // This failure must not be remembered, or the tree request below could not load.
  await expect(ask({ operation: 'GET_PROPERTIES', cbId: 5, dbId: 2 })).rejects.toThrow()
  // The first tree request starts the load before it first waits, so the other two find it. Object
  // 77 does not exist and is left out of the result.
  await Promise.all([ask(TREE), ask({ operation: 'GET_PROPERTIES', cbId: 6, dbIds: [2, 77] }), ask(TREE)])
  expect(fetched).toHaveLength(5)
  expect(replies.find((reply) => reply && 'cbId' in reply && reply.cbId === 6)).toMatchObject({
    result: [{ dbId: 2, name: 'Wall', externalId: 'w' }],
  })
})

test('a refused load is reported, tried once more and then stays failed', async () => {
  const { ask, replies, fetched } = worker((url) => !url.includes('vals'), 403)
  await expect(ask(TREE)).rejects.toThrow()
  await expect(ask(TREE)).rejects.toThrow()
  // Five zipped and five plain names, all from the first request; the second gets the same failure
  // without fetching.
  expect(fetched).toHaveLength(10)
  expect(replies).toMatchObject([{ error: { code: 4 } }, { error: { code: 4 } }])
})
