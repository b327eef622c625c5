import { Trigger } from '../Interaction'

/** The standard tool's names. Each is also what the tool does under it with a plain drag. */
export const ORBIT = 'orbit'
export const FREE_ORBIT = 'freeorbit'
export const DOLLY = 'dolly'
export const PAN = 'pan'

/** What the tool does with a movement. "dollypan" is what two fingers do: pan, zoom and roll at once. */
export type Mode = typeof ORBIT | typeof FREE_ORBIT | typeof DOLLY | typeof PAN | 'dollypan'

export type TouchType = 'drag' | 'pan' | 'pinch'

/** All that the choice of a mode depends on. */
export interface Situation {
  /** Mode of the latest activation, and of the first. */
  activated: Mode
  first: Mode
  trigger: number
  touch: TouchType | null
  shift: boolean
  control: boolean
  alt: boolean
  /** Wheel or keys have asked to move nearer or away. */
  dollying: boolean
  /** A drawing lies flat, so it isn't turned. */
  is2D: boolean
}

export function triggeredMode(now: Situation): Mode {
  const mode = modeInSpace(now)
  return now.is2D && (mode === ORBIT || mode === FREE_ORBIT) ? PAN : mode
}

/** What a button does with the keys that are held, by the first letters of SHIFT, CONTROL and ALT. */
const WITH_KEYS: { [trigger: number]: { [keys: string]: Mode } } = {
  [Trigger.LEFT]: { s: PAN },
  [Trigger.MIDDLE]: { '': PAN, c: PAN, a: PAN, ca: PAN },
  [Trigger.RIGHT]: { '': PAN, s: DOLLY, a: DOLLY, sc: PAN, ca: PAN, sca: PAN },
}

function modeInSpace(now: Situation): Mode {
  const { activated, first, trigger, touch, shift, control, alt, dollying } = now
  if (trigger === Trigger.MIDDLE && shift) return first
  const keys = [shift && 's', control && 'c', alt && 'a'].filter(Boolean).join('')
  const byButton = WITH_KEYS[trigger]?.[keys]
  const isPlain = !alt && touch !== 'pinch'
  const dollies = dollying || (activated === DOLLY && isPlain)
  if (dollies && (keys || !byButton)) return DOLLY
  if (byButton) return byButton
  const isTouched = touch === 'pan' || touch === 'pinch'
  return isTouched && !(activated === PAN && isPlain) ? 'dollypan' : activated
}
