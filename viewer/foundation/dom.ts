import { translate } from './i18n'

/** What an element shows: a text as it is, or the text of a locale key, which then follows the language. */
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
  const made = document.createElement(tag)
  if (className) made.className = className
  if (text !== undefined) made.textContent = text
  if (key !== undefined) showKey(made, key)
  made.append(...children)
  return made
}

/** From now on the element shows the text of that key, whatever it showed before. */
export function showKey(shown: HTMLElement, key: string): void {
  shown.dataset.i18n = key
  shown.textContent = translate(key)
}
