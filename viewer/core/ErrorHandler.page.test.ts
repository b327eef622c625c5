/*
 * Reports errors through `ErrorHandler` and reads the box that lands in the document; the last
 * test calls `parseErrorString` directly. Markup passed in must come out as plain text or not at
 * all. The steps of the first test build on each other.
 */
import { afterEach, expect, test } from 'vitest'
import { setLanguage } from '../foundation/i18n'
import { runtime } from '../foundation/runtime'
import { ErrorCodes } from '../shared/errorCodes'
import { ErrorHandler } from './ErrorHandler'
import { parseErrorString } from './parseErrorString'

const HOSTILE = '<img src=x onerror="window.ran = true">'

afterEach(() => {
  document.body.replaceChildren()
})

test('a known error shows its text, its hints and a link that is one', async () => {
  runtime.WEBGL_HELP_LINK = 'https://help.example/webgl'
  ErrorHandler.reportError(document.body, ErrorCodes.BROWSER_WEBGL_DISABLED, HOSTILE)
  const alert = document.querySelector('[role=alert]')
  expect(alert?.querySelector('h1')?.textContent).toBe('Sorry')
  expect(alert?.querySelector('a')?.href).toBe('https://help.example/webgl')
  expect(alert?.querySelector('a')?.rel).toBe('noopener noreferrer')
  expect(alert?.textContent).not.toContain('onerror')
  runtime.WEBGL_HELP_LINK = null
  // The language change runs `localize`, which closes the box and reports the stored error again,
  // so one box remains and the cleared help link takes effect.
  await setLanguage('en')
  expect(document.querySelectorAll('[role=alert]')).toHaveLength(1)
  expect(document.querySelector('a')).toBeNull()
  expect(document.body.textContent).toContain('Pavo Help.')
  document.querySelector('button')?.click()
  expect(document.querySelector('[role=alert]')).toBeNull()
  // With no box open `dismiss` answers false, so the stored report stays unshown.
  ErrorHandler.localize()
  expect(document.querySelector('[role=alert]')).toBeNull()
})

test("a caller's text is only ever text", () => {
  ErrorHandler.reportErrors(document.body, [
    { code: HOSTILE, message: HOSTILE, type: 'warning' },
    { message: 'without a code' },
    { code: 'b', message: [`${HOSTILE}{0}`, HOSTILE] },
  ])
  expect(document.querySelector('img')).toBeNull()
  // The entry without a code is dropped; in the last one `{0}` becomes the second HOSTILE.
  expect(Array.from(document.querySelectorAll('p'), (p) => p.textContent)).toEqual([
    HOSTILE,
    HOSTILE + HOSTILE,
  ])
  expect(document.querySelector('h1')?.textContent).toBe('Warning')
  expect('ran' in window).toBe(false)
})

test('values are filled in after the text was taken apart', () => {
  const text = '<message>Error: {0}</message><hint>see <a href="javascript:alert(1)">here {1}</a></hint>'
  // Filled in earlier, the first value would have become a hint of its own.
  expect(parseErrorString(text, ['<hint>x</hint>', 'now'])).toEqual({
    title: '',
    message: 'Error: <hint>x</hint>',
    hints: [['see ', 'here now']],
  })
})
