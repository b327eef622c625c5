/*
 * Checks in a page that the viewer's setters, its stored preferences and the engine agree, also
 * when storage holds nonsense or refuses to write. Each test opens its viewer itself, because some
 * must fill or block the storage first: settings are read at the start. The shared variable lets
 * the clean-up finish whichever viewer was opened.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openViewer } from '../../test/fixtures/pageViewer'
import type { Preferences } from './Preferences'
import type { Viewer3D } from './Viewer3D'

const PREFIX = 'Kelvoran.Viewing.Private.GuiViewer3D.SavedSettings.'

let viewer: Viewer3D

beforeEach(() => localStorage.clear())

afterEach(() => {
  // Spies go first, so that the viewer finishes with the real methods and a working storage.
  vi.restoreAllMocks()
  viewer.finish()
})

/** Setter, preference, and what is told to the engine or the navigation. */
const SETTERS = `
  setGhosting ghosting toggleGhosting
  setGroundShadow groundShadow toggleGroundShadow
  setGroundReflection groundReflection toggleGroundReflection
  setEnvMapBackground envMapBackground toggleEnvMapBackground
  setRenderOmbrel renderOmbrel toggleRenderOmbrel
  setProgressiveRendering progressiveRendering toggleProgressive
  setOptimizeNavigation optimizeNavigation setOptimizeNavigation
  setUsePivotAlways alwaysUsePivot setUsePivotAlways
  setReverseZoomDirection reverseMouseZoomDir setReverseZoomDirection
  setReverseHorizontalLookDirection reverseHorizontalLookDirection setReverseHorizontalLookDirection
  setReverseVerticalLookDirection reverseVerticalLookDirection setReverseVerticalLookDirection
  setZoomTowardsPivot zoomTowardsPivot setZoomTowardsPivot
  setOrbitPastWorldPoles orbitPastWorldPoles setOrbitPastWorldPoles
  setUseLeftHandedInput leftHandedMouseSetup setUseLeftHandedInput`

test('each setter keeps its value and applies it; drawings refuse what is meant for models', () => {
  viewer = openViewer()
  const changed: unknown[] = []
  viewer.addEventListener('PrefChanged', (event) => changed.push((event as unknown as { name: string }).name))
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  for (const row of SETTERS.trim().split('\n')) {
    const [setter, preference, told] = row.trim().split(' ')
    const target = told in viewer.impl ? viewer.impl : viewer.navigation
    // The spy still calls the real method and merely records its arguments.
    const apply = vi.spyOn(target as unknown as Record<string, () => void>, told)
    const prefs: Preferences = viewer.prefs
    // The opposite of the present value, so that each setter has something to change.
    const value = !prefs.get(preference)
    ;(viewer[setter as keyof Viewer3D] as (value: boolean) => void)(value)
    expect([setter, prefs.get(preference), apply.mock.calls]).toEqual([setter, value, [[value]]])
    expect(localStorage.getItem(PREFIX + preference)).toBe(String(value))
    // `splice(0)` also empties the list, so each row must bring exactly one event of its own.
    expect(changed.splice(0)).toEqual([preference])
  }
  // After the loop `ghosting` is false and `reverseMouseZoomDir` true. With a drawing in place the
  // first call is refused and the second goes through, so both end as false.
  viewer.impl.model = { is2d: () => true } as never
  viewer.setGhosting(true)
  viewer.setReverseZoomDirection(false)
  expect(warn.mock.calls).toEqual([['Viewer3D.setGhosting is not applicable to 2D']])
  expect([viewer.prefs.get('ghosting'), viewer.prefs.get('reverseMouseZoomDir')]).toEqual([false, false])
  viewer.impl.model = null
})

test('unreadable storage gives the defaults', () => {
  // Broken JSON. The colour preset below is valid JSON, but no usable preset.
  for (const name of ['ghosting', 'lightPreset', 'antialiasing']) localStorage.setItem(PREFIX + name, '{"')
  localStorage.setItem(`${PREFIX}backgroundColorPreset`, '"abc"')
  viewer = openViewer()
  expect(viewer.impl.currentLightPreset()).toBe(1)
  expect([viewer.prefs.get('ghosting'), viewer.prefs.get('backgroundColorPreset')]).toEqual([true, null])
})

test('a preset out of the table stays stored and shows the default', () => {
  localStorage.setItem(`${PREFIX}lightPreset`, '99')
  viewer = openViewer()
  expect([viewer.impl.currentLightPreset(), viewer.prefs.get('lightPreset')]).toEqual([1, 99])
})

test('the viewer starts where storage is forbidden, and keeps settings for as long as it lives', () => {
  // The prototype is replaced because assigning to `localStorage` itself would store an item of
  // that name.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError')
  })
  viewer = openViewer()
  viewer.setGhosting(false)
  expect(viewer.prefs.get('ghosting')).toBe(false)
})

test('a click sets the pivot in place of the selection', () => {
  viewer = openViewer()
  viewer.setClickToSetCOI(true)
  expect(viewer.getClickConfig('click', 'onObject')).toEqual(['setCOI'])
  // The second argument keeps the change out of the preferences: the click changes back while the
  // stored choice remains true.
  viewer.setClickToSetCOI(false, false)
  expect(viewer.getClickConfig('click', 'onObject')).toEqual(['selectOnly'])
  expect(viewer.prefs.get('clickToSetCOI')).toBe(true)
})
