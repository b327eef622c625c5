import { ToolInterface, type ToolMouseEvent } from '../../tools/ToolInterface'
import { INTERCEPT } from '../../tools/ToolStack'
import type { ViewTransceiver } from './ViewTransceiver'

/** Sees all input first and takes none: whoever touches the model has control of it. */
export class InteractionInterceptor extends ToolInterface {
  override names = [INTERCEPT]

  constructor(private readonly transceiver: ViewTransceiver) {
    super()
  }

  override handleWheelInput(): boolean {
    return this.takeControl()
  }

  override handleButtonDown(): boolean {
    return this.takeControl()
  }

  override handleGesture(): boolean {
    return this.takeControl()
  }

  override handleMouseMove(event: ToolMouseEvent): boolean {
    // Somebody else may have taken control since the press.
    if (event.buttons) this.takeControl()
    this.transceiver.updatePointer(event)
    return false
  }

  private takeControl(): boolean {
    this.transceiver.takeControl()
    return false
  }
}
