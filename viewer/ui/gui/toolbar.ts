import type { Belongings } from '../../core/Belongings'
import { element, showKeyIn } from '../../foundation/dom'
import { runtime } from '../../foundation/runtime'
import { EXPLODE_CHANGE_EVENT, MODEL_UNLOADED_EVENT } from '../../shared/eventNames'
import { Button } from '../toolbar/Button'
import { ControlGroup } from '../toolbar/ControlGroup'
import { RadioButtonGroup } from '../toolbar/RadioButtonGroup'
import { ToolBar } from '../toolbar/ToolBar'
import type { GuiViewer3D, SettingsButton } from './GuiViewer3D'
import { placeAbove } from './layout'
import { giveUpFocus } from './menuRows'
import { followPanel } from './panelSlots'
import { endByEscape, placeButton, type ToolButton } from './toolButton'

/** The groups that extensions put their buttons into. */
export const TOOLBAR = {
  NAVTOOLSID: 'navTools',
  MODELTOOLSID: 'modelTools',
  SETTINGSTOOLSID: 'settingsTools',
} as const

/** Buttons that others stand beside, or leave on: whoever moves the camera leaves the explode slider open. */
export const CAMERA_BUTTON = 'toolbar-cameraSubmenuTool'
export const EXPLODE_BUTTON = 'toolbar-explodeTool'
export const PROPERTIES_BUTTON = 'toolbar-propertiesTool'
export const REVIEW_BUTTON = 'toolbar-collaborateTool'

/** Pixels, for buttons that come and go together. What only developers use leaves first. */
export const ROOM_FOR_DEVELOPERS = 750
export const ROOM_FOR_NAVIGATION = 740
export const ROOM_FOR_ANALYSIS = 700

/** A toolbar with its three groups, still empty. */
export function makeToolbar(gui: GuiViewer3D): ToolBar {
  const toolbar = new ToolBar('guiviewer3d-toolbar')
  gui.navTools = new RadioButtonGroup(TOOLBAR.NAVTOOLSID)
  gui.modelTools = new ControlGroup(TOOLBAR.MODELTOOLSID)
  gui.settingsTools = new ControlGroup(TOOLBAR.SETTINGSTOOLSID)
  for (const group of [gui.navTools, gui.modelTools, gui.settingsTools]) toolbar.addControl(group)
  gui.container.append(toolbar.container)
  return toolbar
}

/** Adds a button of the viewer itself. The settings group knows some of them by name. */
export function addSettingsButton(gui: GuiViewer3D, record: ToolButton, name?: SettingsButton): Button {
  const button = placeButton(gui, { ...record, group: 'settingsTools' })
  if (name) {
    gui.settingsTools[name] = button
    followPanel(gui, name)
  }
  return button
}

/** A button that opens a slider above it, which pulls the model apart. */
export function addExplodeSlider(gui: GuiViewer3D, own: Belongings): void {
  const slider = element('input', 'explode-slider')
  Object.assign(slider, { type: 'range', min: '0', max: '1', step: '0.01', value: '0' })
  showKeyIn(slider, 'Explode model')
  // Whoever has pulled the model apart: a saved view, a page or another user.
  const follow = () => {
    slider.value = String(gui.engine.getExplodeScale())
  }
  for (const type of [EXPLODE_CHANGE_EVENT, MODEL_UNLOADED_EVENT]) own.listen(type, follow)
  follow()
  const explode = () => gui.explode(Number(slider.value))
  slider.addEventListener('input', explode)
  slider.addEventListener('change', explode)
  giveUpFocus(slider)
  // Beside the button: inside it, some devices would not let the slider be dragged.
  const popUp = element('div', 'explode-submenu ios', {}, slider)
  popUp.addEventListener('click', (event) => event.stopPropagation())
  popUp.style.display = 'none'

  const isOn = () => popUp.style.display === 'block'
  const turn = (opens: boolean) => {
    popUp.style.display = opens ? 'block' : 'none'
    if (opens) placeAbove(popUp, button, gui.container)
    const tip = button.container.querySelector<HTMLElement>('.kelv-control-tooltip')
    if (tip) tip.style.display = opens ? 'none' : ''
    if (opens) {
      runtime.logger?.log({ category: 'tool_changed', name: 'explode' })
      return
    }
    gui.explode(0)
  }
  const button = placeButton(gui, {
    id: EXPLODE_BUTTON,
    tip: 'Explode model',
    icon: 'kelv-icon-explode',
    switches: { isOn, turn },
    widerThan: 310,
    beside: [],
  })
  endByEscape(own, EXPLODE_BUTTON, { isOn, turn: () => button.setState(Button.State.INACTIVE) })
  gui.modelTools.container.append(popUp)
  gui.popUps.set(popUp, button)
  gui.explodeSlider = slider
  own.add(() => {
    gui.popUps.delete(popUp)
    popUp.remove()
    gui.explodeSlider = null
  })
}
