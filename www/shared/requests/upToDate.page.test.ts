/*
 * Runs the repeated question on fake time, inside a scope that is stopped at the end.
 */
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { keepUpToDate } from './upToDate'

test('a question without a reply is asked again in growing pauses, and at once when the line is back', async () => {
  vi.useFakeTimers()
  const ask = vi.fn(async (tell: (failure: string) => void) => tell('请求超时'))
  const page = effectScope()
  page.run(() => keepUpToDate(ask, () => false)())
  await vi.advanceTimersByTimeAsync(30_000)
  // Asked at 0, 3000, 9000 and 21,000 ms; the next would be due at 33,000.
  expect(ask).toHaveBeenCalledTimes(4)
  dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(0)
  expect(ask).toHaveBeenCalledTimes(5)
  page.stop()
  vi.useRealTimers()
})
