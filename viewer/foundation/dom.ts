import { translate } from './i18n'
import './ownElements.css'

/**
 * What an element shows: a text as it is, or the text of a locale key, which then follows the language. With both, the
 * text stands in where no table has the key.
 */
export interface Shown {
  text?: string
  key?: string
}

/** An element of the viewer's interface. Text is text, never markup. */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  className = '',
  { text, key }: Shown = {},
  ...children: Node[]
): HTMLElementTagNameMap[Tag] {
  const made = markOwn(document.createElement(tag))
  if (className) made.className = className
  if (key !== undefined) showKey(made, key, text)
  else if (text !== undefined) made.textContent = text
  made.append(...children)
  return made
}

/** The page's styles don't reach the element, and the viewer's do. Where it is "open", classes of the page count, too. */
export function markOwn<Made extends HTMLElement>(made: Made, isOpen = false): Made {
  made.dataset.kelv = isOpen ? 'open' : ''
  return made
}

/** From now on the element shows the text of that key, whatever it showed before. */
export function showKey(shown: HTMLElement, key: string, defaultValue?: string): void {
  shown.dataset.i18n = key
  shown.textContent = translate(key, { defaultValue })
}

/** Where a screen reader finds the name of an element that has no text. */
type NameAttribute = 'aria-label' | 'placeholder' | 'title'

export function showKeyIn(shown: HTMLElement, key: string, attribute: NameAttribute = 'aria-label'): void {
  shown.dataset.i18n = `[${attribute}]${key}`
  shown.setAttribute(attribute, translate(key))
}

/** For pictures and signs that answer a click. */
export function nameButton(shown: HTMLElement, key: string, attribute?: NameAttribute): void {
  makeButton(shown)
  showKeyIn(shown, key, attribute)
}

/** What answers a click does so for screen readers and keys, too. May run twice. */
export function makeButton(shown: HTMLElement): void {
  shown.setAttribute('role', 'button')
  shown.tabIndex = 0
  shown.addEventListener('keydown', clickByKey)
  shown.addEventListener('click', leaveKeysToTools)
}

function clickByKey(event: KeyboardEvent): void {
  const { key, target, currentTarget, repeat } = event
  if (target !== currentTarget || (key !== 'Enter' && key !== ' ')) return
  event.preventDefault()
  event.stopPropagation()
  if (!repeat) (currentTarget as HTMLElement).click()
}

/** After a click of the mouse the space bar is the tools' again. */
function leaveKeysToTools({ detail, currentTarget }: MouseEvent): void {
  if (detail > 0) (currentTarget as HTMLElement).blur()
}

/** A link to a page elsewhere, which opens in a window of its own and doesn't learn where it was. */
export function outsideLink(text: string, href: string): HTMLAnchorElement {
  const anchor = element('a', '', { text })
  return Object.assign(anchor, { href, target: '_blank', rel: 'noopener noreferrer' })
}
