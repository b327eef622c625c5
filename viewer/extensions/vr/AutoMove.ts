import { speedAfter } from '../shared/walking/stepKeys'

/** Units in a second. */
const SPEED = { first: 16, slowest: 0.000001 }
const FIRST_SPEED = 1.75

/** Milliseconds for which a sign is given before the walk gets faster, the first time and from then on. */
export type Patience = readonly [first: number, next: number]

/** How fast the user moves, and whether that goes on by itself. It starts and stops by a sign, as a covered camera. */
export class AutoMove {
  isOn = false
  speed = SPEED.first
  /** As fast as before the walk, and how much faster it gets each time. */
  private usualSpeed = SPEED.first
  /** Null while no sign is given. One that was there from the start never counts. */
  private nextStep: number | null = Number.POSITIVE_INFINITY

  /** `tell` hears of each start and stop, and of each new speed. */
  constructor(private readonly tell: (isOn: boolean) => void) {}

  /** A sign that is given now doesn't count before it has ended once. */
  ignoreSign(): void {
    this.nextStep = Number.POSITIVE_INFINITY
  }

  /** Once a frame, with its time in milliseconds. */
  heed(isGiven: boolean, now: number, [first, next]: Patience): void {
    if (!isGiven) this.nextStep = null
    else if (this.nextStep === null) {
      this.toggle()
      this.nextStep = now + first
    } else if (this.isOn && now >= this.nextStep) {
      this.speed += this.usualSpeed
      this.nextStep = now + next
      this.tell(this.isOn)
    }
  }

  toggle(): void {
    this.isOn = !this.isOn
    if (this.isOn) this.usualSpeed = this.speed
    this.speed = this.isOn ? FIRST_SPEED : this.usualSpeed
    this.ignoreSign()
    this.tell(this.isOn)
  }

  /** Faster, slower, or with 0 as fast as at first. */
  adjustSpeed(direction: number): void {
    this.speed = speedAfter(this.speed, direction, SPEED)
  }
}
