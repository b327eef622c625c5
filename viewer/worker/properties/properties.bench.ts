/*
 * Invents the property files of a building as text and times the property code on them. Both times
 * are divided by that of JSON.parse on the same text, so the figures depend less on the machine.
 * The first covers the way from bytes to finished tree, the second a search in a database that is
 * already built.
 */
import { test } from 'vitest'
import { fastest, figure } from '../../../test/figure'
import { buildObjectTree } from './objectTree'
import { PropertyDatabase, type PropertyFiles } from './PropertyDatabase'

const OBJECTS = 300_000
const VALUES = 1_000_000
const PER_ROOM = 100
const ROOMS = OBJECTS / PER_ROOM

test('property files of a large building', () => {
  const texts = propertyFiles()
  const encoder = new TextEncoder()
  const files = Object.fromEntries(
    Object.entries(texts).map(([kind, text]) => [kind, encoder.encode(text)]),
  ) as unknown as PropertyFiles
  // Fragment 0 belongs to object 3000, the first part; the building and its rooms have no
  // fragments of their own.
  const fragments = Int32Array.from({ length: OBJECTS - ROOMS }, (_, i) => ROOMS + i)

  const parse = fastest(() => Object.values(texts).map((text) => JSON.parse(text)))
  // The database is made inside the timed function, so reading the files counts too.
  const tree = fastest(() => {
    const database = new PropertyDatabase(files)
    buildObjectTree(database, database.findRootNodes(), fragments)
  })
  figure('property files to finished tree ÷ JSON.parse of the files', tree / parse, 2)

  const database = new PropertyDatabase(files)
  const parseValues = fastest(() => JSON.parse(texts.values))
  const search = fastest(() => database.bruteForceSearch('wall 墙 123'))
  figure('search with three terms ÷ JSON.parse of the values', search / parseValues, 2)
})

/** One building of rooms with a hundred parts each; half the values are numbers. */
function propertyFiles(): Record<keyof PropertyFiles, string> {
  const attributes = ['__child__', '__parent__', '__name__', 'Dimensions', 'Material'].map((name) => [
    name,
    name,
    0,
  ])
  const values: string[] = []
  // Value i is the number i, so a child or parent pair can use an object's id as its value index.
  for (let i = 0; i < OBJECTS; i++) values.push(String(i))
  while (values.length < VALUES) {
    values.push(
      values.length % 2 ? JSON.stringify(`Basic Wall 墙体 [${values.length}]`) : String(values.length * 0.25),
    )
  }
  const pairs: number[] = []
  const offsets: number[] = []
  for (let dbId = 0; dbId < OBJECTS; dbId++) {
    // Counted in pairs, not in numbers: object 0 has three pairs, so object 1 starts at 3.
    offsets.push(pairs.length / 2)
    // From here on odd value indexes hold texts and even ones numbers: object 10 takes its name
    // from 300021 and its dimension from 300020, which is 75005.
    pairs.push(2, OBJECTS + 1 + 2 * dbId, 3, OBJECTS + 2 * dbId)
    if (dbId === 1) for (let room = 2; room < ROOMS; room++) pairs.push(0, room)
    else if (dbId < ROOMS) pairs.push(1, 1)
    if (dbId > 1 && dbId < ROOMS)
      for (let i = 0; i < PER_ROOM; i++) pairs.push(0, ROOMS + (dbId - 2) * PER_ROOM + i)
    // The reverse of the rooms' child pairs: part 3250 names room 4, whose children are 3200 to
    // 3299.
    if (dbId >= ROOMS) pairs.push(1, 2 + Math.floor((dbId - ROOMS) / PER_ROOM))
  }
  return {
    attrs: JSON.stringify(attributes),
    values: `[${values.join(',\n')}]`,
    ids: `[${offsets.map((_, i) => `"part-${i}"`).join(',\n')}]`,
    avs: JSON.stringify(pairs),
    offsets: JSON.stringify(offsets),
  }
}
