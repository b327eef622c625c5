/*
 * Draws the same things in different ways and compares the pixels, once for each kind of context
 * in CONTEXTS. The helpers make boxes, a scene holding those boxes and two cameras; the tests
 * render into targets made afresh by beforeEach and read them back or, in one case, spy on the
 * draw calls. Where one target serves several pictures in a test, each has to be read before the
 * next clear.
 */
import {
  AmbientLight,
  BoxGeometry,
  DirectionalLight,
  DoubleSide,
  Euler,
  MathUtils,
  Matrix4,
  Mesh,
  OrthographicCamera,
  PerspectiveCamera,
  PlaneGeometry,
  Quaternion,
  Scene,
  Vector3,
  Vector4,
} from 'three'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { boxAt } from '../../test/fixtures/makeModel'
import { batchOf, type PackedBox, packedCube } from '../../test/fixtures/packedBoxes'
import { CONTEXTS, makeRenderer, pixelAt, pixelsOf } from '../../test/fixtures/renderer'
import type { DrawRange } from '../scene/JovBufferGeometry'
import { BasicMaterial } from './BasicMaterial'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { PhongMaterial } from './PhongMaterial'
import { RenderTarget } from './RenderTarget'

const SIZE = 128

/** With a plane that cuts some of them; the last ten are mirrored. */
function scatteredBoxes(count: number): PackedBox[] {
  const random = MathUtils.seededRandom
  // Seeds the shared generator; the later calls without an argument go on from there. The boxes
  // are thus the same each time, as long as the order of the calls to random stays as it is.
  random(7)
  const spread = (size: number) => (random() - 0.5) * size
  // The normal has length 1 (0.36 + 0.64), so the plane lies 1.5 from the origin. Points with 0.6x
  // + 0.8y above 1.5 are cut away.
  const cutplanes = [new Vector4(0.6, 0.8, 0, -1.5)]
  const material = new PhongMaterial({ color: 0x88aacc, mrtIdBuffer: true, cutplanes })
  return Array.from({ length: count }, (_, i) => {
    const turned = new Quaternion().setFromEuler(new Euler(spread(6), spread(6), spread(6)))
    const size = new Vector3(0.5 + random(), 0.5 + random(), 0.5 + random())
    // A negative scale along one axis turns the winding of the triangles round. Of 70 boxes these
    // are 60 to 69.
    if (i >= count - 10) size.x *= -1
    const matrix = new Matrix4().compose(new Vector3(spread(6), spread(6), spread(6)), turned, size)
    // With 70 boxes ids go up to 69001; from box 66 on they pass 65535 and need more than 16 bits.
    return { matrix, material, dbId: i * 1000 + 1 }
  })
}

/** The same boxes as objects of the 3D library. */
function sceneOf(boxes: PackedBox[], geometry = new BoxGeometry(1, 1, 1)): Scene {
  const scene = new Scene()
  for (const { matrix, material, dbId } of boxes) {
    // With matrixAutoUpdate on, updateMatrixWorld would build the matrix anew from position,
    // rotation and scale, and the one copied below would be lost.
    const mesh = Object.assign(new Mesh(geometry, material), { dbId, matrixAutoUpdate: false })
    mesh.matrix.copy(matrix)
    scene.add(mesh)
  }
  scene.updateMatrixWorld()
  return scene
}

function sideCamera(): PerspectiveCamera {
  const camera = new PerspectiveCamera(50, 1, 0.1, 100)
  camera.position.set(3, 4, 9)
  camera.lookAt(0, 0, 0)
  camera.updateMatrixWorld()
  return camera
}

/** Looks at the square from -1 to 1 from above. */
function flatCamera(): OrthographicCamera {
  const camera = new OrthographicCamera(-1, 1, 1, -1, 0, 10)
  // Sees z from 5 down to -5. A unit is 64 pixels wide at this SIZE, and pixel x has its middle at
  // (x + 0.5) / 64 - 1.
  camera.position.z = 5
  return camera
}

describe.each(CONTEXTS)('%s', (kind) => {
  let renderer: GlimmetWebGLRenderer
  let color: RenderTarget
  let ids: RenderTarget

  beforeEach(() => {
    renderer = makeRenderer(kind, SIZE)
    color = new RenderTarget(SIZE, SIZE, { texels: 'rgb', hasDepth: true })
    ids = new RenderTarget(SIZE, SIZE, { texels: 'rgb', holds: 'id', shareDepthFrom: color })
    const sun = new DirectionalLight(0xffffff, 1)
    sun.position.set(1, 2, 3)
    renderer.lighting.change({ lights: [sun, new AmbientLight(0x404040)] })
  })

  afterEach(() => {
    expect(renderer.context.getError()).toBe(0)
    renderer.dispose()
  })

  function clear(): void {
    renderer.setClearColor(0x000000)
    renderer.clearTarget(color)
    // White as the background can't be taken for a box: 0xffffff is far above the highest id drawn
    // here.
    renderer.setClearColor(0xffffff)
    renderer.clearTarget(ids, true, false)
  }

  test('fragments, streamed fragments and scene objects give the same picture', () => {
    const boxes = scatteredBoxes(70)
    const camera = sideCamera()
    const streamed = packedCube()
    const streamedBatch = batchOf(boxes.map((box) => ({ ...box, geometry: streamed })))
    streamed.streamingDraw = streamed.streamingIndex = true
    const pictures = [
      batchOf(boxes),
      streamedBatch,
      sceneOf(boxes),
      sceneOf(boxes, packedCube() as never),
    ].map((what) => {
      clear()
      renderer.render(what, camera, [color, ids])
      return [pixelsOf(renderer, color), pixelsOf(renderer, ids)]
    })
    for (const [colors, objects] of pictures.slice(1)) {
      // Ids must agree exactly, as a value one off would name something else.
      expect(objects).toEqual(pictures[0][1])
      // Packed angles are rounded.
      expect(Math.max(...colors.map((byte, i) => Math.abs(byte - pictures[0][0][i])))).toBeLessThanOrEqual(1)
    }
  })

  test.runIf(kind === 'webgl2')('boxes that look alike are drawn together', () => {
    const extension = renderer.context.getExtension('WEBGL_multi_draw') as WEBGL_multi_draw
    // A context answers getExtension with the same object each time, so the spy also sees calls
    // that the renderer makes through it.
    const draw = vi.spyOn(extension, 'multiDrawElementsInstancedWEBGL')
    renderer.render(batchOf(scatteredBoxes(70)), sideCamera(), color)
    // The seventh argument holds the instance counts of the draws, the ninth how many draws there
    // are; what lies beyond that number in the array doesn't count.
    const runs = draw.mock.calls.map(([, , , , , , copies, , count]) =>
      (copies as Int32Array).slice(0, count),
    )
    // One call with two draws: 60 boxes as they are and 10 mirrored ones.
    expect(runs).toEqual([Int32Array.of(60, 10)])
  })

  test('a mirrored object shows its outside', () => {
    const material = new PhongMaterial({ color: 0xffffff, specular: 0 })
    const mirrored = new Matrix4().makeScale(-1, 1, 1)
    const pictures = [new Matrix4(), mirrored].map((matrix) => {
      clear()
      renderer.render(batchOf([{ matrix, material }]), flatCamera(), color)
      return pixelsOf(renderer, color)
    })
    // Red of the pixel in the middle, at byte (8192 + 64) * 4 = 33024. Without this, two black
    // pictures would pass as equal.
    expect(pictures[0][(64 * SIZE + 64) * 4]).toBeGreaterThan(100)
    expect(pictures[1]).toEqual(pictures[0])
  })

  test('ranges that use the same indices for other vertices', () => {
    const squares = new PlaneGeometry(0.5, 0.5)
    const left = squares.attributes.position.array
    const geometry = packedCube()
    // Eight vertices: the square moved to x from -0.75 to -0.25, then the same one moved to 0.25
    // to 0.75. Every third number, from the first on, is an x.
    geometry.vb = Float32Array.from([
      ...left.map((x, i) => (i % 3 ? x : x - 0.5)),
      ...left.map((x, i) => (i % 3 ? x : x + 0.5)),
    ])
    geometry.vbstride = 3
    geometry.attributes = { position: { ...geometry.attributes.position, itemOffset: 0 } }
    geometry.attributesKeys = ['position']
    geometry.ib = Uint16Array.from(squares.index?.array ?? [])
    const litAt = (offsets: DrawRange[]) => {
      geometry.offsets = offsets
      clear()
      renderer.render(
        batchOf([{ matrix: new Matrix4(), material: new BasicMaterial(), geometry }]),
        flatCamera(),
        color,
      )
      // The pixels lie at x of about -0.49, 0.01 and 0.51: left square, gap, right square.
      return [32, 64, 96].map((x) => pixelAt(renderer, color, x, 64)[0] > 0)
    }
    const first = { start: 0, count: 6, index: 0 }
    // The indices themselves name vertices 0 to 3; `index: 4` moves them on to 4 to 7, the right
    // square.
    const second = { start: 0, count: 6, index: 4 }
    expect(litAt([first, second])).toEqual([true, false, true])
    expect(litAt([second])).toEqual([false, false, true])
    expect(litAt([first])).toEqual([true, false, false])
  })

  test('cut planes', () => {
    const cutplanes = [new Vector4(1, 0, 0, 0)]
    const material = new PhongMaterial({ color: 0xffffff, side: DoubleSide, cutplanes })
    const batch = batchOf([{ matrix: boxAt(0, 0, 0), material }])
    const halves = () => {
      clear()
      renderer.render(batch, flatCamera(), color)
      return [50, 78].map((x) => pixelAt(renderer, color, x, 64)[0] > 0)
    }
    expect(halves()).toEqual([true, false])
    // Moving a plane is no reason for a new program, nor is a second one seen by someone who has to tell.
    cutplanes[0].set(-1, 0, 0, 0)
    expect(halves()).toEqual([false, true])
    cutplanes.push(new Vector4(1, 0, 0, 0))
    expect(halves()).toEqual([false, false])
    cutplanes.length = 0
    expect(halves()).toEqual([true, true])
  })

  test('glass is drawn from back to front, with its decals in between', () => {
    const paint = (hex: number) =>
      new BasicMaterial({ color: hex, transparent: true, opacity: 0.5, side: DoubleSide })
    const glass = paint(0xff0000)
    clear()
    renderer.render(batchOf([{ matrix: boxAt(0, 0, 0), material: glass }]), flatCamera(), color)
    // Half of red over half of red.
    expect(pixelAt(renderer, color, 64, 64)[0]).toBeCloseTo(191, -1)
    glass.decals = [
      { uv: 0, material: new BasicMaterial({ color: 0x0000ff, transparent: true, opacity: 0.5 }) },
    ]
    clear()
    renderer.render(batchOf([{ matrix: boxAt(0, 0, 0), material: glass }]), flatCamera(), color)
    // Back, decal, front, decal: each takes half of what is there.
    const [red, , blue] = pixelAt(renderer, color, 64, 64)
    // Red goes 127.5, 63.75, 159.4, 79.7 and blue 0, 127.5, 63.75, 159.4. With -1 digits the
    // result may be off by less than 5.
    expect([red, blue]).toEqual([expect.closeTo(80, -1), expect.closeTo(159, -1)])
  })
})
