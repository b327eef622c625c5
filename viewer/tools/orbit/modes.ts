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

function modeInSpace(now: Situation): Mode {
  const { trigger, shift, control, alt } = now
  if (trigger === Trigger.MIDDLE && shift) return now.first
  if (now.dollying || isDolly(now)) {
    const pansInstead =
      (trigger === Trigger.RIGHT || trigger === Trigger.MIDDLE) && !shift && !control && !alt
    return pansInstead ? PAN : DOLLY
  }
  if (isTrack(now)) return PAN
  return now.touch === 'pan' || now.touch === 'pinch' ? 'dollypan' : now.activated
}

function isDolly({ activated, trigger, touch, shift, control, alt }: Situation): boolean {
  if (trigger === Trigger.RIGHT && !control && shift !== alt) return true
  return activated === DOLLY && !alt && touch !== 'pinch'
}

function isTrack({ activated, trigger, touch, shift, control, alt }: Situation): boolean {
  if (trigger === Trigger.LEFT && shift && !control && !alt) return true
  // With SHIFT it runs the first mode, and that is settled by now.
  if (trigger === Trigger.MIDDLE) return true
  if (trigger === Trigger.RIGHT && (shift ? control : control === alt)) return true
  return activated === PAN && !alt && touch !== 'pinch'
}
