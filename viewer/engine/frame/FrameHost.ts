import type { Light, Scene, Vector3 } from '../../foundation/three'
import type { CameraChangedEvent } from '../../navigation/UnifiedCamera'
import type { ViewerMaterial } from '../../render/ViewerMaterial'
import type { KeyFrameAnimator } from '../animation/KeyFrameAnimator'
import type { EngineControls } from '../EngineOwner'
import type { FileView } from '../FileView'
import type { GroundEffects } from '../GroundEffects'
import type { Overlays } from '../Overlays'
import type { Stage } from '../Stage'

/** What the frames need beside the stage. */
export interface FrameHost extends Stage {
  readonly canvas: HTMLCanvasElement

  // What is shown around the models
  readonly scene: Scene
  readonly sceneAfter: Scene
  readonly lights: readonly Light[]
  readonly ground: GroundEffects
  readonly overlays: Overlays
  renderOverlays(): void
  readonly fadeMaterial: ViewerMaterial
  readonly highlightMaterial: ViewerMaterial

  // Who moves the camera, and who follows it
  readonly controls: EngineControls
  readonly fileView: FileView
  readonly keyFrameAnimator: KeyFrameAnimator | null
  readonly cameraChangedEvent: CameraChangedEvent
  syncCamera(): void
  setWorldUp(up: Vector3): void

  // What the user has chosen
  readonly progressiveRender: boolean
  readonly showGhosting: boolean
  readonly showOverlaysWhileMoving: boolean
  readonly skipAOWhenMoving: boolean

  // Who hears of the progress
  signalProgress(percent: number): void
  readonly fpsCallback?: (fps: number) => void
}
