/*
 * Makes the `localStorage` getter throw before importing the script, since its check runs once,
 * while it loads.
 */
import { expect, test, vi } from 'vitest'

test('a browser that stores nothing says so in place of an empty page', async () => {
  vi.spyOn(window, 'localStorage', 'get').mockImplementation(() => {
    throw new DOMException('Refused', 'SecurityError')
  })
  await import('./refusedStorage')
  expect(document.body.textContent).toContain('允许保存数据')
})
