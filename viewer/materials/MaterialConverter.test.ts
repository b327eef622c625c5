/*
 * Material definitions are turned into materials and checked field by field. The first group calls
 * the converter alone and sees the values as they are read; the second goes through the manager,
 * which also adapts them to the shading, so the same input can end in other numbers there. The
 * last table checks how a texture's settings become flags and a matrix. The small builders below
 * write the nested form of a definition, and `expectFields` compares the results.
 */
import { describe, expect, it } from 'vitest'
import { materialManager, packageOf, simpleMaterial } from '../../test/fixtures/materialManager'
import { MATERIALS } from '../../tools/buildings/materials'
import { materialsDocument } from '../../tools/modelFiles/materials'
import { Color, DoubleSide, Texture, Vector3 } from '../foundation/three'
import type { PhongMaterial } from '../render/PhongMaterial'
import type { MaterialMap } from '../render/ViewerMaterial'
import type { MaterialDefinition, MaterialsDocument } from '../shared/modelPackage'
import { MaterialConverter } from './MaterialConverter'
import type { MaterialPropertySet } from './materialDefinition'
import type { PackagePhongMaterial } from './PackageMaterial'

/**
 * Green and blue follow red unless they are given, so `color(0.5)` is a middle grey.
 */
const color = (r: number, g = r, b = r) => ({ values: [{ r, g, b }] })
const scalar = (value: number) => ({ values: [value] })
const WHITE = color(1)
const BLACK = { generic_ambient: color(0), generic_diffuse: color(0), generic_specular: color(0) }

// The expected numbers show the fallbacks. Black without a highlight is lifted to 0.4, picture or
// not, while a missing or empty colour becomes red. Transparency is turned round, so 0.25 gives an
// opacity of 0.75. A relief of 0.5 is kept, but 5 ends at 0.03, just like one without a value.
describe('materials of a package', () => {
  it.each<[string, MaterialPropertySet, Record<string, string>, Record<string, unknown>]>([
    ['all black', { colors: BLACK }, {}, { color: 0.4, specular: 0 }],
    ['all black with a picture', { colors: BLACK }, { generic_diffuse: 'a.jpg' }, { color: 0.4 }],
    [
      'black with a highlight and a picture',
      { colors: { ...BLACK, generic_specular: WHITE } },
      { generic_diffuse: 'a.jpg' },
      { color: 1, specular: 1 },
    ],
    ['without colours', {}, {}, { color: [1, 0, 0], emissive: [1, 0, 0], shininess: 30, opacity: 1 }],
    ['with a damaged colour', { colors: { generic_diffuse: { values: [] } } }, {}, { color: [1, 0, 0] }],
    [
      'with numbers',
      {
        colors: { generic_diffuse: color(0.2, 0.4, 0.6) },
        scalars: {
          generic_glossiness: scalar(80),
          generic_transparency: scalar(0.25),
          generic_reflectivity_at_0deg: scalar(0.1),
        },
        booleans: { generic_is_metal: true, generic_backface_cull: false },
      },
      {},
      {
        color: [0.2, 0.4, 0.6],
        shininess: 80,
        opacity: 0.75,
        reflectivity: 0.1,
        metal: true,
        side: DoubleSide,
      },
    ],
    ['with a shallow relief', { scalars: { generic_bump_amount: scalar(0.5) } }, {}, { bumpScale: 0.5 }],
    ['with a deep relief', { scalars: { generic_bump_amount: scalar(5) } }, {}, { bumpScale: 0.03 }],
    [
      'with a relief of no depth',
      { scalars: { generic_bump_amount: { values: [] } } },
      {},
      { bumpScale: 0.03 },
    ],
    ['with an empty number', { scalars: { generic_glossiness: { values: [] } } }, {}, { shininess: 30 }],
    ['with a picture of its holes', {}, { generic_alpha: 'a.jpg' }, { transparent: true }],
  ])('%s', (_, properties, pictures, expected) => {
    const material = MaterialConverter.convertMaterial(simpleMaterial({ properties }, pictures), false)
    expectFields(material as PackagePhongMaterial, expected)
  })

  it('name the pictures that they wait for', () => {
    const pictures = {
      generic_diffuse: 'd.jpg',
      generic_bump: 'b.jpg',
      generic_alpha: 'a.jpg',
      reflection: 'r.jpg',
    }
    // Only the flag differs between the two calls. It moves `b.jpg` from `bumpMap` to `normalMap`,
    // and the order of the slots stays. The `reflection` picture is in neither list.
    const slotsOf = (isNormal: boolean) => {
      const properties = { booleans: { generic_bump_is_normal: isNormal } }
      const definition = simpleMaterial({ properties }, pictures)
      const refs = MaterialConverter.convertMaterial(definition, false).textureMaps
      return [...refs].map(([name, { uri }]) => `${name} ${uri}`)
    }
    expect(slotsOf(false)).toEqual(['map d.jpg', 'bumpMap b.jpg', 'alphaMap a.jpg'])
    expect(slotsOf(true)).toEqual(['map d.jpg', 'normalMap b.jpg', 'alphaMap a.jpg'])
  })

  // The name `constructor` is chosen because every plain object inherits a property of that name:
  // a lookup that doesn't check for own entries would find a function instead of nothing.
  it.each<[string, MaterialDefinition]>([
    ['of an unknown kind', simpleMaterial({ definition: 'OmbrelStone' })],
    ['that is empty', {}],
    ['that names what is not there', { userassets: ['constructor'], materials: {} }],
  ])('a definition %s gives plain grey', (_, definition) => {
    expect(MaterialConverter.isOmbrelMaterial(definition)).toBe(false)
    const material = MaterialConverter.convertMaterial(definition, false) as PackagePhongMaterial
    expect([material.color.getHex(), material.specular.getHex()]).toEqual([0x777777, 0x333333])
  })
})

describe('how materials are adapted to the shading', () => {
  // The scalars of `more` are spread last, so glass can add its transparency beside the
  // reflectivity. Colours in `more` would be lost, since `colors` is set after it.
  const surface = (diffuse: number, specular: number, reflectivity = 0, more: MaterialPropertySet = {}) => ({
    ...more,
    colors: { generic_diffuse: color(diffuse), generic_specular: color(specular) },
    scalars: { generic_reflectivity_at_0deg: scalar(reflectivity), ...more.scalars },
  })

  // A metal keeps a tenth of its diffuse colour, so 0.6 becomes 0.06. Where it is a metal only
  // because it mirrors much, its highlight takes the diffuse 0.6 and not the given 0.2. Glass
  // multiplies its highlight by the reflectivity: 0.9 × 0.2 = 0.18. The other library material has
  // the root of its reflectivity: 0.04 gives 0.2.
  it.each<[string, MaterialDefinition, Record<string, unknown>]>([
    [
      'plain white is a metal',
      simpleMaterial({ properties: surface(1, 1) }),
      { metal: true, reflectivity: 0.7, color: 0.1, specular: 1 },
    ],
    [
      'white under a picture is none',
      simpleMaterial({ properties: surface(1, 1) }, { generic_diffuse: 'a.JPG' }),
      { metal: false, reflectivity: 0.07, color: 1, specular: 0.07, alphaTest: 0 },
    ],
    [
      'what mirrors much is a metal',
      simpleMaterial({ properties: surface(0.6, 0.2, 0.5) }),
      { metal: true, reflectivity: 0.5, color: 0.06, specular: 0.6 },
    ],
    [
      'glass',
      simpleMaterial({
        transparent: true,
        properties: surface(0.5, 0.9, 0.2, { scalars: { generic_transparency: scalar(0.5) } }),
      }),
      { metal: false, reflectivity: 1, specular: 0.18, alphaTest: 0.01 },
    ],
    [
      'a metal mirrors as much as it shines',
      simpleMaterial({ properties: surface(0.5, 0.6, 1, { booleans: { generic_is_metal: true } }) }),
      { metal: true, reflectivity: 0.6, color: 0.05, specular: 0.6 },
    ],
    [
      'metallic paint',
      simpleMaterial({
        nuvexType: 'OmbrelLayered',
        categories: ['Metallic Paint'],
        properties: surface(0.3, 0.9),
      }),
      { clearcoat: true, reflectivity: Math.sqrt(0.06), specular: 0.3 },
    ],
    [
      'another library material',
      simpleMaterial({ nuvexType: 'OmbrelOpaque', properties: surface(0.3, 0.9, 0.04) }),
      { clearcoat: false, reflectivity: 0.2, specular: 0.2 },
    ],
    [
      'a picture that may have holes',
      simpleMaterial({ properties: surface(0.3, 0.9) }, { generic_diffuse: 'LEAF.PNG' }),
      { alphaTest: 0.01, shininess: 7.5 },
    ],
  ])('%s', (_, definition, expected) => {
    const { manager } = materialManager()
    const data = packageOf({ 0: definition })
    // The answer is the number of materials converted, here the single one under id 0. The
    // conversion has to come before the lookup by that id.
    expect(manager.convertMaterials(data)).toBe(1)
    expectFields(manager.findMaterial(data, '0') as PhongMaterial, expected)
  })

  it('the sample buildings come out as what they are made of', () => {
    const { manager } = materialManager()
    const names = Object.keys(MATERIALS)
    const { materials } = materialsDocument(Object.values(MATERIALS)) as MaterialsDocument
    const data = packageOf(materials)
    expect(manager.convertMaterials(data)).toBe(names.length)

    // Names and definitions come from the same object, and `Object.keys` and `Object.values` run
    // in the same order, so the index of a name serves as the id of its material.
    const found = (name: string) => manager.findMaterial(data, String(names.indexOf(name))) as PhongMaterial
    expectFields(found('plaster'), { color: [0.93, 0.91, 0.86], metal: false, transparent: false })
    expectFields(found('glass'), { opacity: 0.3, transparent: true, reflectivity: 1 })
    expectFields(found('steel'), { metal: true, color: [0.08, 0.081, 0.082] })
  })
})

// The turned case can be followed by hand. A quarter turn takes (0.25, 0.5) to (-0.5, 0.25), the
// scales 2 and 4 make that (-1, 1), and the offset of 0.1 gives (-0.9, 1). Another order of these
// steps would end elsewhere.
it.each<[string, MaterialPropertySet, Partial<MaterialMap>, number[]]>([
  ['as it is', {}, { clampS: false, clampT: false, invert: false }, [0.25, 0.5]],
  [
    'smaller, moved and turned',
    {
      scalars: {
        texture_UScale: scalar(2),
        texture_VScale: scalar(4),
        texture_UOffset: scalar(0.1),
        texture_WAngle: scalar(Math.PI / 2),
      },
    },
    {},
    [0.1 - 2 * 0.5, 4 * 0.25],
  ],
  [
    'once and inverted',
    { booleans: { texture_URepeat: false, unifiedbitmap_Invert: true } },
    { clampS: true, clampT: false, invert: true },
    [0.25, 0.5],
  ],
])('a texture lies on the surface %s', (_, properties, flags, place) => {
  const texture = new Texture()
  // The settings are written onto the texture that is passed in, so the same object is examined
  // afterwards.
  MaterialConverter.convertTexture({ properties }, texture)
  // An empty `flags` matches anything, so the turned case checks the place alone.
  expect(texture).toMatchObject(flags)
  // The third coordinate has to be 1, or the offset in the matrix would have no effect.
  const { x, y } = new Vector3(0.25, 0.5, 1).applyMatrix3(texture.matrix)
  expect(x).toBeCloseTo(place[0])
  expect(y).toBeCloseTo(place[1])
})

/** Colours are given by their channels, greys by one number. */
function expectFields(material: PhongMaterial, expected: Record<string, unknown>): void {
  for (const [name, wanted] of Object.entries(expected)) {
    const value = (material as unknown as Record<string, unknown>)[name]
    // Anything that isn't a colour is treated as having one channel, so numbers and flags pass
    // through the same loop.
    const channels = value instanceof Color ? value.toArray() : [value]
    const each = [wanted].flat()
    channels.forEach((channel, i) => {
      // The remainder repeats a single number for all three channels: 0.4 stands for (0.4, 0.4,
      // 0.4), while a list of three is matched one by one.
      const target = each[i % each.length]
      // Numbers may differ by rounding in the arithmetic, so they are compared to six decimals;
      // flags have to be identical. The field's name is passed along to show which one failed.
      if (typeof target === 'number') expect(channel, name).toBeCloseTo(target, 6)
      else expect(channel, name).toBe(target)
    })
  }
}
