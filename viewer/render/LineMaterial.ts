import { Color } from '../foundation/three'
import { assignUniforms, type Defines, type ShaderRecord, type UniformSet } from './ShaderRecord'
import { DashedShader, GlimmetBasicShader } from './shaders/sceneShaders'
import { type MaterialValues, ViewerMaterial } from './ViewerMaterial'

/** Lines one pixel wide. */
export class LineMaterial extends ViewerMaterial {
  readonly shader: ShaderRecord = GlimmetBasicShader
  color = new Color(1, 1, 1)

  constructor(values: MaterialValues<LineMaterial> = {}) {
    super()
    this.setValues(values)
  }

  override refreshUniforms(uniforms: UniformSet): void {
    super.refreshUniforms(uniforms)
    assignUniforms(uniforms, { diffuse: this.color, opacity: this.opacity })
  }
}

/** Lengths in units of the line's `lineDistance` attribute, which `Line.computeLineDistances` makes. */
export class DashedLineMaterial extends LineMaterial {
  override readonly shader = DashedShader
  override defines: Defines = { ...DashedShader.defines }
  scale = 1
  dashSize = 3
  gapSize = 1

  constructor(values: MaterialValues<DashedLineMaterial> = {}) {
    super()
    this.setValues(values)
  }

  override refreshUniforms(uniforms: UniformSet): void {
    super.refreshUniforms(uniforms)
    const { scale, dashSize, gapSize } = this
    assignUniforms(uniforms, { scale, dashSize, totalSize: dashSize + gapSize })
  }
}
