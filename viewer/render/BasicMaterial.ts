import { Color } from '../foundation/three'
import type { ShaderRecord, UniformSet } from './ShaderRecord'
import { registeredShader } from './shaderRegistry'
import { refreshUniformsCommon } from './surfaceUniforms'
import { type MaterialMap, type MaterialValues, ViewerMaterial } from './ViewerMaterial'

/** A surface without light. */
export class BasicMaterial extends ViewerMaterial {
  color = new Color(1, 1, 1)
  map: MaterialMap | null = null
  specularMap: MaterialMap | null = null
  alphaMap: MaterialMap | null = null

  constructor(values: MaterialValues<BasicMaterial> = {}) {
    super()
    this.setValues(values)
  }

  get shader(): ShaderRecord {
    return registeredShader('glimmet_basic')
  }

  override refreshUniforms(uniforms: UniformSet): void {
    super.refreshUniforms(uniforms)
    refreshUniformsCommon(uniforms, this)
  }
}
