/*
 * Puts the ring tool behind the viewer's two orbit buttons for as long as the extension is loaded.
 * Loading gives the tool its viewer before registering it, because registering without one builds
 * no ring, and then waits for the toolbar. Once that is there, the tool names, the combo button
 * and the default tool are changed, and a clean-up handed to `own` puts the toolbar's part back.
 */
import { Extension } from '../../core/Extension'
import { FREE_ORBIT, ORBIT } from '../../tools/orbit/modes'
import type { GuiViewer3D } from '../../ui/gui/GuiViewer3D'
import { whenToolbarReady } from '../../ui/gui/toolbarReady'
import { Button } from '../../ui/toolbar/Button'
import type { ComboButton } from '../../ui/toolbar/ComboButton'
import { BrakkaOrbitTool, CONSTRAINED, FREE } from './BrakkaOrbitTool'

const { ACTIVE, INACTIVE } = Button.State

/** The orbit buttons show a ring to turn the building by. Without it, the default tool orbits. */
export class BrakkaOrbitExtension extends Extension {
  private readonly tool = new BrakkaOrbitTool()

  override load(): boolean {
    const { own, tool, viewer } = this
    tool.setViewer(viewer)
    own.tool(tool)
    own.add(whenToolbarReady(viewer, (gui) => this.takeButtons(gui)))
    return true
  }

  override unload(): boolean {
    const { viewer } = this
    if (!viewer.navigation.getIs2D()) {
      // Also in the middle of a drag.
      viewer.toolController.setIsLocked(false)
      // Called without a name, as for a press outside the ring, so the default tool takes over
      // before the ring's tool goes.
      viewer.setActiveNavigationTool()
      if (viewer.getDefaultNavigationToolName() !== ORBIT) viewer.setDefaultNavigationTool(ORBIT)
    }
    return super.unload()
  }

  private takeButtons({ navTools }: GuiViewer3D): void {
    const { own, viewer } = this
    const { tools, returnToDefault, orbitbutton, freeorbitbutton } = navTools
    const combo = navTools.orbittoolsbutton as ComboButton | undefined
    // On a drawing there are none.
    if (!tools || !combo || !orbitbutton || !freeorbitbutton) return
    const wear = (button: Button) => {
      combo.setIcon(button.iconClass ?? '')
      combo.setToolTip(button.getToolTip() ?? '')
      combo.onClick = button.onClick
    }
    // Copied before the names are overwritten in place. The clean-up writes them back into the
    // same object.
    const classic = { ...tools }
    Object.assign(tools, { orbitbutton: CONSTRAINED, freeorbitbutton: FREE })
    // At rest no button of the group is lit.
    navTools.returnToDefault = () => {
      combo.setState(ACTIVE)
      combo.setState(INACTIVE)
    }
    // The tool stores this whenever it starts, so the variant used last comes back.
    const isConstrained = viewer.prefs.get('brakkaOrbitConstrained')
    wear(isConstrained ? orbitbutton : freeorbitbutton)
    viewer.setDefaultNavigationTool(isConstrained ? ORBIT : FREE_ORBIT)
    viewer.setActiveNavigationTool()
    navTools.returnToDefault()

    own.add(() => {
      Object.assign(tools, classic)
      navTools.returnToDefault = returnToDefault
      wear(orbitbutton)
      combo.setState(ACTIVE)
    })
  }
}
