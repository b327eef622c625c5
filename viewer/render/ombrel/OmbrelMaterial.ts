/*
 * Defines a material whose fields depend on its kind. The start values of a kind are sorted once
 * into plain values and maps, and that layout then drives both ways out: `writePaint` packs the
 * values into a float array, `refreshUniforms` sets values and maps as uniforms. Both read the
 * current fields by name, so a changed field counts from the next call on.
 */
import { Color, Vector2 } from '../../foundation/three'
import { setUniform, type UniformSet } from '../ShaderRecord'
import { OmbrelShader } from '../shaders/ombrelShader'
import { type MaterialMap, ViewerMaterial } from '../ViewerMaterial'
import { startFields } from './ombrelFields'
import { OMBREL_TYPES, type OmbrelFields, type OmbrelType } from './ombrelProperties'
import { woodNoise } from './woodNoise'

/** A texture that tells the shape of a surface. */
export interface ReliefMap extends MaterialMap {
  /** Strength in the texture's two directions. */
  bumpScale?: Vector2
  /** 0: the texels are heights, else normals. */
  bumpmapType?: number
}

/** A map's field, and the uniforms that tell how it is read. */
interface MapNames {
  map: string
  matrix: string
  invert: string
  scale: string
  type: string
}

/** The fields of a kind, sorted once: all of them go to the GPU for every picture. */
class Layout {
  readonly values: string[]
  readonly mapNames: string[]
  readonly maps: MapNames[]
  /** Numbers of a paint. Wood has too many. */
  readonly paintSize: number

  constructor(type: OmbrelType) {
    const fields = startFields(type)
    // A start value of null marks a map. A plain value that started as null would be handled as a
    // texture.
    this.values = Object.keys(fields).filter((name) => fields[name] !== null)
    this.mapNames = Object.keys(fields).filter((name) => fields[name] === null)
    this.maps = this.mapNames.map((map) => ({
      map,
      matrix: `${map}_texMatrix`,
      invert: `${map}_invert`,
      scale: `${map}_bumpScale`,
      type: `${map}_bumpmapType`,
    }))
    const colours = this.values.filter((name) => fields[name] instanceof Color)
    // One float for each value, two more for each colour and one for the opacity: three numbers
    // and two colours need 5 + 4 + 1 = 10.
    this.paintSize = type === 'OmbrelWood' ? 0 : this.values.length + 2 * colours.length + 1
  }
}

const layouts = Object.fromEntries(OMBREL_TYPES.map((type) => [type, new Layout(type)])) as Record<
  OmbrelType,
  Layout
>
/**
 * Shared by all materials as a default, so nobody may change it.
 */
const EVEN = new Vector2(1, 1)
/**
 * A change for the type checker only. The fields themselves come from `Object.assign` in the
 * constructor.
 */
const Described = ViewerMaterial as unknown as abstract new () => ViewerMaterial & OmbrelFields

/** A surface with physical properties. Its fields are the rows of `OMBREL_PROPERTIES`: all surfaces' and its kind's. */
export class OmbrelMaterial extends Described {
  readonly shader = OmbrelShader
  readonly isOmbrelMaterial = true
  /** The package's texture for each map, if any. */
  mapList: Record<string, string | null> = {}

  constructor(readonly ombrelType: OmbrelType = 'OmbrelOpaque') {
    super()
    this.transparent = ombrelType === 'OmbrelTransparent'
    this.defines = { [ombrelType.toUpperCase()]: '' }
    Object.assign(this, startFields(ombrelType))
  }

  /**
   * `ombrelType` is set only after `super()` returns, so the base constructor can't use this
   * getter or `paintSize`.
   */
  override get mapNames(): readonly string[] {
    return layouts[this.ombrelType].mapNames
  }

  override get otherTextures(): number {
    return this.ombrelType === 'OmbrelWood' ? 4 : 0
  }

  override get paintSize(): number {
    return layouts[this.ombrelType].paintSize
  }

  /**
   * The order is that of the layout's values, with the opacity last, and whoever reads the array
   * must follow it. The caller provides `paintSize` floats from `at` on; a typed array silently
   * drops what lies beyond its end.
   */
  override writePaint(paints: Float32Array, at: number): void {
    const fields = this as unknown as Record<string, unknown>
    const { values } = layouts[this.ombrelType]
    let next = at
    for (let i = 0; i < values.length; i++) {
      const value = fields[values[i]]
      if (value instanceof Color) {
        paints[next++] = value.r
        paints[next++] = value.g
        paints[next++] = value.b
      } else {
        paints[next++] = value as number
      }
    }
    paints[next] = this.opacity
  }

  override refreshUniforms(uniforms: UniformSet): void {
    super.refreshUniforms(uniforms)
    const fields = this as unknown as Record<string, unknown>
    const { values, maps } = layouts[this.ombrelType]
    setUniform(uniforms, 'opacity', this.opacity)
    for (let i = 0; i < values.length; i++) setUniform(uniforms, values[i], fields[values[i]])
    for (let i = 0; i < maps.length; i++) {
      const names = maps[i]
      const texture = fields[names.map] as ReliefMap | null
      // Null is passed on as well, so that a removed map doesn't stay in the uniforms. How to read
      // it matters only when there is one.
      setUniform(uniforms, names.map, texture)
      if (!texture) continue
      setUniform(uniforms, names.matrix, texture.matrix)
      setUniform(uniforms, names.invert, texture.invert ?? false)
      setUniform(uniforms, names.scale, texture.bumpScale ?? EVEN)
      // Without a type, the texels count as heights.
      setUniform(uniforms, names.type, texture.bumpmapType ?? 0)
    }
    if (this.ombrelType === 'OmbrelWood') sendNoise(uniforms)
  }

  override clone(): this {
    // Taking the constructor from the instance keeps a subclass. The kind goes in first, because
    // the set of fields depends on it; `copy` then carries over the state.
    const Same = this.constructor as new (type: OmbrelType) => this
    return new Same(this.ombrelType).copy(this)
  }
}

function sendNoise(uniforms: UniformSet): void {
  const noise = woodNoise()
  for (const name in noise) setUniform(uniforms, name, noise[name as keyof typeof noise])
}

export function createOmbrelMaterial(type?: OmbrelType): OmbrelMaterial {
  return new OmbrelMaterial(type)
}

export function cloneOmbrelMaterial(material: OmbrelMaterial): OmbrelMaterial {
  return material.clone()
}
