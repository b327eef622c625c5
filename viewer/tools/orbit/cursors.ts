import dolly from './cursors/dolly.png?inline'
import orbit from './cursors/orbit.png?inline'
import pan from './cursors/pan.png?inline'
import type { Mode } from './modes'

/** CSS cursors. Two fingers need none. */
export const CURSORS: Partial<Record<Mode, string>> = {
  orbit: cursor(orbit),
  freeorbit: cursor(orbit),
  dolly: cursor(dolly),
  pan: cursor(pan),
}

function cursor(picture: string): string {
  return `url(${picture}), auto`
}
