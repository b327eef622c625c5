import { Vector2, Vector3 } from '../foundation/three'
import { viewportToUnit } from '../shared/screenSpaces'
import type { CanvasPosition } from './ToolInterface'

/** Share of the waiting input that a damped step uses up. */
const DAMPING = 0.6
/** Movements below this share of the canvas wait until they have grown. */
const DEAD_ZONE = 0.001

/** What one update adds while a move key is held: shares of the canvas, pixels, and dolly input. */
const KEY_SHARE = 0.01
const KEY_PIXELS = 20
const KEY_DOLLY = 1.5

/** Pointer movement and dolly input since the last update. */
export class Motion {
  /** In x and y the movement as a share of the canvas, y down; in z the dolly input. */
  readonly delta = new Vector3()
  /** In canvas pixels. */
  readonly pixelDelta = new Vector2()
  readonly startPixel = new Vector2()
  readonly currentPixel = new Vector2()
  /** Where the camera has followed to, and where the pointer is. */
  readonly start = new Vector3()
  private readonly current = new Vector3()

  /** Begins anew at a point; dolly input that waits is dropped. */
  begin(at: CanvasPosition): void {
    this.place(at)
    this.drop()
    this.delta.set(0, 0, 0)
  }

  /** The pointer is there without having moved anything. */
  place(at: CanvasPosition): void {
    this.moveTo(at)
    this.start.setX(this.current.x).setY(this.current.y)
    this.startPixel.copy(this.currentPixel)
  }

  moveTo({ canvasX, canvasY, normalizedX, normalizedY }: CanvasPosition): void {
    const { x, y } = viewportToUnit({ x: normalizedX, y: normalizedY })
    this.current.setX(x).setY(y)
    this.currentPixel.set(canvasX, canvasY)
  }

  addDolly(amount: number): void {
    this.current.z += amount
  }

  /** One update's worth of held move keys, each as -1, 0 or 1. */
  addKeys(x: number, y: number, dolly: number): void {
    this.current.x += x * KEY_SHARE
    this.current.y += y * KEY_SHARE
    this.current.z += dolly * KEY_DOLLY
    this.currentPixel.x += x * KEY_PIXELS
    this.currentPixel.y += y * KEY_PIXELS
  }

  measure(): void {
    this.delta.subVectors(this.current, this.start)
    for (const axis of ['x', 'y', 'z'] as const) {
      if (Math.abs(this.delta[axis]) < DEAD_ZONE) this.delta[axis] = 0
    }
    this.pixelDelta.subVectors(this.currentPixel, this.startPixel)
  }

  /** The camera has followed what was measured; a damped one goes on for some updates. */
  use(damped: boolean): void {
    this.start.addScaledVector(this.delta, damped ? DAMPING : 1)
    this.startPixel.copy(this.currentPixel)
  }

  drop(): void {
    this.start.copy(this.current)
    this.startPixel.copy(this.currentPixel)
  }
}
