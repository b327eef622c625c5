import { Color, MathUtils } from '../../foundation/three'
import { isMobileDevice } from '../../shared/device'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import type { Looks } from '../LooksState'
import type { RenderCamera } from '../RenderCamera'
import type { RenderTarget } from '../RenderTarget'
import { BackgroundShader } from '../shaders/sceneShaders'
import { JovShaderPass } from './JovShaderPass'

/** What stands behind a model: one colour, a gradient or the renderer's environment map. */
export class BackgroundPass extends JovShaderPass<typeof BackgroundShader.uniforms> {
  constructor() {
    super(BackgroundShader)
    this.material.takesLighting = true
  }

  /**
   * Leaves nothing else in the target, whose alpha is 0 until something stands before it. The size counts for its
   * proportions only.
   */
  fill(
    renderer: GlimmetWebGLRenderer,
    camera: RenderCamera,
    width: number,
    height: number,
    target: RenderTarget,
  ): void {
    const { looks } = renderer
    // A gradient costs phones a pass.
    const isFlat = !looks.envMapBg && (isMobileDevice() || looks.colorTop.equals(looks.colorBottom))
    const { r, g, b } = meanColor(looks)
    // The renderer's own clear colour is made for the canvas, and may be multiplied with its alpha.
    if (isFlat) renderer.context.clearColor(r, g, b, 0)
    renderer.clearTarget(target, isFlat, true, false)
    renderer.setClearAlpha(renderer.getClearAlpha())
    if (isFlat) return

    const { uCamDir, uCamUp, uResolution, uHalfFovTan, envMapBackground, color1, color2 } = this.uniforms
    envMapBackground.value = Number(looks.envMapBg)
    color1.value.copy(looks.colorTop)
    color2.value.copy(looks.colorBottom)
    camera.getWorldDirection(uCamDir.value)
    uCamUp.value.copy(camera.up)
    if (camera.worldUpTransform) {
      uCamDir.value.applyMatrix4(camera.worldUpTransform)
      uCamUp.value.applyMatrix4(camera.worldUpTransform)
    }
    uResolution.value.set(width, height)
    uHalfFovTan.value = Math.tan(MathUtils.degToRad(camera.fov) / 2)
    this.render(renderer, target)
  }
}

/** The one colour of a background without gradient. */
export function meanColor({ colorTop, colorBottom }: Pick<Looks, 'colorTop' | 'colorBottom'>): Color {
  const { x, y, z } = colorTop.clone().add(colorBottom).multiplyScalar(0.5)
  return new Color(x, y, z)
}
