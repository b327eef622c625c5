import type { Box3 } from '../foundation/three'
import type { MaterialManager } from '../materials/MaterialManager'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { GlimmetWebGLRenderer } from '../render/GlimmetWebGLRenderer'
import type { ViewContext } from '../render/RenderContext'
import type { RenderModel } from '../scene/RenderModel'
import type { RenderScene } from '../scene/RenderScene'
import type { EngineOwner } from './EngineOwner'
import type { Changes } from './frame/Changes'

/**
 * Where the engine's modules work: what is shown, what it is drawn with, and who hears of changes. A module that needs
 * more of the engine says so in its own file, and one that needs little takes a part of this. Behind each stands the one
 * `Viewer3DImpl`.
 */
export interface Stage {
  /** All models. */
  modelQueue(): RenderScene
  /** The main one: a building if there is any, whichever came first. */
  readonly model: RenderModel | null
  /** No model is complete yet. */
  readonly isLoading: boolean
  readonly camera: UnifiedCamera
  /** A new box around everything visible. */
  getVisibleBounds(includeGhosted?: boolean, includeOverlays?: boolean): Box3

  glrenderer(): GlimmetWebGLRenderer
  /** The context that pictures are composed in: the engine's own or a host page's. */
  renderer(): ViewContext
  matman(): MaterialManager

  /** The public viewer: it passes events on, and its navigation moves the camera. */
  readonly api: EngineOwner
  /** Whoever changes something of the picture counts it up here. */
  readonly changes: Changes
  /** The same for other parts than before, or parts that stand elsewhere. */
  sceneUpdated(objectsMoved: boolean): void
}
