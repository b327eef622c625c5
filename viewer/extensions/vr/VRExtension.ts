/*
 * Puts the virtual reality tool and its toolbar button into the viewer. Both are handed to `own`
 * when the extension loads, and unloading first leaves the tool if it is in use.
 */
import { Extension } from '../../core/Extension'
import { addToolButton } from '../../ui/gui/toolButton'
import { CAMERA_BUTTON } from '../../ui/gui/toolbar'
import { VR, VRTool } from './VRTool'

/** Shows a building in a headset, mostly in one that holds a phone. */
export class VRExtension extends Extension {
  tool: VRTool | null = null

  override load(): boolean {
    const { own, viewer } = this
    this.tool = new VRTool(viewer)
    own.tool(this.tool)
    own.add(
      addToolButton(viewer, {
        id: 'toolbar-vrTool',
        tip: 'Virtual Reality Tool',
        icon: 'kelv-icon-headset',
        group: 'navTools',
        before: CAMERA_BUTTON,
        tool: VR,
        isFor3D: true,
      }),
    )
    return true
  }

  override unload(): boolean {
    const { viewer } = this
    // Comes before `super.unload()`, so that the tool is left while the extension still holds it.
    if (viewer.getActiveNavigationTool() === VR) viewer.setActiveNavigationTool()
    super.unload()
    this.tool = null
    return true
  }
}
