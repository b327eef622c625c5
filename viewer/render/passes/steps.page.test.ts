/*
 * Runs single drawing steps over pictures of a few known texels and compares the pixels they leave
 * with values worked out by hand, for the context kinds of `CONTEXTS`. Most tests go through
 * `run`, which makes the shared `renderer`, fills in a shader's uniforms and returns a function
 * that reads the result; the blur and the gradient have passes of their own and make the renderer
 * themselves. `afterEach` checks that renderer for WebGL errors and disposes of it.
 */
import { afterEach, describe, expect, test } from 'vitest'
import { CONTEXTS, type ContextKind, makeRenderer, pixelAt } from '../../../test/fixtures/renderer'
import { DataTexture, LinearFilter, Vector3 } from '../../foundation/three'
import { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { GlimmetWebGLRenderer } from '../GlimmetWebGLRenderer'
import { RenderTarget } from '../RenderTarget'
import type { ShaderRecord, UniformSet } from '../ShaderRecord'
import { BlendShader, CelShader, CopyShader, FXAAShader } from '../shaders/postShaders'
import { BackgroundPass } from './BackgroundPass'
import { GaussianPass } from './GaussianPass'
import { JovShaderPass } from './JovShaderPass'

type Texel = readonly [number, number, number, number]

const SIZE = 5
const NOTHING: Texel = [0, 0, 0, 0]
const GREY: Texel = [100, 100, 100, 255]
const SELECTED: Texel = [64, 64, 255, 255]

let renderer: GlimmetWebGLRenderer

afterEach(() => {
  expect(renderer.context.getError()).toBe(0)
  renderer.dispose()
})

/** A picture of 5 x 5 texels. */
function picture(texelAt: (x: number, y: number) => Texel): DataTexture {
  // Row by row from the bottom: index 7 is x = 2, y = 1.
  const texels = Array.from({ length: SIZE * SIZE }, (_, i) => texelAt(i % SIZE, Math.floor(i / SIZE)))
  const texture = new DataTexture(new Uint8Array(texels.flat()), SIZE, SIZE)
  // Without this three.js doesn't upload the texels.
  texture.needsUpdate = true
  return texture
}

describe.each(CONTEXTS)('%s', (kind: ContextKind) => {
  /** Draws a step over a picture and answers how to read the result. */
  function run<Uniforms extends UniformSet>(
    shader: ShaderRecord<Uniforms>,
    values: Record<string, unknown>,
    defines = {},
  ) {
    renderer = makeRenderer(kind)
    // What it reads is given here and not at `render`.
    const pass = new JovShaderPass(shader, '')
    for (const [name, value] of Object.entries(values)) pass.uniforms[name].value = value
    Object.assign(pass.material.defines, defines)
    // Shaders use one name or the other, or neither; for a missing uniform the values go into an
    // object that is thrown away. What they get is the size of a texel, 0.2, and not the number of
    // texels.
    for (const name of ['resolution', 'uResolution']) {
      Object.assign(pass.uniforms[name]?.value ?? {}, { x: 1 / SIZE, y: 1 / SIZE })
    }
    const target = new RenderTarget(SIZE, SIZE)
    pass.render(renderer, target)
    return (x: number, y: number) => pixelAt(renderer, target, x, y)
  }

  test('a selection has an outline, and the model shows through it in grey', () => {
    // The middle 3 x 3 texels, which leaves a ring one texel wide for the outline.
    const isInside = (x: number, y: number) => x >= 1 && x <= 3 && y >= 1 && y <= 3
    const at = run(BlendShader, {
      tDiffuse: picture(() => [200, 0, 0, 255]),
      tSelection: picture((x, y) => (isInside(x, y) ? SELECTED : NOTHING)),
      useSelection: 1,
    })
    // Inside, a quarter of the model's grey is mixed with three quarters of the root of the
    // selection's colour. For red that is 59.8 / 4 + 127.7 * 0.75, about 111.
    const light = Math.sqrt(64 / 255) * 255
    const grey = 0.299 * 200
    const [r, , b] = at(2, 2)
    expect(r / 255).toBeCloseTo((grey / 4 + light * 0.75) / 255, 1)
    expect(b / 255).toBeCloseTo((grey / 4 + 255 * 0.75) / 255, 1)
    // The corner outside has one selected neighbour, the texel beside the middle of a side has three.
    const brightest = Math.sqrt(Math.sqrt(64 / 255))
    for (const [x, y, count] of [
      [0, 0, 1],
      [2, 0, 3],
    ]) {
      // One selected neighbour of eight gives 0.5625, three give 0.6875.
      const alpha = 0.5 + (0.5 * count) / 8
      expect(at(x, y)[0] / 255).toBeCloseTo((200 / 255) * (1 - alpha) + brightest * alpha, 1)
      // The picture has no blue and the selection has full blue, so this channel shows the alpha
      // itself.
      expect(at(x, y)[2] / 255).toBeCloseTo(alpha, 1)
    }
  })

  // `reds` are the red values at x = 0 to 3, over ids 6, 7, 8 and a texel filled with 255. The
  // range includes both of its ends, and a drawing is lit less, 139 instead of 151.
  test.each([
    ['one object', { objID: 7, objIDv3: new Vector3(7 / 255, 0, 0) }, {}, [100, 151, 100, 100]],
    ['a range', { objID: 7, highlightRange: 1, objIDStart: 7, objIDEnd: 8 }, {}, [100, 151, 151, 100]],
    [
      'one in a drawing',
      { objID: 7, objIDv3: new Vector3(7 / 255, 0, 0) },
      { IS_2D: '' },
      [100, 139, 100, 100],
    ],
  ])('the pointer lights up %s', (_, values, defines, reds) => {
    const ids = [6, 7, 8, 255, 255]
    const tID = picture((x) => (x < 3 ? [ids[x], 0, 0, 255] : [255, 255, 255, 255]))
    const at = run(BlendShader, { tDiffuse: picture(() => GREY), tID, ...values }, defines)
    expect([0, 1, 2, 3].map((x) => at(x, 2)[0])).toEqual(reds)
  })

  test('smoothing leaves areas alone and softens steps', () => {
    // A diagonal step: (2, 2) is the first white texel beside it, while the corners (0, 0) and (4,
    // 4) are far from it. The alpha of 9 shows that the step writes 255 by itself.
    const tDiffuse = picture((x, y) => (x + y < 4 ? [0, 0, 0, 9] : [255, 255, 255, 9]))
    // Smoothing reads between texels, and a `DataTexture` takes the nearest one by default.
    tDiffuse.magFilter = LinearFilter
    const at = run(FXAAShader, { tDiffuse })
    expect([at(0, 0), at(4, 4)]).toEqual([
      [0, 0, 0, 255],
      [255, 255, 255, 255],
    ])
    expect(at(2, 2)[0]).toBeGreaterThan(100)
    expect(at(2, 2)[0]).toBeLessThan(255)
  })

  test('cartoons have few brightnesses, and lines between objects', () => {
    const at = run(CelShader, {
      tDiffuse: picture(() => [100, 50, 0, 255]),
      tID: picture((x) => [x < 2 ? 1 : 2, 0, 0, 255]),
      tDepth: picture(() => NOTHING),
    })
    // The id changes between x = 1 and x = 2, and the line covers both sides. The depth is the
    // same everywhere, so the line comes from the ids alone.
    expect([1, 2].map((x) => at(x, 2))).toEqual([
      [0, 0, 0, 255],
      [0, 0, 0, 255],
    ])
    // The brightest channel moves to the root of an eighth; the others keep their share.
    expect(at(4, 2)).toEqual([90, 45, 0, 255])
  })

  test('a blur keeps areas, and turns the picture over on request', () => {
    renderer = makeRenderer(kind)
    const source = new RenderTarget(SIZE, SIZE, { isSmooth: true })
    const target = source.clone()
    // `GaussianPass` reads from a render target, so the picture is copied into one first.
    const copy = new JovShaderPass(CopyShader, '')
    copy.uniforms.tDiffuse.value = picture((_, y) => (y === 4 ? [255, 0, 0, 255] : [0, 0, 255, 255]))
    copy.render(renderer, source)
    const blur = new GaussianPass(SIZE, SIZE, 1, 1, { flipUV: true })
    blur.render(renderer, target, source)
    // Only the top row was red. Turned over, it is at the bottom, where the blur mixes in blue
    // from the row above; the new top has only blue around it.
    const [top, bottom] = [4, 0].map((y) => pixelAt(renderer, target, 2, y))
    expect(top).toEqual([0, 0, 255, 255])
    expect(bottom[0]).toBeGreaterThan(bottom[2])
    // The weights add up to 1, so what red loses blue gains; -1 allows a difference of less than
    // 5.
    expect(bottom[0] + bottom[2]).toBeCloseTo(255, -1)
    blur.cleanup()
  })

  test('the gradient runs from the lower colour to the mean of both', () => {
    renderer = makeRenderer(kind)
    const background = new BackgroundPass()
    // The colours must differ, or `fill` clears to their mean and draws no gradient. It does the
    // same on a mobile device, where the lower pixel would be half red too.
    renderer.looks.change({ colorTop: new Vector3(1, 0, 0), colorBottom: new Vector3(0, 0, 0) })
    const target = new RenderTarget(4, 100)
    background.fill(renderer, new UnifiedCamera(4, 100), 4, 100, target)
    expect(pixelAt(renderer, target, 0, 0)[0]).toBeLessThan(3)
    // The mean of red 1 and red 0; the full upper colour isn't reached at the top edge.
    expect(pixelAt(renderer, target, 0, 99)[0] / 255).toBeCloseTo(0.5, 1)
  })
})
