import type { Viewer3D } from '../../core/Viewer3D'
import type { GuiViewer3D } from './GuiViewer3D'

/** Fired on the viewer when its toolbar has been filled for a model. */
export const TOOLBAR_CREATED_EVENT = 'toolbarCreated'

/** Runs `build` once the toolbar is filled, at once if it is. Never on a plain viewer. The answer ends the wait. */
export function whenToolbarReady(viewer: Viewer3D, build: (gui: GuiViewer3D) => void): () => void {
  if (!('getToolbar' in viewer)) return () => {}
  const gui = viewer as GuiViewer3D
  if (gui.isToolbarFilled()) {
    build(gui)
    return () => {}
  }
  const end = new AbortController()
  const run = () => {
    end.abort()
    build(gui)
  }
  viewer.addEventListener(TOOLBAR_CREATED_EVENT, run, { signal: end.signal })
  return () => end.abort()
}
