import { type Camera, Color, type Light, type Material, type Scene } from '../foundation/three'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import type { RenderTarget } from './RenderTarget'

/** Things over the model, such as what shows a selection. */
export interface OverlayScene {
  scene: Scene
  /** Gets an outline. */
  isSelection?: boolean
  /** The picture's own when absent. */
  camera?: Camera | null
  /** Draws everything that the model doesn't hide, in place of its own materials. */
  materialPre?: Material | null
  /** Draws what the model hides once more. */
  materialPost?: Material | null
}

/**
 * Share of the depth range. A selected part lies where the model has it, but is placed by another calculation, which
 * may round the other way.
 */
const NEARER = 8 / 2 ** 24

const BLACK = new Color(0, 0, 0)

export function renderOverlays(
  renderer: GlimmetWebGLRenderer,
  target: RenderTarget,
  overlays: readonly OverlayScene[],
  frameCamera: Camera,
  lights?: readonly Light[],
): void {
  const { context } = renderer
  renderer.setClearColor(BLACK, 0)
  renderer.clearTarget(target, true, false, false)
  context.depthRange(0, 1 - NEARER)
  for (const { scene, camera, materialPre, materialPost } of overlays) {
    if (materialPre) scene.overrideMaterial = materialPre
    renderer.render(scene, camera ?? frameCamera, target, false, lights)
    if (materialPost) {
      scene.overrideMaterial = materialPost
      context.depthFunc(context.GREATER)
      renderer.render(scene, camera ?? frameCamera, target, false, lights)
      context.depthFunc(context.LEQUAL)
    }
    scene.overrideMaterial = null
  }
  context.depthRange(0, 1)
}
