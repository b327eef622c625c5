import { MathUtils, Vector3 } from '../../foundation/three'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import type { RenderCamera } from '../RenderCamera'
import type { RenderTarget } from '../RenderTarget'
import { BackgroundShader } from '../shaders/sceneShaders'
import { JovShaderPass } from './JovShaderPass'

/** What stands behind a model: a gradient or the renderer's environment map. */
export class BackgroundPass extends JovShaderPass<typeof BackgroundShader.uniforms> {
  constructor() {
    super(BackgroundShader)
    this.material.takesLighting = true
  }

  setColors(top: Vector3, bottom: Vector3): void {
    this.uniforms.color1.value.copy(top)
    this.uniforms.color2.value.copy(bottom)
  }

  showEnvironment(value: boolean): void {
    this.uniforms.envMapBackground.value = Number(value)
  }

  /** The size counts for its proportions only. */
  draw(
    renderer: GlimmetWebGLRenderer,
    camera: RenderCamera,
    width: number,
    height: number,
    target: RenderTarget,
  ): void {
    const { uCamDir, uCamUp, uResolution, uHalfFovTan } = this.uniforms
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
export function meanColor(top: Vector3, bottom: Vector3): Vector3 {
  return new Vector3().addVectors(top, bottom).multiplyScalar(0.5)
}
