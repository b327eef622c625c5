import { Color, Vector2, Vector3 } from '../foundation/three'
import { setUniform, type UniformSet } from './ShaderRecord'
import { GlimmetPhongShader } from './shaders/sceneShaders'
import { refreshUniformsCommon } from './surfaceUniforms'
import { type MaterialMap, type MaterialValues, ViewerMaterial } from './ViewerMaterial'

/** A lit surface: paint, plastic, metal, glass. */
export class PhongMaterial extends ViewerMaterial {
  readonly shader = GlimmetPhongShader
  color = new Color(1, 1, 1)
  emissive = new Color(0, 0, 0)
  /** Reflectance when seen head-on. */
  specular = new Color(0x111111)
  /** Phong exponent. */
  shininess = 30
  reflectivity: number | null = null
  refractionRatio = 0.98
  metal = false
  /** A second, sharp reflection over the surface. */
  clearcoat = false
  /** Light reaches around edges, each channel as far as `wrapRGB` says. */
  wrapAround = false
  wrapRGB = new Vector3(1, 1, 1)
  map: MaterialMap | null = null
  specularMap: MaterialMap | null = null
  alphaMap: MaterialMap | null = null
  bumpMap: MaterialMap | null = null
  bumpScale: number | null = null
  normalMap: MaterialMap | null = null
  normalScale = new Vector2(1, 1)

  constructor(values: MaterialValues<PhongMaterial> = {}) {
    super()
    this.setValues(values)
  }

  override refreshUniforms(uniforms: UniformSet): void {
    super.refreshUniforms(uniforms)
    refreshUniformsCommon(uniforms, this)
    setUniform(uniforms, 'emissive', this.emissive)
    setUniform(uniforms, 'specular', this.specular)
    setUniform(uniforms, 'shininess', this.shininess)
    setUniform(uniforms, 'reflMipIndex', reflectionLevel(this.shininess))
    if (this.wrapAround) setUniform(uniforms, 'wrapRGB', this.wrapRGB)
  }
}

/** Level 0 of a radiance map stands for the exponent 2048, each further level for a quarter of it. */
export function reflectionLevel(shininess: number): number {
  return Math.max(0, Math.log(2048 / Math.max(1, shininess)) / Math.log(4))
}
