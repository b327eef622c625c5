/*
 * Puts the first-person tool and its toolbar button into the viewer on loading. Both are handed to
 * `own`, and the tool is kept in a field until unloading.
 */
import { Extension } from '../../core/Extension'
import { addToolButton } from '../../ui/gui/toolButton'
import { CAMERA_BUTTON, ROOM_FOR_NAVIGATION } from '../../ui/gui/toolbar'
import { FIRST_PERSON, FirstPersonTool } from './FirstPersonTool'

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
        before: CAMERA_BUTTON,
        tool: FIRST_PERSON,
        widerThan: ROOM_FOR_NAVIGATION,
        action: 'walk',
      }),
    )
    return true
  }

  override unload(): boolean {
    const { viewer } = this
    // Only an active walk is ended, so another tool that the user has chosen stays. This comes
    // before super.unload() and before the field is cleared.
    if (viewer.getActiveNavigationTool() === FIRST_PERSON) viewer.setActiveNavigationTool()
    super.unload()
    this.tool = null
    return true
  }
}
