/*
 * Checks what the user is told and what the server ends up with after an entry got no reply. Each
 * test starts from a note that `loseEntry` leaves, as if the entry had been sent earlier, and lets
 * `EntrySender` or `follow` act on it. Only `runtime.get` is replaced, and it shares `rows` with
 * the tests; notes, search and dialogs are the app's own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { capital } from '../records/kinds'
import type { Fields } from '../requests/fGetData'
import { runtime } from '../runtime/runtime'
import { EntrySender } from './EntrySender'
import { follow } from './followEntries'
import { changeNote, lostEntries, noteEntry, type SentEntry } from './sentEntries'

const { source } = capital
const lost = { title: '水泥', money: '-500', time: '2026-03-09 07:05' }
const next = { ...lost, title: '钢筋' }

/** What the server has stored. */
let rows: Fields[]

beforeEach(() => {
  sessionStorage.clear()
  localStorage.clear()
  rows = []
  vi.spyOn(runtime, 'get').mockImplementation(async (address) => {
    const { action, ...fields } = Object.fromEntries(new URL(address).searchParams)
    // The newest row goes first, which gives the order that `titles` is compared in.
    if (action === 'addCapitalTask') rows.unshift({ ...fields, id: rows.length })
    const dataList = { content: rows, totalPages: 1 }
    return { status: 200, text: JSON.stringify({ success: true, dataList }) }
  })
})
afterEach(() => vi.restoreAllMocks())

/** An entry whose fate was found to be this. */
function loseEntry(known: Partial<SentEntry>): void {
  changeNote(noteEntry('addCapitalTask', source, lost) as SentEntry, { provenFrom: 0, ...known })
}

const titles = () => rows.map(({ title }) => title)

test.each([
  ['提交', ['钢筋', '水泥']],
  ['取消', ['水泥']],
])(
  'the entry after one that was stored after all is sent if the user says so (%s)',
  async (button, stored) => {
    loseEntry({ fate: 'missing' })
    rows = [{ ...lost, id: 'first' }]
    // `next` has another title than the noted entry, so `send` asks the user instead of answering
    // success; after 取消 it answers null.
    const reply = new EntrySender(source, () => true).send('addCapitalTask', next)
    await page.getByRole('button', { name: button, exact: true }).click()
    expect(!!(await reply)).toBe(stored.length > 1)
    expect(titles()).toEqual(stored)
  },
)

test.each([true, false])(
  'a form tells of an entry that is not stored, and says it over the page when it is closed (shown: %s)',
  async (isShown) => {
    loseEntry({ fate: 'unknown' })
    expect(await new EntrySender(source, () => isShown).resume()).toBeNull()
    const news = () => document.querySelector('.van-toast')?.textContent ?? ''
    if (isShown) expect(news()).not.toContain('水泥')
    else await expect.poll(news).toBe('没有查到“水泥”，请重新提交')
  },
)

test('what was sent again from another window meanwhile is not sent once more', async () => {
  loseEntry({ fate: 'missing', drafts: undefined })
  const [entry] = lostEntries()
  // Not awaited, as it ends only after the dialog has been answered.
  follow(entry)
  const again = page.getByRole('button', { name: '重新提交' })
  await expect.element(again).toBeVisible()
  // Sending again gives a note a new time. `offerAgain` finds no note with both the id and the
  // time it knows, and stops before it asks the server.
  changeNote(entry, { time: entry.time + 1 })
  await again.click()
  await expect.element(page.getByText('这份内容已在其他窗口处理')).toBeVisible()
  expect(titles()).toEqual([])
})
