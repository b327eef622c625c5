/*
 * Runs single selectors through `forOwnElements` and compares the whole result, so a suffix put
 * after a pseudo-element fails too.
 */
import { expect, test } from 'vitest'
import { forOwnElements } from './ownStyles'

/**
 * `ownStyles.ts` keeps its own copies of both suffixes, so a change there belongs here too.
 */
const MARK = '[data-kelv][data-kelv]'
const WEIGHT = ':not([kelv]):not([kelv])'

test.each([
  [':root', ':root'],
  ['.fps', `.fps${MARK}`],
  ['.treeview icon::before', `.treeview icon${MARK}::before`],
  ['.menuItem:not(.kelv-x, .b > c):hover', `.menuItem:not(.kelv-x, .b > c):hover${MARK}`],
  ['.kelv-button:hover>.kelv-button-icon', `.kelv-button:hover>.kelv-button-icon${WEIGHT}`],
  ['.kelv-stereo-alone > :not(.canvas-wrap, .hud)', `.kelv-stereo-alone > :not(.canvas-wrap, .hud)${WEIGHT}`],
])('%s', (selector, expected) => {
  expect(forOwnElements(selector)).toBe(expected)
})
