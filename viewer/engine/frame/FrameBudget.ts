import { isMobileDevice } from '../../shared/device'
import { keepBudgets, readBudgets } from './earlierBudgets'

/** Frame times in milliseconds. */
export interface FrameTimes {
  min: number
  target: number
  max: number
}

/** Triangles that nearly every device draws in passing. Houses and offices have fewer, and so are always whole. */
const FEWEST = 750_000
/** Without a GPU even those may take most of a second. What is largest on the screen can still be turned. */
const LEAST = 100_000
/** Milliseconds of a picture from which on it is better to see less of a building than to wait. */
const TOO_LONG = 350
/** Milliseconds after which the view has come to rest. */
const RESTS = 500
const FIRST = 2_000_000

/** From frames a second: the highest rate, the wanted one and the lowest. */
export function frameTimes(highest = 120, wanted = 30, lowest = 15): FrameTimes {
  return { min: 1000 / highest, target: 1000 / wanted, max: 1000 / lowest }
}

/**
 * How much of a model is drawn in one picture. The page only hands over lists, so that its own time says nothing: what
 * the GPU can take shows in the time between pictures that follow each other. The next viewer begins with what this one
 * has found out.
 */
export class FrameBudget {
  triangles = FIRST
  times = frameTimes()
  private lastBegun = -1
  /** When there was something to draw; -1 after a rest. */
  private lastDrawn = -1
  /** How many times `triangles` were drawn then. */
  private portions = 1
  private average = 0
  /** Grows with each picture that took too long, though it showed few triangles. */
  private waits = 0
  private readonly before: number
  /** A picture has shown what the GPU can take, and that isn't kept yet. */
  private isTried = false

  constructor() {
    if (isMobileDevice()) {
      // Phones get twice the time.
      const { min, target, max } = this.times
      this.times = { min: 2 * min, target: 2 * target, max: 2 * max }
      this.triangles /= 2
    }
    const first = this.triangles
    const [last = first, lastButOne = first] = readBudgets().map((triangles) => Math.min(triangles, first))
    this.before = last
    // A device may have been busy once. That counts half.
    this.triangles = Math.sqrt(last * lastButOne)
  }

  /** A picture begins. `wasCut` tells that the last one was given less than there was to draw. */
  begin(timeStamp: number, wasCut: boolean): void {
    this.measure(timeStamp)
    this.lastBegun = timeStamp
    const { times } = this
    const change = changeFor(this.average, wasCut, times)
    this.isTried ||= wasCut || change !== 1
    const isCrawling = this.average > times.max && (this.waits >= 2 || this.triangles < FEWEST)
    this.triangles = Math.max(this.triangles * change, isCrawling ? LEAST : Math.min(this.triangles, FEWEST))
    // What will come of a large step shows only in the pictures that follow.
    if (this.average > times.max) this.average = times.target
  }

  /** The same picture goes on. While the view rests, only a finger that comes back has to wait for more. */
  goOn(timeStamp: number): number {
    this.measure(timeStamp)
    if (timeStamp < this.lastBegun + RESTS) return this.triangles
    this.keep()
    const triangles = Math.max(this.triangles, Math.min(4 * this.triangles, FEWEST))
    this.portions = triangles / this.triangles
    return triangles
  }

  private measure(timeStamp: number): void {
    const { times, lastDrawn, portions } = this
    this.lastDrawn = timeStamp
    this.portions = 1
    if (lastDrawn < 0) return
    const interval = (timeStamp - lastDrawn) / portions
    // A single long pause has other reasons.
    this.average = 0.75 * this.average + 0.25 * Math.min(interval, 2 * times.max)
    const isWaiting = interval > TOO_LONG && this.triangles <= FEWEST
    this.waits = isWaiting ? this.waits + 1 : Math.max(this.waits - 0.5, 0)
  }

  /** Nothing is drawn now, but the GPU may have held up this frame with what it got before. */
  rest(timeStamp: number): void {
    this.measure(timeStamp)
    this.lastDrawn = -1
    this.keep()
  }

  private keep(): void {
    if (this.isTried) keepBudgets([this.triangles, this.before])
    this.isTried = false
  }
}

/** Steps that leave room between up and down: parts that come and go with each picture would flicker. */
function changeFor(average: number, wasCut: boolean, { min, target, max }: FrameTimes): number {
  if (average > max) return target / average
  if (average > 1.1 * target) return 0.9
  if (!wasCut || average > 0.7 * target) return 1
  return average < min ? 2 : 1.25
}
