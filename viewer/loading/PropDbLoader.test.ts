/*
 * Checks which database worker a `PropDbLoader` uses and whose callbacks an answer reaches. Three
 * loaders run side by side, one with property files of its own and two that fall back on the
 * common path; replies are then given by hand, matched by `cbId`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { boxAt, makeModel } from '../../test/fixtures/makeModel'
import { ScriptedWorker, useScriptedWorkers } from '../../test/fixtures/scriptedWorkers'
import { EventDispatcher } from '../foundation/EventDispatcher'
import type { ObjectTreeRequest, PropertiesRequest } from '../shared/protocol'
import { PropDbLoader } from './PropDbLoader'

beforeEach(() => {
  useScriptedWorkers()
  vi.stubGlobal('ENABLE_TRACE', false)
})

const SHARED = 'https://site.example/shared/'

/** Starts the database of a model, which has such files of its own. */
function startLoader(values: string[]): PropDbLoader {
  const { model } = makeModel([{ matrix: boxAt(0, 0, 0) }])
  // Only `values` differs between the tests' models: an empty list leaves the model without files
  // of its own.
  const propertydb = { attrs: [], avs: [], ids: [], offsets: [], values }
  Object.assign(model.getData(), { propertydb, basePath: 'https://site.example/own/' })
  const loader = new PropDbLoader(SHARED, model, new EventDispatcher())
  loader.load()
  return loader
}

test('models without property files share the worker of their common database, each with its own answers', () => {
  const own = startLoader(['objects_vals.json'])
  const [first, second] = [startLoader([]), startLoader([])]
  expect(ScriptedWorker.all).toHaveLength(2)
  const [ownWorker, sharedWorker] = ScriptedWorker.all
  const trees = sharedWorker.requests as ObjectTreeRequest[]
  expect((ownWorker.requests as ObjectTreeRequest[]).map(({ url }) => url)).toEqual([
    'https://site.example/own/',
  ])
  expect(trees.map(({ url }) => url)).toEqual([SHARED, SHARED])

  const heard: unknown[] = []
  for (const loader of [first, second]) {
    // Asked before either tree has been answered, so both questions have to wait.
    loader.getProperties(
      7,
      (found) => heard.push(found?.name),
      (error) => heard.push(error),
    )
  }
  const error = { instanceTree: null, maxTreeDepth: 0 } as const
  // Fails the first loader's tree alone; the second must hear nothing of it.
  sharedWorker.reply({ cbId: trees[0].cbId, error })
  expect(heard).toEqual([error])
  sharedWorker.reply({ cbId: trees[1].cbId, result: { maxTreeDepth: 0, objectCount: 9 } })
  // Requests 0 and 1 were the trees, so this is the second loader's question, sent once its tree
  // was there.
  const { cbId } = sharedWorker.requests[2] as PropertiesRequest
  sharedWorker.reply({ cbId, result: { dbId: 7, name: 'Wall', properties: [] } })
  expect(heard).toEqual([error, 'Wall'])

  for (const loader of [own, first, second]) loader.dtor()
  expect(ScriptedWorker.alive).toEqual([sharedWorker])
  startLoader([])
  // Two trees, one question and the new loader's tree: the common worker outlived its users and is
  // used again.
  expect(sharedWorker.requests).toHaveLength(4)
})
