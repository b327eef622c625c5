/*
 * Follows the search for an entry without a reply on a simulated clock, against a list that
 * changes by the second. `send` notes an entry and starts `findEntry`, the replaced `runtime.get`
 * answers from a `Course`, and running all timers carries the search through its pauses. Both the
 * answer and the second at which it came are compared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { capital } from '../records/kinds'
import { runtime } from '../runtime/runtime'
import { drafts } from '../wayBack/keepDraft'
import { findEntry } from './findEntry'
import { lookAtRows, noteEntry } from './sentEntries'

const list = capital.source
const fields = { title: '水泥', money: '-500', time: '2026-03-09 07:05' }
const row = (id: number, other = {}) => ({ id, ...fields, ...other })

/** Looks for an entry that leaves now. */
function send(): Promise<boolean> {
  const entry = { time: Date.now(), drafts, list, fields }
  // The note has to stand before the search starts: an entry without one is taken as stored.
  noteEntry(entry)
  return findEntry(entry)
}

beforeEach(() => {
  sessionStorage.clear()
  localStorage.clear()
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Rows of the list from that second on, or the status that the server answers; none while the line is dead. */
type Course = [second: number, answer: object[] | number | undefined][]

test.each<[name: string, before: object[], course: Course, isStored: boolean, second: number]>([
  ['is there at once', [row(1)], [[0, [row(2), row(1)]]], true, 0],
  [
    'is on a later page',
    [row(1)],
    [[0, [...Array.from({ length: 100 }, (_, id) => ({ id: id + 9 })), row(2)]]],
    true,
    0,
  ],
  ['is like one that stood there before', [row(1)], [[0, [row(1)]]], false, 20],
  ['is like one that somebody has made from another', [row(1, { money: '5' })], [[0, [row(1)]]], false, 20],
  [
    'arrives after a while',
    [],
    [
      [0, []],
      [4, [row(2)]],
    ],
    true,
    6,
  ],
  [
    'was stuck as long as the line was dead',
    [],
    [
      [0, undefined],
      [40, []],
      [75, [row(2)]],
    ],
    true,
    81,
  ],
  [
    'never arrives',
    [],
    [
      [0, undefined],
      [40, []],
    ],
    false,
    93,
  ],
  [
    'belongs to a list that the server never shows',
    [],
    [
      [0, undefined],
      [40, 500],
    ],
    false,
    93,
  ],
])('an entry whose reply is lost %s', async (_, before, course, isStored, second) => {
  // Rows seen before the sending don't count, even if their fields match by now: row 1 had money 5
  // and then equals the entry, yet it isn't the entry.
  lookAtRows(list, before as never)
  const start = Date.now()
  const seconds = () => (Date.now() - start) / 1000
  vi.spyOn(runtime, 'get').mockImplementation(async (address) => {
    const rows = course.filter(([from]) => from <= seconds()).at(-1)?.[1]
    // An empty list is truthy and passes as an answer; only `undefined` is a dead line.
    if (!rows) throw new Error('The line is dead.')
    if (typeof rows === 'number') return { status: rows, text: '' }
    const query = new URL(address).searchParams
    const size = Number(query.get('pagesize'))
    const from = (Number(query.get('pageindex')) - 1) * size
    const dataList = { content: rows.slice(from, from + size), totalPages: Math.ceil(rows.length / size) }
    return { status: 200, text: JSON.stringify({ success: true, dataList }) }
  })
  // The clock is read as soon as the search ends, not after the last timer has run.
  const result = send().then((answer) => [answer, seconds()])
  await vi.runAllTimersAsync()
  // Precision -1 allows just under 5 s either way. An empty list at 0 s makes lists asked from 10
  // s on proof; a first answer at 46 s, say, after a dead line, moves that to 92 s.
  expect(await result).toEqual([isStored, expect.closeTo(second, -1)])
})

test('on a line that lets one reply in three through, a long list is read on where it broke off', async () => {
  const others = Array.from({ length: 100 }, (_, id) => ({ id: id + 9, title: '砂石' }))
  const asked: number[] = []
  vi.spyOn(runtime, 'get').mockImplementation(async (address) => {
    const page = Number(new URL(address).searchParams.get('pageindex'))
    asked.push(page)
    if (asked.length % 3 > 0) throw new Error('The line is dead.')
    const dataList = { content: page < 4 ? others : [row(2)], totalPages: 4 }
    return { status: 200, text: JSON.stringify({ success: true, dataList }) }
  })
  const isStored = send()
  await vi.runAllTimersAsync()
  expect(await isStored).toBe(true)
  // An ask without a reply leaves the page number as it is, so each page takes three asks and page
  // 1 isn't read again.
  expect(asked).toEqual([1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4, 4])
})
