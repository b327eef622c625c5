const TAU = 2 * Math.PI
/** Radians by which an angle in a file may miss 0 or a whole turn. */
const IMPRECISION = 1e-3

/** An ellipse with its centre at the origin. Its major radius lies `tilt` radians from the x axis. */
export interface Ellipse {
  major: number
  minor: number
  tilt: number
}

/**
 * The same arc with both angles between 0 and a whole turn. It runs counter-clockwise; through angle 0 its start is
 * greater than its end. A whole ellipse goes from 0 to a whole turn.
 */
export function fixUglyArc(start: number, end: number): [start: number, end: number] {
  const from = snap(start)
  const to = snap(end)
  const sweep = to - from
  if ((from === 0 && to === 0) || sweep >= TAU - IMPRECISION || Math.abs(sweep + TAU) <= IMPRECISION) {
    return [0, TAU]
  }
  const first = withinTurn(from)
  const last = snap(first + withinTurn(sweep))
  return [first, last > TAU ? last - TAU : last]
}

/** Whether an arc as `fixUglyArc` leaves it passes an angle. */
export function passes(start: number, end: number, angle: number): boolean {
  const place = withinTurn(angle)
  return start <= end ? place >= start && place <= end : place >= start || place <= end
}

/** The angles at which an ellipse lies farthest to the left and right, below and above. */
export function outermostAngles({ major, minor, tilt }: Ellipse): number[] {
  const right = Math.atan2(-minor * Math.sin(tilt), major * Math.cos(tilt))
  const top = Math.atan2(minor * Math.cos(tilt), major * Math.sin(tilt))
  return [right, right + Math.PI, top, top + Math.PI]
}

/** Where an ellipse is at an angle of its own, from its centre. */
export function pointAt({ major, minor, tilt }: Ellipse, angle: number): [x: number, y: number] {
  const along = major * Math.cos(angle)
  const across = minor * Math.sin(angle)
  return [along * Math.cos(tilt) - across * Math.sin(tilt), along * Math.sin(tilt) + across * Math.cos(tilt)]
}

/** Where an ellipse leads at an angle of its own: above 0, and up to a whole turn. */
export function directionAt({ major, minor, tilt }: Ellipse, angle: number): number {
  return TAU - withinTurn(-tilt - Math.atan2(minor * Math.cos(angle), -major * Math.sin(angle)))
}

function snap(angle: number): number {
  if (Math.abs(angle) <= IMPRECISION) return 0
  return Math.abs(angle - TAU) <= IMPRECISION ? TAU : angle
}

function withinTurn(angle: number): number {
  return ((angle % TAU) + TAU) % TAU
}
