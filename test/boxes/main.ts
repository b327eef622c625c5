import { KeyCode } from '../../viewer/shared/keyCodes'
import { BoxViewer } from './BoxViewer'

const viewer = new BoxViewer(document.body)
viewer.hotkeys.pushHotkeys('Boxes.Views', [
  { keycodes: [KeyCode.f], onPress: () => request('setRequestFitToView') },
  { keycodes: [KeyCode.h], onPress: () => request('setRequestHomeView') },
])
window.addEventListener('resize', () => viewer.resize())
viewer.run()
Object.assign(window, { viewer })

function request(what: 'setRequestFitToView' | 'setRequestHomeView'): boolean {
  viewer.navigation[what](true)
  return true
}
