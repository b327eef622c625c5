/** What a key says that only chooses signs of a word, such as "墙" for "qiang". */
const COMPOSING = 229
const ENTER = 13

/** Runs when the user has finished a text with Enter. */
export function whenEntered(input: HTMLInputElement, finish: () => void): void {
  let isComposing = false
  input.addEventListener('keydown', ({ keyCode }) => {
    isComposing = keyCode === COMPOSING
  })
  input.addEventListener('keyup', ({ keyCode }) => {
    if (keyCode === ENTER && !isComposing) finish()
  })
}
