import type { EventDispatcher } from '../foundation/EventDispatcher'
import { NAVIGATION_MODE_CHANGED_EVENT } from '../shared/eventNames'
import type { ToolController } from '../tools/ToolController'

/** Nothing reads it any more; older host pages name it. */
export const NAVIGATION_MODE = {
  ORBIT: 0,
  PAN: 1,
  DOLLY: 2,
  ROLL: 3,
  FOV: 4,
  TOUCH_PAN_DOLLY: 5,
  TOUCH_ROLL: 6,
  OTHER: 7,
}

/** Which tool moves the camera: a default one that always lies on the stack, and at most one pushed above it. */
export class NavigationTools {
  private defaultTool = ''
  private pushedTool = ''

  constructor(
    private readonly controller: Pick<ToolController, 'activateTool' | 'deactivateTool' | 'getTool'>,
    private readonly events: EventDispatcher,
  ) {}

  get active(): string {
    this.forgetGone()
    return this.pushedTool || this.defaultTool
  }

  get default(): string {
    return this.defaultTool
  }

  /** False when the controller refuses. */
  push(name?: string | null): boolean {
    const toolName = name ?? ''
    this.forgetGone()
    if (toolName === this.pushedTool) return true
    if (this.pushedTool) {
      if (!this.controller.deactivateTool(this.pushedTool)) return false
      this.pushedTool = ''
    }
    if (toolName && toolName !== this.defaultTool) {
      if (!this.controller.activateTool(toolName)) return false
      this.pushedTool = toolName
    }
    this.tell()
    return true
  }

  setDefault(toolName: string): void {
    this.forgetGone()
    const { controller, pushedTool } = this
    if (this.defaultTool) controller.deactivateTool(this.defaultTool)
    if (pushedTool) controller.deactivateTool(pushedTool)
    // Who hears of the change asks which one it is.
    this.defaultTool = toolName
    controller.activateTool(toolName)
    if (pushedTool) controller.activateTool(pushedTool)
  }

  /** Whoever brought the pushed tool may have taken it along. */
  private forgetGone(): void {
    if (!this.controller.getTool(this.pushedTool)) this.pushedTool = ''
  }

  tell(): void {
    this.events.fireEvent({ type: NAVIGATION_MODE_CHANGED_EVENT, id: this.active })
  }
}
