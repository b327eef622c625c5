import type { ContextMenu as ViewerContextMenu } from '../../core/upperFloors'
import type { Viewer3D } from '../../core/Viewer3D'
import type { GestureEvent } from '../../tools/gestures'
import { ContextMenu, type MenuItem } from '../widgets/ContextMenu'

/** What a menu about objects depends on. Callbacks of the viewer may change it. */
export interface MenuStatus {
  numSelected: number
  hasSelected: boolean
  /** Among the selected objects. */
  hasVisible: boolean
  hasHidden: boolean
}

/** A menu about the selected objects. Derived classes say what is in it. */
export class ObjectContextMenu implements ViewerContextMenu {
  readonly contextMenu: ContextMenu

  constructor(readonly viewer: Viewer3D) {
    this.contextMenu = new ContextMenu(viewer)
  }

  show(event: MouseEvent | GestureEvent): void {
    const { viewer } = this
    const numSelected = viewer.getSelectionCount()
    const status = { numSelected, hasSelected: numSelected > 0, ...viewer.getSelectionVisibility() }
    const menu = this.buildMenu(event, status)
    viewer.runContextMenuCallbacks(menu ?? [], status)
    if (menu?.length) this.contextMenu.show(event, menu)
  }

  hide(): boolean {
    return this.contextMenu.hide()
  }

  buildMenu(_event: MouseEvent | GestureEvent, _status: MenuStatus): MenuItem[] | null {
    return null
  }
}
