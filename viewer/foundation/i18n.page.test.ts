/*
 * Takes `setLanguage` through tables that arrive out of order or not at all, and looks at the
 * elements and the translations after each.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { setLanguage, translate } from './i18n'
import { runtime } from './runtime'

afterEach(async () => {
  // The language outlives a test, as it is state of the module.
  vi.unstubAllGlobals()
  await setLanguage('en')
})

test('a text comes from the language, else from the caller, else it is the key', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  // Keeps each request open under its address, so the test decides which table comes first.
  const tables = new Map<string, (response: Response) => void>()
  vi.stubGlobal('fetch', (url: string) => new Promise((resolve) => tables.set(url, resolve)))
  const called = vi.fn()
  document.body.innerHTML = `<p data-i18n="Wall"></p><b data-i18n="a page's own">text</b><input data-i18n="[placeholder]{0} of {1}">`

  const german = setLanguage('de', called)
  const french = setLanguage('fr', called)
  tables.get('res/locales/fr/allstrings.json')?.(
    Response.json({ '{0} of {1}': '{1} : {0}', Wall: '<b>', '@x': {} }),
  )
  await french
  // German comes after the switch to French: its table is kept and its callback runs, but the page
  // stays French.
  tables.get('res/locales/de/allstrings.json')?.(Response.json({ '{0} of {1}': 'late' }))
  await german
  expect(called).toHaveBeenCalledTimes(2)
  expect(document.querySelector('p')?.innerHTML).toBe('&lt;b&gt;')
  // No table has this key, so `localize` leaves the element alone.
  expect(document.querySelector('b')?.textContent).toBe('text')
  expect(document.querySelector('input')?.placeholder).toBe('{1} : {0}')
  expect(runtime.LOCALIZATION_REL_PATH).toBe('res/locales/fr/')

  // Values go in in one pass: the "{1}" that came as a value isn't filled again.
  expect(translate('{0} of {1}', { 0: '{1}', 1: 7 })).toBe('7 : {1}')
  expect(translate('Wall: {0}.a', { 0: 'x' })).toBe('Wall: {0}.a')
  expect(translate('none', { defaultValue: 'default {0}', 0: 'x' })).toBe('default x')
  // Names of object members find nothing, and entries that are no strings are dropped on reading.
  expect(['constructor', '@x'].map((key) => translate(key))).toEqual(['constructor', '@x'])

  const missing = setLanguage('ja', called)
  tables.get('res/locales/ja/allstrings.json')?.(new Response('', { status: 404 }))
  await missing
  expect([called.mock.calls.length, translate('{0} of {1}')]).toEqual([3, '{0} of {1}'])
})
