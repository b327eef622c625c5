/*
 * Draws sixty random scenes for each context kind and expects that no shader fails to build. Each
 * round changes the renderer's lighting, fills three materials with random features and renders
 * them on random shapes into one small target. A problem shows up in one of two ways: as a call of
 * `console.error` during the test, or as a GL error that `afterEach` finds.
 */
import {
  AmbientLight,
  BackSide,
  BoxGeometry,
  BufferGeometry,
  DirectionalLight,
  DoubleSide,
  FrontSide,
  MathUtils,
  Mesh,
  OrthographicCamera,
  PlaneGeometry,
  PointLight,
  Scene,
  SpotLight,
  Texture,
  Vector2,
  Vector4,
} from 'three'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { packedCube } from '../../../test/fixtures/packedBoxes'
import { CONTEXTS, makeRenderer } from '../../../test/fixtures/renderer'
import { BasicMaterial } from '../BasicMaterial'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import { PhongMaterial } from '../PhongMaterial'
import { RenderTarget } from '../RenderTarget'
import { ShaderMaterial } from '../ShaderMaterial'
import { NormalsShader } from '../shaders/sceneShaders'

let renderer: GlimmetWebGLRenderer
const camera = new OrthographicCamera(-1, 1, 1, -1, -5, 5)

afterEach(() => {
  // Zero means no error. The context has to be asked before `dispose`, while the renderer is still
  // in use.
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
  vi.restoreAllMocks()
})

/** One of them at random, in the same order in every run. */
const pick = <Value>(...values: Value[]): Value =>
  values[Math.floor(MathUtils.seededRandom() * values.length)]

const map = (clampS: boolean, invert: boolean) => Object.assign(new Texture(), { clampS, invert })

describe.each(CONTEXTS)('%s', (kind) => {
  test('every set of features makes a program that works', () => {
    renderer = makeRenderer(kind, 8)
    const errors = vi.spyOn(console, 'error')
    // Sets the seed, so that later calls without an argument continue one fixed sequence. A
    // failing combination comes back in the next run.
    MathUtils.seededRandom(7)
    // The last shape has positions only: no normals, texture coordinates or index.
    const shapes = [
      packedCube() as never,
      new BoxGeometry(),
      new BufferGeometry().setAttribute('position', new PlaneGeometry().attributes.position),
    ]
    const lights = [new DirectionalLight(), new PointLight(), new SpotLight(), new AmbientLight()]
    const target = new RenderTarget(8, 8)
    for (let i = 0; i < 60; i++) {
      // Arguments are evaluated before a choice is made, so the inner `pick` uses up a random
      // number even when null wins. An added or removed `pick` shifts whatever is chosen after it.
      const cube = () =>
        pick(null, new Texture(), Object.assign(new Texture(), pick({ RGBM: true }, { GammaEncoded: true })))
      renderer.lighting.change({
        toneMap: pick(0, 1, 2),
        environment: cube(),
        irradiance: cube(),
        lights: lights.filter(() => pick(true, false)),
      })
      // A function, so that the Phong and the basic material get separate choices.
      const common = () => ({
        side: pick(FrontSide, BackSide, DoubleSide),
        alphaTest: pick(0, 0.01, 1),
        vertexColors: pick(true, false),
        cutplanes: pick(null, [new Vector4()], [new Vector4(), new Vector4()]),
        takesLighting: pick(true, false),
        isDecal: pick(true, false),
        map: pick(null, map(true, true), map(false, false)),
        specularMap: pick(null, map(true, false)),
        alphaMap: pick(null, map(true, true), map(false, false)),
      })
      const phong = new PhongMaterial({
        ...common(),
        bumpMap: pick(null, map(true, false)),
        normalMap: pick(null, map(false, false)),
        hatchParams: pick(null, new Vector2(1, 10)),
        metal: pick(true, false),
        clearcoat: pick(true, false),
        wrapAround: pick(true, false),
        mrtNormals: pick(true, false),
        mrtIdBuffer: pick(true, false),
      })
      const normals = Object.assign(new ShaderMaterial(NormalsShader), {
        cutplanes: phong.cutplanes,
        side: phong.side,
      })
      const scene = new Scene()
      for (const material of [phong, normals, new BasicMaterial(common())])
        scene.add(new Mesh(pick(...shapes), material))
      renderer.render(scene, camera, target)
    }
    // Comparing the calls, not their number, prints the messages on failure.
    expect(errors.mock.calls).toEqual([])
    // Sixty rounds with three materials make 180. Too few programs would mean that the choices
    // hardly vary.
    expect(renderer.info.memory.programs).toBeGreaterThan(100)
  })
})
