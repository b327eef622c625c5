/*
 * Loads 30 pages of 7 rows from a faked server, refreshes them, and checks both the requests that
 * loadPages makes and the rows that follow.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { runtime } from '../runtime/runtime'
import { tasks } from './kinds'
import { loadPages, type Rows } from './loadPages'

test('a long list is asked for again in parts, and goes on behind them', async () => {
  const all = Array.from({ length: 260 }, (_, id) => ({ id }))
  const asked: string[] = []
  vi.spyOn(runtime, 'get').mockImplementation(async (address) => {
    const query = new URL(address).searchParams
    const [page, size] = ['pageindex', 'pagesize'].map((name) => Number(query.get(name)))
    asked.push(`${page} of ${size}`)
    const dataList = {
      content: all.slice((page - 1) * size, page * size),
      totalPages: Math.ceil(all.length / size),
    }
    return { status: 200, text: JSON.stringify({ success: true, dataList }) }
  })
  const page = effectScope()
  onTestFinished(() => page.stop())
  const list = page.run(() => loadPages(tasks.source)) as Rows<{ id: number }>
  const shows = (count: number) => expect.poll(() => list.value?.length).toBe(count)
  for (let pages = 1; pages <= 30; pages++) {
    await shows(7 * pages)
    if (pages < 30) list.more()
  }
  asked.length = 0
  // Moves all others on by one; its id at the top shows that the refresh has arrived.
  all.unshift({ id: 1000 })
  list.refresh()
  await expect.poll(() => list.value?.[0].id).toBe(1000)
  // 210 rows are on show and one request takes at most 100: that makes 3 parts, of 70 each.
  expect(asked).toEqual(['1 of 70', '2 of 70', '3 of 70'])
  list.more()
  // Page 31, again of 7 rows, begins right behind the 210.
  await shows(217)
})
