/*
 * Checks how a browser's tag is brought to a supported code, with English where none fits.
 */
import { expect, test } from 'vitest'
import { languageOf } from './i18n'

test.each([
  ['de-AT', 'de'],
  ['DE', 'de'],
  ['DE-at', 'en'],
  ['pt-br', 'pt-BR'],
  ['pt', 'en'],
  ['zh-CN', 'zh-HANS'],
  ['zh-tw', 'zh-HANT'],
  ['zh-Hans-CN', 'zh-HANS'],
  ['zh-HK', 'en'],
  ['xx', 'en'],
])('a browser in %s shows %s', (tag, language) => {
  expect(languageOf(tag)).toBe(language)
})
