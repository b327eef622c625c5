/*
 * Passes the colour, opacity and dash lengths of line materials to the uniforms of their shaders.
 * Each `refreshUniforms` runs the inherited one first, so dashed lines get `diffuse` and `opacity`
 * too.
 */
import { Color } from '../foundation/three'
import { type Defines, type ShaderRecord, setUniform, type UniformSet } from './ShaderRecord'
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
    setUniform(uniforms, 'diffuse', this.color)
    setUniform(uniforms, 'opacity', this.opacity)
  }
}

/** Lengths in units of the line's `lineDistance` attribute, which `Line.computeLineDistances` makes. */
export class DashedLineMaterial extends LineMaterial {
  override readonly shader = DashedShader
  /**
   * A copy for each material, so that a define set on one doesn't reach the shared shader record.
   */
  override defines: Defines = { ...DashedShader.defines }
  scale = 1
  dashSize = 3
  gapSize = 1

  constructor(values: MaterialValues<DashedLineMaterial> = {}) {
    // Values can't go through here: the fields above get their defaults after it returns, so a
    // given `dashSize` would be back at 3.
    super()
    this.setValues(values)
  }

  override refreshUniforms(uniforms: UniformSet): void {
    super.refreshUniforms(uniforms)
    setUniform(uniforms, 'scale', this.scale)
    setUniform(uniforms, 'dashSize', this.dashSize)
    // A dash with its gap: 3 + 1 = 4 by default.
    setUniform(uniforms, 'totalSize', this.dashSize + this.gapSize)
  }
}
