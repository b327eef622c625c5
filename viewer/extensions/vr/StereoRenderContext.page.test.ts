/*
 * Checks the stereo picture against calculations that don't use the code under test. The first
 * part draws coloured boxes through StereoRenderContext, reads the canvas back and compares the
 * rim of each box, in each half, with what a plain PerspectiveCamera projects. The second sends a
 * smooth gradient through LensPass and compares single pixels with throughLens. Each test makes
 * the shared renderer, which is checked and disposed of afterwards.
 */
import { afterEach, describe, expect, test } from 'vitest'
import { makeWholeModel } from '../../../test/fixtures/makeModel'
import { randomCamera } from '../../../test/fixtures/randomCamera'
import { makeRenderer } from '../../../test/fixtures/renderer'
import {
  Color,
  DataTexture,
  FloatType,
  LinearFilter,
  Matrix4,
  PerspectiveCamera,
  Scene,
  Vector3,
} from '../../foundation/three'
import { BasicMaterial } from '../../render/BasicMaterial'
import type { GlimmetWebGLRenderer } from '../../render/GlimmetWebGLRenderer'
import { JovShaderPass } from '../../render/passes/JovShaderPass'
import { RenderTarget } from '../../render/RenderTarget'
import { CopyShader } from '../../render/shaders/postShaders'
import { RenderScene } from '../../scene/RenderScene'
import { LensPass } from './LensPass'
import { DEFAULT_LENSES, type Lenses, WEARALITY_LENSES } from './lenses'
import { StereoRenderContext } from './StereoRenderContext'

Object.assign(globalThis, { ENABLE_TRACE: false })

let renderer: GlimmetWebGLRenderer

afterEach(() => {
  // WebGL keeps an error until somebody asks for it, so a bad call anywhere in the test shows
  // here.
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
})

// --- Boxes before both eyes ------------------------------------------------------------------------------------

const WIDTH = 500
const HEIGHT = 300

/** Between the colours of two boxes. */
const RED_STEP = 0.125

/**
 * Rims of a box in CSS pixels, counted from the lower left corner of its half.
 */
interface Seen {
  left: number
  right: number
  bottom: number
  top: number
}

/** Of boxes before the camera, in metres: right, up, away from it. */
const BOXES = [
  { at: [-0.3, 0.2, -1], size: 0.2 },
  { at: [0.9, 0.9, -3], size: 0.6 },
  { at: [-3, -6, -10], size: 2 },
  { at: [14, -16, -30], size: 6 },
  { at: [-45, 80, -100], size: 20 },
  // Beyond a rim of the left picture: to the right, and with the eyes far apart to the left.
  { at: [0.442, 0, -0.5], size: 0.02 },
  { at: [-114, -10, -100], size: 6 },
] as const

/** Where a camera of the 3D library sees a box, in CSS pixels of one half. */
function expected(camera: PerspectiveCamera, box: Matrix4, moved: number): Seen | undefined {
  // The bits of the index choose the corner of a unit cube: 5 is binary 101, which gives (0.5,
  // -0.5, 0.5).
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].map((i) =>
    new Vector3((i & 1) - 0.5, ((i >> 1) & 1) - 0.5, (i >> 2) - 0.5).applyMatrix4(box).project(camera),
  )
  // From -1..1 to 0..250 pixels. A corner at 0 lands on 125, and with a move of 0.0197 on about
  // 127.5.
  const across = corners.map(({ x }) => ((x + moved + 1) / 2) * (WIDTH / 2))
  const upward = corners.map(({ y }) => ((y + 1) / 2) * HEIGHT)
  // A box wholly beyond the left or right rim ends up with no width and counts as unseen.
  const [left, right] = [Math.max(Math.min(...across), 0), Math.min(Math.max(...across), WIDTH / 2)]
  return right > left ? { left, right, bottom: Math.min(...upward), top: Math.max(...upward) } : undefined
}

/** What has a colour in one half of the canvas. */
function found(pixels: Uint8Array, ratio: number, half: 0 | 1, red: number): Seen | undefined {
  const seen = { left: Infinity, right: -Infinity, bottom: Infinity, top: -Infinity }
  const width = Math.trunc(WIDTH * ratio)
  // At a ratio of 2.75 the canvas is 1375 pixels wide, and the right half is read from pixel 687
  // on.
  const middle = Math.trunc(width / 2)
  for (let y = 0; y < Math.trunc(HEIGHT * ratio); y++) {
    for (let x = 0; x < middle; x++) {
      const at = 4 * (y * width + x + half * middle)
      // Boxes have full green and the background has none. Their reds lie about 32 of 255 apart,
      // so a tolerance of 10 can't mistake one box for another.
      if (pixels[at + 1] < 250 || Math.abs(pixels[at] - red) > 10) continue
      seen.left = Math.min(seen.left, x / ratio)
      seen.right = Math.max(seen.right, (x + 1) / ratio)
      seen.bottom = Math.min(seen.bottom, y / ratio)
      seen.top = Math.max(seen.top, (y + 1) / ratio)
    }
  }
  return seen.right > seen.left ? seen : undefined
}

test.each([
  ['metres', 1, 1, DEFAULT_LENSES, { shift: -0.00986, fov: 102.58 }],
  ['millimetres, on a fine screen', 0.001, 2.75, DEFAULT_LENSES, { shift: -0.00986, fov: 102.58 }],
  ['metres, with eyes far apart', 1, 1, WEARALITY_LENSES, { shift: -0.19275, fov: 94.1 }],
])('boxes from half a metre to 100 m away, in %s', (_, unitScale, ratio, lenses, { shift, fov }) => {
  renderer = makeRenderer('webgl2')
  renderer.setPixelRatio(ratio)
  // Options without useWarp mean no lens passes, so the pictures stay unbent and straight
  // projection can foretell them. The aspect is then that of half the canvas, 250 to 300.
  const context = new StereoRenderContext({ HMD: lenses })
  context.init(renderer, WIDTH, HEIGHT)
  context.setUnitScale(unitScale)
  context.setClearColors(new Vector3(0, 0, 1))
  const { camera } = randomCamera()
  camera.near = 0.1 / unitScale
  camera.far = 200 / unitScale

  // Each in a model of its own, which is left out when its box is out of view.
  const queue = new RenderScene()
  const places = BOXES.map(({ at: [x, y, z], size }, i) => {
    const place = new Matrix4().makeScale(size, size, size).setPosition(x, y, z)
    // The order matters: the box is placed in metres before the camera, then scaled to the model's
    // units, and only then carried into the world by the camera's matrix.
    place.premultiply(new Matrix4().makeScale(1 / unitScale, 1 / unitScale, 1 / unitScale))
    place.premultiply(camera.matrixWorld)
    const model = makeWholeModel([{ matrix: place }])
    const color = new Color(i * RED_STEP, 1, 0)
    model.getFragmentList().setMaterial(0, new BasicMaterial({ color }))
    queue.addModel(model)
    return place
  })
  context.beginScene(new Scene(), camera, [], true)
  // Must follow beginScene, which places the camera that sees what either eye sees.
  queue.reset(context.cullCamera, 0, true)
  queue.renderSome((batch) => context.renderScenePart(batch, true, true, true), Infinity)
  // Until now the batches were drawn for the left eye only.
  context.finishBatches()
  context.composeFinalFrame()

  const { context: gl, domElement: canvas } = renderer
  const pixels = new Uint8Array(4 * canvas.width * canvas.height)
  gl.readPixels(0, 0, canvas.width, canvas.height, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
  // The last pixel is the upper right corner.
  expect([...pixels.subarray(-4)]).toEqual([0, 0, 255, 255])
  const eye = new PerspectiveCamera(fov, WIDTH / 2 / HEIGHT, camera.near, camera.far)
  eye.position.copy(camera.position)
  eye.quaternion.copy(camera.quaternion)
  for (const half of [0, 1] as const) {
    // The left eye is the camera itself; the right one stands to its right by the distance between
    // the eyes, in units.
    if (half === 1) eye.translateX(lenses.interpupillaryDistance / unitScale)
    eye.updateMatrixWorld()
    places.forEach((place, i) => {
      // Only the right picture is shifted, by -2 times the shift: 0.01972 for the default lenses
      // and 0.3855 for the wide ones.
      const wanted = expected(eye, place, half * -2 * shift)
      const seen = found(pixels, ratio, half, 255 * i * RED_STEP)
      const name = `box ${i} in half ${half}`
      expect(Boolean(seen), name).toBe(Boolean(wanted))
      for (const side of ['left', 'right', 'bottom', 'top'] as const) {
        if (wanted) expect(Math.abs(seen![side] - wanted[side]), `${side} of ${name}`).toBeLessThan(1.6)
      }
    })
  }
  context.cleanup()
})

// --- Lenses ----------------------------------------------------------------------------------------------------

const SIDE = 200
/**
 * Far from 1, so that red, green and blue are taken from clearly different places.
 */
const STRONG: Lenses = { ...WEARALITY_LENSES, chromaAbParameter: [0.9, -0.1, 1.1, 0.2] }

/** The brightness of a picture at a place, from 0 to 1 each. */
const brightness = (x: number, y: number) => 0.1 + 0.5 * x + 0.3 * y

describe.each([
  ['left', 1],
  ['right', -1],
] as const)('through the %s lens', (_, side) => {
  test('each colour comes from its own place, and beyond the picture it is dark', () => {
    renderer = makeRenderer('webgl2')
    // Values at the centres of the texels. As brightness grows evenly, linear filtering between
    // them gives the exact value.
    const texels = Array.from({ length: SIDE * SIDE }, (_, i) => {
      const value = brightness(((i % SIDE) + 0.5) / SIDE, (Math.floor(i / SIDE) + 0.5) / SIDE)
      return [value, value, value, 1]
    })
    // Steps of 8 bits would be about 0.0039, nearly the whole tolerance of 0.004.
    const gradient = new DataTexture(new Float32Array(texels.flat()), SIDE, SIDE, undefined, FloatType)
    gradient.magFilter = LinearFilter
    gradient.needsUpdate = true
    const source = new RenderTarget(SIDE, SIDE, { texels: 'float', isSmooth: true })
    const target = source.clone()
    const copy = new JovShaderPass(CopyShader, '')
    copy.uniforms.tDiffuse.value = gradient
    copy.render(renderer, source)
    const lens = new LensPass()
    lens.setLens(STRONG, side)
    lens.render(renderer, target, source)

    let dark = 0
    for (const [x, y] of [
      [100, 100],
      [60, 90],
      [140, 130],
      [50, 120],
      [150, 70],
      [100, 165],
      [100, 3],
      [40, 40],
      [160, 170],
      [1, 1],
      [198, 100],
      [2, 100],
    ] as const) {
      const pixel = new Float32Array(4)
      renderer.readRenderTargetPixels(target, x, y, 1, 1, pixel)
      // A pixel is judged at its centre, hence the half.
      const wanted = throughLens((x + 0.5) / SIDE, (y + 0.5) / SIDE, side * -0.192748)
      // Brightness is at least 0.1 within the picture, so 0 can only mean beyond it.
      if (wanted[0] === 0) dark++
      wanted.forEach((value, channel) => {
        expect(Math.abs(pixel[channel] - value), `${channel} at ${x}, ${y}`).toBeLessThan(0.004)
      })
    }
    // Guards the choice of places: some must be dark, but fewer than half of the twelve.
    expect(dark).toBeGreaterThan(0)
    expect(dark).toBeLessThan(6)
  })
})

/** The same in plain numbers: places run from -1 to 1, the lens's centre lies at `centre`. */
function throughLens(u: number, v: number, centre: number): number[] {
  const [aspect, scale] = [8 / 9, 1.2452815]
  const x = 2 * u - 1 - centre
  // Dividing by the aspect makes distances equal both ways, so the bend is round; placeOf
  // multiplies it back.
  const y = (2 * v - 1) / aspect
  const square = x * x + y * y
  // For pixel (100, 100) and the left lens, x is about 0.198 and the square 0.039, so the bend is
  // 1.009. Green then comes from about (0.484, 0.502), with a brightness of 0.49.
  const bent = 1 + 0.22 * square + 0.24 * square * square
  const placeOf = (factor: number) => [
    (centre + (x * bent * factor) / scale + 1) / 2,
    ((y * bent * factor * aspect) / scale + 1) / 2,
  ]
  // Blue has the largest factor and so lies farthest from the centre. If it is within the picture,
  // red and green are too, so it alone decides what is dark.
  const blue = placeOf(1.1 + 0.2 * square)
  if (blue.some((place) => place < 0 || place > 1)) return [0, 0, 0, 1]
  const at = ([x, y]: number[]) => brightness(x, y)
  return [at(placeOf(0.9 - 0.1 * square)), at(placeOf(1)), at(blue), 1]
}
