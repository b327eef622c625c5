import { isMobileDevice } from '../shared/device'

/** Frame times in milliseconds. */
export interface FrameTimes {
  min: number
  target: number
  max: number
}

/** Triangles that every device draws in passing. Houses and offices have fewer, and so are always whole. */
const FEWEST = 750_000
const FIRST = 2_000_000

/** From frames a second: the highest rate, the wanted one and the lowest. */
export function frameTimes(highest = 120, wanted = 30, lowest = 15): FrameTimes {
  return { min: 1000 / highest, target: 1000 / wanted, max: 1000 / lowest }
}

/**
 * How much of a model is drawn in one picture. The page only hands over lists, so that its own time says nothing: what
 * the GPU can take shows in the time between pictures that follow each other.
 */
export class FrameBudget {
  triangles = FIRST
  times = frameTimes()
  private lastBegin = -1
  private average = 0

  constructor() {
    if (!isMobileDevice()) return
    // Phones get twice the time.
    const { min, target, max } = this.times
    this.times = { min: 2 * min, target: 2 * target, max: 2 * max }
    this.triangles /= 2
  }

  /** A picture begins. `wasCut` tells that the last one was given less than there was to draw. */
  begin(timeStamp: number, wasCut: boolean): void {
    const { times, lastBegin } = this
    this.lastBegin = timeStamp
    if (lastBegin < 0) return
    // A single long pause has other reasons.
    const interval = Math.min(timeStamp - lastBegin, 2 * times.max)
    this.average = 0.75 * this.average + 0.25 * interval
    this.triangles = Math.max(this.triangles * changeFor(this.average, wasCut, times), FEWEST)
  }

  /** The next picture does not follow at once. */
  rest(): void {
    this.lastBegin = -1
  }
}

/** Steps that leave room between up and down: parts that come and go with each picture would flicker. */
function changeFor(average: number, wasCut: boolean, { min, target, max }: FrameTimes): number {
  if (average > max) return target / average
  if (average > 1.1 * target) return 0.9
  if (!wasCut || average > 0.7 * target) return 1
  return average < min ? 2 : 1.25
}
