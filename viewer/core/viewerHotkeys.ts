/*
 * Binds the viewer's keys: F fits the view, H or Home goes home, Escape closes or leaves, and held
 * keys switch to panning or orbiting for a while. Bindings go onto the shared manager under a name
 * together with the viewer, and are taken off by the same pair. Orbiting has its own push and pop.
 */
import { ESCAPE_EVENT } from '../shared/eventNames'
import { KeyCode } from '../shared/keyCodes'
import { type Hotkey, theHotkeyManager } from '../tools/HotkeyManager'
import { ORBIT, PAN } from '../tools/orbit/modes'
import { holdToolByKeys } from './holdToolByKeys'
import type { Viewer3D } from './Viewer3D'

const FIT_TO_VIEW = 'Kelvoran.FitToView'
const HOME = 'Kelvoran.Home'
const ESCAPE = 'Kelvoran.Escape'
const HOLD_PAN = 'Kelvoran.Pan'
const HOLD_ORBIT = 'Kelvoran.Orbit'

/** What the page has put on the stack under one of these names stays. */
export function pushViewerHotkeys(viewer: Viewer3D): void {
  const { navigation } = viewer
  const fit = () => {
    navigation.setRequestFitToView(true)
    return true
  }
  const home = () => {
    navigation.setRequestHomeView(true)
    return true
  }
  const leave = () => {
    // Escape closes an open menu and does no more. The event goes out when there is no menu or it
    // was already closed.
    if (!viewer.contextMenu?.hide()) viewer.fireEvent(ESCAPE_EVENT)
    return true
  }
  const push = (id: string, keys: Hotkey[]) => theHotkeyManager.pushHotkeys(id, keys, { viewer })
  push(FIT_TO_VIEW, [{ keycodes: [KeyCode.f], onPress: fit }])
  push(HOME, [
    { keycodes: [KeyCode.h], onPress: home },
    { keycodes: [KeyCode.HOME], onPress: home },
  ])
  push(ESCAPE, [{ keycodes: [KeyCode.ESCAPE], onRelease: leave }])
  // Either key will do: each inner list is one combination.
  holdToolByKeys(viewer, HOLD_PAN, { tool: PAN, keys: [[KeyCode.SHIFT], [KeyCode.SPACE]] })
}

/** For 3D models only. */
export function pushOrbitHotkey(viewer: Viewer3D): void {
  holdToolByKeys(viewer, HOLD_ORBIT, { tool: ORBIT, keys: [[KeyCode.ALT]] })
}

export function popOrbitHotkey(viewer: Viewer3D): void {
  theHotkeyManager.popHotkeys(HOLD_ORBIT, viewer)
}

export function popViewerHotkeys(viewer: Viewer3D): void {
  for (const id of [FIT_TO_VIEW, HOME, ESCAPE, HOLD_PAN, HOLD_ORBIT]) theHotkeyManager.popHotkeys(id, viewer)
}
