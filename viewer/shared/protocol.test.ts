/*
 * Copies each sample message with `structuredClone`, as `postMessage` would; a function inside one
 * throws.
 */
import { expect, test } from 'vitest'
import { replies, requests } from '../../test/fixtures/messages'

test('every message arrives as it was sent', () => {
  for (const message of [...Object.values(requests), ...replies])
    expect(structuredClone(message)).toEqual(message)
})
