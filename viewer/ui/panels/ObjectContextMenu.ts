/*
 * Counts the selected objects, lets a derived class build menu items from that status, and shows
 * them at the event. Callbacks registered with the viewer get the items before they are shown.
 */
import type { MenuItem, MenuStatus, ContextMenu as ViewerContextMenu } from '../../core/upperFloors'
import type { Viewer3D } from '../../core/Viewer3D'
import type { GestureEvent } from '../../tools/gestures'
import { ContextMenu } from '../widgets/ContextMenu'

/** A menu about the selected objects. Derived classes say what is in it. */
export class ObjectContextMenu implements ViewerContextMenu {
  readonly contextMenu: ContextMenu

  constructor(readonly viewer: Viewer3D) {
    this.contextMenu = new ContextMenu(viewer)
  }

  show(event: MouseEvent | GestureEvent): void {
    const { viewer } = this
    const status = this.status()
    const menu = this.buildMenu(event, status)
    // Runs before the length is checked, so an item that a callback pushes into an empty array
    // from buildMenu still opens the menu. If buildMenu gives null, no menu opens.
    viewer.runContextMenuCallbacks(menu ?? [], status)
    if (menu?.length) this.contextMenu.show(event, menu)
  }

  hide(): boolean {
    return this.contextMenu.hide()
  }

  private status(): MenuStatus {
    const selected = this.viewer.getAggregateSelection()
    // Sums over all models: 2 objects selected in one and 3 in another give 5.
    const numSelected = selected.reduce((sum, { selection }) => sum + selection.length, 0)
    // A model without a selector gives undefined here and counts as neither visible nor hidden.
    const seen = selected.map(({ model }) => model.selector?.getSelectionVisibility())
    return {
      numSelected,
      hasSelected: numSelected > 0,
      hasVisible: seen.some((one) => one?.hasVisible),
      hasHidden: seen.some((one) => one?.hasHidden),
    }
  }

  buildMenu(_event: MouseEvent | GestureEvent, _status: MenuStatus): MenuItem[] | null {
    return null
  }
}
