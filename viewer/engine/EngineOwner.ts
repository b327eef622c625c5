import type { EventDispatcher } from '../foundation/EventDispatcher'
import type { Vector3 } from '../foundation/three'
import type { ToolViewer } from '../tools/host'

/** What the engine needs of the public viewer that owns it. */
export interface EngineOwner extends EventDispatcher, ToolViewer {}

/** Input as the engine sees it: the tool controller stands behind it. */
export interface EngineControls {
  /** Answers whether the camera moved. */
  update(timeStamp: number): boolean
  /** The last update counted the view as moving, though nothing has moved since the one before. */
  readonly isHeld?: boolean
  handleResize(): void
  /** "Home" returns to the view on the screen. */
  recordHomeView(): void
  /** What was recorded is now seen from elsewhere. */
  moveHomeView(position: Vector3, target: Vector3): void
  /** For whoever sets a view at once. */
  endTransition(): void
}
