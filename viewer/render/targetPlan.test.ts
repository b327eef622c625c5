/*
 * Checks the planned sizes and the need for normals and depths, with default settings except for
 * what a test changes.
 */
import { expect, test } from 'vitest'
import { defaultSettings, type RenderContextSettings } from './RenderContextSettings'
import { planTargets } from './targetPlan'

const plan = (width: number, height: number, ratio: number, changes: Partial<RenderContextSettings> = {}) =>
  planTargets({ ...defaultSettings(), ...changes }, width, height, ratio)

test('sizes in device pixels lose their fractions', () => {
  expect(plan(101, 57, 1.5).size).toEqual({ width: 151, height: 85 })
  // Each level is cut from the full size: 1000 / 16 = 62.5 gives 62, and 600 / 32 = 18.75 gives
  // 18.
  expect(plan(1000, 600, 1).depthLevels.map(({ width, height }) => [width, height])).toEqual([
    [500, 300],
    [250, 150],
    [125, 75],
    [62, 37],
    [31, 18],
  ])
})

test('toon shading draws four pixels for one where pixels are large', () => {
  const large = plan(800, 600, 1, { toonShaded: true })
  expect(large.device).toEqual({ width: 800, height: 600 })
  expect(large.size).toEqual({ width: 1600, height: 1200 })
  // At a ratio of 2 the canvas itself has 1600 by 1200 device pixels, so nothing is doubled again.
  expect(plan(800, 600, 2, { toonShaded: true }).size).toEqual({ width: 1600, height: 1200 })
})

test('no target is without pixels', () => {
  const narrow = plan(0, 20, 1)
  expect(narrow.size).toEqual({ width: 1, height: 20 })
  // 20 / 32 is cut to 0 and then raised to 1.
  expect(narrow.depthLevels[4]).toEqual({ width: 1, height: 1 })
})

test.each([
  [{}, false],
  [{ sao: true }, true],
  [{ toonShaded: true }, true],
])('%o needs normals and depths: %s', (changes, needed) => {
  expect(plan(64, 64, 1, changes).hasNormalDepth).toBe(needed)
})
