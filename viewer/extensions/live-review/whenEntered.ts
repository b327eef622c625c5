/** Other codes go down with Enter when it only chooses signs of a word, such as "墙" for "qiang". */
const ENTER = 13

/**
 * Runs when the user has finished a text with Enter. The key may have gone down elsewhere, on the button that has opened
 * the field.
 */
export function whenEntered(input: HTMLInputElement, finish: () => void): void {
  let isPressed = false
  input.addEventListener('keydown', ({ keyCode, repeat }) => {
    if (!repeat) isPressed = keyCode === ENTER
  })
  input.addEventListener('keyup', ({ keyCode }) => {
    if (keyCode === ENTER && isPressed) finish()
  })
}
