/*
 * Renders small pictures of the physical materials and compares them with what theory or an equal
 * scene predicts: energy that is kept, normals that maps turn, and copies that are independent.
 * Tests create the shared `renderer` first, since `shineFrom` and `draw` use it, and `afterEach`
 * checks it for GL errors and disposes it. One test evaluates shader code directly and sums up the
 * result.
 */
import { afterEach, describe, expect, test } from 'vitest'
import { evaluateGlsl } from '../../../test/fixtures/evaluateGlsl'
import { CONTEXTS, makeRenderer, pixelAt, pixelsOf } from '../../../test/fixtures/renderer'
import {
  BufferAttribute,
  Color,
  CubeTexture,
  DataTexture,
  DirectionalLight,
  LinearFilter,
  Matrix3,
  Mesh,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
  SphereGeometry,
  Vector2,
  Vector3,
} from '../../foundation/three'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import { PhongMaterial } from '../PhongMaterial'
import { RenderTarget } from '../RenderTarget'
import type { ViewerMaterial } from '../ViewerMaterial'
import { OmbrelMaterial, type ReliefMap } from './OmbrelMaterial'
import { OMBREL_TYPES, type OmbrelType } from './ombrelProperties'

const SIZE = 32
const WHITE = new Color(1, 1, 1)

let renderer: GlimmetWebGLRenderer

afterEach(() => {
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
})

/** Everything that a kind can reflect, it reflects; nothing shines by itself. */
function whiteMaterial(ombrelType: OmbrelType, roughness: number): OmbrelMaterial {
  // Fields of other kinds are set too. They do no harm, as a material sends only the names in its
  // kind's layout.
  return Object.assign(new OmbrelMaterial(ombrelType), {
    takesLighting: true,
    surface_albedo: WHITE,
    surface_roughness: roughness,
    surface_anisotropy: 0,
    opaque_albedo: WHITE,
    opaque_f0: 0.3,
    opaque_luminance: 0,
    metal_f0: WHITE,
    layered_diffuse: WHITE,
    layered_f0: 0.3,
    layered_fraction: 0.5,
    layered_bottom_f0: WHITE,
    wood_early_color: WHITE,
  })
}

function draw(material: ViewerMaterial, geometry: SphereGeometry | PlaneGeometry): RenderTarget {
  const target = new RenderTarget(SIZE, SIZE, { hasDepth: true })
  // Clearing comes first, so pixels that the mesh leaves alone have a known value.
  renderer.clearTarget(target)
  const camera = new OrthographicCamera(-1, 1, 1, -1, -5, 5)
  renderer.render(new Scene().add(new Mesh(geometry, material)), camera, target)
  return target
}

function shineFrom(...place: [number, number, number]): void {
  const sun = new DirectionalLight()
  sun.position.set(...place)
  renderer.lighting.change({ lights: [sun] })
}

/**
 * Fills the camera's view from -1 to 1 exactly.
 */
const plate = () => new PlaneGeometry(2, 2)

describe.each(CONTEXTS)('%s', (kind) => {
  test('white objects in a white room can’t be seen', () => {
    renderer = makeRenderer(kind, SIZE)
    // One white texel for each face: the same light arrives from everywhere, so a surface that
    // loses nothing looks white too.
    const face = () => new DataTexture(new Uint8Array(4).fill(255), 1, 1)
    const environment = new CubeTexture([face(), face(), face(), face(), face(), face()] as never)
    environment.needsUpdate = true
    renderer.lighting.change({ environment })
    const seen = OMBREL_TYPES.filter((type) => type !== 'OmbrelTransparent').flatMap((type) =>
      [0, 0.3, 1].map((roughness) => {
        // A radius of 3 covers the whole view, corners included, so no background pixel gets into
        // the minimum. 254 leaves one step for rounding.
        const pixels = pixelsOf(renderer, draw(whiteMaterial(type, roughness), new SphereGeometry(3)))
        return [type, roughness, Math.min(...pixels) >= 254]
      }),
    )
    expect(seen.filter(([, , isWhite]) => !isWhite)).toEqual([])
  })

  test('textures turn the normal as a tilted plate has it, however they lie', () => {
    renderer = makeRenderer(kind, SIZE)
    // The light is off both axes by different amounts, so each direction of tilt has its own
    // brightness. Before normalizing, the products with the tilted normals are 2.5, 5, 5.5, 5.5
    // and 3 for the five matrices below.
    shineFrom(3, 2, 4)
    /** Along the texture's first direction it rises as much as it goes on. */
    const STEEP = 0.5
    // One row of 256 texels that rises evenly from black to white.
    const heights = Array.from({ length: 256 }, (_, i) => [i, i, i, 255]).flat()
    // The same slope as a normal: (-0.447, 0, 0.894) moves from -1..1 to 0..255 and is stored as
    // 70, 127, 241.
    const normal = new Vector3(-STEEP, 0, 1).normalize().addScalar(1).multiplyScalar(127.5).toArray()
    const textureOf = (texels: number[], matrix: Matrix3, more: Partial<ReliefMap>) => {
      const made = new DataTexture(Uint8Array.from(texels), texels.length / 4, 1)
      // A data texture isn't smoothed by default, and heights would then form steps in place of a
      // slope.
      made.minFilter = made.magFilter = LinearFilter
      made.needsUpdate = true
      // Without automatic updates, the matrix isn't rebuilt from offset, repeat and rotation.
      return Object.assign(made, { matrix, matrixAutoUpdate: false, ...more })
    }
    const finish = (material: ViewerMaterial, fields: object) => Object.assign(material, fields)
    const glossy = () =>
      finish(whiteMaterial('OmbrelOpaque', 0.6), { surface_albedo: new Color(0.5, 0.5, 0.5) })

    const wrong: unknown[] = []
    // No turn, a quarter and a half turn, then two mirrored positions.
    for (const [a, b, c, d] of [
      [1, 0, 0, 1],
      [0, -1, 1, 0],
      [-1, 0, 0, -1],
      [-1, 0, 0, 1],
      [0, 1, 1, 0],
    ]) {
      // The middle of the plate stays the middle of the texture.
      const matrix = new Matrix3().set(a, b, 0.5 - (a + b) / 2, c, d, 0.5 - (c + d) / 2, 0, 0, 1)
      const tilted = plate()
      // The texture's first direction lies along (a, b) on the plate, and the normal leans against
      // it. For the quarter turn (0, -1) that gives (0, 0.5, 1) before normalizing.
      const up = new Vector3(-STEEP * a, -STEEP * b, 1).normalize()
      const normals = Array.from({ length: 4 }, () => up.toArray()).flat()
      // Only the normals tilt. The plate stays flat, so both pictures cover the same pixels.
      tilted.setAttribute('normal', new BufferAttribute(Float32Array.from(normals), 3))
      const flatTexels = [...normal, 255]
      const shaded = (material: ViewerMaterial, geometry = plate()) =>
        pixelAt(renderer, draw(material, geometry), SIZE / 2, SIZE / 2)[0]

      const phong = () => new PhongMaterial({ color: 0xaaaaaa, specular: 0 })
      const heightMap = textureOf(heights, matrix, { bumpScale: new Vector2(STEEP, STEEP), bumpmapType: 0 })
      const normalMap = textureOf(flatTexels, matrix, { bumpmapType: 1 })
      for (const [name, expected, found] of [
        ['heights', shaded(glossy(), tilted), shaded(finish(glossy(), { surface_normal_map: heightMap }))],
        ['normals', shaded(glossy(), tilted), shaded(finish(glossy(), { surface_normal_map: normalMap }))],
        ['simple', shaded(phong(), tilted), shaded(finish(phong(), { normalMap }))],
      ] as const) {
        // A difference of 3 in 255 is allowed for rounding. The lower limit keeps two dark
        // pictures from passing as equal.
        if (Math.abs(expected - found) > 3 || expected < 20) wrong.push([name, [a, b, c, d], expected, found])
      }
    }
    expect(wrong).toEqual([])
  })

  test('without texture coordinates no map turns the normal', () => {
    renderer = makeRenderer(kind, SIZE)
    shineFrom(0, 0.2, 2)
    const bare = plate().deleteAttribute('uv')
    // A texel far from the neutral normal, so that it would visibly change the shading if it were
    // used.
    const dent = new DataTexture(Uint8Array.of(200, 30, 200, 255), 1, 1)
    dent.needsUpdate = true
    for (const type of OMBREL_TYPES) {
      const material = whiteMaterial(type, 0.5)
      for (const name of material.mapNames) Object.assign(material, { [name]: dent })
      const found = pixelsOf(renderer, draw(material, bare as PlaneGeometry))
      // Only the normal maps go. The other maps stay in both pictures, so a difference can come
      // only from a turned normal.
      Object.assign(material, { surface_normal_map: null, layered_normal_map: null, needsUpdate: true })
      expect(found, type).toEqual(pixelsOf(renderer, draw(material, bare as PlaneGeometry)))
      // Alpha is left out, else an opaque black picture would pass.
      expect(Math.max(...found.filter((_, i) => i % 4 < 3)), type).toBeGreaterThan(0)
    }
  })
})

test('a mirror gives back what arrives, a rough surface loses some between its bumps', () => {
  renderer = makeRenderer('webgl2', SIZE)
  const STEPS = 2000
  // Adds up the lobe over the hemisphere with one direction fixed on the normal. Nothing then
  // depends on the compass direction, so a ring at each angle is enough.
  const sum = (roughness: number) => {
    // Middles of equal steps from 0 to a right angle; the step's width is multiplied in at the
    // end.
    const angles = Array.from({ length: STEPS }, (_, i) => ((i + 0.5) / STEPS) * (Math.PI / 2))
    const lobe = evaluateGlsl(
      'webgl2',
      'uniform mat4 viewMatrix;\nuniform mat4 viewMatrixInverse;\n#include <ombrelLayer>',
      `MicrofacetLobe(
        Layer(vec3(0.0, 0.0, 1.0), vec3(1.0, 0.0, 0.0), vec3(0.0, 1.0, 0.0), RoughnessToAlpha(v.y, 0.0), vec3(1.0)),
        vec3(sin(v.x), 0.0, cos(v.x)), vec3(0.0, 0.0, 1.0)), 0.0`,
      angles.map((angle) => [angle, roughness]),
    )
    // Rings of the hemisphere.
    const parts = angles.map((angle, i) => lobe[i][0] * Math.cos(angle) * 2 * Math.PI * Math.sin(angle))
    return parts.reduce((all, part) => all + part, 0) * (Math.PI / 2 / STEPS)
  }
  // 1 - ln 2, about 0.307, is the integral of c / (1 + c) for a cosine c from 0 to 1.
  expect(sum(1)).toBeCloseTo(1 - Math.LN2, 3)
  expect(sum(0.3)).toBeCloseTo(0.99, 2)
})

test('a copy looks like its source, goes its own way and can fade out', () => {
  renderer = makeRenderer('webgl2', SIZE)
  shineFrom(0, 1, 2)
  for (const type of OMBREL_TYPES) {
    const source = whiteMaterial(type, 0.4)
    const picture = () => pixelsOf(renderer, draw(source, plate()))
    const before = picture()
    const copy = source.clone()
    expect(pixelsOf(renderer, draw(copy, plate())), type).toEqual(before)
    // Changes the colour object in place, and the next line changes the defines in the same way.
    // If the copy shared either with its source, the last comparison would fail.
    copy.surface_albedo.setScalar(0)
    copy.defines.OTHER = ''
    Object.assign(copy, { transparent: true, opacity: 0 })
    // At opacity 0 the cleared target must remain as it was, alpha included.
    expect(Math.max(...pixelsOf(renderer, draw(copy, plate()))), type).toBe(0)
    expect(picture(), type).toEqual(before)
  }
})
