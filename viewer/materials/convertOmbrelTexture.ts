/*
 * Places the texture of a physical material by its size in the world and sets how its relief is
 * read. Lengths are first brought from their own unit to that of the scene, then turned into
 * repeats and offsets for placeTexture. Bitmaps end there with their inversion, while bump maps
 * also get a type and a scale.
 */
import { Vector2 } from '../foundation/three'
import type { ReliefMap } from '../render/ombrel/OmbrelMaterial'
import { placeTexture, repeatTexture } from './convertSimpleTexture'
import {
  type MaterialAsset,
  type MaterialPropertySet,
  parseMaterialScalar,
  valueRecord,
} from './materialDefinition'

/** By name, abbreviation and numeric code. */
const UnitPerMeter = new Map<string, number>(
  [
    ['MilliMeter', 'mm', 8206, 1000] as const,
    ['DeciMeter', 'dm', 8204, 10] as const,
    ['CentiMeter', 'cm', 8205, 100] as const,
    ['Meter', 'm', 8193, 1] as const,
    ['KiloMeter', 'km', 8201, 0.001] as const,
    ['Inch', 'in', 8214, 39.37008] as const,
    ['Foot', 'ft', 8215, 3.28084] as const,
    ['Mile', 'mi', 8225, 0.00062137] as const,
    ['Yard', 'yard', 8221, 1.09361] as const,
  ].flatMap(([name, short, code, count]) =>
    [name, short, String(code)].map((unit) => [unit, count] as const),
  ),
)

/** Says how a texture of a physical material lies on the surface. Lengths become those of the scene. */
export function convertOmbrelTexture(
  { definition, properties }: MaterialAsset,
  texture: ReliefMap,
  sceneUnit?: string,
): void {
  const scalar = (name: string, byDefault: number) => parseMaterialScalar(properties, name, byDefault)
  const length = (name: string, byDefault: number) => lengthOf(properties, name, byDefault, sceneUnit)
  const flag = (name: string) => valueRecord(properties, 'booleans', name)?.values?.[0] === true

  // Without a flag the picture is clamped, whereas simple materials repeat by default.
  repeatTexture(texture, flag('texture_URepeat'), flag('texture_VRepeat'))
  // One scale for both axes goes before the separate ones for X and Y.
  const hasOneScale = properties?.scalars?.texture_RealWorldScale?.values?.[0] !== undefined
  const [perWidth, perHeight] = ['X', 'Y'].map((axis) => {
    const size = length(`texture_RealWorldScale${hasOneScale ? '' : axis}`, 1)
    // A size of 0 would give infinitely many repeats, so it counts as one per unit. A size of 0.5
    // gives 2.
    return size === 0 ? 1 : 1 / size
  })
  // An offset is the sum of a length and a plain number. The angle is in degrees here, and a
  // missing one counts as 1.
  placeTexture(texture, {
    u: perWidth * scalar('texture_UScale', 1),
    v: perHeight * scalar('texture_VScale', 1),
    x: length('texture_RealWorldOffsetX', 0) + scalar('texture_UOffset', 0),
    y: length('texture_RealWorldOffsetY', 0) + scalar('texture_VOffset', 0),
    radians: (scalar('texture_WAngle', 1) * Math.PI) / 180,
  })

  if (definition !== 'BumpMap') {
    texture.invert = flag('unifiedbitmap_Invert')
    return
  }
  texture.bumpmapType = Number(valueRecord(properties, 'choicelists', 'bumpmap_Type')?.values?.[0] ?? 0)
  const depth = length('bumpmap_Depth', 0)
  // Heights are measured against the size of the picture: 10 mm on a picture 2 m wide give 0.01 /
  // 2 = 0.005. Normals have no depth and take a plain factor for both axes.
  texture.bumpScale =
    texture.bumpmapType === 0
      ? new Vector2(perWidth * depth, perHeight * depth)
      : new Vector2().setScalar(scalar('bumpmap_NormalScale', 1))
}

/**
 * 50 cm in a scene of metres are 50 * 1 / 100 = 0.5. The default is returned as it is, so it must
 * already be in the unit of the scene.
 */
function lengthOf(
  properties: MaterialPropertySet | undefined,
  name: string,
  byDefault: number,
  sceneUnit: string | undefined,
): number {
  const record = properties?.scalars?.[name]
  const value = record?.values?.[0]
  return value === undefined ? byDefault : (value * perMeter(sceneUnit)) / perMeter(record?.units)
}

/**
 * Codes may come as numbers or as text, hence the conversion. An unknown or absent unit is
 * reported and counts as a metre.
 */
function perMeter(unit: string | number | undefined): number {
  const count = UnitPerMeter.get(String(unit))
  if (count === undefined) console.warn(`Unsupported unit: ${unit}`)
  return count ?? 1
}
