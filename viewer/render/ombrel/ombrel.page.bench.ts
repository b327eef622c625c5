/*
 * Measures what the materials cost in programs, heap and drawing time, and hands each result to
 * `figure` together with a number. Heap and time are ratios to a simpler material measured in the
 * same run, so the speed of the machine largely cancels out. The first and the last test draw
 * under the same lights, which `litRenderer` sets up.
 */
import { expect, test } from 'vitest'
import { fastest, figure } from '../../../test/figure'
import { boxAt } from '../../../test/fixtures/makeModel'
import { batchOf } from '../../../test/fixtures/packedBoxes'
import { makeRenderer } from '../../../test/fixtures/renderer'
import {
  BufferAttribute,
  CubeTexture,
  DataTexture,
  DirectionalLight,
  Mesh,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
} from '../../foundation/three'
import { PhongMaterial } from '../PhongMaterial'
import { RenderTarget } from '../RenderTarget'
import { OmbrelMaterial } from './OmbrelMaterial'
import { OMBREL_TYPES, type OmbrelType } from './ombrelProperties'

const SIZE = 512

function litRenderer() {
  const renderer = makeRenderer('webgl2', SIZE)
  const face = () => new DataTexture(new Uint8Array(4).fill(200), 1, 1)
  const environment = new CubeTexture([face(), face(), face(), face(), face(), face()] as never)
  environment.needsUpdate = true
  renderer.lighting.change({ lights: [new DirectionalLight()], environment, toneMap: 1 })
  return renderer
}

const camera = () => new OrthographicCamera(-1, 1, 1, -1, -5, 5)

test('programs for 1,000 materials', () => {
  const renderer = litRenderer()
  // `i % 5` walks through the kinds, so the batch holds 200 materials of each, all with objects of
  // their own. The program count therefore shows how far materials share programs.
  const boxes = Array.from({ length: 1000 }, (_, i) => ({
    matrix: boxAt(i % 10, i / 100, 0),
    material: Object.assign(new OmbrelMaterial(OMBREL_TYPES[i % 5]), { takesLighting: true }),
  }))
  renderer.render(batchOf(boxes), camera(), new RenderTarget(SIZE, SIZE, { hasDepth: true }))
  figure('programs for 1,000 materials of all kinds', renderer.info.memory.programs, 5)
  renderer.dispose()
})

test('memory of materials', () => {
  const { gc } = globalThis as unknown as { gc(): void }
  const heap = () => (performance as unknown as { memory: { usedJSHeapSize: number } }).memory.usedJSHeapSize
  // The first `make()` lets one-time allocations happen before the heap is read, so they don't
  // count towards the 20,000 objects.
  const bytesOf = (make: () => object) => {
    make()
    gc()
    const before = heap()
    const held = Array.from({ length: 20_000 }, make)
    gc()
    const bytes = heap() - before
    // Using `held` after the second reading keeps the array reachable through the second `gc()`.
    // Otherwise the engine could free the materials before they are counted.
    expect(held.length).toBe(20_000)
    return bytes
  }
  const simple = bytesOf(() => new PhongMaterial())
  figure('heap for an opaque material ÷ a simple one', bytesOf(() => new OmbrelMaterial()) / simple, 1.5)
})

test('pixels of wood', () => {
  const renderer = litRenderer()
  const { context: gl } = renderer
  const target = new RenderTarget(SIZE, SIZE)
  const board = new PlaneGeometry(2, 2)
  const corners = [-7, 11, 0, 7, 11, 0, -7, 4, 60, 7, 4, 60]
  board.setAttribute('uvw', new BufferAttribute(Float32Array.from(corners), 3))
  const timeOf = (type: OmbrelType) => {
    const material = Object.assign(new OmbrelMaterial(type), { takesLighting: true })
    const scene = new Scene().add(new Mesh(board, material))
    return fastest(() => {
      renderer.render(scene, camera(), target)
      // Reading a pixel back makes the CPU wait for the GPU. Without it only the issuing of the
      // commands would be timed.
      gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4))
    }, 20)
  }
  const lacquer = timeOf('OmbrelLayered')
  figure('time for a canvas full of wood ÷ of lacquer', timeOf('OmbrelWood') / lacquer, 10)
  renderer.dispose()
})
