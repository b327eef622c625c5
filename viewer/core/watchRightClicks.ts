import { ButtonMapping, RIGHT_BUTTON } from '../tools/buttons'

/** Calls back when the right button goes up where it went down: a drag is no click. */
export function watchRightClicks(
  element: HTMLElement,
  isLeftHanded: () => boolean,
  onClick: (event: MouseEvent) => void,
  signal: AbortSignal,
): void {
  const buttons = new ButtonMapping()
  const isRight = (event: MouseEvent) => buttons.buttonOf(event, isLeftHanded()) === RIGHT_BUTTON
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
