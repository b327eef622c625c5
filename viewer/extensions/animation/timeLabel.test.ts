/*
 * Checks time labels against a table, including negative times and rounding that carries over into
 * the next minute or hour.
 */
import { expect, test } from 'vitest'
import { convertSecsToHMS } from './timeLabel'

test.each([
  [0, '0:00.00'],
  [5.5, '0:05.50'],
  [9.999, '0:10.00'],
  [59, '0:59.00'],
  [59.999, '1:00.00'],
  [60, '1:00.00'],
  [65.25, '1:05.25'],
  [600, '10:00.00'],
  [3599.999, '1:00:00.00'],
  [3725, '1:02:05.00'],
  [-12.3, '-0:12.30'],
  [-3600, '-1:00:00.00'],
])('%s seconds are shown as %s', (time, label) => {
  expect(convertSecsToHMS(time)).toBe(label)
})
