/*
 * Checks the property database, its search and the object tree against small models written as
 * plain arrays. The database helper turns such a model into the five files that the constructor
 * expects, so the tests run through the real parsing of bytes. The tree tests pass the database
 * and its root nodes to buildObjectTree and read the result back through InstanceTreeAccess as
 * nested lists.
 */
import { expect, test, vi } from 'vitest'
import { InstanceTreeAccess } from '../../shared/InstanceTreeAccess'
import type { ObjectTreeResult } from '../../shared/properties'
import { buildObjectTree } from './objectTree'
import { PropertyDatabase } from './PropertyDatabase'
import { searchTerms } from './search'

type Value = string | number | boolean | null
type Pair = [attribute: string, value: Value]

/**
 * The place in this list is the attribute id. Width has a display name of its own, the empty one
 * of Material falls back to its name, and the last number of Cost hides it.
 */
const DEFINITIONS = [
  ['parent', '__parent__', 11, null, null, null, 0],
  ['child', '__child__', 11, null, null, null, 0],
  ['name', '__name__', 20, null, null, null, 0],
  ['instanceof_objid', '__instanceof__', 11, null, null, null, 0],
  ['flags', '__node_flags__', 2, null, null, null, 0],
  ['Width', 'Dimensions', 3, 'm', null, '宽度', 0],
  ['Material', 'Materials', 20, null, null, '', 0],
  ['Cost', 'Other', 3, null, null, null, 1],
]

/** Ways to break the lines of one and the same list. */
const STYLES: Record<string, (values: string[]) => string> = {
  'a comma at the end': (values) => `[${values.join(',\n')}]`,
  'brackets apart': (values) => `[\n${values.join(',\r\n')}\n]\n`,
  'a comma in front, blank lines': (values) => `[\n\n ${values.join('\n\n, ')}\n]`,
  'carriage returns': (values) => `[${values.join(',\r')}]`,
}

function database(objects: Pair[][], write = STYLES['a comma at the end']): PropertyDatabase {
  // Equal values share one index, so objects with the same word point at the same line.
  const values = [...new Set(objects.flat().map(([, value]) => value))]
  const bytes = (text: string) => new TextEncoder().encode(text)
  const pairs = objects.map((object) =>
    object.map(([name, value]) => [DEFINITIONS.findIndex((d) => d[0] === name), values.indexOf(value)]),
  )
  // Counted in pairs, not in numbers: objects with 0, 2 and 3 pairs begin at 0, 0 and 2.
  const offsets = pairs.map((_, i) => pairs.slice(0, i).flat().length)
  const json = (list: Value[]) => write(list.map((value) => JSON.stringify(value)))
  // The attributes are parsed as one JSON text, so the line style under test applies only to the
  // other four files.
  return new PropertyDatabase({
    attrs: bytes(JSON.stringify(DEFINITIONS)),
    values: bytes(json(values)),
    ids: bytes(json(objects.map((_, i) => `id-${i}`))),
    avs: bytes(write(pairs.flat(2).map(String))),
    offsets: bytes(write(offsets.map(String))),
  })
}

/**
 * Each is awkward in its own way: escapes, characters of several bytes, an exponent, an empty
 * text, and brackets and a comma that look like those between values.
 */
const WORDS: Value[] = [
  '外墙 "A"',
  'Ünder WALL',
  'wall\n2',
  'C:\\wall',
  1300,
  0.5,
  1e21,
  true,
  null,
  '',
  '[x],',
  'Wall',
]
/**
 * 5 and 12 have no common divisor, so Width also goes through all the words, in another order than
 * Material.
 */
const OBJECTS: Pair[][] = Array.from({ length: 40 }, (_, i) => [
  ['name', `Object ${i}`],
  ['Material', WORDS[i % WORDS.length]],
  ['Width', WORDS[(i * 5) % WORDS.length]],
])

test.each(Object.keys(STYLES))('reads what stands in the files: %s', (style) => {
  const properties = database(OBJECTS, STYLES[style])
  OBJECTS.forEach((object, dbId) => {
    expect(properties.getObjectProperties(dbId)).toMatchObject({
      dbId,
      externalId: `id-${dbId}`,
      name: `Object ${dbId}`,
      properties: object.slice(1).map(([, displayValue]) => ({ displayValue })),
    })
  })
  expect(properties.getExternalIdMapping().get('id-7')).toBe(7)

  for (const term of ['wall', '墙', '00', '1e+21', 'tr', '.5', 'x]', 'null', '\\w']) {
    // A null is never a hit, so the term "null" has to find nothing.
    const holds = ([, value]: Pair) => value !== null && String(value).toLowerCase().includes(term)
    // Object 0 is left out of the search: its Material contains 墙, yet it must not be found.
    const expected = OBJECTS.flatMap((object, dbId) => (dbId > 0 && object.some(holds) ? [dbId] : []))
    expect(properties.bruteForceSearch(term), term).toEqual(expected)
  }
})

test('search: all terms, phrases, only in the named attributes', () => {
  const properties = database([
    [],
    [
      ['name', 'Basic wall'],
      ['Width', 30],
    ],
    [
      ['name', 'wall basic'],
      ['Width', 30],
    ],
    [
      ['Material', 'basic wall'],
      ['name', 'x'],
    ],
  ])
  expect(properties.bruteForceSearch('BASIC wall')).toEqual([1, 2, 3])
  // A phrase keeps its word order, which rules out "wall basic" of object 2.
  expect(properties.bruteForceSearch('"basic wall"')).toEqual([1, 3])
  // The terms may be met by different attributes of one object, here name and Width.
  expect(properties.bruteForceSearch('"basic wall" 30')).toEqual([1])
  expect(properties.bruteForceSearch('basic', ['Material'])).toEqual([3])
  // In the file 30 follows a line feed behind "Basic wall"; a phrase must not match across that
  // border between values.
  expect(properties.bruteForceSearch('"\n30"')).toEqual([])
  // Single letters and digits and empty phrases are dropped, but a single Chinese character is a
  // word.
  expect(searchTerms('a 墙 7 "" ab "c d"')).toEqual(['墙', 'ab', 'c d'])
})

test('an instance shows its own properties first, then those of its type, also of a circle of types', () => {
  const properties = database([
    [],
    [
      ['instanceof_objid', 2],
      ['Material', 'wood'],
    ],
    [
      ['name', 'Door'],
      ['Material', 'steel'],
      ['Cost', 9],
      ['instanceof_objid', 3],
    ],
    [
      ['Width', 1.2],
      ['instanceof_objid', 2],
    ],
  ])
  // Object 1 takes its name and Cost from type 2, and Width from type 3 by way of 2. Its own
  // "wood" hides the "steel" of the type. Types 2 and 3 name each other, so this would not end
  // without the memory of visited types.
  const door = properties.getObjectProperties(1)
  expect(door?.name).toBe('Door')
  expect(door?.properties.map((p) => [p.displayName, p.displayValue, p.units, p.hidden])).toEqual([
    ['Material', 'wood', null, false],
    ['Cost', 9, null, true],
    ['宽度', 1.2, 'm', false],
  ])
  expect(properties.getObjectProperties(1, ['externalId'])).toEqual({
    dbId: 1,
    externalId: 'id-1',
    properties: [],
  })
  // The filter also passes over instanceof_objid, so the type with the Width is not consulted.
  expect(properties.getObjectProperties(1, ['Width'])).toBeNull()
  expect(properties.getObjectProperties(99)).toBeNull()
  // Object 3 lists "steel" because it inherits from 2, while object 1 counts only with its own
  // "wood".
  expect(properties.getAttributeToIdMap().get('Material')).toMatchObject({
    isnumber: false,
    values: [
      { value: 'wood', id: 1 },
      { value: 'steel', id: 2 },
      { value: 'steel', id: 3 },
    ],
  })
})

test('damaged files are refused', () => {
  const bytes = (text: string) => new TextEncoder().encode(text)
  const files = {
    attrs: bytes('[["a"]]'),
    values: bytes('[1]'),
    ids: bytes('["x"]'),
    avs: bytes('[0,0]'),
    offsets: bytes('[0]'),
  }
  // The undamaged files must load, or the errors below would prove nothing about the damage.
  expect(new PropertyDatabase(files).getObjectProperties(0)?.properties).toHaveLength(1)
  // The first three are well-formed lists that point outside the others: value 5 of one, attribute
  // 7 of one, a start at pair 9 of one. The rest are cut off or no list at all; in the ids a
  // bracket inside a text must not pass for the closing one.
  for (const damage of [
    { avs: '[0,5]' },
    { avs: '[7,0]' },
    { offsets: '[9]' },
    { attrs: '[["a"]' },
    { values: 'x' },
    { values: '[1,\n"half' },
    { ids: '["x [2]"' },
    { avs: '[0,0' },
  ]) {
    const [[kind, text]] = Object.entries(damage)
    expect(() => new PropertyDatabase({ ...files, [kind]: bytes(text) })).toThrow()
  }
})

function listTree({ rootId, instanceTreeStorage, instanceBoxes }: ObjectTreeResult) {
  const tree = new InstanceTreeAccess(instanceTreeStorage!, rootId!, instanceBoxes)
  const list = (id: number): unknown => {
    const below: unknown[] = []
    // Children are listed before fragments, an order the expected lists rely on.
    tree.enumNodeChildren(id, (child) => below.push(list(child)))
    tree.enumNodeFragments(id, (fragment) => below.push(`fragment ${fragment}`))
    return { [`${id} ${tree.name(id)}`]: below }
  }
  return { tree, listed: list(rootId!) }
}

test('the tree holds what can be seen, each object once', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Building names itself as a child, and Floor claims Wall, which Building already has; neither
  // may appear twice.
  const properties = database([
    [],
    [
      ['name', 'Building'],
      ['child', 2],
      ['child', 3],
      ['child', 4],
      ['child', 1],
    ],
    [
      ['name', 'Wall'],
      ['parent', 1],
      ['child', 5],
    ],
    [
      ['name', 'Type'],
      ['parent', 1],
    ],
    [
      ['name', 'Floor'],
      ['parent', 1],
      ['child', 2],
      ['child', 6],
    ],
    [
      ['name', 'Window'],
      ['parent', 2],
    ],
    [
      ['name', 'Slab'],
      ['parent', 4],
      ['flags', 3],
    ],
  ])
  const boxes = new Float32Array([0, 0, 0, 1, 1, 1, 5, 0, 0, 6, 1, 1, 0, 0, -1, 9, 9, 0, 2, 0, 0, 3, 1, 1])
  const result = buildObjectTree(properties, properties.findRootNodes(), Int32Array.of(2, 2, 6, 5), boxes)
  const { tree, listed } = listTree(result)
  // Type has no fragments and disappears. Window stands beside Wall rather than below it, as Wall
  // has fragments of its own.
  expect(listed).toEqual({
    '1 Building': [
      { '2 Wall': ['fragment 0', 'fragment 1'] },
      { '5 Window': ['fragment 3'] },
      { '4 Floor': [{ '6 Slab': ['fragment 2'] }] },
    ],
  })
  // The lowest z of -1 comes from the slab's fragment and the highest of 1 from the others.
  const box = new Float32Array(6)
  tree.getNodeBox(1, box)
  expect([...box]).toEqual([0, 0, -1, 9, 9, 1])
  // Only object 6 has flags in its file, and its 3 is kept; the other two values are assigned
  // while building.
  expect([1, 2, 6].map((id) => tree.getNodeFlags(id))).toEqual([0, 6, 3])
  expect(warn).toHaveBeenCalledOnce()
  warn.mockRestore()

  // As very old packages do, which don't tell whose fragments they are.
  const nobodys = buildObjectTree(properties, properties.findRootNodes(), Int32Array.of(0, 0, 0, 0), boxes)
  // No tree comes back, just the count of ids, 0 to 6.
  expect(nobodys).toEqual({ maxTreeDepth: 0, objectCount: 7 })
})

test('several roots get one above them, which lists those with something to see', () => {
  const properties = database([
    [],
    [
      ['name', 'A'],
      ['child', 4],
    ],
    [
      ['name', 'B'],
      ['child', 5],
    ],
    [
      ['name', 'C'],
      ['child', 6],
    ],
    [['name', 'a']],
    [['name', 'b']],
    [['name', 'c']],
  ])
  // Nothing belongs to object 5, so its root B is missing below.
  const result = buildObjectTree(properties, properties.findRootNodes(), Int32Array.of(4, 6))
  expect(result.rootId).toBe(0)
  // The added root has an empty name, hence the space at the end of its key.
  expect(listTree(result).listed).toEqual({
    '0 ': [{ '1 A': [{ '4 a': ['fragment 0'] }] }, { '3 C': [{ '6 c': ['fragment 1'] }] }],
  })
})
