/*
 * Sends mouse and one-finger drags through the same three steps, so a subclass writes press,
 * follow and release once for both. The mouse passes on its own button, a finger the left one. The
 * answer of each step is returned as whether the event was taken.
 */
import { LEFT_BUTTON } from './buttons'
import {
  type CanvasPosition,
  type ToolGestureEvent,
  ToolInterface,
  type ToolMouseEvent,
} from './ToolInterface'

/** A tool that takes one finger for a mouse with its left button down. */
export abstract class DragTool extends ToolInterface {
  protected abstract press(at: CanvasPosition, button: number): boolean
  protected abstract follow(at: CanvasPosition): boolean
  protected abstract release(at: CanvasPosition, button: number): boolean

  override handleButtonDown(event: ToolMouseEvent, button: number): boolean {
    return this.press(event, button)
  }

  override handleMouseMove(event: ToolMouseEvent): boolean {
    return this.follow(event)
  }

  override handleButtonUp(event: ToolMouseEvent, button: number): boolean {
    return this.release(event, button)
  }

  override handleGesture(event: ToolGestureEvent): boolean {
    switch (event.type) {
      case 'dragstart':
        return this.press(event, LEFT_BUTTON)
      case 'dragmove':
        return this.follow(event)
      case 'dragend':
        return this.release(event, LEFT_BUTTON)
      // Other gestures are refused; a subclass handles its own first and leaves the rest to this
      // method.
      default:
        return false
    }
  }
}
