/*
 * Turns a physical description into a material whose fields bear the names of the properties. The
 * property table of the type leads the way: for each row the value is read and, where the row can
 * have a picture, the connected texture is looked up. No picture is fetched here; the material
 * only lists in textureMaps what it waits for, which the texture cache reads later.
 */
import { Color } from '../foundation/three'
import { bandsOf } from '../render/ombrel/ombrelFields'
import {
  hasMap,
  type NamedProperty,
  type OmbrelType,
  type Property,
  propertiesOf,
} from '../render/ombrel/ombrelProperties'
import type { MaterialDefinition } from '../shared/modelPackage'
import {
  findAsset,
  type MaterialAsset,
  type MaterialPropertySet,
  parseMaterialColor,
  type ValueBlock,
  valueRecord,
} from './materialDefinition'
import { PackageOmbrelMaterial } from './PackageMaterial'

/** Where a package keeps properties of each type. */
const BLOCKS: Record<Property['type'], ValueBlock> = {
  colour: 'colors',
  scalar: 'scalars',
  flag: 'booleans',
  integer: 'integers',
  choice: 'choicelists',
  profile: 'scalars',
  mask: 'textures',
  normal: 'textures',
}

/**
 * The kind is taken as it stands, so callers must make sure beforehand that it is a physical one.
 */
export function convertOmbrel(
  definition: MaterialDefinition,
  { definition: kind, properties }: MaterialAsset,
): PackageOmbrelMaterial {
  const material = new PackageOmbrelMaterial(kind as OmbrelType)
  material.nuvexMat = definition
  for (const row of propertiesOf(material.ombrelType)) {
    Object.assign(material, fieldsOf(properties, row))
    if (!hasMap(row)) continue
    const mapName = `${row.name}_map`
    const key = valueRecord(properties, BLOCKS[row.type], row.name)?.connections?.[0]
    // Kept even if the texture turns out to have no picture, unlike the entry in textureMaps.
    material.mapList[mapName] = key ?? null
    const textureObj = findAsset(definition, key)
    const uri = pictureOf(textureObj)
    if (textureObj && uri) {
      material.textureMaps.set(mapName, { mapName, uri, textureObj, isOmbrel: true })
    }
  }
  return material
}

/** The fields that a property gives. */
function fieldsOf(properties: MaterialPropertySet | undefined, row: NamedProperty): object {
  const { name, type, start, positive } = row
  // A row without a start value has no field of its own, only a picture perhaps.
  if (start === undefined) return {}
  if (type === 'colour') return { [name]: SRGBToLinear(parseMaterialColor(properties, name)) }
  if (type === 'profile') {
    const pairs = valueRecord(properties, 'scalars', `${name}_prof`)?.values
    const isOn = valueRecord(properties, 'booleans', `${name}_enable`)?.values?.[0]
    return {
      ...bandsOf(name, Array.isArray(pairs) ? (pairs as number[]) : []),
      [`${name}_enable`]: Number(isOn ?? 0),
    }
  }
  // Flags pass through here too and become 1 or 0.
  const value = Number(valueRecord(properties, BLOCKS[type], name)?.values?.[0] ?? 0)
  // Written as a negation so that NaN falls back to the start value as well as 0 and negative
  // numbers.
  return { [name]: positive && !(value > 0) ? start : value }
}

function pictureOf(texture: MaterialAsset | undefined): string | undefined {
  const uri = texture?.definition === 'BumpMap' ? 'bumpmap_Bitmap' : 'unifiedbitmap_Bitmap'
  return texture?.properties?.uris?.[uri]?.values?.[0]
}

/**
 * The sRGB curve: 0.5 becomes about 0.214, and values up to 0.04045 are just divided by 12.92.
 * Gives a new colour and leaves the old one alone.
 */
function SRGBToLinear({ r, g, b }: Color): Color {
  const [red, green, blue] = [r, g, b].map((c) => (c <= 0.04045 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4))
  return new Color(red, green, blue)
}
