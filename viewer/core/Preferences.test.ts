/*
 * Runs the preference store against a real `EventDispatcher` and a `Map` that plays the browser's
 * storage. The map is new for each test, but stores made within one test share it, so a second
 * `made()` acts like a page that is opened again. `made()` also collects the change and reset
 * events, which lets a test compare what was told with what was kept.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { EventDispatcher } from '../foundation/EventDispatcher'
import { Preferences } from './Preferences'

const DEFAULTS = { ghosting: true, lightPreset: 0, user: null, speeds: [1, 2] }
let storage: Map<string, string>

beforeEach(() => {
  vi.stubGlobal('ENABLE_TRACE', false)
  storage = new Map()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, text: string) => storage.set(key, text),
    removeItem: (key: string) => storage.delete(key),
  })
})

function made(prefix = 'p.') {
  const viewer = new EventDispatcher()
  const heard: unknown[] = []
  for (const type of ['PrefChanged', 'PrefReset'])
    viewer.addEventListener(type, (event) => heard.push({ ...event }))
  const prefs = new Preferences(viewer, prefix)
  prefs.load(DEFAULTS)
  return { prefs: prefs as Preferences & Record<string, unknown>, heard }
}

test('a changed value is told once, kept and found again', () => {
  const { prefs, heard } = made()
  expect([prefs.set('ghosting', false), prefs.set('ghosting', false), prefs.set('speeds', [3])]).toEqual([
    true,
    false,
    true,
  ])
  expect(heard).toMatchObject([
    { type: 'PrefChanged', name: 'ghosting', value: false },
    { type: 'PrefChanged', name: 'speeds', value: [3] },
  ])
  expect(storage.get('p.ghosting')).toBe('false')
  // The second store reads `false` and `[3]` from the shared map. `lightPreset` was never set, so
  // nothing is stored for it and its default 0 holds.
  const next = made().prefs
  expect([next.ghosting, next.get('speeds'), next.lightPreset]).toEqual([false, [3], 0])
})

test('whoever lets go of a preference leaves its next listener alone', () => {
  const { prefs } = made()
  const next = vi.fn()
  const release = prefs.addListeners('ghosting')
  const releaseNext = prefs.addListeners('ghosting', next)
  // The second pair has already replaced the first, so this release finds another pair under the
  // name and must leave it there.
  release()
  prefs.set('ghosting', false)
  releaseNext()
  prefs.set('ghosting', true)
  expect(next.mock.calls).toEqual([[false]])
})

test('reset puts back what has the tag, and tells it', () => {
  const { prefs, heard } = made()
  prefs.tag('3d')
  prefs.untag('3d', 'ghosting')
  const onReset = vi.fn()
  prefs.addListeners('lightPreset', undefined, onReset)
  prefs.set('ghosting', false, false)
  prefs.set('lightPreset', 5, false)
  expect(heard).toEqual([])
  // `user` and `speeds` have the tag too, but still hold their defaults, so they cause no event.
  prefs.reset('3d')
  expect([prefs.ghosting, prefs.lightPreset]).toEqual([false, 0])
  expect(heard).toMatchObject([{ type: 'PrefReset', name: 'lightPreset', value: 0 }])
  expect(onReset.mock.calls).toEqual([[0]])
  prefs.reset('3d', false)
  expect(prefs.ghosting).toBe(true)
})

test('null is a value, and what was removed can be added again', () => {
  const { prefs } = made()
  prefs.set('ghosting', null)
  expect(made().prefs.ghosting).toBeNull()
  // With `true` the stored text goes as well. Otherwise `add` would find the stored `null` again
  // and prefer it to `true`.
  prefs.remove('ghosting', true)
  expect([prefs.get('ghosting'), prefs.add('ghosting', true), prefs.ghosting]).toEqual([
    undefined,
    true,
    true,
  ])
})

test("names of the store's own members are refused", () => {
  const { prefs } = made()
  for (const name of ['reset', 'tags', 'constructor', 'toString', 'values']) {
    expect([prefs.add(name, 1), prefs.set(name, 1)]).toEqual([false, false])
  }
  expect(prefs.get('reset')).toBeUndefined()
})

test('unreadable or refusing storage leaves the values in memory', () => {
  storage.set('p.lightPreset', 'abc')
  expect(made().prefs.lightPreset).toBe(0)
  const { prefs } = made()
  // The store has passed its storage probe by now, so this error strikes while a value is written.
  // The store made last fails the probe itself and starts from the default 0.
  vi.mocked(localStorage).setItem = () => {
    throw new Error('full')
  }
  expect(prefs.set('lightPreset', 7)).toBe(true)
  expect(prefs.lightPreset).toBe(7)
  expect(made().prefs.lightPreset).toBe(0)
})
