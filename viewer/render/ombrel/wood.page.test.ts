/*
 * Checks wood in three ways: its noise and rings against reference values, the steadiness of a
 * whole floor when the camera moves slightly, and the release of a disposed renderer's context.
 * Each test has to assign the shared `renderer`, because `afterEach` asks it for WebGL errors and
 * then disposes it.
 */
import { ImprovedNoise } from 'three/examples/jsm/math/ImprovedNoise.js'
import { afterEach, expect, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { CONTEXTS, makeRenderer, pixelsOf } from '../../../test/fixtures/renderer'
import {
  AmbientLight,
  BufferAttribute,
  Color,
  DirectionalLight,
  Mesh,
  OrthographicCamera,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
} from '../../foundation/three'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import { RenderTarget } from '../RenderTarget'
import { ShaderMaterial } from '../ShaderMaterial'
import { defineShader } from '../shaders/defineShader'
import { OmbrelMaterial } from './OmbrelMaterial'
import { woodNoise } from './woodNoise'

let renderer: GlimmetWebGLRenderer

afterEach(() => {
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
})

test.each(CONTEXTS)('%s: noise and rings are those of the formulas', (kind) => {
  const SIZE = 64
  renderer = makeRenderer(kind, SIZE)
  const uniforms = Object.fromEntries(Object.entries(woodNoise()).map(([name, value]) => [name, { value }]))
  // The factors put most samples between the lattice points of the noise. In y they run from -300
  // to 21.3, so negative coordinates and the repeat after 256 cells are covered too. The ring
  // value depends on no coordinate and is the same in every pixel.
  const shader = defineShader({
    uniforms,
    vertexShader: 'void main() { gl_Position = vec4(position.xy, 0.0, 1.0); }',
    fragmentShader: `#include <woodPatterns>
      void main() {
        vec2 pixel = floor(gl_FragCoord.xy);
        float noise = noise3(vec3(0.37 * pixel.x - 9.0, 5.1 * pixel.y - 300.0, 0.19 * (pixel.x - pixel.y)));
        float ring = earlyWood(0.5, 0.238, vec2(0.395, 0.109));
        OUT_COLOR = vec4(0.5 + 0.5 * noise, ring, 0.0, 1.0);
      }`,
  })
  const target = new RenderTarget(SIZE, SIZE)
  const camera = new OrthographicCamera(-1, 1, 1, -1, -5, 5)
  renderer.render(
    new Scene().add(new Mesh(new PlaneGeometry(2, 2), new ShaderMaterial(shader))),
    camera,
    target,
  )
  const pixels = pixelsOf(renderer, target)
  const reference = new ImprovedNoise()
  let worst = 0
  // The index runs along x first, as the shader's whole pixel numbers do: 65 is pixel (1, 1).
  for (let i = 0; i < SIZE * SIZE; i++) {
    const [x, y] = [i % SIZE, Math.floor(i / SIZE)]
    const noise = reference.noise(0.37 * x - 9, 5.1 * y - 300, 0.19 * (x - y))
    // Undoes `0.5 + 0.5 * noise`. A step of one byte is 2 / 255, about 0.008, so rounding alone
    // costs up to 0.004 and the limit of 0.01 leaves little for the noise itself.
    worst = Math.max(worst, Math.abs((2 * pixels[4 * i]) / 255 - 1 - noise))
  }
  expect(worst).toBeLessThan(0.01)
  expect(pixels[1] / 255).toBeCloseTo(0.5683, 2)
})

test('an oak floor stays calm while the view creeps', () => {
  const SIZE = 400
  renderer = makeRenderer('webgl2', SIZE)
  const sun = new DirectionalLight()
  sun.position.set(1, 2, 3)
  renderer.lighting.change({ lights: [sun, new AmbientLight()], toneMap: 1 })
  const oak = new OmbrelMaterial('OmbrelWood')
  Object.assign(oak, {
    takesLighting: true,
    surface_roughness: 0.35,
    wood_early_color: new Color(0.52, 0.32, 0.147),
  })
  const floor = new Scene()
  // The boards lie side by side and cover a width of 11.2. A board 0.14 wide spans 14 in `uvw`,
  // and its four corners share one y, so it is a flat cut at a fixed distance from the trunk's
  // axis.
  for (let board = 0; board < 80; board++) {
    const shape = new PlaneGeometry(0.14, 12).translate(0.14 * (board - 40), 0, 0)
    // In centimetres, each board from another place in the trunk.
    const places = [-7, 7, -7, 7].map((x, i) => [x, 4 + ((board * 5) % 8), (i < 2 ? 600 : -600) + 97 * board])
    shape.setAttribute('uvw', new BufferAttribute(Float32Array.from(places.flat()), 3))
    floor.add(new Mesh(shape, oak))
  }
  const target = new RenderTarget(SIZE, SIZE, { hasDepth: true })
  // Both views use one target, so it is cleared first to keep colour and depth of the first view
  // out of the second.
  const from = (x: number) => {
    const camera = new PerspectiveCamera(60, 1, 0.1, 50)
    camera.up.set(0, 0, 1)
    camera.position.set(x, -5, 1.6)
    camera.lookAt(x, -1, 0)
    camera.updateMatrixWorld()
    renderer.clearTarget(target)
    renderer.render(floor, camera, target)
    return pixelsOf(renderer, target)
  }
  const [before, after] = [from(0), from(0.002)]
  // The sum takes in all four values of a pixel but is divided by three, so an alpha that stays
  // equal doesn't dilute the mean. The limit is half a step out of 255.
  const change = before.reduce((sum, value, i) => sum + Math.abs(value - after[i]), 0) / (3 * SIZE * SIZE)
  expect(change).toBeLessThan(0.5)
  // It is no even grey either.
  expect(new Set(before).size).toBeGreaterThan(50)
})

test('the tables that all wood shares let go of a renderer that has ended', async () => {
  // Stays alive during the test and serves `afterEach`; the renderer that ends is made in
  // `drawOnce`.
  renderer = makeRenderer('webgl2')
  // A function of its own, so that renderer, mesh and target go out of reach when it returns. Only
  // the weak reference gets out; a strong one would keep the context alive for good.
  const drawOnce = () => {
    const ended = makeRenderer('webgl2')
    const shape = new PlaneGeometry(1, 1).setAttribute('uvw', new BufferAttribute(new Float32Array(12), 3))
    const board = new Mesh(shape, new OmbrelMaterial('OmbrelWood'))
    ended.render(new Scene().add(board), new OrthographicCamera(), new RenderTarget(8, 8))
    // Without uploaded textures the test would prove nothing about letting go of them.
    expect(ended.info.memory.textures).toBeGreaterThan(0)
    ended.dispose()
    return new WeakRef(ended.getContext())
  }
  const context = drawOnce()
  // The browser holds it until it has told that the context is lost.
  const afterCollecting = async () => {
    // `deref` keeps its target alive until the current job ends, so each attempt collects first
    // and looks afterwards.
    await cdp().send('HeapProfiler.collectGarbage')
    return context.deref()
  }
  await expect.poll(afterCollecting).toBeUndefined()
})
