/*
 * Asks for 1200 objects through a faked property client and checks which values readNodes hands
 * on, in which order, and where it stops. The fake answers later, backwards and with a gap, so the
 * order asked for has to come from readNodes itself.
 */
import { expect, test } from 'vitest'
import { Model } from '../../foundation/Model'
import type { ModelData, PropertyClient } from '../../foundation/ModelData'
import type { ObjectProperties, PropertyValue } from '../../shared/properties'
import { readNodes } from './nodeValues'

/**
 * Runs from 12000 down to 10, with 7000 at index 500, 6000 at 600 and 2000 at 1000.
 */
const EVERY_TENTH = Array.from({ length: 1200 }, (_, i) => 12000 - 10 * i)

/** Object 7000 has no record, and nobody answers for 2000. */
const model = new Model({
  propWorker: {
    getBulkProperties(ids, _filter, onSuccess, onError) {
      const known = ids.filter((id) => id !== 7000)
      queueMicrotask(() => (ids.includes(2000) ? onError?.() : onSuccess?.(known.reverse().map(recordOf))))
    },
  } as Partial<PropertyClient>,
} as ModelData)

function recordOf(dbId: number): ObjectProperties {
  // Of two values under one name the first is kept. '__proto__' has to come through like any other
  // name, though assigning it on an ordinary object would lose the text.
  const texts = [
    ['Role', `first ${dbId}`],
    ['Role', 'second'],
    ['__proto__', 'text'],
  ]
  const properties = texts.map(
    ([displayName, displayValue]) => ({ displayName, displayValue }) as PropertyValue,
  )
  return { dbId, properties }
}

test('hands on the values of each object in the order asked for', async () => {
  const seen = new Map<number, [string, unknown][]>()
  await readNodes(model, EVERY_TENTH, (id, values) => seen.set(id, [...values]), new AbortController().signal)
  // The last piece fails as a whole.
  expect([...seen.keys()]).toEqual(EVERY_TENTH.slice(0, 1000))
  expect(seen.get(7000)).toEqual([])
  expect(seen.get(6990)).toEqual([
    ['Role', 'first 6990'],
    ['__proto__', 'text'],
  ])
})

test('says nothing more once it has been broken off', async () => {
  const end = new AbortController()
  const seen: number[] = []
  const visit = (id: number) => {
    seen.push(id)
    if (id === 6000) end.abort()
  }
  // Breaking off ends the promise without an error.
  await readNodes(model, EVERY_TENTH, visit, end.signal)
  expect(seen).toEqual(EVERY_TENTH.filter((id) => id >= 6000))
})
