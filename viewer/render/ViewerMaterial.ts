import {
  Color,
  type ColorRepresentation,
  Material,
  type Texture,
  type Vector2,
  type Vector4,
} from '../foundation/three'
import type { SceneMaterial } from '../scene/SceneMaterial'
import { cloneValue, type Defines, type ShaderRecord, setUniform, type UniformSet } from './ShaderRecord'
import { pixelShift } from './samples'

/** A surface that is drawn over another one of the same geometry. */
interface Decal {
  /** Channel of texture coordinates, from 0. */
  uv: number
  material: ViewerMaterial
}

/** A texture with the way a material reads it. */
export interface MaterialMap extends Texture {
  /** Does not repeat in that direction. */
  clampS?: boolean
  clampT?: boolean
  /** 1 minus the texel counts. */
  invert?: boolean
}

/** First values of a material's fields. */
export type MaterialValues<Of> = {
  [Field in keyof Of]?: Of[Field] extends Color ? ColorRepresentation : Of[Field]
}

const LIBRARY_FIELDS = new Set([...Object.keys(new Material()), '_listeners'])

/**
 * What the renderer draws with. After a change of maps, flags or defines set `needsUpdate`; colours, numbers,
 * uniforms and cut planes are read for every picture.
 */
export abstract class ViewerMaterial extends Material implements SceneMaterial {
  vktMatId?: string
  /** Lit, exposed and tone-mapped as the renderer's `lighting` says. */
  takesLighting = false
  /** World space; what lies on the positive side of one is cut away. One list serves many materials. */
  cutplanes: Vector4[] | null = null
  /** Outputs wanted beside the colour, where the shader has them. */
  mrtNormals = false
  mrtIdBuffer = false
  override defines: Defines = {}
  decals: Decal[] | null = null
  /** Drops what lies outside a clamped map, where others show the map's edge. */
  isDecal = false
  /** Draws the edges of the triangles. */
  wireframe = false
  /** Draws lines over the surface: their slope, and their distance in pixels. */
  hatchParams: Vector2 | null = null
  hatchTintColor = new Color(1, 1, 1)
  hatchTintIntensity = 1

  /** As the material that overrides others, takes its place for objects that no plane cuts. */
  _noCutplanesMaterial?: ViewerMaterial
  /** The same for objects that show both sides of their faces. Solids that are inside out are ordinary among these. */
  twoSided?: ViewerMaterial

  abstract readonly shader: ShaderRecord
  /** Values of its own; other materials fill those that their shader shares. */
  readonly uniforms?: UniformSet

  /** Its fields that hold textures over the surface. What the shader can do without comes last. */
  get mapNames(): readonly string[] {
    return []
  }

  /** Other textures that its shader reads, without those of light and ids. */
  get otherTextures(): number {
    return 0
  }

  /**
   * How many numbers tell all about its look, as long as it has no textures. Materials that differ in these alone are
   * drawn together. 0: it is drawn by itself.
   */
  get paintSize(): number {
    return 0
  }

  /** In the order in which its shader takes them. */
  writePaint(_paints: Float32Array, _at: number): void {}

  /** Brings the shader's uniforms up to date, before they are sent. */
  refreshUniforms(uniforms: UniformSet): void {
    setUniform(uniforms, 'cutplanes', this.cutplanes)
    if (!this.hatchParams) return
    setUniform(uniforms, 'hatchParams', this.hatchParams)
    setUniform(uniforms, 'hatchShift', pixelShift)
    setUniform(uniforms, 'hatchTintColor', this.hatchTintColor)
    setUniform(uniforms, 'hatchTintIntensity', this.hatchTintIntensity)
  }

  /** Takes over every field, also those that higher floors add. Textures and lists stay shared. */
  override copy(source: this): this {
    super.copy(source)
    for (const [name, value] of Object.entries(source)) {
      if (LIBRARY_FIELDS.has(name)) continue
      Object.assign(this, { [name]: Array.isArray(value) ? value : cloneValue(value) })
    }
    this.defines = { ...source.defines }
    return this
  }
}

/** The texture in one of its `mapNames`. */
export function mapOf(material: ViewerMaterial, name: string): MaterialMap | null {
  return (material as unknown as Record<string, MaterialMap | null>)[name]
}
