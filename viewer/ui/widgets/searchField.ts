import { element, showKeyIn } from '../../foundation/dom'
import './searchField.css'

/** Milliseconds without a key until the text counts as typed. */
const PAUSE = 500

export interface SearchField {
  input: HTMLInputElement
  /** Empties the field. A search that was still to come doesn't. */
  clear(): void
}

/** A field that searches when the user has stopped typing, and at once with Enter. Never by half-composed signs. */
export function searchField(
  className: string,
  placeholderKey: string,
  search: (text: string) => void,
): SearchField {
  const input = element('input', className)
  input.type = 'search'
  showKeyIn(input, placeholderKey, 'placeholder')

  let timer: number | undefined
  let searched = ''
  const run = () => {
    clearTimeout(timer)
    searched = input.value
    search(searched)
  }
  const restart = () => {
    clearTimeout(timer)
    timer = window.setTimeout(run, PAUSE)
  }
  input.addEventListener('input', (event) => {
    if ((event as InputEvent).isComposing) clearTimeout(timer)
    else restart()
  })
  // No other "input" follows it.
  input.addEventListener('compositionend', restart)
  // Also comes when the field is left, long after the search.
  input.addEventListener('change', () => {
    if (input.value !== searched) run()
  })

  return {
    input,
    clear() {
      clearTimeout(timer)
      input.value = searched = ''
    },
  }
}
