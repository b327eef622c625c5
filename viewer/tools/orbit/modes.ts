import { Trigger } from '../Interaction'

/** What the tool does with a movement. "dollypan" is what two fingers do: pan, zoom and roll at once. */
export type Mode = 'orbit' | 'freeorbit' | 'dolly' | 'pan' | 'dollypan'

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
  return now.is2D && (mode === 'orbit' || mode === 'freeorbit') ? 'pan' : mode
}

function modeInSpace(now: Situation): Mode {
  const { trigger, shift, control, alt } = now
  if (trigger === Trigger.MIDDLE && shift) return now.first
  if (now.dollying || isDolly(now)) {
    const pansInstead =
      (trigger === Trigger.RIGHT || trigger === Trigger.MIDDLE) && !shift && !control && !alt
    return pansInstead ? 'pan' : 'dolly'
  }
  if (isTrack(now)) return 'pan'
  return now.touch === 'pan' || now.touch === 'pinch' ? 'dollypan' : now.activated
}

function isDolly({ activated, trigger, touch, shift, control, alt }: Situation): boolean {
  if (trigger === Trigger.RIGHT && !control && shift !== alt) return true
  return activated === 'dolly' && !alt && touch !== 'pinch'
}

function isTrack({ activated, trigger, touch, shift, control, alt }: Situation): boolean {
  if (trigger === Trigger.LEFT && shift && !control && !alt) return true
  // With SHIFT it runs the first mode, and that is settled by now.
  if (trigger === Trigger.MIDDLE) return true
  if (trigger === Trigger.RIGHT && (shift ? control : control === alt)) return true
  return activated === 'pan' && !alt && touch !== 'pinch'
}
