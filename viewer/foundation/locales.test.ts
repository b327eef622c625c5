import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

type Table = Record<string, unknown>

const FOLDER = 'res/locales'
const tableOf = (code: string): Table => JSON.parse(readFileSync(`${FOLDER}/${code}/allstrings.json`, 'utf8'))
const codes = readdirSync(FOLDER).filter((code) => existsSync(`${FOLDER}/${code}/allstrings.json`))
const english = tableOf('en')

/** What must be the same in every language: places for values, tags and addresses. */
const marks = (text: unknown) => String(text).match(/\{\d+\}|<[^>]*>/g) ?? []

/** Where a language's own tag is written differently from its folder. */
const TAGS = new Map([
  ['pt-BR', 'pt'],
  ['zh-HANS', 'zh-Hans'],
  ['zh-HANT', 'zh-Hant'],
])
/** Letters of its own, where a language has them. */
const SCRIPTS = new Map([
  ['zh-HANS', /\p{Script=Han}/u],
  ['zh-HANT', /\p{Script=Han}/u],
  ['ja', /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u],
  ['ko', /\p{Script=Hangul}/u],
  ['ru', /\p{Script=Cyrillic}/u],
])
/** Names that are the same everywhere. */
const NAMES = ['Quib', 'Canon-RGB', 'Quib SBS', 'DraftelModel', 'Von Mises', 'Oculus VR Mode', 'OK']

test.each(codes)('%s has a text for every English one, with the same places and tags', (code) => {
  const table = tableOf(code)
  expect(table['@@locale']).toBe(TAGS.get(code) ?? code)
  expect(Object.keys(table)).toEqual(Object.keys(english))
  for (const [key, text] of Object.entries(english)) {
    if (key.startsWith('@')) continue
    expect(marks(table[key]), key).toEqual(marks(text))
    const script = SCRIPTS.get(code)
    if (script && !NAMES.includes(key)) expect(table[key], key).toMatch(script)
  }
})

/** How code names a text: to look it up, to show it in an element, or in the record of a button or a row. */
const NAMED =
  /(?:\btranslate\(|\b(?:showKey|showKeyIn|nameButton)\([^,()]+,|\b(?:key|tip|caption|label):|\.setToolTip\()\s*'((?:[^'\\]|\\.)+)'/g

test('the tables have every text that the interface names', () => {
  const sources = readdirSync('viewer', { recursive: true, encoding: 'utf8' }).filter(
    (file) => file.endsWith('.ts') && !/\.(?:test|bench)\.ts$/.test(file),
  )
  const named = sources.flatMap((file) =>
    Array.from(readFileSync(`viewer/${file}`, 'utf8').matchAll(NAMED), ([, key]) => ({ file, key })),
  )
  expect(named.length).toBeGreaterThan(100)
  expect(named.filter(({ key }) => !(key in english))).toEqual([])
})
