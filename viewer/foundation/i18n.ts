import { deadline } from '../shared/deadline'
import { getResourceUrl } from './resources'
import { runtime } from './runtime'
import { stderr } from './stderr'

type Table = Map<string, string>

const FALLBACK = 'en'
/** Seconds that a table may take. Its language then shows English. */
const LONGEST_WAIT = 15
const LANGUAGES = 'cs de en es fr it ja ko pl pt-BR ru tr zh-HANS zh-HANT'.split(' ')
/** At the start of a key: the text goes into this attribute of the element, not into the element. */
const ATTRIBUTE = /^\[(aria-label|placeholder|title)\]/

let english: Table = new Map()
const tables = new Map<string, Table>()
let language = FALLBACK
const languageListeners = new Set<() => void>()

export interface TranslateOptions {
  /** Shown when no table has the key. */
  defaultValue?: string
  /** Stands where the text has "{0}", and so on. */
  [position: number]: string | number
}

/**
 * Texts for English keys that are no English, and for those that other languages lack. The plain viewer does without:
 * its keys are what they say.
 */
export function useEnglishTexts(entries: object): void {
  english = readTable(entries)
}

/** The text of a key in the current language. Keys may be names out of model files: one without a text is its own. */
export function translate(key: string, options: TranslateOptions = {}): string {
  const text = tables.get(language)?.get(key) ?? english.get(key) ?? options.defaultValue
  return text === undefined ? key : fillIn(text, options)
}

/** Puts values where a text has "{0}", "{1}" and so on; a place without a value stays. */
export function fillIn(text: string, values: { [position: number]: string | number }): string {
  return text.replace(/\{(\d+)\}/g, (place, position) =>
    Object.hasOwn(values, position) ? String(values[position]) : place,
  )
}

/**
 * Translates every element below the root that carries a key in its "data-i18n" attribute. Keys of no table are a host
 * page's own.
 */
export function localize(root: ParentNode = document): void {
  for (const element of root.querySelectorAll('[data-i18n]')) {
    const key = element.getAttribute('data-i18n') ?? ''
    const [mark = '', attribute] = ATTRIBUTE.exec(key) ?? []
    const text = key.slice(mark.length)
    if (!english.has(text) && !Array.from(tables.values()).some((table) => table.has(text))) continue
    if (attribute) element.setAttribute(attribute, translate(text))
    else element.textContent = translate(text)
  }
}

/** Switches the viewer's texts. Without its table a language shows English. */
export async function setLanguage(code: string, callback?: () => void): Promise<void> {
  language = code
  runtime.LOCALIZATION_REL_PATH = `res/locales/${code}/`
  if (code !== FALLBACK && !tables.has(code)) {
    try {
      const response = await fetch(getResourceUrl(`${runtime.LOCALIZATION_REL_PATH}allstrings.json`), {
        signal: deadline(LONGEST_WAIT),
      })
      if (!response.ok) throw new Error(`status ${response.status}`)
      tables.set(code, readTable(await response.json()))
    } catch (error) {
      stderr(`No texts for the language ${code}:`, error)
    }
  }
  if (code === language) {
    localize()
    for (const run of [...languageListeners]) run()
  }
  callback?.()
}

/**
 * For texts that `localize` can't reach: `run` comes after each change of language, when the elements of the page
 * have their new texts. The answer stops that.
 */
export function whenLanguageChanges(run: () => void): () => void {
  languageListeners.add(run)
  return () => languageListeners.delete(run)
}

/** The code of the language in use. */
export function currentLanguage(): string {
  return language
}

/** The supported language for a browser's language tag. */
export function languageOf(tag: string): string {
  const [first, second] = tag.split('-')
  const code = second === undefined ? first.toLowerCase() : `${first.toLowerCase()}-${second.toUpperCase()}`
  if (LANGUAGES.includes(code)) return code
  if (code.includes('zh-CN')) return 'zh-HANS'
  if (code.includes('zh-TW')) return 'zh-HANT'
  return LANGUAGES.includes(first) ? first : FALLBACK
}

/** Tables also hold notes for translators, which are no texts. */
function readTable(entries: object): Table {
  return new Map(Object.entries(entries).filter(([, text]) => typeof text === 'string'))
}
