import type { ScreenModeDelegateClass } from '../foundation/ScreenModeMixin'
import type { ClickConfig } from '../tools/clickActions'
import type { GestureEvent } from '../tools/gestures'

/** What a host page may settle when it makes a viewer. Extensions get the whole record and may read more. */
export interface ViewerConfig {
  /** Ids of extensions to load at the start. */
  extensions?: string[]
  /** False leaves the first frame to a call of `run`. */
  startOnInitialize?: boolean
  /** What clicks do; `kDefaultCanvasConfig` when absent. */
  canvasConfig?: ClickConfig
  /** Null for a viewer that never changes its screen mode. */
  screenModeDelegate?: ScreenModeDelegateClass | null
  /** The browser's own menu is kept away unless this is false. */
  disableBrowserContextMenu?: boolean
  onTriggerContextMenuCallback?(event: GestureEvent | MouseEvent): void
  onTriggerSelectionChangedCallback?(dbIds: number[] | null): void
  onTriggerDoubleTapCallback?(event: GestureEvent): void
  onTriggerSingleTapCallback?(event: GestureEvent): void
  [ofExtensions: string]: unknown
}

/** Shared by all viewers of a page that bring no configuration of their own. */
export const kDefaultCanvasConfig: ClickConfig = {
  click: { onObject: ['selectOnly'], offObject: ['deselectAll'] },
  clickAlt: { onObject: ['setCOI'], offObject: ['setCOI'] },
  clickCtrl: { onObject: ['selectToggle'], offObject: ['deselectAll'] },
  clickShift: { onObject: ['selectToggle'], offObject: ['deselectAll'] },
  disableSpinner: false,
  disableMouseWheel: false,
  disableTwoFingerSwipe: false,
}
