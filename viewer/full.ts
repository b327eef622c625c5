import englishTexts from '../res/locales/en/allstrings.json'
import { useEnglishTexts } from './foundation/i18n'

/** The whole viewer: the plain one of `index.ts`, and everything above the core. */

export * from './index'

useEnglishTexts(englishTexts)
