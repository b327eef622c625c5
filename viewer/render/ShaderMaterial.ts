/*
 * Gives one material its own uniforms and defines from a shared shader record, so that numbers set
 * on it don't reach others with that shader.
 */
import type { MaterialParameters } from '../foundation/three'
import { cloneUniforms, type ShaderRecord, type UniformSet } from './ShaderRecord'
import { ViewerMaterial } from './ViewerMaterial'

/** A material with a shader and uniform values of its own. */
export class ShaderMaterial<Uniforms extends UniformSet = UniformSet> extends ViewerMaterial {
  override uniforms: Uniforms

  constructor(
    readonly shader: ShaderRecord<Uniforms>,
    values: MaterialParameters = {},
  ) {
    super()
    this.uniforms = cloneUniforms(shader.uniforms)
    this.defines = { ...shader.defines }
    this.setValues(values)
  }

  override copy(source: this): this {
    super.copy(source)
    // The base class has just assigned the source's own uniforms object; without new clones both
    // materials would write to the same values.
    this.uniforms = cloneUniforms(source.uniforms)
    return this
  }

  override clone(): this {
    return new ShaderMaterial(this.shader).copy(this as ShaderMaterial<Uniforms>) as this
  }
}
