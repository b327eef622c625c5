/*
 * Tries a fixed order of closing steps for one key press and stops at the first that reports
 * success, so that things vanish one at a time.
 */
import { AlertBox } from '../widgets/AlertBox'
import { HudMessage } from '../widgets/HudMessage'
import type { GuiViewer3D } from './GuiViewer3D'

/** What one press of Escape closes: the first of these that there is. Each answers whether it did something. */
const STEPS: ((gui: GuiViewer3D) => boolean)[] = [
  ({ contextMenu }) => contextMenu?.hide() ?? false,
  ({ renderoptions }) => hide(renderoptions),
  (gui) => {
    // The default tool counts as nothing to close, or the steps below would never get their turn.
    if (gui.getActiveNavigationTool() === gui.getDefaultNavigationToolName()) return false
    gui.toolController.setIsLocked(false)
    gui.setActiveNavigationTool()
    HudMessage.dismiss()
    return true
  },
  (gui) => {
    // Read before clearing, so that the answer tells what was there.
    const { selectionActive } = gui
    if (selectionActive) gui.clearSelection()
    return selectionActive
  },
  (gui) => {
    const isMissing = !gui.areAllVisible()
    if (isMissing) gui.showAll()
    return isMissing
  },
  () => AlertBox.dismiss(),
  ({ dockingPanels }) => hide(dockingPanels.find((panel) => panel.isVisible())),
  (gui) => gui.escapeScreenMode(),
]

export function closeOne(gui: GuiViewer3D): void {
  STEPS.some((step) => step(gui))
}

/**
 * A panel that is missing or already hidden answers false, which passes the key press on to the
 * next step.
 */
function hide(panel?: { isVisible(): boolean; setVisible(show: boolean): void } | null): boolean {
  if (!panel?.isVisible()) return false
  panel.setVisible(false)
  return true
}
