import type { Viewer3D } from '../../core/Viewer3D'
import { HudMessage, type HudMessageSpecs } from '../../ui/widgets/HudMessage'

/** A heads-up message that goes by itself. */
export class TimedMessage {
  private shown: HTMLElement | undefined
  private end = 0

  constructor(private readonly viewer: Viewer3D) {}

  /** In place of any other message. */
  show(specs: HudMessageSpecs, milliseconds: number): void {
    HudMessage.dismiss()
    HudMessage.displayMessage(this.viewer.container, specs)
    this.shown = HudMessage.instances.at(-1)?.hudMessage
    this.end = performance.now() + milliseconds
  }

  /** Once a frame. */
  update(): void {
    if (performance.now() >= this.end) this.hide()
  }

  /** Whatever has taken its place stays. */
  hide(): void {
    if (this.shown?.isConnected) HudMessage.dismiss()
    this.shown = undefined
  }
}
