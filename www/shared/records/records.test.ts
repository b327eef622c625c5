/*
 * Checks how totals, amounts and moments read as text, mostly at their edges.
 */
import { expect, test } from 'vitest'
import { momentOf } from './moments'
import { thousands } from './thousands'
import { totalText } from './totalText'

test.each([
  [1000, '1,000.00'],
  [1234.5, '1,234.50'],
  ['-1234567', '-1,234,567.00'],
  [-5, '-5.00'],
  [999, '999.00'],
  [null, '0.00'],
])('a total of %s reads %s', (money, text) => {
  expect(totalText(money)).toBe(text)
})

// Unlike a total, an amount keeps its plus and its own decimals, and text that is no number stays
// untouched.
test.each([
  ['-1234567.25', '-1,234,567.25'],
  ['+100000', '+100,000'],
  ['0007.10', '7.10'],
  ['000', '0'],
  ['约5000', '约5000'],
  ['', ''],
])('the amount %s reads %s', (amount, text) => {
  expect(thousands(amount)).toBe(text)
})

test.each([
  ['2026-03-09 07:05', '2026 03 09 07 05'],
  ['2026-3-9 7:5:30', '2026 03 09 07 05'],
  ['2026-03-09', '2026 03 09 21 04'],
  ['07:05', '2030 01 02 07 05'],
  ['', '2030 01 02 21 04'],
])('a picker opens for "%s" on %s', (text, wheels) => {
  // A fixed now, 2 January 2030 at 21:04 as months count from 0, fills whatever the text lacks.
  const { date, time } = momentOf(text, new Date(2030, 0, 2, 21, 4))
  expect([...date, ...time].join(' ')).toBe(wheels)
})
