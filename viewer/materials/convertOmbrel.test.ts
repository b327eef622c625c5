/*
 * Checks what a physical description turns into, from single properties up to whole packages.
 * Small definitions built by the helpers go through MaterialConverter, and tables of cases compare
 * the resulting fields or the place of a texture with numbers worked out by hand. The last test
 * goes through a material manager instead, where the physical and the simple description of the
 * same material meet.
 */
import { expect, it, test, vi } from 'vitest'
import { materialManager, packageOf, simpleMaterial } from '../../test/fixtures/materialManager'
import { Color, DoubleSide, Texture, Vector3, Vector4 } from '../foundation/three'
import type { ReliefMap } from '../render/ombrel/OmbrelMaterial'
import type { OmbrelType } from '../render/ombrel/ombrelProperties'
import type { MaterialDefinition } from '../shared/modelPackage'
import { MaterialConverter } from './MaterialConverter'
import type { MaterialAsset, MaterialPropertySet } from './materialDefinition'
import type { PackageOmbrelMaterial } from './PackageMaterial'

/**
 * The value stands in a list because that is how packages store it; the converter reads the first
 * entry. A length also needs its unit, by name or by code.
 */
const number = (value: number, units?: string | number) => ({ values: [value], units })
const flag = (value: boolean) => ({ values: [value] })

/**
 * Textures lie in the same table as the main asset, so a connection can name them by their key.
 */
function physical(
  definition: OmbrelType,
  properties?: MaterialPropertySet,
  textures = {},
): MaterialDefinition {
  return { userassets: ['main'], materials: { main: { definition, properties }, ...textures } }
}

// Each case gives a type, its properties and the fields expected. The wood profile [2, 0.5, 4,
// 0.25, 9] is read in pairs: 2 and 4 become the frequencies 1/2 and 1/4, 0.5 and 0.25 are the
// weights, the odd 9 is dropped and free bands hold 1. Ten values would be five bands, but four is
// the limit. A thickness of -1 is not positive, so the start value 0.75 takes its place, as 2 does
// for the missing transparent_ior.
it.each<[string, OmbrelType, MaterialPropertySet, Record<string, unknown>]>([
  [
    'colours become linear',
    'OmbrelMetal',
    { colors: { metal_f0: { values: [{ r: 0.04, g: 0.5, b: 1 }] } } },
    { metal_f0: [0.04 / 12.92, 0.21404, 1], surface_albedo: [0, 0, 0], transparent: false },
  ],
  ['without a block of colours they are red', 'OmbrelMetal', {}, { metal_f0: [1, 0, 0] }],
  [
    'what is missing is 0, unless that means nothing',
    'OmbrelTransparent',
    { scalars: { surface_roughness: number(0.3) } },
    { surface_roughness: 0.3, surface_rotation: 0, transparent_ior: 2, transparent: true },
  ],
  [
    'a profile has its bands, at most four',
    'OmbrelWood',
    {
      booleans: { wood_fiber_cosine_enable: flag(true), wood_use_pores: flag(true) },
      scalars: {
        wood_fiber_cosine_prof: { values: [2, 0.5, 4, 0.25, 9] },
        wood_growth_perlin_prof: { values: [1, 1, 1, 1, 1, 1, 1, 1, 1, 1] },
        wood_ring_thickness: number(-1),
      },
      integers: { wood_ray_num_slices: number(12) },
      choicelists: { wood_pore_type: number(2) },
    },
    {
      wood_fiber_cosine_enable: 1,
      wood_fiber_cosine_bands: 2,
      wood_fiber_cosine_frequencies: [0.5, 0.25, 1, 1],
      wood_fiber_cosine_weights: [0.5, 0.25, 1, 1],
      wood_growth_perlin_enable: 0,
      wood_growth_perlin_bands: 4,
      wood_ring_thickness: 0.75,
      wood_use_pores: 1,
      wood_use_rays: 0,
      wood_ray_num_slices: 12,
      wood_pore_type: 2,
    },
  ],
])('%s', (_, type, properties, expected) => {
  const material = MaterialConverter.convertMaterial(physical(type, properties), true)
  for (const [name, wanted] of Object.entries(expected)) {
    const value = (material as unknown as Record<string, unknown>)[name]
    // Colours and vectors are spread into lists and a plain value becomes a list of one, so a
    // single loop compares them all.
    const numbers = value instanceof Color || value instanceof Vector4 ? value.toArray() : [value]
    for (const [i, each] of [wanted].flat().entries()) {
      // Numbers may differ by less than 0.00005, since expected ones such as 0.21404 are rounded.
      // Flags must match exactly.
      if (typeof each === 'number') expect(numbers[i], name).toBeCloseTo(each, 4)
      else expect(numbers[i], name).toBe(each)
    }
  }
})

// Four connections, of which two lead to a picture: 'none' names no asset, and 'empty' names one
// without an address.
test('a material names the pictures that are there', () => {
  const connected = (key: string) => ({ connections: [key] })
  const properties = {
    colors: { opaque_albedo: connected('a') },
    scalars: { opaque_f0: connected('none'), surface_roughness: connected('empty') },
    textures: { surface_normal: connected('b') },
  }
  // The name has to fit the definition of the texture, because a BumpMap keeps its picture under
  // another name than a bitmap does.
  const uri = (name: string) => ({ uris: { [name]: { values: ['a.jpg'] } } })
  const definition = physical('OmbrelOpaque', properties, {
    a: { definition: 'UnifiedBitmap', properties: uri('unifiedbitmap_Bitmap') },
    b: { definition: 'BumpMap', properties: uri('bumpmap_Bitmap') },
    empty: { definition: 'UnifiedBitmap' },
  })
  const material = MaterialConverter.convertMaterial(definition, true) as PackageOmbrelMaterial
  // The order is that of the property table of the type, not that of the description above.
  expect([...material.textureMaps.keys()]).toEqual(['surface_normal_map', 'opaque_albedo_map'])
  // The key is noted even where no picture can be loaded for it; null means that nothing is
  // connected.
  expect(material.mapList).toMatchObject({ surface_roughness_map: 'empty', surface_cutout_map: null })
  expect(material.defines).toEqual({ OMBRELOPAQUE: '' })
})

// Each case says where the point (0.25, 0.5) ends up. In the second, 50 cm in a scene of metres
// fit twice into a unit, times a scale of 3, and the offset of one inch adds 0.0254; the height of
// 0 counts as 1, so y is 0.5 + 0.5. In the third, a size of 2 m halves the scale of 9 to 4.5, a
// quarter turn swaps the axes, and a depth of 10 mm becomes 0.01 / 2 = 0.005.
it.each<[string, MaterialAsset, Partial<ReliefMap>, number[]]>([
  [
    'turned by a degree, once, where nothing else is said',
    {},
    { clampS: true, clampT: true, invert: false },
    [0.25 * Math.cos(Math.PI / 180) - 0.5 * Math.sin(Math.PI / 180), 0.50428],
  ],
  [
    'in the size and place that it has in the world',
    {
      properties: {
        scalars: {
          texture_RealWorldScaleX: number(50, 'cm'),
          texture_RealWorldScaleY: number(0, 'm'),
          texture_RealWorldOffsetX: number(1, 8214),
          texture_UScale: number(3),
          texture_VOffset: number(0.5),
          texture_WAngle: number(0),
        },
        booleans: { texture_URepeat: flag(true), unifiedbitmap_Invert: flag(true) },
      },
    },
    { clampS: false, clampT: true, invert: true },
    [0.25 * 2 * 3 + 0.0254, 1],
  ],
  [
    'as heights',
    {
      definition: 'BumpMap',
      properties: {
        scalars: {
          texture_RealWorldScale: number(2, 'm'),
          texture_UScale: number(9),
          bumpmap_Depth: number(10, 'mm'),
          texture_WAngle: number(90),
        },
      },
    },
    { bumpmapType: 0, bumpScale: expect.objectContaining({ x: 0.005, y: 0.005 }) },
    [-0.5 * 4.5, 0.25 / 2],
  ],
  [
    'as normals',
    {
      definition: 'BumpMap',
      properties: {
        scalars: { bumpmap_NormalScale: number(0.5), texture_WAngle: number(0) },
        choicelists: { bumpmap_Type: number(1) },
      },
    },
    { bumpmapType: 1, bumpScale: expect.objectContaining({ x: 0.5, y: 0.5 }) },
    [0.25, 0.5],
  ],
])('a texture lies on a physical material %s', (_, asset, settings, place) => {
  // An unknown or absent unit is only reported on the console, so the silence is checked as well.
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const texture = new Texture()
  MaterialConverter.convertTexture(asset, texture, 'm', true)
  expect(warn).not.toHaveBeenCalled()
  expect(texture).toMatchObject(settings)
  // The third coordinate must be 1, or the offsets in the last column of the matrix would not
  // count.
  const { x, y } = new Vector3(0.25, 0.5, 1).applyMatrix3(texture.matrix)
  expect([x, y]).toEqual(place.map((value) => expect.closeTo(value, 4)))
})

test('a package is drawn by its physical description, where it has one and that is wanted', () => {
  const { manager } = materialManager()
  const sheet = {
    booleans: { generic_backface_cull: false },
    colors: { generic_diffuse: { values: [{ r: 0, g: 1, b: 0 }] } },
  }
  // Steel has both descriptions, stone only the simple one.
  const simple = { steel: simpleMaterial({ properties: sheet }), stone: simpleMaterial() }
  const nuvexMaterials = { materials: { steel: physical('OmbrelMetal') } }
  // Makes a new package each time and sets the switch before converting, so the second call owes
  // nothing to the materials of the first.
  const kinds = (renderOmbrel: boolean) => {
    const data = packageOf(simple, { nuvexMaterials })
    manager.setRenderOmbrel(renderOmbrel)
    expect(manager.convertMaterials(data)).toBe(2)
    return ['steel', 'stone'].map((id) => manager.findMaterial(data, id) as PackageOmbrelMaterial)
  }
  const [steel, stone] = kinds(true)
  expect([steel.ombrelType, stone.ombrelType]).toEqual(['OmbrelMetal', undefined])
  // Neither is in the physical description: both come from the simple one, whose culling is off
  // and whose diffuse colour is green.
  expect([steel.side, steel.lineColor?.getHex()]).toEqual([DoubleSide, 0x00ff00])
  manager.togglePolygonOffset(true)
  // The offset has to reach both kinds of material.
  expect([steel, stone].map(({ polygonOffsetFactor }) => polygonOffsetFactor)).toEqual([1, 1])
  expect(kinds(false).map(({ ombrelType }) => ombrelType)).toEqual([undefined, undefined])
})
