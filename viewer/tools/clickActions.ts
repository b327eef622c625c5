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

/** What a click acts on. */
export interface ClickHost {
  selector: ToolEngine['selector']
  viewer: Pick<ToolViewer, 'isolate' | 'showAll' | 'hide' | 'show' | 'toggleVisibility'>
  utilities: Pick<ViewingUtilities, 'fitToView' | 'setPivotPoint' | 'pivotActive'>
}

type ClickAction = (host: ClickHost, hit: Hit | null) => void

/** A hit without an object, such as the cap of a cut, changes neither selection nor visibility. */
function onObject(act: (host: ClickHost, dbId: number, hit: Hit) => void): ClickAction {
  return (host, hit) => {
    if (hit?.dbId !== undefined) act(host, hit.dbId, hit)
  }
}

const selectOnly = onObject(({ selector }, dbId, { model }) => selector?.setSelection([dbId], model))
const deselectAll: ClickAction = ({ selector }) => selector?.setSelection([])

/** Selects what was hit, or nothing when the click went past everything. */
export const selectHit: ClickAction = (host, hit) => (hit ? selectOnly : deselectAll)(host, hit)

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
    (host, hit) => {
      if (!host.selector) return
      selectHit(host, hit)
      host.utilities.fitToView()
    },
  ],
])
