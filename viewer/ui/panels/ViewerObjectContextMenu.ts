/*
 * Builds the entries of the viewer's context menu from what lies under the pointer and from the
 * status it is given. On a drawing there are only entries for layers and for clearing the
 * selection. On a model, an object that is hit is first made the selection unless it is part of
 * it, and the entries follow from the status after that. Entries that act on objects read the
 * selection when they are chosen, not when the menu is built.
 */
import { count } from '../../core/ObjectOperations'
import type { MenuItem, MenuStatus } from '../../core/upperFloors'
import type { RenderModel } from '../../scene/RenderModel'
import type { GestureEvent } from '../../tools/gestures'
import { ObjectContextMenu } from './ObjectContextMenu'

/** The viewer's own menu. An object of a building that it is opened on becomes selected. */
export class ViewerObjectContextMenu extends ObjectContextMenu {
  override buildMenu(event: MouseEvent | GestureEvent, status: MenuStatus): MenuItem[] {
    const { viewer } = this
    const hit = this.hitAt(event)
    // The model that was hit decides; without a hit the engine tells whether a drawing is shown.
    if (hit?.model?.is2d() ?? viewer.engine.is2d) {
      const showLayers = { title: 'Show All Layers', target: () => viewer.setLayerVisible(null, true) }
      return status.hasSelected ? [showLayers, this.clearSelection()] : [showLayers]
    }
    if (hit?.dbId) {
      this.select(hit.dbId, hit.model)
      // The status was taken before this selection, so it is brought up to date before the flags
      // are read below. This changes the caller's object.
      status.hasSelected = status.hasVisible = true
    }
    const { hasSelected, hasVisible, hasHidden } = status
    const menu: MenuItem[] = []
    if (hasSelected) menu.push(this.onSelected('Isolate', (all) => this.isolate(all)))
    if (hasSelected && hasVisible) {
      menu.push(this.onEach('Hide Selected', (dbIds, model) => viewer.hide(dbIds, model)))
    }
    if (hasSelected && hasHidden) {
      menu.push(this.onEach('Show Selected', (dbIds, model) => viewer.show(dbIds, model)))
    }
    menu.push({ title: 'Show All Objects', target: () => viewer.showAll() })
    if (hasSelected)
      menu.push({ title: 'Focus', target: () => viewer.fitToView(true) }, this.clearSelection())
    return menu
  }

  /** What lies under the event. */
  private hitAt({ target, clientX, clientY }: MouseEvent | GestureEvent) {
    const { viewer } = this
    // A row of a panel also lies over the model, but is not about what is behind it.
    const isElsewhere = target instanceof Node && !viewer.canvasWrap.contains(target)
    if (isElsewhere || clientX === undefined || clientY === undefined) return null
    // The event counts from the corner of the window, the hit test from that of the container: an
    // x of 250 with the container at 50 becomes 200.
    const { left, top } = viewer.container.getBoundingClientRect()
    const { engine } = viewer
    return engine.hitTestViewport(engine.clientToViewport(clientX - left, clientY - top), false)
  }

  /** What is selected already stays so, with all others. */
  private select(dbId: number, model?: RenderModel): void {
    const { viewer } = this
    // Model and id are compared together, as two models may use the same id for different objects.
    const isSelected = viewer
      .getAggregateSelection()
      .some((record) => record.model === model && record.selection.includes(dbId))
    if (!isSelected) viewer.select(dbId, model)
  }

  private isolate(selected: Selected): void {
    count('isolate_count')
    this.viewer.engine.visibilityManager.isolateAmongAll(selected)
  }

  /** Takes what is selected when it is chosen, in all buildings. */
  private onSelected(title: string, act: (selected: Selected) => void): MenuItem {
    return {
      title,
      target: () => {
        // Read before the selection is cleared, which would leave nothing to act on. Drawings are
        // left out.
        const selected = this.viewer.getAggregateSelection().filter(({ model }) => !model.is2d())
        this.viewer.clearSelection()
        act(selected)
      },
    }
  }

  private onEach(title: string, act: (dbIds: number[], model: RenderModel) => void): MenuItem {
    // One call for each model, because ids mean something only within their own model.
    return this.onSelected(title, (selected) => {
      for (const { model, selection } of selected) act(selection, model)
    })
  }

  private clearSelection(): MenuItem {
    return { title: 'Clear Selection', target: () => this.viewer.clearSelection() }
  }
}

/**
 * One record for each model, with the ids selected in it.
 */
type Selected = { model: RenderModel; selection: number[] }[]
