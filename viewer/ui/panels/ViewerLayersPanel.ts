/*
 * Turns clicks in the layers panel into calls that change which layers show. Clicks on a row pass
 * on whether a key was held, a click on a mark passes no such flag, and the title acts on all
 * layers or on the view.
 */
import type { Viewer3D } from '../../core/Viewer3D'
import type { LayerTreeNode } from '../../shared/drawing'
import { VIEWER_STATE_RESTORED_EVENT } from '../../shared/eventNames'
import type { GestureEvent } from '../../tools/gestures'
import { ViewerPanelMixin } from '../widgets/DockingPanel'
import { LayersPanel } from './LayersPanel'

/** A click on a layer shows it alone; with a key held it shows or hides it, as its mark always does. */
export class ViewerLayersPanel extends LayersPanel {
  constructor(viewer: Viewer3D) {
    super(viewer, viewer.container, `${viewer.container.id}ViewerLayersPanel`)
    this.addEventListener(viewer, VIEWER_STATE_RESTORED_EVENT, () => this.onRestoreState())
  }

  onRestoreState(): void {
    this.update()
  }

  override onClick(node: LayerTreeNode, event: MouseEvent): void {
    // On a Mac a click with Ctrl is left out here, because onRightClick gets it as well. Acting on
    // both would switch the layer twice.
    if (!this.comesAgain(event)) this.setLayerVisible(node, !hasKey(event))
  }

  override onRightClick(node: LayerTreeNode, event: MouseEvent | GestureEvent): void {
    this.setLayerVisible(node, !hasKey(event))
  }

  override onImageClick(node: LayerTreeNode | null, event: MouseEvent): void {
    if (!this.comesAgain(event)) this.setLayerVisible(node)
  }

  override onTitleClick(_event: MouseEvent): void {
    // No node stands for all layers.
    this.viewer.setLayerVisible(null, true)
  }

  override onTitleDoubleClick(_event: MouseEvent): void {
    this.viewer.fitToView()
  }

  /** As a right click. */
  private comesAgain({ ctrlKey }: MouseEvent): boolean {
    return this.isMac && ctrlKey
  }
}

function hasKey(event: MouseEvent | GestureEvent): boolean {
  // A gesture event without key fields counts as one with no key held.
  return 'shiftKey' in event && Boolean(event.shiftKey || event.metaKey || event.ctrlKey)
}

ViewerPanelMixin(ViewerLayersPanel)
