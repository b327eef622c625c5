import { afterEach, describe, expect, test, vi } from 'vitest'
import { CONTEXTS, makeRenderer } from '../../../test/fixtures/renderer'
import {
  BackSide,
  BoxGeometry,
  CubeTexture,
  DataTexture,
  DirectionalLight,
  DoubleSide,
  type Light,
  Line,
  Mesh,
  OrthographicCamera,
  PointLight,
  Scene,
  SpotLight,
  Vector2,
  Vector4,
} from '../../foundation/three'
import { BasicMaterial } from '../BasicMaterial'
import type { EnvironmentCube, Lighting } from '../LightingState'
import { DashedLineMaterial } from '../LineMaterial'
import { PhongMaterial } from '../PhongMaterial'
import { RenderTarget } from '../RenderTarget'
import { ShaderMaterial } from '../ShaderMaterial'
import type { ShaderRecord } from '../ShaderRecord'
import type { MaterialMap, ViewerMaterial } from '../ViewerMaterial'
import * as groundShaders from './groundShaders'
import * as postShaders from './postShaders'
import { BackgroundShader, NormalsShader } from './sceneShaders'

/** The browser's compiler judges. The renderer tells of each program that doesn't work. */

const texel = () => {
  const texture: MaterialMap = new DataTexture(new Uint8Array([200, 100, 50, 255]), 1, 1)
  texture.needsUpdate = true
  return texture
}

const cube = (encoding: Partial<EnvironmentCube>) => {
  const texture: EnvironmentCube = new CubeTexture(Array.from({ length: 6 }, texel))
  texture.needsUpdate = true
  return Object.assign(texture, encoding)
}

const ENVIRONMENTS = [null, cube({}), cube({ GammaEncoded: true }), cube({ RGBM: true })]

/** Everything that decides about the program of a lit surface, with its possible values. */
const CHOICES = {
  map: [null, texel(), Object.assign(texel(), { invert: true })],
  specularMap: [null, texel()],
  alphaMap: [null, texel(), Object.assign(texel(), { clampS: true, invert: true })],
  bumpMap: [null, texel()],
  normalMap: [null, null, texel()],
  isDecal: [false, true],
  metal: [false, true],
  clearcoat: [false, true],
  wrapAround: [false, true],
  vertexColors: [false, true],
  alphaTest: [0, 0.01],
  side: [0, BackSide, DoubleSide],
  cutplanes: [null, [new Vector4(0, 0, 1, -5)], [new Vector4(0, 0, 1, -5), new Vector4(0, 1, 0, -5)]],
  hatchParams: [null, new Vector2(1, 10)],
  mrtNormals: [false, true],
  mrtIdBuffer: [false, true],
  takesLighting: [true, true, false],
  hasNormals: [true, true, false],
  toneMap: [0, 1, 2] as Lighting['toneMap'][],
  environment: ENVIRONMENTS,
  irradiance: ENVIRONMENTS,
  lights: [
    [],
    [new DirectionalLight()],
    [new PointLight(), new SpotLight(), new DirectionalLight()],
  ] as Light[][],
}

type Choice = { [Name in keyof typeof CHOICES]: (typeof CHOICES)[Name][number] }

/** Always the same mixtures. */
function choices(count: number): Choice[] {
  let seed = 11
  const pick = <Value>(values: readonly Value[]) => {
    seed = (seed * 16807) % 2147483647
    return values[seed % values.length]
  }
  return Array.from(
    { length: count },
    () =>
      Object.fromEntries(
        Object.entries(CHOICES).map(([name, values]) => [name, pick<unknown>(values)]),
      ) as Choice,
  )
}

afterEach(() => {
  vi.restoreAllMocks()
})

describe.each(CONTEXTS)('%s', (kind) => {
  function setUp() {
    const failures = vi.spyOn(console, 'error')
    const renderer = makeRenderer(kind, 8)
    const color = new RenderTarget(8, 8, { texels: 'rgb', hasDepth: true })
    const normalDepth = new RenderTarget(8, 8, {
      texels: 'float',
      holds: 'normalDepth',
      shareDepthFrom: color,
    })
    const ids = new RenderTarget(8, 8, { texels: 'rgb', holds: 'id', shareDepthFrom: color })
    const targets = kind === 'webgl2' ? [color, normalDepth, ids] : [color, ids]
    const draw = (object: Mesh | Line, into: RenderTarget | RenderTarget[] = targets) => {
      renderer.render(new Scene().add(object), new OrthographicCamera(-1, 1, 1, -1, -5, 5), into)
      expect(renderer.context.getError()).toBe(0)
      expect(failures).not.toHaveBeenCalled()
    }
    return { renderer, draw, color }
  }

  test('lit surfaces', () => {
    const { renderer, draw } = setUp()
    for (const { toneMap, environment, irradiance, lights, hasNormals, ...fields } of choices(60)) {
      renderer.lighting.change({ toneMap, environment, irradiance, lights })
      const box = new BoxGeometry()
      if (!hasNormals) box.deleteAttribute('normal')
      draw(new Mesh(box, Object.assign(new PhongMaterial(), fields)))
    }
    renderer.dispose()
  })

  test('all others', () => {
    const { renderer, draw, color } = setUp()
    const kernel = { KERNEL_RADIUS: '3.0', KERNEL_SCALE: '0.1', KERNEL_SCALE_H: '0.1', KERNEL_SCALE_V: '0.1' }
    const options = [{}, { HORIZONTAL: 1, HAS_ALPHA: '', FLIP_UV: '' }, { IS_2D: '' }]
    const shaders: ShaderRecord[] = [
      ...Object.values(postShaders),
      ...Object.values(groundShaders),
      BackgroundShader,
      NormalsShader,
    ]
    for (const shader of shaders) {
      for (const defines of options) {
        const material = new ShaderMaterial(shader)
        Object.assign(material.defines, kernel, defines)
        draw(new Mesh(new BoxGeometry(), material), color)
      }
    }
    const plain: ViewerMaterial[] = [
      new BasicMaterial(),
      new BasicMaterial({
        map: texel(),
        alphaMap: texel(),
        alphaTest: 0.5,
        vertexColors: true,
        isDecal: true,
      }),
      new BasicMaterial({ cutplanes: [new Vector4()], mrtNormals: true, mrtIdBuffer: true }),
      new DashedLineMaterial(),
    ]
    for (const material of plain) draw(new Line(new BoxGeometry(), material))
    renderer.dispose()
  })
})
