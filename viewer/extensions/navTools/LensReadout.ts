/*
 * Keeps a small table with the focal length over the view and in step with the camera for as long
 * as it is wanted. Showing it starts a camera listener and hiding it ends that; both then refresh,
 * which chooses between the table, a message for a view without perspective, and neither.
 */
import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import { element } from '../../foundation/dom'
import { CAMERA_CHANGE_EVENT } from '../../shared/eventNames'
import { HudMessage } from '../../ui/widgets/HudMessage'
import './navTools.css'

const NO_LENS = {
  msgTitleKey: 'Orthographic View Set',
  messageKey: 'The view is set to Orthographic',
  messageDefaultValue:
    'The view is set to Orthographic. Changing the focal length will switch to Perspective.',
}

/** Shows the focal length over the view, or says that the view has none. */
export class LensReadout {
  private readonly value = element('td')
  private readonly box: HTMLElement
  /** While it shows. */
  private readonly watch: Belongings
  private isWatching = false
  private millimetres = 0

  constructor(private readonly viewer: Viewer3D) {
    this.watch = new Belongings(viewer)
    const label = element('td', '', { key: 'Focal Length' })
    this.box = element(
      'div',
      'focallength',
      {},
      element('table', '', {}, element('tr', '', {}, label, this.value)),
    )
    this.box.style.visibility = 'hidden'
    viewer.container.append(this.box)
  }

  show(isWanted: boolean): void {
    // A repeated call must end here: hiding twice would otherwise dismiss a message once more.
    if (isWanted === this.isWatching) return
    this.isWatching = isWanted
    // No longer the last figure, so the next one is written anew.
    this.millimetres = 0
    this.watch.release()
    if (isWanted) this.watch.listen(CAMERA_CHANGE_EVENT, () => this.refresh())
    this.refresh()
  }

  release(): void {
    // Ends the listener and the message before the box leaves the page.
    this.show(false)
    this.box.remove()
  }

  private refresh(): void {
    const { viewer, isWatching } = this
    // Without a camera the answer is undefined, which counts as having a lens.
    const hasLens = viewer.navigation.getCamera()?.isPerspective !== false
    const isShown = isWatching && hasLens
    if (isShown) this.write(viewer.getFocalLength())
    this.box.style.visibility = isShown ? 'visible' : 'hidden'
    if (isWatching && !hasLens) HudMessage.displayMessage(viewer.container, NO_LENS)
    else HudMessage.dismiss()
  }

  private write(millimetres: number): void {
    // The camera also changes without its lens, and then the text is left alone.
    if (millimetres === this.millimetres) return
    this.millimetres = millimetres
    this.value.textContent = `${millimetres} mm`
  }
}
