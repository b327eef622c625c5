import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import type { DockingPanel } from '../widgets/DockingPanel'
import { GuiViewer3D } from './GuiViewer3D'
import { addToolButton, type Switch, type ToolButton } from './toolButton'

/**
 * A panel that stays inside the viewer and that Escape closes, with a button that opens it where one is given. The answer
 * takes both out again.
 */
export function addToolPanel(viewer: Viewer3D, panel: DockingPanel, button?: ToolButton): () => void {
  const own = new Belongings(viewer)
  if (viewer instanceof GuiViewer3D) viewer.addPanel(panel)
  if (button) own.add(addToolButton(viewer, { ...button, switches: panelSwitch(panel) }))
  own.add(() => {
    // Whoever shows how it stands hears of the end.
    panel.setVisible(false)
    if (viewer instanceof GuiViewer3D) viewer.removePanel(panel)
    panel.uninitialize()
  })
  return () => own.release()
}

function panelSwitch(panel: DockingPanel): Switch {
  return {
    isOn: () => panel.isVisible(),
    turn: (on) => panel.setVisible(on),
    follow: (show) => panel.addVisibilityListener(show),
  }
}
