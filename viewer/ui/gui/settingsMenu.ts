/*
 * Builds the settings menu and the means of opening and closing it. hangOn ties a menu to its
 * button and answers a function that turns it on or off; each way of closing passes through
 * gui.openMenu, so the viewer knows of one open menu at a time. Whatever listens or has to be
 * removed is handed to the given owner, whose release makes room for a new menu.
 */
import type { Belongings } from '../../core/Belongings'
import { looksOf } from '../../core/pictureLooks'
import type { SettingName } from '../../core/viewerSettings'
import { element } from '../../foundation/dom'
import { LightPresets } from '../../materials/lightPresets'
import { isTouchDevice } from '../../shared/device'
import { RENDER_OPTION_CHANGED_EVENT, VIEWER_STATE_RESTORED_EVENT } from '../../shared/eventNames'
import { Button } from '../toolbar/Button'
import type { GuiViewer3D, SceneKind } from './GuiViewer3D'
import { placeAbove } from './layout'
import { addDivider, addLink, addOptionList, addOptionToggle, type SavedRow } from './menuRows'

/** The tabs of the settings panel that the menu leads to. */
const LINKS = [
  ['Performance and appearance settings', 'performancetab'],
  ['Navigation and selection settings', 'navigationtab'],
] as const

/**
 * Fills a menu and hangs it on the button that opens it. It is made anew after a change of language, because its place
 * follows the width of its texts.
 */
export function createSettingsMenu(gui: GuiViewer3D, kind: SceneKind, button: Button, own: Belongings): void {
  const menu = makeMenu('toolbar-settingsToolSubmenu')
  if (kind === '3d') addAppearance(gui, menu, own)
  LINKS.forEach(([key, tab], index) => {
    if (index > 0) addDivider(menu)
    // The handler uses turn, which gets its value only further down. That works because it runs on
    // a click, after the menu has been hung on its button.
    addLink(menu, key, () => {
      toggleTab(gui, tab)
      // On a phone the menu would cover the panel.
      if (isTouchDevice()) turn(false)
    })
  })
  const turn = hangOn(gui, button, menu, own)
  button.onClick = () => turn(menu.classList.contains('kelv-hidden'))
}

function addAppearance(gui: GuiViewer3D, menu: HTMLElement, own: Belongings): void {
  const saved = (name: SettingName): SavedRow => ({ viewer: gui, name, add: (release) => own.add(release) })
  const names = LightPresets.map(({ name }) => name)
  const list = addOptionList(
    menu,
    'Background and lighting',
    names,
    0,
    (index) => gui.setLightPreset(index),
    saved('lightPreset'),
  )
  // Takes the choice from the looks in use, so the list also follows a light that was set
  // elsewhere.
  const showLight = () => {
    list.selectedIndex = looksOf(gui).lightPreset
  }
  showLight()
  own.listen(RENDER_OPTION_CHANGED_EVENT, () => {
    showLight()
    gui.viewerSettingsPanel?.syncUI?.()
  })
  own.listen(VIEWER_STATE_RESTORED_EVENT, () => {
    box.checked = looksOf(gui).lineRendering
  })
  const box = addOptionToggle(
    menu,
    'Display Lines',
    true,
    (shown) => gui.hideLines(!shown),
    saved('lineRendering'),
  )
  addDivider(menu)
}

/** A click on the tab that shows closes the panel. */
function toggleTab(gui: GuiViewer3D, tab: string): void {
  const panel = gui.getSettingsPanel(true)
  if (!panel) return
  // With the panel open on another tab this is false, so the panel stays open and changes to the
  // wanted tab.
  const isShown = panel.isVisible() && panel.isTabSelected(tab)
  gui.showViewer3dOptions(!isShown)
  if (!isShown) panel.selectTab(tab)
}

export function makeMenu(id: string): HTMLUListElement {
  const menu = element('ul', 'toolbar-submenu toolbar-settings-sub-menu kelv-hidden')
  menu.id = id
  return menu
}

/** Answers what opens and closes the menu. */
export function hangOn(
  gui: GuiViewer3D,
  button: Button,
  menu: HTMLElement,
  own: Belongings,
): (opens: boolean) => void {
  button.container.append(menu)
  gui.popUps.set(menu, button)
  placeAbove(menu, button, gui.container)
  const show = (isOpen: boolean) => {
    menu.classList.toggle('kelv-hidden', !isOpen)
    button.container.classList.toggle('menuOpen', isOpen)
    button.setState(isOpen ? Button.State.ACTIVE : Button.State.INACTIVE)
  }
  const turn = (opens: boolean) => {
    // Does nothing when the menu already stands as asked. An open menu isn't hidden, so turn(true)
    // compares true with false and returns.
    if (opens !== menu.classList.contains('kelv-hidden')) return
    // Closing runs the function that was handed to openMenu, so menu and button change together
    // and openMenu doesn't go on holding a closed menu.
    if (!opens) return gui.openMenu.close()
    gui.openMenu.set(() => show(false))
    show(true)
  }
  own.add(() => {
    // Closed before it is removed, or the viewer would still count a menu as open that is no
    // longer there.
    turn(false)
    gui.popUps.delete(menu)
    menu.remove()
  })
  return turn
}
