/*
 * Pins down how values with units become text and how lengths and areas are converted, in two
 * tables where each row runs as a test of its own.
 */
import { expect, test } from 'vitest'
import { convertUnits } from './convertUnits'
import { formatValueWithUnits } from './formatValueWithUnits'

// 0.9975 ft is 11.97 in, which rounds to 12 and must carry into the feet. 1.005 gives 1.00 because
// the nearest double lies just below it.
test.each([
  [1.5, 'ft-and-fractional-in', 3, 3, `1' 6"`],
  [1.3, 'ft-and-fractional-in', 3, 4, `1' 3-5/8"`],
  [0.9975, 'ft-and-fractional-in', 3, 3, `1' 0"`],
  [0, 'ft-and-fractional-in', 3, 3, `0' 0"`],
  [-0.5, 'ft-and-fractional-in', 3, 3, `-0' 6"`],
  [1.5, 'ft-and-fractional-in^2', 3, 3, `1' 6" ²`],
  [0.5, 'fractional-in', 3, 3, '1/2"'],
  [-1.5, 'fractional-in', 3, 3, '-1-1/2"'],
  [-0.5, 'fractional-in', 3, 3, '-1/2"'],
  [0.03, 'fractional-in', 3, 3, '0"'],
  [0.07, 'fractional-in', 3, 3, '1/8"'],
  [2.5, 'ft-and-decimal-in', 3, 2, `2' 6.00"`],
  [1.2345, 'm-and-cm', 3, 1, '1 m 23.4 cm'],
  [1.99999, 'm-and-cm', 3, 1, '1 m 100.0 cm'],
  [0.125, 'm', 3, 2, '0.13 m'],
  [1.005, 'm', 3, 2, '1.00 m'],
  [-0.0001, 'm', 3, 2, '-0.00 m'],
  [2.5, undefined, 3, 0, '3'],
  [12.5, 'm^2', 3, undefined, '12.500 m²'],
  ['12.5', 'm', 3, 1, '12.5 m'],
  [5, 'mm', 2, undefined, '5 mm'],
  ['x', 'mm', 3, undefined, 'NaN'],
  ['about 5', 'ft', 20, undefined, 'about 5 ft'],
  [true, undefined, 1, undefined, 'Yes'],
  ['wood', undefined, 20, undefined, 'wood'],
])('%s %s, type %d, precision %s: %s', (value, units, type, precision, text) => {
  expect(formatValueWithUnits(value, units, type, precision)).toBe(text)
})

// A squared unit applies the factor twice: 1e6 mm² × 0.001² = 1 m². A unit that isn't known, such
// as `feet`, leaves the number as it came.
test.each([
  ['ft', 'm', 10, undefined, 3.048],
  ['m', 'ft', 1, undefined, 3.280839895],
  ['ft', 'in', 1, undefined, 0.3048 * 39.37007874],
  ['in', 'decimal-in', 1, undefined, 0.9999999999959999],
  ['mm', 'm', 1e6, 'square', 1],
  ['m', 'feet', 7, undefined, 7],
  ['x', 'x', 7, undefined, 7],
])('%s to %s', (from, to, d, type, expected) => {
  // 14 digits tolerate a difference of 5e-15, so 0.9999999999959999 can't pass as 1.
  expect(convertUnits(from, to, d, type)).toBeCloseTo(expected, 14)
})
