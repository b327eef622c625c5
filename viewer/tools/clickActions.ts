import type { Hit, ToolEngine, ToolViewer } from './host'
import type { ViewingUtilities } from './ViewingUtilities'

/** Lists of actions for a click that hit something, and for one that didn't. */
export interface ClickEntry {
  onObject?: string[]
  offObject?: string[]
}

/** Entries by the keys that are held: "click", "clickCtrl", "clickShift", "clickCtrlShiftAlt". */
export interface ClickConfig {
  [entry: `click${string}`]: ClickEntry | undefined
  disableSpinner?: boolean
  disableMouseWheel?: boolean
  disableTwoFingerSwipe?: boolean
}

export interface ClickScene {
  selector: ToolEngine['selector']
  viewer: Pick<ToolViewer, 'isolate' | 'showAll' | 'hide' | 'show' | 'toggleVisibility'>
  utilities: Pick<ViewingUtilities, 'fitToView' | 'setPivotPoint' | 'pivotActive'>
}

type ClickAction = (scene: ClickScene, hit: Hit | null) => void

/** A hit without an object, such as the cap of a cut, changes neither selection nor visibility. */
function onObject(act: (scene: ClickScene, dbId: number, hit: Hit) => void): ClickAction {
  return (scene, hit) => {
    if (hit?.dbId !== undefined) act(scene, hit.dbId, hit)
  }
}

const selectOnly = onObject(({ selector }, dbId, { model }) => selector?.setSelection([dbId], model))
const deselectAll: ClickAction = ({ selector }) => selector?.setSelection([])

/** Selects what was hit, or nothing when the click went past everything. */
export const selectHit: ClickAction = (scene, hit) => (hit ? selectOnly : deselectAll)(scene, hit)

export const setPivotToHit: ClickAction = ({ utilities }, hit) => {
  if (!hit?.intersectPoint) return
  utilities.setPivotPoint(hit.intersectPoint, true, true)
  utilities.pivotActive(true, true)
}

export const CLICK_ACTIONS = new Map<string, ClickAction>([
  ['selectOnly', selectOnly],
  ['deselectAll', deselectAll],
  ['selectToggle', onObject(({ selector }, dbId, { model }) => selector?.toggleSelection(dbId, model))],
  ['isolate', onObject(({ viewer }, dbId, { model }) => viewer.isolate(dbId, model))],
  ['showAll', ({ viewer }) => viewer.showAll()],
  ['setCOI', setPivotToHit],
  ['hide', onObject(({ viewer }, dbId, { model }) => viewer.hide(dbId, model))],
  ['show', onObject(({ viewer }, dbId, { model }) => viewer.show(dbId, model))],
  ['toggleVisibility', onObject(({ viewer }, dbId, { model }) => viewer.toggleVisibility(dbId, model))],
  [
    'focus',
    (scene, hit) => {
      if (!scene.selector) return
      selectHit(scene, hit)
      scene.utilities.fitToView()
    },
  ],
])
