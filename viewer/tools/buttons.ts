export const LEFT_BUTTON = 0
export const MIDDLE_BUTTON = 1
export const RIGHT_BUTTON = 2

/** Left bit of a mouse event's `buttons`. */
const LEFT_HELD = 1

/**
 * Tells which button an event means. Some browsers report Control with the left button as a press of the right one,
 * though the mask shows the left; its release then counts as left as well.
 */
export class ButtonMapping {
  private readonly corrected = new WeakSet<MouseEvent>()
  private correcting = false

  buttonOf(event: MouseEvent, leftHanded: boolean): number {
    const button = this.pressedButton(event)
    if (!leftHanded || (button !== LEFT_BUTTON && button !== RIGHT_BUTTON)) return button
    return button === LEFT_BUTTON ? RIGHT_BUTTON : LEFT_BUTTON
  }

  private pressedButton(event: MouseEvent): number {
    if (event.buttons === undefined) return event.button
    if (this.corrected.has(event)) return LEFT_BUTTON
    const leftHeld = (event.buttons & LEFT_HELD) !== 0
    const released = this.correcting && !leftHeld
    if (!released && !(event.button === RIGHT_BUTTON && leftHeld)) return event.button
    this.corrected.add(event)
    this.correcting = !released
    return LEFT_BUTTON
  }
}
