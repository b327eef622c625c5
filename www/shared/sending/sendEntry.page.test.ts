import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { capital } from '../records/kinds'
import type { Fields } from '../requests/fGetData'
import { runtime } from '../runtime/runtime'
import { drafts } from '../wayBack/keepDraft'
import { sendEntry } from './sendEntry'
import { noteEntry } from './sentEntries'

const { source } = capital
const lost = { title: '水泥', money: '-500', time: '2026-03-09 07:05' }

/** What the server has stored. */
let rows: Fields[]

beforeEach(() => {
  localStorage.clear()
  rows = [{ ...lost, id: 'first' }]
  vi.spyOn(runtime, 'get').mockImplementation(async (address) => {
    const { action, ...fields } = Object.fromEntries(new URL(address).searchParams)
    if (action === 'addCapitalTask') rows.unshift({ ...fields, id: rows.length })
    const dataList = { content: rows, totalPages: 1 }
    return { status: 200, text: JSON.stringify({ success: true, dataList }) }
  })
  noteEntry({ time: 0, drafts, list: source, fields: lost, isMissing: true })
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
    expect(!!(await reply)).toBe(stored.length > 1)
    expect(titles()).toEqual(stored)
  },
)
