import { KeyCode } from '../../shared/keyCodes'
import type { Motion } from '../Motion'

/** Slots of the keys that move the view: two opposite ways each in x, in y and in depth. */
export const MOVE_KEYS = new Map([
  [KeyCode.LEFT, 0],
  [KeyCode.RIGHT, 1],
  [KeyCode.PAGEUP, 2],
  [KeyCode.PAGEDOWN, 3],
  [KeyCode.UP, 4],
  [KeyCode.DOWN, 5],
])

/** Faster, slower, and back to the start. */
export const SPEED_KEYS = new Map([
  [KeyCode.EQUALS, 1],
  [KeyCode.DASH, -1],
  [KeyCode.ZERO, 0],
])

/** The move keys that are held. */
export class MoveKeys {
  private readonly held = [0, 0, 0, 0, 0, 0]

  get any(): boolean {
    return this.held.includes(1)
  }

  /** Slot -1 stands for all of them. */
  set(slot: number, state: boolean): void {
    if (slot < 0) this.held.fill(Number(state))
    else this.held[slot] = Number(state)
  }

  /** One update's worth of movement. */
  move(motion: Motion, isZoomReversed: boolean): void {
    if (!this.any) return
    const [left = 0, right = 0, up = 0, down = 0, away = 0, near = 0] = this.held
    motion.addKeys(left - right, up - down, isZoomReversed ? near - away : away - near)
  }
}
