/*
 * Checks under fake time what findEntry concludes about an entry whose reply was lost, and how
 * long it takes. A mocked runtime.get plays the server, and running the timers makes the pauses
 * between requests pass at once. Rows are shown to lookAtRows either through such a search or
 * directly, and ids seen earlier influence what later rows can prove.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { capital } from '../records/kinds'
import { runtime } from '../runtime/runtime'
import { findEntry } from './lostEntries'
import { changeNote, type Finding, lookAtRows, noteEntry, type SentEntry } from './sentEntries'

const list = capital.source
const fields = { title: '水泥', money: '-500', time: '2026-03-09 07:05' }
/**
 * Carries the very fields that were sent, so only the id tells a new row from an old one.
 */
const row = (id: number, other = {}) => ({ id, ...fields, ...other })

beforeEach(() => {
  // What one test has noted would otherwise count in the next.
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

// The seconds follow from the limits in findEntry. An answer at once proves a miss after 10 s, the
// shortest wait. A line dead for 40 s doubles that to 80. Errors from 40 s on are borne for 60 s
// more, which makes 100.
test.each<[name: string, before: object[], course: Course, finding: Finding, second: number]>([
  ['is there at once', [row(1)], [[0, [row(2), row(1)]]], 'stored', 0],
  [
    'is on a later page',
    [row(1)],
    [[0, [...Array.from({ length: 100 }, (_, id) => ({ id: id + 9 })), row(2)]]],
    'stored',
    0,
  ],
  ['is like one that stood there before', [row(1)], [[0, [row(1)]]], 'missing', 10],
  [
    'is like one that somebody has made from another',
    [row(1, { money: '5' })],
    [[0, [row(1)]]],
    'missing',
    10,
  ],
  [
    'arrives after a while',
    [],
    [
      [0, []],
      [4, [row(2)]],
    ],
    'stored',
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
    'stored',
    75,
  ],
  [
    'never arrives',
    [],
    [
      [0, undefined],
      [40, []],
    ],
    'missing',
    80,
  ],
  [
    'shows when the server has recovered',
    [],
    [
      [0, 502],
      [40, [row(2)]],
    ],
    'stored',
    40,
  ],
  [
    'belongs to a list that the server never shows',
    [],
    [
      [0, undefined],
      [40, 500],
    ],
    'missing',
    100,
  ],
])('an entry whose reply is lost %s', async (_, before, course, finding, second) => {
  // Has to come before the entry is noted: these ids then count as seen, and their rows can't be
  // taken for it.
  lookAtRows(list, before as never)
  const start = Date.now()
  const seconds = () => (Date.now() - start) / 1000
  vi.spyOn(runtime, 'get').mockImplementation(async (address) => {
    // The last step whose second has come applies: with steps at 0, 40 and 75, second 50 gets that
    // of 40. An empty list is still an answer, while undefined throws like a broken connection.
    const rows = course.filter(([from]) => from <= seconds()).at(-1)?.[1]
    if (!rows) throw new Error('The line is dead.')
    if (typeof rows === 'number') return { status: rows, text: '' }
    const query = new URL(address).searchParams
    const size = Number(query.get('pagesize'))
    const from = (Number(query.get('pageindex')) - 1) * size
    const dataList = { content: rows.slice(from, from + size), totalPages: Math.ceil(rows.length / size) }
    return { status: 200, text: JSON.stringify({ success: true, dataList }) }
  })
  // The clock is read when the finding comes. Awaiting it here would hang, since the pauses end
  // only once the timers run below.
  const result = findEntry(noteEntry('addCapitalTask', list, fields) as SentEntry).then((answer) => [
    answer,
    seconds(),
  ])
  await vi.runAllTimersAsync()
  // A precision of -1 allows a difference of less than 5 seconds, which leaves room for the pauses
  // between requests.
  expect(await result).toEqual([finding, expect.closeTo(second, -1)])
})

test('of two that are the same word for word, a row stands first for the one that the server has confirmed', async () => {
  // This confirmed entry claims row 1, so the lost one stays missing until row 2 joins the same
  // array.
  changeNote(noteEntry('addCapitalTask', list, fields) as SentEntry, { fate: 'stored' })
  const lost = noteEntry('addCapitalTask', list, fields) as SentEntry
  const rows = [row(1)]
  vi.spyOn(runtime, 'get').mockImplementation(async () => ({
    status: 200,
    text: JSON.stringify({ success: true, dataList: { content: rows, totalPages: 1 } }),
  }))
  const first = findEntry(lost)
  await vi.runAllTimersAsync()
  expect(await first).toBe('missing')
  rows.unshift(row(2))
  expect(await findEntry(lost)).toBe('stored')
})

test('an entry that was sent once and stands there twice is told', () => {
  const send = () => changeNote(noteEntry('addCapitalTask', list, fields) as SentEntry, { fate: 'stored' })
  lookAtRows(list, [row(1)])
  send()
  // One like it stood there before.
  expect(lookAtRows(list, [row(2), row(1)])).toEqual([])
  send()
  // Rows 4 and 3 are new but only one entry was sent since, so one is too many. Below, two entries
  // account for rows 6 and 5.
  expect(lookAtRows(list, [row(4), row(3), row(2)])).toMatchObject([{ fields }])
  send()
  send()
  expect(lookAtRows(list, [row(6), row(5), row(4)])).toEqual([])
})

test('on a line that lets one reply in three through, a long list is read on where it broke off', async () => {
  const others = Array.from({ length: 100 }, (_, id) => ({ id: id + 9, title: '砂石' }))
  const asked: number[] = []
  vi.spyOn(runtime, 'get').mockImplementation(async (address) => {
    const page = Number(new URL(address).searchParams.get('pageindex'))
    asked.push(page)
    // Requests 1 and 2 fail and the 3rd gets through, and so on. Starting again at page 1 after
    // each failure would never reach page 4, where the row is.
    if (asked.length % 3 > 0) throw new Error('The line is dead.')
    const dataList = { content: page < 4 ? others : [row(2)], totalPages: 4 }
    return { status: 200, text: JSON.stringify({ success: true, dataList }) }
  })
  const finding = findEntry(noteEntry('addCapitalTask', list, fields) as SentEntry)
  await vi.runAllTimersAsync()
  expect(await finding).toBe('stored')
  expect(asked).toEqual([1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4, 4])
})
