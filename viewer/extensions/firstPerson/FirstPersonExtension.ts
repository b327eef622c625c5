import { Extension } from '../../core/Extension'
import { addToolButton } from '../../ui/gui/toolButton'
import { FirstPersonTool } from './FirstPersonTool'

/** Lets users walk through a building as in a game. */
export class FirstPersonExtension extends Extension {
  tool: FirstPersonTool | null = null

  override load(): boolean {
    const { own, viewer } = this
    this.tool = new FirstPersonTool(viewer)
    own.tool(this.tool)
    own.add(
      addToolButton(viewer, {
        id: 'toolbar-firstPersonTool',
        tip: 'First person',
        icon: 'kelv-icon-first-person',
        group: 'navTools',
        before: 'toolbar-cameraSubmenuTool',
        tool: 'firstperson',
        widerThan: 740,
        action: 'walk',
      }),
    )
    return true
  }

  override unload(): boolean {
    const { viewer } = this
    if (viewer.getActiveNavigationTool() === 'firstperson') viewer.setActiveNavigationTool()
    super.unload()
    this.tool = null
    return true
  }
}
