/*
 * Fills the navigation group of the toolbar and ties its buttons to the camera tools. A click on a
 * toggle asks the viewer for the tool, and the button lights up only if the viewer agrees. The
 * buttons find each other through the shared navTools record, which is filled as they are made.
 * What is placed, named or listened to is handed to the owner, so that it goes when the owner lets
 * go.
 */
import type { Belongings } from '../../core/Belongings'
import { isTouchDevice } from '../../shared/device'
import { NAVIGATION_MODE_CHANGED_EVENT } from '../../shared/eventNames'
import { FOV } from '../../tools/FovTool'
import { DOLLY, FREE_ORBIT, ORBIT, PAN } from '../../tools/orbit/modes'
import { WORLD_UP } from '../../tools/worldUp/WorldUpTool'
import type { GuiViewer3D, NavButton, NavToggle } from '../../ui/gui/GuiViewer3D'
import { placeButton, type ToolButton } from '../../ui/gui/toolButton'
import { CAMERA_BUTTON, EXPLODE_BUTTON, ROOM_FOR_NAVIGATION } from '../../ui/gui/toolbar'
import { Button } from '../../ui/toolbar/Button'
import type { ComboButton } from '../../ui/toolbar/ComboButton'

const { ACTIVE, INACTIVE } = Button.State

const TOOLS: Record<NavToggle, string> = {
  orbitbutton: ORBIT,
  freeorbitbutton: FREE_ORBIT,
  panbutton: PAN,
  dollybutton: DOLLY,
  fovbutton: FOV,
  rollbutton: WORLD_UP,
}

const ORBIT_LOOKS = { tip: 'Orbit', icon: 'kelv-icon-orbit-constrained' }
const WIDE = { widerThan: ROOM_FOR_NAVIGATION, beside: [EXPLODE_BUTTON] }

/** Fills the group of the tools that move the camera. */
export function addNavButtons(gui: GuiViewer3D, is3D: boolean, own: Belongings): void {
  gui.getToolbar(true)
  const { navTools } = gui
  // A copy, so that an entry changed for one viewer does not reach the others.
  navTools.tools = { ...TOOLS }
  // Without 3D there is no orbit button to light, and this stays empty.
  navTools.returnToDefault = () => {}

  const place = (record: ToolButton) => placeButton(gui, { ...record, group: 'navTools' }, own)

  /** The group knows the button by that name. */
  const named = (name: NavButton): Pick<ToolButton, 'onMade'> => ({
    onMade(button) {
      navTools[name] = button
      // The name goes with the button, so nobody finds one that has been removed.
      own.add(() => delete navTools[name])
    },
  })

  /** Lit by clicks alone. Keys and fingers that borrow the tool leave the button as it is. */
  const toggle = (name: NavToggle): Pick<ToolButton, 'switches' | 'onMade'> => ({
    ...named(name),
    switches: {
      // A button that is gone counts as off.
      isOn: () => navTools[name]?.getState() === ACTIVE,
      turn(on) {
        // Turning off passes no tool, which brings back the default one: a second click on pan
        // ends in orbit. The tool is looked up at the click, so a replaced entry takes effect. A
        // refusal, as under a lock, leaves the look of the button alone.
        const isDone = gui.setActiveNavigationTool(on ? navTools.tools?.[name] : undefined)
        if (isDone) navTools[name]?.setState(on ? ACTIVE : INACTIVE)
      },
    },
  })

  /** The camera moves by itself, and the button above is that of the camera again. */
  const once = (act: () => void) => () => {
    // The camera button is declared further down. That works because this inner function runs on a
    // click, when the button has long been made.
    act()
    gui.setActiveNavigationTool(gui.getDefaultNavigationToolName())
    camera.restoreDefault()
  }

  if (is3D) {
    const orbit = place({
      id: 'toolbar-orbitTools',
      ...ORBIT_LOOKS,
      ...WIDE,
      action: 'orbit',
      choices: [
        {
          id: 'toolbar-freeOrbitTool',
          tip: 'Free orbit',
          icon: 'kelv-icon-orbit-free',
          ...toggle('freeorbitbutton'),
        },
        { id: 'toolbar-orbitTool', ...ORBIT_LOOKS, ...toggle('orbitbutton') },
      ],
      ...named('orbittoolsbutton'),
    })
    // The choices have been made by now and have entered their names, so the upper button can take
    // over the click of the constrained orbit.
    if (navTools.orbitbutton) orbit.onClick = navTools.orbitbutton.onClick
    // From here on a return to the default tool lights the orbit button. The call below does it
    // once for the start.
    navTools.returnToDefault = () => orbit.setState(ACTIVE)
    navTools.returnToDefault()
  }
  place({
    id: 'toolbar-panTool',
    tip: 'Pan',
    icon: 'kelv-icon-pan',
    ...WIDE,
    action: 'pan',
    ...toggle('panbutton'),
  })
  place({
    id: 'toolbar-zoomTool',
    tip: 'Zoom',
    icon: 'kelv-icon-zoom',
    ...WIDE,
    action: 'zoom',
    ...toggle('dollybutton'),
  })

  const home: ToolButton = {
    id: 'toolbar-homeTool',
    tip: 'Home',
    icon: 'kelv-icon-home',
    action: 'gotoview',
    onClick: once(() => gui.navigation.setRequestHomeView(true)),
    ...named('homebutton'),
  }
  const focalLength: ToolButton = {
    id: 'toolbar-focalLengthTool',
    tip: 'Focal length',
    icon: 'kelv-icon-fov',
    action: 'fov',
    ...toggle('fovbutton'),
  }
  // The home button joins on touch devices and the focal length in 3D; the rest of the menu is the
  // same everywhere.
  const camera = place({
    id: CAMERA_BUTTON,
    tip: 'Camera interactions',
    icon: 'kelv-icon-camera',
    widerThan: 515,
    choices: [
      ...(isTouchDevice() ? [home] : []),
      {
        id: 'toolbar-fitToViewTool',
        tip: 'Fit to view',
        icon: 'kelv-icon-fit-to-view',
        action: 'gotoview',
        onClick: once(() => gui.fitToView(is3D || null)),
      },
      ...(is3D ? [focalLength] : []),
      {
        id: 'toolbar-rollTool',
        tip: 'Roll',
        icon: 'kelv-icon-roll',
        action: 'roll',
        ...toggle('rollbutton'),
      },
    ],
    ...named('camerabutton'),
  }) as ComboButton
  // This is the look that the single actions restore, so it has to be saved before a choice can
  // replace it.
  camera.saveAsDefault()

  // Catches a return by any way, such as Escape, and not just by a click on a button.
  own.listen(NAVIGATION_MODE_CHANGED_EVENT, ({ id }) => {
    if (id === gui.getDefaultNavigationToolName()) navTools.returnToDefault?.()
  })
}
