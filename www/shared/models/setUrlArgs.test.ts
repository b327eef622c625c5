/*
 * Checks adding and replacing an argument: names match whole, and `$&` in a value stays plain
 * text, not a replacement pattern.
 */
import { expect, test } from 'vitest'
import { setUrlArgs } from './setUrlArgs'

test.each([
  ['a?x=1', 'x', '2', 'a?x=2'],
  ['a?x=1', 'y', '2', 'a?x=1&y=2'],
  ['a', 'y', '2', 'a?y=2'],
  ['a?X=1', 'x', '2', 'a?X=1&x=2'],
  ['a?x=1&X=3', 'x', '2', 'a?x=2&x=2'],
  ['a?max=1', 'x', '2', 'a?max=1&x=2'],
  ['a?x=1&b=2', 'x', '$&&c=3#', 'a?x=%24%26%26c%3D3%23&b=2'],
])('%s with %s = %s', (url, arg, val, expected) => {
  expect(setUrlArgs(url, arg, val)).toBe(expected)
})
