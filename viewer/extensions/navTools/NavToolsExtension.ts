import { Extension } from '../../core/Extension'
import { TOOL_CHANGE_EVENT } from '../../shared/eventNames'
import { FOV, FovTool } from '../../tools/FovTool'
import { WORLD_UP, WorldUpTool } from '../../tools/worldUp/WorldUpTool'
import { GuiViewer3D, type SceneKind } from '../../ui/gui/GuiViewer3D'
import { addNavButtons } from './addNavButtons'
import { LensReadout } from './LensReadout'

/** The buttons that move the camera, and the tools for its focal length and its roll. */
export class NavToolsExtension extends Extension {
  override load(): boolean {
    const { own, viewer } = this
    own.tool(new FovTool(viewer))
    own.tool(new WorldUpTool(viewer.engine, viewer))
    const readout = new LensReadout(viewer)
    own.add(() => readout.release())
    own.listen(TOOL_CHANGE_EVENT, ({ toolName, active }) => {
      if (toolName === FOV) readout.show(active)
    })
    // At once: the viewer is filling its toolbar, and this group comes first.
    if (viewer instanceof GuiViewer3D) {
      const { mode } = (this.options ?? {}) as { mode?: SceneKind }
      addNavButtons(viewer, mode === '3d', own)
    }
    return true
  }

  override unload(): boolean {
    const { viewer } = this
    if ([FOV, WORLD_UP].includes(viewer.getActiveNavigationTool())) {
      // Also in the middle of a drag.
      viewer.toolController.setIsLocked(false)
      viewer.setActiveNavigationTool()
    }
    return super.unload()
  }
}
