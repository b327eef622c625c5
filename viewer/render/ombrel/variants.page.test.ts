import { expect, test, vi } from 'vitest'
import { CONTEXTS, makeRenderer } from '../../../test/fixtures/renderer'
import {
  BoxGeometry,
  CubeTexture,
  DirectionalLight,
  Mesh,
  OrthographicCamera,
  PointLight,
  Scene,
  SpotLight,
  Texture,
} from '../../foundation/three'
import { RenderTarget } from '../RenderTarget'
import { OmbrelMaterial } from './OmbrelMaterial'
import { OMBREL_TYPES, type OmbrelType } from './ombrelProperties'

/** The browser's compiler judges: the renderer tells of each program that doesn't work. */
test.each(CONTEXTS)('%s takes all kinds of physical materials, with any of their textures', (kind) => {
  const failures = vi.spyOn(console, 'error')
  const renderer = makeRenderer(kind, 8)
  const color = new RenderTarget(8, 8, { texels: 'rgb' })
  const depths = new RenderTarget(8, 8, { texels: 'float', holds: 'normalDepth' })
  const ids = new RenderTarget(8, 8, { texels: 'rgb', holds: 'id' })
  const environment = Object.assign(new CubeTexture(), { GammaEncoded: true })

  const draw = (type: OmbrelType, maps: readonly string[], isRich: boolean) => {
    const material = new OmbrelMaterial(type)
    for (const name of maps) Object.assign(material, { [name]: new Texture() })
    Object.assign(material, { takesLighting: true, mrtNormals: isRich, mrtIdBuffer: isRich })
    renderer.lighting.change({
      lights: isRich ? [new DirectionalLight(), new PointLight(), new SpotLight()] : [],
      environment: isRich ? environment : null,
      toneMap: isRich ? 1 : 0,
    })
    const all = kind === 'webgl2' ? [color, depths, ids] : [color, ids]
    const camera = new OrthographicCamera(-1, 1, 1, -1, -5, 5)
    renderer.render(new Scene().add(new Mesh(new BoxGeometry(), material)), camera, isRich ? all : color)
  }
  for (const type of OMBREL_TYPES) {
    const { mapNames } = new OmbrelMaterial(type)
    for (const maps of [[], mapNames]) for (const isRich of [false, true]) draw(type, maps, isRich)
    const own = type === 'OmbrelOpaque' ? mapNames : mapNames.filter((name) => !name.startsWith('surface'))
    for (const name of own) draw(type, [name], true)
  }
  expect(failures.mock.calls).toEqual([])
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
  vi.restoreAllMocks()
})
