import { Color } from '../foundation/three'
import type { MaterialDefinition } from '../shared/modelPackage'

/** A material or a texture as a model package describes it. Of all lists only the first entry counts. */
export interface MaterialAsset {
  /** Its kind: "SimplePhong" and others for materials, "UnifiedBitmap" or "BumpMap" for textures. */
  definition?: string
  /** For simple materials that stand for a library material: the kind of that one. */
  nuvexType?: string
  transparent?: boolean
  categories?: string[]
  /** Keys of texture assets, by what they are for. */
  textures?: Record<string, { connections?: string[] }>
  properties?: MaterialPropertySet
}

export interface MaterialPropertySet {
  /** From 0 to 1, as a screen shows them. */
  colors?: Record<string, ValueRecord<{ r?: number; g?: number; b?: number }>>
  scalars?: Record<string, ValueRecord<number>>
  /** Simple materials hold plain values here. */
  booleans?: Record<string, boolean | ValueRecord<boolean>>
  integers?: Record<string, ValueRecord<number>>
  /** The number of the choice. */
  choicelists?: Record<string, ValueRecord<number>>
  /** Properties that only a texture can give. */
  textures?: Record<string, ValueRecord<never>>
  uris?: Record<string, ValueRecord<string>>
}

export type ValueBlock = keyof MaterialPropertySet

export interface ValueRecord<Value> {
  values?: Value[]
  units?: string | number
  connections?: string[]
}

export interface MaterialDecal {
  /** Channel of texture coordinates, from 0. */
  uv?: number
  material: MaterialDefinition
}

/** The asset that the definition as a whole stands for. */
export function mainAsset(definition: MaterialDefinition | undefined): MaterialAsset | undefined {
  return findAsset(definition, definition?.userassets?.[0])
}

export function findAsset(
  definition: MaterialDefinition | undefined,
  key: string | undefined,
): MaterialAsset | undefined {
  const assets = definition?.materials
  return assets && key !== undefined && Object.hasOwn(assets, key)
    ? (assets[key] as MaterialAsset)
    : undefined
}

/** Of a physical material or its textures. */
export function valueRecord(
  properties: MaterialPropertySet | undefined,
  block: ValueBlock,
  name: string,
): ValueRecord<unknown> | undefined {
  const record = properties?.[block]?.[name]
  return typeof record === 'object' ? record : undefined
}

export function parseMaterialScalar<Default>(
  properties: MaterialPropertySet | undefined,
  name: string,
  byDefault: Default,
): number | Default {
  return properties?.scalars?.[name]?.values?.[0] ?? byDefault
}

/** Of a simple material or its textures. */
export function parseMaterialBoolean<Default>(
  properties: MaterialPropertySet | undefined,
  name: string,
  byDefault: Default,
): boolean | Default {
  const value = properties?.booleans?.[name]
  return typeof value === 'boolean' ? value : byDefault
}

/** Black when it is not given, red when it can't be read. */
export function parseMaterialColor(properties: MaterialPropertySet | undefined, name: string): Color {
  const colors = properties?.colors
  if (colors && !colors[name]) return new Color(0, 0, 0)
  const { r, g, b } = colors?.[name].values?.[0] ?? {}
  return r === undefined || g === undefined || b === undefined ? new Color(1, 0, 0) : new Color(r, g, b)
}

/** Names the picture of a texture asset. */
export function imageUri(texture: MaterialAsset | undefined): string | undefined {
  return texture?.properties?.uris?.unifiedbitmap_Bitmap?.values?.[0]
}
