/*
 * Pins both formats with single digits, where padding and the month's base show.
 */
import { expect, test } from 'vitest'
import { fileStamp, getNowFormatDate } from './loadTime'

test('the two stamps of a moment', () => {
  const moment = new Date(2017, 6, 5, 9, 3, 7)
  expect(getNowFormatDate(moment)).toBe('2017-07-05 9:3:7')
  expect(fileStamp(moment)).toBe('2017_6_5_3_7')
})
