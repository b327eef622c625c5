/*
 * With the document already complete, registration has to happen within the call itself, since no
 * load event would follow.
 */
import { expect, test, vi } from 'vitest'
import { keepOnPhone } from './keepOnPhone'

test('the phone keeps the app also when the browser has loaded the page before its script begins', () => {
  vi.stubEnv('DEV', false)
  const register = vi.spyOn(navigator.serviceWorker, 'register').mockRejectedValue('Not here')
  expect(document.readyState).toBe('complete')
  keepOnPhone()
  expect(register).toHaveBeenCalledOnce()
})
