/*
 * Checks how a parameter is read from an address, and what is left of one without its tokens.
 */
import { expect, test } from 'vitest'
import { getParameterByNameFromPath, withoutToken } from './pageAddress'

// "xenv" must not pass for "env", and a broken escape such as "100%" stays as written.
test.each([
  ['p?xenv=1&env=a+b%20c', 'a b c'],
  ['p?env=1&env=2', '1'],
  ['p#/view?env=x&y', 'x'],
  ['p?env=a#b', 'a'],
  ['p?env=100%', '100%'],
  ['p?other=1', ''],
])('%s says env is "%s"', (url, value) => {
  expect(getParameterByNameFromPath('env', url)).toBe(value)
})

test.each([
  ['p?accessToken=t', 'p'],
  ['p?a=1&accessToken=t&accessToken=u&b=2#c', 'p?a=1&b=2#c'],
  ['p?accessToken=t&b=2', 'p?b=2'],
  ['p?a=1#access_token=t', 'p?a=1'],
  ['p?a=1&b', 'p?a=1&b'],
])('%s is logged as %s', (url, logged) => {
  expect(withoutToken(url)).toBe(logged)
})
