/*
 * Counts the asks when the hidden frame gets a given status and the page itself gets 200: what
 * `LOCKED` holds is asked once more from the page, a 502 isn't.
 */
import { expect, test } from 'vitest'
import { onNewConnection } from './onNewConnection'

/** A server that fails may have stored the entry. */
test.each([
  [401, 2],
  [403, 2],
  [0, 2],
  [502, 1],
])('after the answer %i a new entry has left %i times', async (status, times) => {
  const asked: Window[] = []
  const reply = await onNewConnection(location.href, async (from) => {
    asked.push(from)
    return { status: from === window ? 200 : status, text: '' }
  })
  expect(asked).toHaveLength(times)
  expect(reply.status).toBe(times === 1 ? status : 200)
})
