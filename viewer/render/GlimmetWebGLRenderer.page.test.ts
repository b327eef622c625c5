import { AmbientLight, BoxGeometry, DirectionalLight, Mesh, OrthographicCamera, Scene } from 'three'
import { afterEach, describe, expect, test } from 'vitest'
import { CONTEXTS, makeRenderer, pixelAt } from '../../test/fixtures/renderer'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { PhongMaterial } from './PhongMaterial'
import { RenderTarget } from './RenderTarget'

let renderer: GlimmetWebGLRenderer

afterEach(() => {
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
})

/** Looks at the square from -1 to 1 from above. */
function flatCamera(): OrthographicCamera {
  const camera = new OrthographicCamera(-1, 1, 1, -1, 0, 10)
  camera.position.z = 5
  return camera
}

describe.each(CONTEXTS)('%s', (kind) => {
  test('colour and id of lit boxes', () => {
    renderer = makeRenderer(kind)
    const color = new RenderTarget(64, 64, { texels: 'rgb', hasDepth: true })
    const ids = new RenderTarget(64, 64, { texels: 'rgb', holds: 'id', shareDepthFrom: color })
    expect(renderer.verifyMRTWorks([color, ids])).toBe(true)
    const material = new PhongMaterial({ color: 0xff0000, mrtIdBuffer: true, takesLighting: true })
    const box = Object.assign(new Mesh(new BoxGeometry(1, 1, 1), material), { dbId: 0x010203 })
    const scene = new Scene().add(box)
    const sun = new DirectionalLight(0xffffff, 1)
    sun.position.set(0, 0, 1)
    renderer.lighting.change({ lights: [sun, new AmbientLight(0x404040)] })
    renderer.clearTarget(color)
    renderer.setClearColor(0xffffff)
    renderer.clearTarget(ids, true, false)
    renderer.render(scene, flatCamera(), [color, ids])
    expect(pixelAt(renderer, ids, 32, 32)).toEqual([3, 2, 1, 255])
    expect(pixelAt(renderer, ids, 2, 2)).toEqual([255, 255, 255, 255])
  })
})
