import type { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import type { NavigationAction } from '../../navigation/NavigationSettings'
import { KeyCode } from '../../shared/keyCodes'
import type { SceneKind } from './GuiViewer3D'

interface HeldTool {
  id: string
  keys: number[]
  tool: string
  action: NavigationAction
  /** Drawings are flat. */
  isFor3D?: boolean
}

/** Keys that are held together, and the tool that they borrow. */
const HELD: HeldTool[] = [
  { id: 'Kelvoran.FOV', keys: [KeyCode.CONTROL, KeyCode.SHIFT], tool: 'fov', action: 'fov', isFor3D: true },
  { id: 'Kelvoran.ROLL', keys: [KeyCode.ALT, KeyCode.SHIFT], tool: 'worldup', action: 'roll' },
]

/** The tool is active while the keys are held. Refused while another one has hold of the pointer, and tried again. */
export function holdToolByKeys(viewer: Viewer3D, own: Belongings, kind: SceneKind): void {
  for (const { id, keys, tool, action, isFor3D } of HELD) {
    if (isFor3D && kind === '2d') continue
    let before: string | undefined
    const use = (choose: () => string | undefined) => {
      if (viewer.toolController.getIsLocked() || !viewer.navigation.isActionEnabled(action)) return false
      viewer.setActiveNavigationTool(choose())
      return true
    }
    const onPress = () =>
      use(() => {
        before = viewer.getActiveNavigationTool()
        return tool
      })
    const onRelease = () => use(() => before)
    own.hotkeys(id, [{ keycodes: keys, onPress, onRelease }], { tryUntilSuccess: true })
  }
}
