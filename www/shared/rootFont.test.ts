/*
 * Pins the root font size at and just outside both ends of the phone range.
 */
import { expect, test } from 'vitest'
import { rootFontSize } from './rootFont'

test.each([
  [299, 10],
  [300, 9.375],
  [320, 10],
  [375, 11.71875],
  [640, 20],
  [641, 10],
])('a page %i px wide has a root font of %d px', (width, size) => {
  expect(rootFontSize(width)).toBe(size)
})
