import { Color, type Vector2, Vector4 } from '../../foundation/three'
import { setUniform, type UniformSet } from '../ShaderRecord'
import { GlimmetPhongShader } from '../shaders/sceneShaders'
import { type MaterialMap, ViewerMaterial } from '../ViewerMaterial'
import { hasMap, type OmbrelFields, type OmbrelType, type Property, propertiesOf } from './ombrelProperties'

/** A texture that tells the shape of a surface. */
export interface ReliefMap extends MaterialMap {
  /** Strength in the texture's two directions. */
  bumpScale?: Vector2
  /** 0: the texels are heights, else normals. */
  bumpmapType?: number
}

const Described = ViewerMaterial as unknown as abstract new () => ViewerMaterial & OmbrelFields

/** A surface with physical properties. Its fields are the rows of `OMBREL_PROPERTIES`: all surfaces' and its kind's. */
export class OmbrelMaterial extends Described {
  readonly shader = GlimmetPhongShader
  readonly isOmbrelMaterial = true
  /** The package's texture for each map, if any. */
  mapList: Record<string, string | null> = {}

  constructor(readonly ombrelType: OmbrelType = 'OmbrelOpaque') {
    super()
    this.transparent = ombrelType === 'OmbrelTransparent'
    this.defines = { [ombrelType.toUpperCase()]: '' }
    for (const row of propertiesOf(ombrelType)) {
      Object.assign(this, startOf(row.name, row))
      if (hasMap(row)) Object.assign(this, { [`${row.name}_map`]: null })
    }
  }

  override refreshUniforms(uniforms: UniformSet): void {
    super.refreshUniforms(uniforms)
    setUniform(uniforms, 'opacity', this.opacity)
  }

  override clone(): this {
    const Same = this.constructor as new (type: OmbrelType) => this
    return new Same(this.ombrelType).copy(this)
  }
}

/** The fields of a row, as they are in a fresh material. */
function startOf(name: string, { type, start }: Property): object {
  if (start === undefined) return {}
  if (typeof start === 'number') return { [name]: start }
  if (type === 'colour') return { [name]: new Color().fromArray([...start]) }
  return { [`${name}_enable`]: 1, ...bandsOf(name, start) }
}

/** What a profile of (period, weight) pairs becomes. More than four bands are left out, as is half a pair. */
export function bandsOf(name: string, pairs: readonly number[]): object {
  const weights = new Vector4(1, 1, 1, 1)
  const frequencies = new Vector4(1, 1, 1, 1)
  const bands = Math.min(Math.floor(pairs.length / 2), 4)
  for (let i = 0; i < bands; i++) {
    frequencies.setComponent(i, pairs[2 * i] ? 1 / pairs[2 * i] : 0)
    weights.setComponent(i, pairs[2 * i + 1])
  }
  return { [`${name}_bands`]: bands, [`${name}_weights`]: weights, [`${name}_frequencies`]: frequencies }
}

export function createOmbrelMaterial(type?: OmbrelType): OmbrelMaterial {
  return new OmbrelMaterial(type)
}
