/*
 * Checks that viewer operations and `idsIn` turn away values of the wrong kind with a console
 * warning. Each row of the table first sends a value that must pass silently, then wrong ones that
 * must each warn once and leave the viewer's state alone.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { openViewer } from '../../test/fixtures/pageViewer'
import { idsIn } from './idsIn'
import type { Viewer3D } from './Viewer3D'

/**
 * Exactly the 13 numbers a view needs, so the first nine are too few, and the same list as strings
 * fails on kind alone.
 */
const VIEW = [1, 2, 3, 0, 0, 0, 0, 1, 0, 1.5, 0.8, 10, 0]

/** What pages have handed over, the first of each row in the right form. */
const GIVEN: [keyof Viewer3D & string, unknown, ...unknown[]][] = [
  ['setSelectionColor', { r: 1, g: 0, b: 0 }, 'red', null, { r: 1 }, [1, 0, 0]],
  ['setBackgroundColor', 255, '255', Number.NaN],
  ['setCutPlanes', [{ x: 0, y: 1, z: 0, w: 2 }], [{ x: 0, y: 0, z: 0, w: 1 }], [[0, 0, 1, 0]], 'x', [null]],
  ['setViewFromArray', VIEW, VIEW.slice(0, 9), VIEW.map(String), undefined],
  ['restoreState', {}, '{"viewport":{}}', null],
  ['explode', 0.5, '0.5', Number.NaN],
  ['setFOV', 40, '40', undefined],
  ['setLightPreset', 2, '2', null],
  ['setGhosting', false, 'false', 0, undefined],
  ['hideLines', true, 'true'],
]

/**
 * One viewer serves all rows, so what a right value sets is still there in the next.
 */
const viewer = openViewer()
afterAll(() => viewer.finish())

test.each(GIVEN)(
  '%s refuses values of the wrong kind, and tells the console',
  (operation, right, ...wrong) => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue()
    const call = (given: unknown) => {
      // This operation gets three values here; only the last one varies.
      const values = operation === 'setBackgroundColor' ? [0, 0, given] : [given]
      ;(viewer[operation] as (...values: unknown[]) => void)(...values)
      // `splice(0)` also empties the list, so each call reports only its own warnings.
      return warn.mock.calls.splice(0).map(([text]) => text.split(' ')[0])
    }
    expect(call(right)).toEqual([])
    // Taken after the right value, whose change is allowed.
    const before = viewer.getState()
    for (const value of wrong) expect(call(value)).toEqual([`Viewer3D.${operation}`])
    // The `guid` is copied over, so it takes no part in the comparison.
    expect({ ...viewer.getState(), guid: before.guid }).toEqual(before)
  },
)

test('objects are named by their numbers or nodes', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // The spy may still be the one from the rows above, with its count.
  warn.mockClear()
  // Null and undefined count as empty lists, hence no warning.
  expect([3, [4, { dbId: 5 }], null, undefined].flatMap(idsIn)).toEqual([3, 4, 5])
  expect(warn).not.toHaveBeenCalled()
  expect(idsIn(['6', Number.NaN, 7])).toEqual([7])
  expect(warn).toHaveBeenCalledTimes(2)
})
