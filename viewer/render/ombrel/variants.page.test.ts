import { expect, test, vi } from 'vitest'
import { CONTEXTS, makeRenderer } from '../../../test/fixtures/renderer'
import {
  BoxGeometry,
  CubeTexture,
  DirectionalLight,
  Mesh,
  OrthographicCamera,
  Scene,
  Texture,
} from '../../foundation/three'
import { RenderTarget } from '../RenderTarget'
import { OmbrelMaterial } from './OmbrelMaterial'
import { OMBREL_TYPES } from './ombrelProperties'

/** The browser's compiler judges: the renderer tells of each program that doesn't work. */
test.each(CONTEXTS)('%s takes all kinds of physical materials, with any of their textures', (kind) => {
  const failures = vi.spyOn(console, 'error')
  const renderer = makeRenderer(kind, 8)
  const color = new RenderTarget(8, 8, { texels: 'rgb' })
  const all = [
    color,
    new RenderTarget(8, 8, { texels: 'float', holds: 'normalDepth' }),
    new RenderTarget(8, 8, { texels: 'rgb', holds: 'id' }),
  ]
  const targets = kind === 'webgl2' ? all : [all[0], all[2]]
  const camera = new OrthographicCamera(-1, 1, 1, -1, -5, 5)
  const environment = Object.assign(new CubeTexture(), { GammaEncoded: true })
  for (const type of OMBREL_TYPES) {
    const { mapNames } = new OmbrelMaterial(type)
    for (const maps of [[], ...mapNames.map((name) => [name]), mapNames]) {
      for (const isRich of [false, true]) {
        const material = Object.assign(
          new OmbrelMaterial(type),
          Object.fromEntries(maps.map((name) => [name, new Texture()])),
        )
        Object.assign(material, { takesLighting: true, mrtNormals: isRich, mrtIdBuffer: isRich })
        renderer.lighting.change(
          isRich
            ? { lights: [new DirectionalLight()], environment, toneMap: 1 }
            : { lights: [], environment: null, toneMap: 0 },
        )
        renderer.render(
          new Scene().add(new Mesh(new BoxGeometry(), material)),
          camera,
          isRich ? targets : color,
        )
      }
    }
  }
  expect(failures.mock.calls).toEqual([])
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
  vi.restoreAllMocks()
})
