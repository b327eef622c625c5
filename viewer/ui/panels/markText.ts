import { element } from '../../foundation/dom'

const MARK = 'highlight'
const IS_WORD = /\w/

/** Marks a text wherever it stands in the element, and takes earlier marks off. It may be empty. */
export function markText(shown: HTMLElement, searched: string): void {
  for (const mark of shown.querySelectorAll(MARK)) mark.replaceWith(...mark.childNodes)
  shown.normalize()
  if (!searched) return
  const texts = document.createTreeWalker(shown, NodeFilter.SHOW_TEXT)
  const found: Text[] = []
  while (texts.nextNode()) found.push(texts.currentNode as Text)
  for (const text of found) {
    // From the end, so that the places before stay right.
    for (const at of placesOf(searched, text.data).reverse()) {
      const piece = text.splitText(at)
      piece.splitText(searched.length)
      const mark = element(MARK as 'mark')
      piece.replaceWith(mark)
      mark.append(piece)
    }
  }
}

/**
 * Where a text stands in another one, in any letter case. An ASCII letter or digit at its ends must not touch another:
 * "wall" is in "Wall-3" and not in "walls". Other scripts write their words without spaces.
 */
export function placesOf(searched: string, text: string): number[] {
  const pattern = new RegExp(searched.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'gi')
  const touches = (a: string | undefined, b: string | undefined) =>
    IS_WORD.test(a ?? '') && IS_WORD.test(b ?? '')
  const places: number[] = []
  for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
    const end = match.index + searched.length
    if (touches(text[match.index - 1], searched[0]) || touches(searched.at(-1), text[end])) {
      pattern.lastIndex = match.index + 1
    } else places.push(match.index)
  }
  return places
}
