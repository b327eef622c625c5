import { type Camera, Color, type Light, type Material, type Scene } from '../foundation/three'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import type { RenderTarget } from './RenderTarget'

/** Things over the model, such as what shows a selection. */
export interface OverlayScene {
  scene: Scene
  /** The picture's own when absent. */
  camera?: Camera | null
  /** Draws everything that the model doesn't hide, in place of its own materials. */
  materialPre?: Material | null
  /** Draws what the model hides once more. */
  materialPost?: Material | null
}

const BLACK = new Color(0, 0, 0)

/** Answers whether there was anything to draw; if not, the target stays as it is. */
export function renderOverlays(
  renderer: GlimmetWebGLRenderer,
  target: RenderTarget,
  overlays: Iterable<OverlayScene>,
  frameCamera: Camera,
  lights?: readonly Light[],
): boolean {
  const filled = [...overlays].filter(({ scene }) => scene.children.length > 0)
  if (filled.length === 0) return false
  const { context } = renderer
  clearOverlay(renderer, target)
  for (const { scene, camera, materialPre, materialPost } of filled) {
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
  return true
}

export function clearOverlay(renderer: GlimmetWebGLRenderer, target: RenderTarget): void {
  renderer.setClearColor(BLACK, 0)
  renderer.clearTarget(target, true, false, false)
}
