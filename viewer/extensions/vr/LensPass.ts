import { JovShaderPass } from '../../render/passes/JovShaderPass'
import { distortionScale, type Lenses, lensShift, panelAspect } from './lenses'
import { WarpShader } from './WarpShader'

/** Bends one eye's picture so that it looks straight through the lens. */
export class LensPass extends JovShaderPass<typeof WarpShader.uniforms> {
  constructor() {
    super(WarpShader)
  }

  /** `side` is 1 for the left eye, -1 for the right one. */
  setLens(lenses: Lenses, side: 1 | -1): void {
    const { scale, scaleIn, lensCenter, hmdWarpParam, chromAbParam } = this.uniforms
    const aspect = panelAspect(lenses)
    const larger = distortionScale(lenses)
    scaleIn.value.set(1, 1 / aspect)
    scale.value.set(1 / larger, aspect / larger)
    lensCenter.value.set(side * lensShift(lenses), 0)
    hmdWarpParam.value.set(...lenses.distortionK)
    chromAbParam.value.set(...lenses.chromaAbParameter)
  }
}
