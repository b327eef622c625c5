import { Color, Vector2, Vector3 } from '../foundation/three'
import { setUniform, type UniformSet } from './ShaderRecord'
import { GlimmetPhongShader } from './shaders/sceneShaders'
import { refreshUniformsCommon } from './surfaceUniforms'
import { type MaterialMap, type MaterialValues, ViewerMaterial } from './ViewerMaterial'

const MAPS = ['map', 'bumpMap', 'normalMap', 'specularMap', 'alphaMap']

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

  override get mapNames(): readonly string[] {
    return MAPS
  }

  override get paintSize(): number {
    return this.wrapAround ? 0 : 13
  }

  /** The chunk `phongPaint` reads them. */
  override writePaint(paints: Float32Array, at: number): void {
    const { color, specular, emissive, shininess } = this
    paints[at] = color.r
    paints[at + 1] = color.g
    paints[at + 2] = color.b
    paints[at + 3] = this.opacity
    paints[at + 4] = specular.r
    paints[at + 5] = specular.g
    paints[at + 6] = specular.b
    paints[at + 7] = reflectionLevel(shininess)
    paints[at + 8] = emissive.r
    paints[at + 9] = emissive.g
    paints[at + 10] = emissive.b
    const reflectivity = this.reflectivity ?? 0
    // Below zero for metals.
    paints[at + 11] = this.metal ? -1 - reflectivity : reflectivity
    // Only lamps need it.
    paints[at + 12] = shininess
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
