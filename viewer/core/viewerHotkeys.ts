import { ESCAPE_EVENT } from '../shared/eventNames'
import { KeyCode } from '../shared/keyCodes'
import { theHotkeyManager } from '../tools/HotkeyManager'
import { ORBIT, PAN } from '../tools/orbit/modes'
import { holdToolByKeys } from './holdToolByKeys'
import type { Viewer3D } from './Viewer3D'

const FIT_TO_VIEW = 'Kelvoran.FitToView'
const HOME = 'Kelvoran.Home'
const ESCAPE = 'Kelvoran.Escape'
const HOLD_PAN = 'Kelvoran.Pan'
const HOLD_ORBIT = 'Kelvoran.Orbit'

/** The keys act on the first viewer of a page: a set that lies on the stack already is not pushed again. */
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
    if (!viewer.contextMenu?.hide()) viewer.fireEvent(ESCAPE_EVENT)
    return true
  }
  theHotkeyManager.pushHotkeys(FIT_TO_VIEW, [{ keycodes: [KeyCode.f], onPress: fit }])
  theHotkeyManager.pushHotkeys(HOME, [
    { keycodes: [KeyCode.h], onPress: home },
    { keycodes: [KeyCode.HOME], onPress: home },
  ])
  theHotkeyManager.pushHotkeys(ESCAPE, [{ keycodes: [KeyCode.ESCAPE], onRelease: leave }])
  holdToolByKeys(viewer, HOLD_PAN, { tool: PAN, keys: [[KeyCode.SHIFT], [KeyCode.SPACE]] })
}

/** For 3D models only. */
export function pushOrbitHotkey(viewer: Viewer3D): void {
  holdToolByKeys(viewer, HOLD_ORBIT, { tool: ORBIT, keys: [[KeyCode.ALT]] })
}

export function popOrbitHotkey(): void {
  theHotkeyManager.popHotkeys(HOLD_ORBIT)
}

export function popViewerHotkeys(): void {
  for (const id of [FIT_TO_VIEW, HOME, ESCAPE, HOLD_PAN, HOLD_ORBIT]) theHotkeyManager.popHotkeys(id)
}
