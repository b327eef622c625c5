import { KeyCode } from '../../viewer/shared/keyCodes'
import { BoxViewer } from './BoxViewer'

/** A page to try camera and tools on: `npx vite test/boxes`. */
export const viewer = new BoxViewer(document.body)
const { navigation } = viewer

const press = (act: () => void) => () => {
  act()
  return true
}
viewer.hotkeys.pushHotkeys('Boxes.Views', [
  { keycodes: [KeyCode.f], onPress: press(() => navigation.setRequestFitToView(true)) },
  { keycodes: [KeyCode.h], onPress: press(() => navigation.setRequestHomeView(true)) },
])
window.addEventListener('resize', () => viewer.resize())
viewer.run()
