import type { Motion } from './Motion'
import type { Tool } from './ToolInterface'

/** What began an interaction, by rank: a higher one takes over from a lower. Buttons have their own numbers. */
export const Trigger = { NONE: -5, KEYBOARD: -4, WHEEL: -1, LEFT: 0, MIDDLE: 1, RIGHT: 2, TOUCH: 3 }

/** A button or fingers, which keep the tool to themselves until they are up. */
export function isHeld(trigger: number): boolean {
  return trigger >= Trigger.LEFT
}

/** One use of a tool that moves the camera, from a press, touch, wheel step or key to its end. */
export class Interaction {
  trigger = Trigger.NONE
  private active = false
  private hasLocked = false

  constructor(
    /** While it is registered, it has the utilities and the controller. */
    protected readonly tool: Pick<Tool, 'utilities' | 'controller'>,
    protected readonly motion: Motion,
  ) {}

  /** A trigger of lower rank than the running one changes nothing, unless it is forced. Answers whether it counts. */
  start(trigger: number, force = false): boolean {
    this.closeEnded()
    if (!force && trigger <= this.trigger) return false
    this.trigger = trigger
    this.active = true
    // At once: another tool that came before the next frame would hear of the release in place of this one.
    if (isHeld(trigger)) this.lock(true)
    return true
  }

  /** Its last movement still counts; then `closeEnded` closes it. */
  end(trigger: number): void {
    if (trigger !== this.trigger) return
    if (trigger !== Trigger.WHEEL) this.tool.utilities?.pivotActive(false)
    this.active = false
  }

  closeEnded(): void {
    if (!this.active && this.trigger !== Trigger.NONE) this.close()
  }

  protected close(): void {
    if (isHeld(this.trigger)) this.motion.drop()
    this.trigger = Trigger.NONE
    this.lock(false)
  }

  /** While the controller is locked, no other tool can take over. */
  lock(state: boolean): void {
    if (state || this.hasLocked) this.tool.controller?.setIsLocked(state, this.tool)
    this.hasLocked = state
  }
}
