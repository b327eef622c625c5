import type { NavigationAction } from '../navigation/NavigationSettings'
import { borrowTool, giveToolBack } from '../tools/borrowedTool'
import { type Hotkey, theHotkeyManager } from '../tools/HotkeyManager'
import type { Viewer3D } from './Viewer3D'

export interface HeldTool {
  tool: string
  /** Combinations of keys, of which each will do. */
  keys: number[][]
  /** What the navigation must allow. */
  action?: NavigationAction
  /** Not for drawings, which are flat. */
  isFor3D?: boolean
}

/**
 * The tool moves the camera while the keys are held, and then gives way to the one of before. While another one has hold
 * of the pointer it waits. The answer ends that; a set of hotkeys with that id which the page has already stays.
 */
export function holdToolByKeys(viewer: Viewer3D, id: string, held: HeldTool): () => void {
  const { tool, keys, action, isFor3D } = held
  const isAllowed = () => {
    const { navigation, toolController } = viewer
    const isFree = !action || navigation.isActionEnabled(action)
    return isFree && !(isFor3D && navigation.getIs2D()) && toolController.getTool(tool) !== undefined
  }
  const onPress = () => isAllowed() && borrowTool(viewer, tool)
  const onRelease = () => giveToolBack(viewer, tool)
  const hotkeys = keys.map((keycodes): Hotkey => ({ keycodes, onPress, onRelease }))
  const isNew = theHotkeyManager.pushHotkeys(id, hotkeys, { tryUntilSuccess: true, viewer })
  return () => {
    if (isNew) theHotkeyManager.popHotkeys(id, viewer)
  }
}
