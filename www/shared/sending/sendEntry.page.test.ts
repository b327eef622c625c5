/*
 * Checks that sendEntry never stores an entry twice when an earlier one is still noted as lost,
 * and that followEntries tells of entries that never arrived. The mocked server keeps its rows in
 * an array that grows with each add request, so the titles in it show what was really sent. Before
 * each test it already holds the entry that the note calls lost.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { showAlert } from '../dialogs/dialogs'
import { capital } from '../records/kinds'
import type { Fields } from '../requests/fGetData'
import { runtime } from '../runtime/runtime'
import { drafts } from '../wayBack/keepDraft'
import { followEntries } from './findEntry'
import { sendEntry } from './sendEntry'
import { lostEntries, noteEntry } from './sentEntries'

const { source } = capital
const lost = { title: '水泥', money: '-500', time: '2026-03-09 07:05' }

/** What the server has stored. */
let rows: Fields[]

beforeEach(() => {
  localStorage.clear()
  rows = [{ ...lost, id: 'first' }]
  vi.spyOn(runtime, 'get').mockImplementation(async (address) => {
    const { action, ...fields } = Object.fromEntries(new URL(address).searchParams)
    // Only this action adds a row; other requests just read the list. The id is the count before
    // adding, so it differs from 'first'.
    if (action === 'addCapitalTask') rows.unshift({ ...fields, id: rows.length })
    const dataList = { content: rows, totalPages: 1 }
    return { status: 200, text: JSON.stringify({ success: true, dataList }) }
  })
  // Noted under this page's own drafts, which is how sendEntry finds it as the earlier entry.
  noteEntry({ time: 0, drafts, list: source, fields: lost, toldMissing: Date.now() })
})
afterEach(() => vi.restoreAllMocks())

const titles = () => rows.map(({ title }) => title)

test('what arrived after its list was read is not sent again', async () => {
  expect(await sendEntry('addCapitalTask', source, lost)).toEqual({ success: true })
  expect(titles()).toEqual(['水泥'])
})

test.each([
  ['提交', ['钢筋', '水泥']],
  ['取消', ['水泥']],
])(
  'the entry after one that was stored after all is sent if the user says so (%s)',
  async (button, stored) => {
    const reply = sendEntry('addCapitalTask', source, { ...lost, title: '钢筋' })
    await page.getByRole('button', { name: button, exact: true }).click()
    // Two titles mean that the user agreed. After 取消 the reply is null and the server keeps its
    // single row.
    expect(!!(await reply)).toBe(stored.length > 1)
    expect(titles()).toEqual(stored)
  },
)

test('each entry that never arrived is told once, and until the user has read of it', async () => {
  // A note is stored under its drafts, so entries with the same drafts would replace one another.
  const entries = ['钢筋', '砂石', '水管'].map((title, place) => {
    return { time: 1 + place, drafts: `${drafts} ${title}`, list: source, fields: { ...lost, title } }
  })
  entries.forEach(noteEntry)
  followEntries()
  // They have read of this one on another page, and come back to the one that the browser has kept.
  noteEntry({ ...entries[2], toldMissing: Date.now() })
  followEntries()
  /** The next page would tell of these. */
  const unread = () => lostEntries().filter(({ toldMissing }) => !toldMissing).length
  const dialog = page.getByRole('dialog')
  // An entry counts as read when its dialog is confirmed, not when it opens: two are unread during
  // the first dialog, one after it.
  for (const left of [2, 1]) {
    await expect.element(dialog.getByText(/没有查到“(钢筋|砂石)”，请重新提交/)).toBeVisible()
    expect(unread()).toBe(left)
    await page.getByRole('button', { name: '确认' }).click()
    await expect.poll(unread).toBe(left - 1)
  }
  showAlert('没有别的')
  await expect.element(dialog.getByText('没有别的')).toBeVisible()
})
