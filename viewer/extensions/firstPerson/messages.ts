/*
 * Shows the walking tool's help and its look mode as HUD messages. The help has a checkbox by
 * which users refuse it for later starts. Their answer is kept here and also goes to the viewer's
 * setting, and either of the two can keep the help from appearing by itself.
 */
import type { Viewer3D } from '../../core/Viewer3D'
import { HudMessage } from '../../ui/widgets/HudMessage'

const DRAGGING = 'Press the primary mouse button and drag to change the view orientation'
const MOVING = 'Move the cursor to change the view orientation'

/** What the tool tells its user. Each message takes the place of the last one. */
export class WalkingMessages {
  /** The user wants no help at the start any more. */
  private isHelpUnwanted = false

  constructor(private readonly viewer: Viewer3D) {}

  showHelpAtStart(): void {
    // Only the start asks for this consent; F1 calls showHelp() directly, so the help stays within
    // reach.
    if (this.viewer.getFirstPersonToolPopup() && !this.isHelpUnwanted) this.showHelp()
  }

  showHelp(): void {
    const { viewer } = this
    const onChange = ({ target }: Event) => {
      this.isHelpUnwanted = (target as HTMLInputElement).checked
      // The setting is the reverse of the box: ticked means no popup.
      viewer.setFirstPersonToolPopup(!this.isHelpUnwanted)
    }
    this.show('First Person Tool', 'Use the WASD and QE keys to move', onChange)
  }

  showLookMode(byDragging: boolean): void {
    this.show('View Orientation Drag Mode Toggled', byDragging ? DRAGGING : MOVING)
  }

  private show(msgTitleKey: string, messageKey: string, onChange?: (event: Event) => void): void {
    HudMessage.dismiss()
    const specs = { msgTitleKey, messageKey, checkboxChecked: this.isHelpUnwanted }
    HudMessage.displayMessage(this.viewer.container, specs, () => {}, undefined, onChange)
  }
}
