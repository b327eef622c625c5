/*
 * Turns inlined pictures into CSS cursor values by mode; both orbit modes share one, and "auto"
 * serves where a picture can't be shown.
 */
import dolly from './cursors/dolly.png?inline'
import orbit from './cursors/orbit.png?inline'
import pan from './cursors/pan.png?inline'
import { DOLLY, FREE_ORBIT, type Mode, ORBIT, PAN } from './modes'

/** CSS cursors. Two fingers need none. */
export const CURSORS: Partial<Record<Mode, string>> = {
  [ORBIT]: cursor(orbit),
  [FREE_ORBIT]: cursor(orbit),
  [DOLLY]: cursor(dolly),
  [PAN]: cursor(pan),
}

function cursor(picture: string): string {
  return `url(${picture}), auto`
}
