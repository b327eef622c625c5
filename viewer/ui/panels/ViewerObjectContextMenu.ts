import type { GestureEvent } from '../../tools/gestures'
import type { MenuItem } from '../widgets/ContextMenu'
import { type MenuStatus, ObjectContextMenu } from './ObjectContextMenu'

/** The viewer's own menu. An object of the model that it is opened on becomes selected. */
export class ViewerObjectContextMenu extends ObjectContextMenu {
  override buildMenu(event: MouseEvent | GestureEvent, status: MenuStatus): MenuItem[] {
    const { viewer } = this
    if (viewer.model?.is2d()) {
      const showLayers = { title: 'Show All Layers', target: () => viewer.setLayerVisible(null, true) }
      return status.hasSelected ? [showLayers, this.clearSelection()] : [showLayers]
    }
    if (this.selectAt(event)) status.hasSelected = status.hasVisible = true
    const { hasSelected, hasVisible, hasHidden } = status
    const menu: MenuItem[] = []
    if (hasSelected) menu.push(this.onSelected('Isolate', (dbIds) => viewer.isolate(dbIds)))
    if (hasSelected && hasVisible) menu.push(this.onSelected('Hide Selected', (dbIds) => viewer.hide(dbIds)))
    if (hasSelected && hasHidden) menu.push(this.onSelected('Show Selected', (dbIds) => viewer.show(dbIds)))
    menu.push({ title: 'Show All Objects', target: () => viewer.showAll() })
    if (hasSelected) {
      menu.push(
        { title: 'Focus', target: () => viewer.fitToView(viewer.getSelection()) },
        this.clearSelection(),
      )
    }
    return menu
  }

  /** Selects what lies under the event, unless it is selected. Answers false when that is nothing. */
  private selectAt(event: MouseEvent | GestureEvent): boolean {
    const { viewer } = this
    const { target, clientX, clientY } = event
    // A row of a panel also lies over the model, but is not about what is behind it.
    const isElsewhere = target instanceof Node && !viewer.canvasWrap.contains(target)
    if (isElsewhere || clientX === undefined || clientY === undefined) return false
    const { left, top } = viewer.container.getBoundingClientRect()
    const hit = viewer.impl.hitTest(clientX - left, clientY - top, false)
    if (!hit?.dbId) return false
    if (!viewer.getSelection().includes(hit.dbId)) viewer.select(hit.dbId)
    return true
  }

  /** Takes what is selected when it is chosen. */
  private onSelected(title: string, act: (dbIds: number[]) => void): MenuItem {
    return {
      title,
      target: () => {
        const selection = this.viewer.getSelection()
        this.viewer.clearSelection()
        act(selection)
      },
    }
  }

  private clearSelection(): MenuItem {
    return { title: 'Clear Selection', target: () => this.viewer.clearSelection() }
  }
}
