export const LEFT_BUTTON = 0
export const MIDDLE_BUTTON = 1
export const RIGHT_BUTTON = 2

/** Bits of a mouse event's `buttons`, which tells what is held when the event comes. */
const LEFT_HELD = 1
const RIGHT_HELD = 2

/**
 * Tells which button an event means. Some browsers report Control with the left button as a press of the right one, and
 * its release as well, though the mask shows the left.
 */
export class ButtonMapping {
  private readonly known = new WeakMap<MouseEvent, number>()
  /** What was held before the latest press or release. */
  private heldBefore = 0

  buttonOf(event: MouseEvent, leftHanded: boolean): number {
    const button = this.known.get(event) ?? this.changedButton(event)
    this.known.set(event, button)
    if (!leftHanded || (button !== LEFT_BUTTON && button !== RIGHT_BUTTON)) return button
    return button === LEFT_BUTTON ? RIGHT_BUTTON : LEFT_BUTTON
  }

  private changedButton({ button, buttons = 0 }: MouseEvent): number {
    const held = this.heldBefore | buttons
    this.heldBefore = buttons
    const isLeft = button === RIGHT_BUTTON && (held & (LEFT_HELD | RIGHT_HELD)) === LEFT_HELD
    return isLeft ? LEFT_BUTTON : button
  }
}
