/*
 * Renders a white sphere through WebGL and reads pixels back, to check how environment maps,
 * background colours and presets light it. Each test starts with sphere(), which makes the
 * renderer, a manager that shares its lighting, and lookFrom; the test then sets lights through
 * the manager and compares the pixels. Maps from files arrive later, so tests poll the renderer's
 * lighting before they measure those.
 */
import { afterEach, describe, expect, test } from 'vitest'
import { materialManager } from '../../test/fixtures/materialManager'
import { CONTEXTS, type ContextKind, makeRenderer, pixelAt } from '../../test/fixtures/renderer'
import { writeLogLuvCube } from '../../tools/modelFiles/logLuvCube'
import { Mesh, PerspectiveCamera, Scene, SphereGeometry, Vector3 } from '../foundation/three'
import type { GlimmetWebGLRenderer } from '../render/GlimmetWebGLRenderer'
import { PhongMaterial } from '../render/PhongMaterial'
import { RenderTarget } from '../render/RenderTarget'
import { DefaultLightPreset, environmentFiles, LightPresets } from './lightPresets'

const SIZE = 64
/** Towards +X, -X, +Y, -Y, +Z and -Z. */
const SIDES = [
  { from: new Vector3(5, 0, 0), color: [1, 0, 0] },
  { from: new Vector3(-5, 0, 0), color: [0, 1, 0] },
  { from: new Vector3(0, 5, 0), color: [0, 0, 1] },
  { from: new Vector3(0, -5, 0), color: [0, 1, 1] },
  { from: new Vector3(0, 0, 5), color: [1, 0, 1] },
  { from: new Vector3(0, 0, -5), color: [1, 1, 0] },
]

/**
 * Set by sphere() and kept out here for afterEach, so a test that doesn't call sphere() has no
 * live renderer to check and dispose of.
 */
let renderer: GlimmetWebGLRenderer

afterEach(() => {
  // WebGL doesn't throw on a wrong call but keeps an error flag until it is read; 0 means that
  // none was raised.
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
})

/** A white sphere in the light of a manager of its own. */
function sphere(kind: ContextKind) {
  renderer = makeRenderer(kind, SIZE)
  const { manager } = materialManager(renderer.lighting)
  const material = new PhongMaterial({ color: 0xffffff, specular: 0x333333, shininess: 120 })
  manager.addMaterial('white', material, true)
  const scene = new Scene()
  scene.add(new Mesh(new SphereGeometry(1, 48, 24), material))
  const target = new RenderTarget(SIZE, SIZE, { hasDepth: true })

  /** Pixels across the sphere, from left to right and from bottom to top, as it is seen from a place. */
  const lookFrom = (from: Vector3): number[][] => {
    const camera = new PerspectiveCamera(24, 1, 1, 10)
    camera.position.copy(from)
    // An up vector along the line of sight gives the camera no orientation, so views from +Y and
    // -Y take Z as up.
    camera.up.set(0, from.x || from.z ? 1 : 0, from.x || from.z ? 0 : 1)
    camera.lookAt(0, 0, 0)
    camera.updateMatrixWorld()
    renderer.clearTarget(target)
    renderer.render(scene, camera, target)
    // From 5 units away the sphere reaches tan(asin(1/5)) / tan(12°) = 0.96 of the half width,
    // about 31 of 32 pixels. These steps go at most 24 from the middle and stay on it; index 2 is
    // the centre.
    const steps = [8, 20, 32, 44, 56]
    return [
      ...steps.map((x) => pixelAt(renderer, target, x, 32)),
      ...steps.map((y) => pixelAt(renderer, target, 32, y)),
    ]
  }
  return { manager, material, lookFrom }
}

describe.each(CONTEXTS)('%s', (kind) => {
  test('each side of a sphere gets the light that comes from there', async () => {
    const { manager, material, lookFrom } = sphere(kind)
    material.specular.setScalar(0)
    const cube = writeLogLuvCube([{ size: 1, faces: SIDES.map(({ color }) => color) }])
    const file = URL.createObjectURL(new Blob([cube]))
    // A blob address has no file ending; the fragment supplies the ".dds" by which
    // loadTextureWithSecurity recognises the format.
    manager.setIrradianceMap(`${file}#logluv.dds`)
    await expect.poll(() => renderer.lighting.irradiance === manager.irradianceMap).toBe(true)
    for (const { from, color } of SIDES) {
      const middle = lookFrom(from)[2]
      color.forEach((channel, i) => {
        expect(Math.abs(middle[i] - 255 * channel), `from ${from.toArray()}`).toBeLessThan(12)
      })
    }
  })

  test('the colours of the background light a model from above and below', () => {
    const { manager, material, lookFrom } = sphere(kind)
    // Black paint with full specular shows reflections alone, and the centre pixel reflects
    // straight back towards the camera: the top colour from above, the bottom one from below.
    material.color.setScalar(0)
    material.specular.setScalar(1)
    manager.setCubeMapFromColors(new Vector3(1, 0, 0), new Vector3(0, 0, 1))
    expect(lookFrom(SIDES[2].from)[2].slice(0, 3)).toEqual([255, 0, 0])
    expect(lookFrom(SIDES[3].from)[2].slice(0, 3)).toEqual([0, 0, 255])
  })

  test('what marks a selection is as clear in every light', () => {
    const { manager, material, lookFrom } = sphere(kind)
    Object.assign(material, { takesLighting: false })
    material.emissive.set(0x334c77)
    const [plain, exposed] = ([0, 1] as const).map((method) => {
      manager.setTonemapMethod(method)
      return lookFrom(SIDES[0].from)
    })
    expect(plain).toEqual(exposed)
    // Two black pictures would be equal as well, so the centre must show some blue.
    expect(plain[2][2]).toBeGreaterThan(0)
  })

  test('white paint is neither black nor clipped in the default light, nor while that is on its way', async () => {
    const { manager, lookFrom } = sphere(kind)
    const preset = LightPresets[DefaultLightPreset]
    const files = environmentFiles(preset)
    manager.setIrradianceMap(`/${files?.irradiance}`, preset.E_bias)
    manager.setCubeMap(`/${files?.radiance}`, preset.E_bias)
    manager.setEnvExposure(-preset.E_bias)
    manager.setTonemapExposureBias(preset.E_bias)
    manager.setTonemapMethod(preset.tonemap)
    const expectWhite = () => {
      const seen = lookFrom(new Vector3(3, 3, 3)).flatMap((pixel) => pixel.slice(0, 3))
      expect(Math.min(...seen)).toBeGreaterThan(120)
      expect(Math.max(...seen)).toBeLessThan(255)
      expect(Math.max(...seen)).toBeGreaterThan(220)
    }
    // Has to come before the first await: it proves that the first expectWhite measures the light
    // used while the files load.
    expect(renderer.lighting.irradiance).not.toBe(manager.irradianceMap)
    expectWhite()
    const { lighting } = renderer
    await expect
      .poll(() => lighting.irradiance === manager.irradianceMap && lighting.environment)
      .toBeTruthy()
    expectWhite()
  })
})
