/*
 * Pairs the unlit basic shader with a colour and three optional texture slots. The constructor's
 * values go in through setValues, and refreshUniforms lets the base class write its uniforms
 * before the common surface ones.
 */
import { Color } from '../foundation/three'
import type { UniformSet } from './ShaderRecord'
import { GlimmetBasicShader } from './shaders/sceneShaders'
import { refreshUniformsCommon } from './surfaceUniforms'
import { type MaterialMap, type MaterialValues, ViewerMaterial } from './ViewerMaterial'

const MAPS = ['map', 'specularMap', 'alphaMap']

/** A surface without light. */
export class BasicMaterial extends ViewerMaterial {
  readonly shader = GlimmetBasicShader
  color = new Color(1, 1, 1)
  map: MaterialMap | null = null
  specularMap: MaterialMap | null = null
  alphaMap: MaterialMap | null = null

  constructor(values: MaterialValues<BasicMaterial> = {}) {
    super()
    // Set here because field initialisers run after super() and would overwrite them.
    this.setValues(values)
  }

  override get mapNames(): readonly string[] {
    return MAPS
  }

  override refreshUniforms(uniforms: UniformSet): void {
    super.refreshUniforms(uniforms)
    refreshUniformsCommon(uniforms, this)
  }
}
