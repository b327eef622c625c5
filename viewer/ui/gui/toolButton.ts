import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import type { NavigationAction } from '../../navigation/NavigationSettings'
import { NAVIGATION_MODE_CHANGED_EVENT, TOOL_CHANGE_EVENT } from '../../shared/eventNames'
import { KeyCode } from '../../shared/keyCodes'
import { Button } from '../toolbar/Button'
import { ComboButton } from '../toolbar/ComboButton'
import type { ControlGroup } from '../toolbar/ControlGroup'
import type { GuiViewer3D } from './GuiViewer3D'
import { endOthers } from './modality'
import { whenToolbarReady } from './toolbarReady'

/** What a button switches on and off. */
export interface Switch {
  isOn(): boolean
  /** May refuse: the button shows what `isOn` answers. `isAgain`: not the choice in the fly-out was clicked, but the
   *  button that shows it. */
  turn(on: boolean, isAgain: boolean): void
  /** Calls back after each change that comes from elsewhere. */
  follow?(show: () => void, own: Belongings): void
}

/** All that the toolbar knows of a button. */
export interface ToolButton {
  /** Of its element. Host pages know it. */
  id: string
  /** Key of the text that says what it does. */
  tip?: string
  icon: string
  /** The model's tools, unless it says another one. */
  group?: 'navTools' | 'modelTools' | 'settingsTools' | 'debugTools'
  /** The id of the button that it stands before. Without that one it comes last, or first. */
  before?: string
  isFirst?: boolean
  /** The tool that it switches. In the group `navTools` that is what moves the camera, elsewhere it lies above that. */
  tool?: string
  /** What it switches if that is no tool. It looks after its Escape key itself. */
  switches?: Switch
  /** What a click does if it switches nothing. */
  onClick?(event: Event): void
  /** Buttons in a fly-out above it. It takes on the looks of the latest one that was switched on. */
  choices?: ToolButton[]
  /** It shows in viewers that are wider than this, in pixels. */
  widerThan?: number
  /** What the navigation must allow. */
  action?: NavigationAction
  /** Drawings have no use for it, and don't get it. */
  isFor3D?: boolean
  /** Ids of what stays on when it is switched on. Buttons without such a list leave each other alone, and all others. */
  beside?: readonly string[]
  /** It stays in a toolbar that is collapsed. */
  isLasting?: boolean
  /** For owners that change its looks. */
  onMade?(button: Button): void
}

export interface PlacedButton {
  record: ToolButton
  button: Button
  state?: Switch
  choices: PlacedButton[]
}

/**
 * A toggle button for a tool, as soon as there is a toolbar. It shows whether the tool is active, whoever started it,
 * and Escape ends it. Nothing on a plain viewer. The answer removes it; else it goes with the toolbar.
 */
export function addToolButton(viewer: Viewer3D, button: ToolButton): () => void {
  const own = new Belongings(viewer)
  const place = (gui: GuiViewer3D) => {
    if (button.isFor3D) own.add(gui.whenForBuildings(() => placeButton(gui, button, own)))
    else placeButton(gui, button, own)
  }
  own.add(whenToolbarReady(viewer, place))
  return () => own.release()
}

export function placeButton(gui: GuiViewer3D, record: ToolButton, own = new Belongings(gui)): Button {
  const { id, group = 'modelTools', before = '', isFirst } = record
  const controls = gui.getToolbar(true).getControl(group) as ControlGroup
  const placed = makeButton(gui, record, group)
  gui.toolButtons.set(placed, own)
  const index = controls.indexOf(before)
  controls.addControl(placed.button, index >= 0 ? { index } : isFirst ? { index: 0 } : {})
  own.add(() => {
    gui.toolButtons.delete(placed)
    controls.removeControl(placed.button)
  })
  // Groups hear of those buttons only that become active in them.
  for (const each of [placed, ...placed.choices]) {
    if (each.state) connect(gui, each, each.state, own, placed)
    each.record.onMade?.(each.button)
  }
  if (record.tool && placed.state && group !== 'navTools') endByEscape(own, id, placed.state)
  return placed.button
}

function makeButton(gui: GuiViewer3D, record: ToolButton, group: ToolButton['group']): PlacedButton {
  const { id, tip, icon, tool, onClick, isLasting } = record
  const choices = (record.choices ?? []).map((choice) => makeButton(gui, choice, group))
  const button = new (choices.length > 0 ? ComboButton : Button)(id, { collapsible: !isLasting })
  if (tip) button.setToolTip(tip)
  button.setIcon(icon)
  if (onClick) button.onClick = onClick
  if (button instanceof ComboButton) {
    const { subMenu } = button
    for (const choice of choices) button.addControl(choice.button)
    subMenu.addEventListener(ComboButton.Event.VISIBILITY_CHANGED, ({ isVisible }) => {
      if (isVisible) gui.openMenu.set(() => subMenu.setVisible(false))
      else gui.openMenu.close()
    })
  }
  const state = record.switches ?? (tool ? toolSwitch(gui, tool, group) : undefined)
  return { record, button, state, choices }
}

function toolSwitch(viewer: Viewer3D, name: string, group: ToolButton['group']): Switch {
  const { toolController } = viewer
  const follow: Switch['follow'] = (show, own) => {
    own.listen(TOOL_CHANGE_EVENT, show)
    own.listen(NAVIGATION_MODE_CHANGED_EVENT, show)
  }
  if (group === 'navTools') {
    return {
      isOn: () => viewer.getActiveNavigationTool() === name,
      turn: (on) => viewer.setActiveNavigationTool(on ? name : undefined),
      follow,
    }
  }
  return {
    isOn: () => toolController.isToolActive(name),
    turn: (on) => (on ? toolController.activateTool(name) : toolController.deactivateTool(name)),
    follow,
  }
}

/** Button and state follow each other. `outermost` is the button itself, or the one whose fly-out it stands in. */
function connect(
  gui: GuiViewer3D,
  { button }: PlacedButton,
  state: Switch,
  own: Belongings,
  outermost: PlacedButton,
): void {
  const { ACTIVE, INACTIVE, DISABLED } = Button.State
  const show = () => {
    if (button.getState() !== DISABLED) button.setState(state.isOn() ? ACTIVE : INACTIVE)
  }
  button.onClick = ({ target }) => {
    if (button.getState() === DISABLED) return
    const turnsOn = !state.isOn()
    if (turnsOn) endOthers(gui.toolButtons.keys(), outermost)
    state.turn(turnsOn, !button.container.contains(target as Node))
    show()
  }
  // Others may switch the button: a host page, or the group when another one becomes active.
  button.addEventListener(Button.Event.STATE_CHANGED, ({ state: shown }) => {
    if (shown === DISABLED || (shown === ACTIVE) === state.isOn()) return
    state.turn(shown === ACTIVE, true)
    show()
  })
  state.follow?.(show, own)
  show()
}

/** Also when a drag holds on to the tool, the key closes nothing else. */
export function endByEscape(own: Belongings, id: string, { isOn, turn }: Switch): void {
  const onRelease = () => {
    const wasOn = isOn()
    if (wasOn) turn(false, false)
    return wasOn
  }
  own.hotkeys(`${id}.Escape`, [{ keycodes: [KeyCode.ESCAPE], onRelease }])
}
