import type { Box3, Light, Scene, Vector3 } from '../../foundation/three'
import type { MaterialManager } from '../../materials/MaterialManager'
import type { CameraChangedEvent, UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { GlimmetWebGLRenderer } from '../../render/GlimmetWebGLRenderer'
import type { ViewContext } from '../../render/RenderContext'
import type { ViewerMaterial } from '../../render/ViewerMaterial'
import type { RenderModel } from '../../scene/RenderModel'
import type { RenderScene } from '../../scene/RenderScene'
import type { EngineControls, EngineOwner } from '../EngineOwner'
import type { Changes } from './Changes'
import type { Outcome, Turn } from './Steps'

/** All that the frames need of the engine. */
export interface FrameHost {
  readonly changes: Changes
  readonly api: EngineOwner

  // What is shown
  readonly scene: Scene
  readonly sceneAfter: Scene
  readonly lights: readonly Light[]
  readonly model: RenderModel | null
  readonly isLoading: boolean
  modelQueue(): RenderScene
  getVisibleBounds(includeGhosted?: boolean, includeOverlays?: boolean): Box3
  readonly overlays: { followFragments(): void }
  readonly ground: FrameGround

  // From where
  readonly camera: UnifiedCamera
  readonly cameraChangedEvent: CameraChangedEvent
  readonly controls: EngineControls
  readonly fileView: { isLeaving(): boolean; renew(): boolean }
  /** Answers what it has changed. */
  readonly keyFrameAnimator: { update(seconds: number): number } | null
  syncCamera(): void
  setWorldUp(up: Vector3): void

  // With what
  glrenderer(): GlimmetWebGLRenderer
  renderer(): ViewContext
  matman(): MaterialManager
  renderOverlays(): void
  readonly fadeMaterial: ViewerMaterial
  readonly highlightMaterial: ViewerMaterial

  // What the user has chosen
  readonly progressiveRender: boolean
  readonly showGhosting: boolean
  readonly showOverlaysWhileMoving: boolean
  readonly skipAOWhenMoving: boolean

  // Who hears of it
  sceneUpdated(objectsMoved: boolean): void
  signalProgress(percent: number): void
  fpsCallback?: (fps: number) => void
}

/** Shadows and mirror images on the ground, drawn in steps of the picture. */
interface FrameGround {
  readonly shadow: { prepare(): void }
  setSize(width: number, height: number): void
  hasReflection(): boolean
  rehearse(): void
  isCasting(): boolean
  castsShadow(): boolean
  castShadow(turn: Turn): Outcome | undefined
  showsShadow(): boolean
  showShadow(isOld: boolean): void
  showsReflection(): boolean
  reflect(turn: Turn): Outcome | undefined
  drawAgain(): void
}
