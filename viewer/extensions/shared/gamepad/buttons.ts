export type PadAction =
  | 'select'
  | 'hide'
  | 'keepView'
  | 'previousView'
  | 'nextView'
  | 'showProperties'
  | 'goHome'
  | 'showAll'
  | 'deselect'
  | 'lockHeight'
  | 'sink'
  | 'rise'
  | 'zoom'
  | 'explode'
  | 'slowDown'

/** The tool of whoever wears a headset. */
export const HEAD_TRACKER = 'headtracker'

interface PadButton {
  /** In the standard layout of the browsers. */
  index: number
  action: PadAction
  /** For whoever wears a headset, and sees no panel. */
  withHeadset?: PadAction
  /** It acts in every frame while it is down. Others act once, when they are released. */
  isHeld?: boolean
  /** How far it is pulled counts, and its release as well. */
  isTrigger?: boolean
}

/** In the order in which they act. */
export const PAD_BUTTONS: PadButton[] = [
  { index: 0, action: 'select', withHeadset: 'select' },
  { index: 1, action: 'keepView' },
  { index: 2, action: 'hide', withHeadset: 'hide' },
  { index: 3, action: 'showProperties' },
  { index: 4, action: 'sink', withHeadset: 'sink', isHeld: true },
  { index: 5, action: 'rise', withHeadset: 'rise', isHeld: true },
  { index: 6, action: 'zoom', withHeadset: 'explode', isTrigger: true },
  { index: 7, action: 'slowDown', withHeadset: 'slowDown', isTrigger: true },
  { index: 13, action: 'goHome', withHeadset: 'goHome' },
  { index: 15, action: 'nextView' },
  { index: 14, action: 'previousView' },
  { index: 12, action: 'lockHeight', withHeadset: 'lockHeight' },
  { index: 10, action: 'showAll', withHeadset: 'showAll' },
  { index: 11, action: 'deselect', withHeadset: 'deselect' },
]
