const LEFT = 0
const RIGHT = 2
const LEFT_HELD = 1

/** Tells which button a mouse event means. */
class ButtonReader {
  private isControlClick = false

  /** Some browsers report Control and the left button as the right one; its release must read the same. */
  read({ button, buttons }: MouseEvent): number {
    if (this.isControlClick && !(buttons & LEFT_HELD)) {
      this.isControlClick = false
      return LEFT
    }
    if (button !== RIGHT || !(buttons & LEFT_HELD)) return button
    this.isControlClick = true
    return LEFT
  }
}

/** Calls back when the right button goes up where it went down: a drag is no click. */
export function watchRightClicks(
  element: HTMLElement,
  isLeftHanded: () => boolean,
  onClick: (event: MouseEvent) => void,
  signal: AbortSignal,
): void {
  const reader = new ButtonReader()
  const isRight = (event: MouseEvent) => reader.read(event) === (isLeftHanded() ? LEFT : RIGHT)
  let pressed: { clientX: number; clientY: number } | undefined
  element.addEventListener(
    'mousedown',
    (event) => {
      if (isRight(event)) pressed = { clientX: event.clientX, clientY: event.clientY }
    },
    { signal },
  )
  element.addEventListener(
    'mouseup',
    (event) => {
      if (!isRight(event)) return
      if (event.clientX === pressed?.clientX && event.clientY === pressed.clientY) onClick(event)
    },
    { signal },
  )
}
