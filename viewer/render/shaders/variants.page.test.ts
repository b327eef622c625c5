/*
 * Renders a box with the shaders of the post and ground steps and of the background, under three
 * sets of defines and in each kind of context. The picture itself isn't checked: the test passes
 * if nothing was logged as an error and the context reports none.
 */
import { expect, test, vi } from 'vitest'
import { CONTEXTS, makeRenderer } from '../../../test/fixtures/renderer'
import { BoxGeometry, Mesh, OrthographicCamera, Scene, Vector4 } from '../../foundation/three'
import { RenderTarget } from '../RenderTarget'
import { ShaderMaterial } from '../ShaderMaterial'
import type { ShaderRecord } from '../ShaderRecord'
import * as groundShaders from './groundShaders'
import * as postShaders from './postShaders'
import { BackgroundShader } from './sceneShaders'

const KERNEL = { KERNEL_RADIUS: '3.0', KERNEL_SCALE: '0.1', KERNEL_SCALE_H: '0.1', KERNEL_SCALE_V: '0.1' }
const SHADERS: ShaderRecord[] = [
  ...Object.values(postShaders),
  ...Object.values(groundShaders),
  BackgroundShader,
]

/** The browser's compiler judges: the renderer tells of each program that doesn't work. */
test.each(CONTEXTS)('%s takes the shaders of all steps, with their options', (kind) => {
  // Must stand before the first render, or messages would be missed. The spy still passes them on
  // to the console.
  const failures = vi.spyOn(console, 'error')
  const renderer = makeRenderer(kind, 8)
  const target = new RenderTarget(8, 8)
  for (const shader of SHADERS) {
    for (const defines of [{}, { HORIZONTAL: 1, HAS_ALPHA: '', FLIP_UV: '' }, { IS_2D: '', ENV_RGBM: '' }]) {
      const material = new ShaderMaterial(shader)
      // GaussianShader brings no kernel of its own, so all materials get one here.
      Object.assign(material.defines, KERNEL, defines)
      // Only this set of defines comes with cut planes.
      if ('IS_2D' in defines) material.cutplanes = [new Vector4(), new Vector4()]
      const camera = new OrthographicCamera(-1, 1, 1, -1, -5, 5)
      renderer.render(new Scene().add(new Mesh(new BoxGeometry(), material)), camera, target)
    }
  }
  expect(failures.mock.calls).toEqual([])
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
  vi.restoreAllMocks()
})
