/*
 * Draws small scenes into render targets or the canvas, reads the pixels back and compares them
 * with worked-out colours or with an earlier picture; GL errors and live GL objects are checked
 * too. The grouped tests run once per entry of CONTEXTS, the last three choose their own context.
 * Every test assigns the shared renderer, which afterEach disposes. The shared camera spans -1 to
 * 1, so a 2 by 2 plane fills a target, and in one of 64 pixels a unit of the world is 32 pixels.
 */
import {
  AmbientLight,
  BoxGeometry,
  BufferGeometry,
  DataTexture,
  DirectionalLight,
  Float32BufferAttribute,
  FloatType,
  Line,
  LinearFilter,
  LineSegments,
  Mesh,
  NearestFilter,
  type Object3D,
  OrthographicCamera,
  PlaneGeometry,
  RGBAFormat,
  Scene,
  Texture,
} from 'three'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { boxAt } from '../../test/fixtures/makeModel'
import { batchOf } from '../../test/fixtures/packedBoxes'
import { CONTEXTS, makeRenderer, pixelAt, pixelsOf } from '../../test/fixtures/renderer'
import { BasicMaterial } from './BasicMaterial'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { clampToMaxSize } from './gl/textureImages'
import { DashedLineMaterial, LineMaterial } from './LineMaterial'
import { PhongMaterial } from './PhongMaterial'
import { RenderTarget } from './RenderTarget'
import { ShaderMaterial } from './ShaderMaterial'
import type { ShaderOutput } from './ShaderRecord'

let renderer: GlimmetWebGLRenderer

afterEach(() => {
  // Disposed twice on purpose: the second call must not throw.
  renderer.dispose()
  renderer.dispose()
  // Comes last, so that a mocked getExtension does not reach the next test.
  vi.restoreAllMocks()
})

/** Looks at the square from -1 to 1 from above. */
const camera = new OrthographicCamera(-1, 1, 1, -1, 0, 10)
// With near 0 and far 10 this shows z from 5 down to -5, so shapes about the origin lie mid-range.
camera.position.z = 5

const RED = [255, 0, 0, 255]
const GREEN = [0, 255, 0, 255]
const BLUE = [0, 0, 255, 255]

/** Two texels: red on the left, green on the right. */
function redAndGreen(): DataTexture {
  const texture = new DataTexture(new Uint8Array([...RED, ...GREEN]), 2, 1)
  // Without this the texels are not uploaded, as the test of late textures shows.
  texture.needsUpdate = true
  return texture
}

/** Shows a picture as it is. */
const PICTURE = {
  vertexShader: 'varying vec2 at; void main() { at = uv; gl_Position = vec4(position, 1.0); }',
  fragmentShader:
    'uniform sampler2D picture; varying vec2 at; void main() { OUT_COLOR = texture2D(picture, at); }',
}

describe.each(CONTEXTS)('%s', (kind) => {
  test('a lost context comes back with the same picture', async () => {
    renderer = makeRenderer(kind)
    const target = new RenderTarget(64, 64, { hasDepth: true })
    const material = new PhongMaterial({ map: redAndGreen(), takesLighting: true })
    const sun = new DirectionalLight()
    sun.position.set(1, 1, 4)
    renderer.lighting.change({ lights: [sun], toneMap: 1 })
    const batch = batchOf([{ matrix: boxAt(0, 0, 0), material }])
    const scene = new Scene().add(
      new Mesh(new BoxGeometry(0.2, 1.6, 0.2), new BasicMaterial({ color: 0x00ffff })),
    )
    // Sets everything again that a picture needs and draws both ways, batch and scene, so that the
    // two pictures differ only if something was not rebuilt after the loss.
    const draw = () => {
      renderer.setClearColor(0x102030)
      renderer.clearTarget(target)
      renderer.render(batch, camera, target)
      renderer.render(scene, camera, target)
      return pixelsOf(renderer, target)
    }
    const before = draw()
    // A target that was merely cleared has one colour, so at most four different values. More of
    // them prove that the later comparison is not between two empty pictures.
    expect(new Set(before).size).toBeGreaterThan(4)

    const loss = renderer.context.getExtension('WEBGL_lose_context') as WEBGL_lose_context
    // The listener is added before the loss, or the event could be missed. The timeout resolves
    // one task later, when the other listeners of the event, whatever their order, have run.
    const isLost = new Promise((done) =>
      renderer.domElement.addEventListener('webglcontextlost', () => setTimeout(done)),
    )
    loss.loseContext()
    // What happens before the page hears of it must do no harm.
    renderer.render(batch, camera, target)
    await isLost
    // The same draw once more, now that the loss has been announced; it must not throw either.
    renderer.render(batch, camera, target)
    // Set before the context is asked back, so that the call cannot come too early.
    const isBack = new Promise<void>((done) => {
      renderer.onContextRestored = done
    })
    loss.restoreContext()
    await isBack
    expect(draw()).toEqual(before)
    // Freeing after a restore must work on the new context's objects; a handle from the lost one
    // would show up as a GL error below.
    material.dispose()
    target.dispose()
    renderer.deallocateGeometry(batch.frags.getGeometry(0) as never)
    expect(renderer.context.getError()).toBe(0)
  })

  test('what is disposed leaves nothing on the GPU', () => {
    renderer = makeRenderer(kind)
    const { context: gl } = renderer
    const kinds = ['Buffer', 'Texture', 'Framebuffer', 'Renderbuffer', 'Program', 'VertexArray'] as const
    // Objects created less objects deleted, counted from here on; what the renderer made while it
    // was set up is not included.
    let balance = 0
    for (const name of kinds) {
      const make = gl[`create${name}`].bind(gl)
      const remove = gl[`delete${name}`].bind(gl) as (object: unknown) => void
      // The wrappers sit on the context object itself and hide its methods. The originals were
      // bound beforehand, so a wrapper does not call itself. A delete counts even for null or for
      // an object already deleted, so zero at the end asks for one delete per create.
      Object.assign(gl, {
        [`create${name}`]: () => {
          balance++
          return make()
        },
        [`delete${name}`]: (object: unknown) => {
          balance--
          remove(object)
        },
      })
    }
    const color = new RenderTarget(8, 8, { hasDepth: true })
    const ids = new RenderTarget(8, 8, { holds: 'id', shareDepthFrom: color })
    const map = redAndGreen()
    const material = new PhongMaterial({ map, mrtIdBuffer: true })
    const shape = new BoxGeometry()
    const batch = batchOf([{ matrix: boxAt(0, 0, 0), material }])
    // A clone drawn as wireframe takes the mesh path, while the batch uses the original; both
    // share the map.
    const scene = new Scene().add(new Mesh(shape, Object.assign(material.clone(), { wireframe: true })))
    renderer.render(batch, camera, [color, ids])
    renderer.render(scene, camera, color)
    // Changes the material between two draws, so that what was made for its first state has to be
    // freed as well.
    material.cutplanes = []
    material.needsUpdate = true
    renderer.render(batch, camera, [color, ids])
    // Makes sure that the zero below is not reached because nothing was counted.
    expect(balance).toBeGreaterThan(10)

    batch.frags.dispose(renderer)
    // The clone is held by its mesh alone, so it is fetched from there to be disposed.
    const meshMaterial = (scene.children[0] as Mesh).material as PhongMaterial
    for (const owner of [shape, map, material, meshMaterial, ids, color]) owner.dispose()
    expect(balance).toBe(0)
    expect(renderer.info.memory).toEqual({ programs: 0, textures: 0, geometries: 0 })
    expect(gl.getError()).toBe(0)
  })

  test('textures: missing, late, changed, and those that are drawn', () => {
    renderer = makeRenderer(kind)
    const target = new RenderTarget(64, 64)
    const map = new Texture()
    const scene = new Scene().add(new Mesh(new PlaneGeometry(2, 2), new BasicMaterial({ map })))
    // x = 16 lies in the left half, which shows the first texel, and x = 48 in the right half,
    // which shows the second.
    const draw = (x = 16) => {
      renderer.render(scene, camera, target)
      return pixelAt(renderer, target, x, 32)
    }
    expect(draw()).toEqual([255, 255, 255, 255])
    const image = { data: new Uint8Array([...RED, ...GREEN]), width: 2, height: 1 }
    // An image alone changes nothing: the surface stays white until needsUpdate is set.
    map.image = image
    expect(draw()).toEqual([255, 255, 255, 255])
    map.needsUpdate = true
    // Pixel 16 samples at 16.5 / 64 = 0.258, just past the left texel's centre at 0.25. Linear
    // filtering would mix in about 1.6 % green, and the comparison with pure red would fail.
    map.magFilter = NearestFilter
    expect([draw(), draw(48)]).toEqual([RED, GREEN])
    // Written into the same array, so only needsUpdate tells that the texels are new.
    image.data.set([...GREEN, ...BLUE])
    map.needsUpdate = true
    expect([draw(), draw(48)]).toEqual([GREEN, BLUE])

    const copy = new RenderTarget(64, 64)
    // The uniform holds the target itself, not a texture of it. Source and copy are both 64 pixels
    // wide, so each pixel is copied one to one and the pictures must be equal.
    const shader = { ...PICTURE, uniforms: { picture: { value: target } } }
    renderer.render(
      new Scene().add(new Mesh(new PlaneGeometry(2, 2), new ShaderMaterial(shader))),
      camera,
      copy,
    )
    expect(pixelsOf(renderer, copy)).toEqual(pixelsOf(renderer, target))
    expect(renderer.context.getError()).toBe(0)
  })

  test('which targets can be drawn at once', () => {
    renderer = makeRenderer(kind)
    const make = (holds: ShaderOutput, texels: 'rgb' | 'float') => new RenderTarget(8, 8, { holds, texels })
    const sets = [
      [make('color', 'rgb'), make('id', 'rgb')],
      [make('color', 'rgb'), make('normalDepth', 'float')],
      [make('color', 'float'), make('normalDepth', 'float')],
      [make('color', 'float'), make('id', 'rgb')],
    ]
    // Outside WebGL 2 only the pair of rgb targets passes. A set with a float target is refused
    // there, even when both are float, although a single float target works.
    const isNew = kind === 'webgl2'
    expect(sets.map((targets) => renderer.verifyMRTWorks(targets))).toEqual([true, isNew, isNew, isNew])
    expect(renderer.verifyTargetWorks(make('normalDepth', 'float'))).toBe(true)
    expect(renderer.context.getError()).toBe(0)
  })

  test('a picture fills its target, whatever happened to the canvas and to other targets', () => {
    renderer = makeRenderer(kind, 64)
    const scene = new Scene().add(new Mesh(new PlaneGeometry(2, 2), new BasicMaterial()))
    const [target, other] = [new RenderTarget(32, 32), new RenderTarget(8, 8)]
    // The target is current while the canvas is resized. Were the canvas's 16 pixels taken for its
    // viewport, the far corner at 31, 31 would stay empty.
    renderer.setRenderTarget(target)
    renderer.setSize(16, 16)
    renderer.render(scene, camera, target)
    expect(pixelAt(renderer, target, 31, 31)).toEqual([255, 255, 255, 255])
    renderer.render(scene, camera, other)
    // Disposed right after it was drawn to. The canvas must then get its own viewport back: one of
    // 8 pixels would not reach the corner at 15, 15.
    other.dispose()
    renderer.render(scene, camera)
    const corner = new Uint8Array(4)
    // Read in the same task as the draw, since a browser may empty the canvas's buffer once it has
    // been shown.
    renderer.context.readPixels(15, 15, 1, 1, renderer.context.RGBA, renderer.context.UNSIGNED_BYTE, corner)
    expect([...corner]).toEqual([255, 255, 255, 255])
  })

  test('small copies of a target, and pictures that are too large', () => {
    renderer = makeRenderer(kind)
    const target = new RenderTarget(64, 64, { generateMipmaps: true, isSmooth: true })
    const map = redAndGreen()
    renderer.render(
      new Scene().add(new Mesh(new PlaneGeometry(2, 2), new BasicMaterial({ map }))),
      camera,
      target,
    )
    const dot = new RenderTarget(1, 1)
    const whole = new ShaderMaterial({ ...PICTURE, uniforms: { picture: { value: target } } })
    renderer.render(new Scene().add(new Mesh(new PlaneGeometry(2, 2), whole)), camera, dot)
    // Half the columns are red and half green, so the mean is 255 / 2, about 127. A precision of
    // -1 allows a difference of less than 5.
    expect(pixelAt(renderer, dot, 0, 0)).toEqual([expect.closeTo(127, -1), expect.closeTo(127, -1), 0, 255])

    const large = Object.assign(document.createElement('canvas'), { width: 300, height: 100 })
    // A picture that fits comes back as the same object; a larger one keeps its proportions: 100 *
    // 100 / 300 gives 33.
    expect(clampToMaxSize(large, 300)).toBe(large)
    expect(clampToMaxSize(large, 100)).toMatchObject({ width: 100, height: 33 })
    expect(renderer.context.getError()).toBe(0)
  })

  test('a picture of floats is smooth', () => {
    renderer = makeRenderer(kind)
    const target = new RenderTarget(64, 64)
    const picture = new DataTexture(new Float32Array([1, 0, 0, 1, 0, 1, 0, 1]), 2, 1, RGBAFormat, FloatType)
    Object.assign(picture, { magFilter: LinearFilter, minFilter: LinearFilter, needsUpdate: true })
    const material = new ShaderMaterial({ ...PICTURE, uniforms: { picture: { value: picture } } })
    renderer.render(new Mesh(new PlaneGeometry(2, 2), material), camera, target)
    // Pixel 32 samples at 32.5 / 64 = 0.508, between the texel centres at 0.25 and 0.75, which
    // gives about 123 red and 132 green. Unfiltered, one would be 0 and the other 255.
    const [red, green] = pixelAt(renderer, target, 32, 32)
    expect([red, green].map((part) => part > 100 && part < 155)).toEqual([true, true])
  })

  test('lines, dashes and edges', () => {
    renderer = makeRenderer(kind)
    const target = new RenderTarget(64, 64)
    // 0.02 falls at 1.02 * 32 = 32.64, so in row 32, and 0.52 at 48.64, in column 48. Both keep
    // clear of pixel borders, where rounding would decide which pixel is lit.
    const points = new Float32BufferAttribute([-1, 0.02, 0, 0.52, 0.02, 0, 0.52, 1, 0, 0.52, -1, 0], 3)
    const geometry = new BufferGeometry().setAttribute('position', points)
    const litAt = (object: Object3D, ...at: [number, number][]) => {
      renderer.setClearColor(0)
      renderer.clearTarget(target)
      renderer.render(object, camera, target)
      return at.map(([x, y]) => pixelAt(renderer, target, x, y)[1] > 0)
    }
    const green = new LineMaterial({ color: 0x00ff00 })
    expect(litAt(new Line(geometry, green), [10, 32], [48, 40])).toEqual([true, true])
    // As segments the four points make two separate lines: the level one, and the upright one from
    // top to bottom, which passes 48, 10.
    expect(litAt(new LineSegments(geometry, green), [10, 32], [48, 10])).toEqual([true, true])
    const dashes = new DashedLineMaterial({ color: 0x00ff00, dashSize: 0.25, gapSize: 0.25 })
    // Writes the distance along each segment into the geometry, from 0 at x = -1. A dash and a gap
    // are 0.25 * 32 = 8 pixels each, so pixel 4 is in a dash, 12 in a gap and 20 in the next dash.
    const dashed = new LineSegments(geometry, dashes).computeLineDistances()
    expect(litAt(dashed, [4, 32], [12, 32], [20, 32])).toEqual([true, false, true])
    const edges = new Mesh(new PlaneGeometry(1, 1), new BasicMaterial({ color: 0x00ff00, wireframe: true }))
    // The plane covers pixels 16 to 48. Its two triangles share the diagonal through the middle,
    // which is lit, while 20, 40 lies inside one of them.
    expect(litAt(edges, [20, 40], [32, 32])).toEqual([false, true])
    expect(renderer.context.getError()).toBe(0)
  })
})

test('the canvas: sizes in CSS pixels, its own viewport, its clear colour', () => {
  renderer = makeRenderer('webgl2')
  const { context: gl, domElement: canvas } = renderer
  renderer.setPixelRatio(2)
  renderer.setSize(32, 16)
  expect([canvas.width, canvas.height, canvas.style.width]).toEqual([64, 32, '32px'])
  renderer.setClearColor(0xff8000, 0.5)
  // The colour is multiplied by its alpha: 1 * 0.5, 0.502 * 0.5 and 0.
  expect([...gl.getParameter(gl.COLOR_CLEAR_VALUE)]).toEqual([0.5, expect.closeTo(0.25, 2), 0, 0.5])

  // In CSS pixels as well: at a ratio of 2 this covers 32 of the canvas's 64 columns. Clearing
  // another target in between must not change it.
  renderer.setViewport(0, 0, 16, 16)
  renderer.clearTarget(new RenderTarget(8, 8))
  const scene = new Scene().add(new Mesh(new PlaneGeometry(2, 2), new BasicMaterial()))
  const redAt = (x: number) => {
    const pixel = new Uint8Array(4)
    gl.readPixels(x, 10, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
    return pixel[0]
  }
  renderer.render(scene, camera, null, true)
  // Column 20 is inside the viewport and white. Column 40 is outside and shows the clear colour,
  // so the clear covers more than the viewport.
  expect([redAt(20), redAt(40)]).toEqual([255, expect.closeTo(128, -1)])
  // Black, so that an unwanted clear would turn column 20 from 255 to 0.
  renderer.setClearColor(0)
  renderer.render(new Scene(), camera)
  expect(redAt(20)).toBe(255)

  const errors = vi.spyOn(console, 'error').mockReturnValue()
  // A scene is no camera: this has to be reported once, without throwing, and before anything is
  // cleared.
  renderer.render(scene, scene as never, null, true)
  expect([errors.mock.calls.length, redAt(20)]).toEqual([1, 255])
  expect(gl.getError()).toBe(0)
})

test('a host page may draw with the context in between', () => {
  renderer = makeRenderer('webgl2')
  const { context: gl } = renderer
  const target = new RenderTarget(8, 8)
  // Half transparent, so that the pixel depends on the blend function as well as on the clear
  // colour.
  const glass = new BasicMaterial({ color: 0x00ff00, transparent: true, opacity: 0.5 })
  const scene = new Scene().add(new Mesh(new PlaneGeometry(2, 2), glass))
  renderer.setClearColor(0x0000ff)
  const draw = () => {
    renderer.render(scene, camera, target, true)
    return pixelAt(renderer, target, 4, 4)
  }
  const before = draw()
  renderer.clearTarget(target)
  // State changed behind the renderer's back. With this blend function the plane would replace the
  // blue instead of mixing with it.
  gl.bindFramebuffer(gl.FRAMEBUFFER, null)
  gl.clearColor(1, 0, 0, 1)
  gl.blendFunc(gl.ONE, gl.ZERO)
  gl.useProgram(null)
  renderer.resetGLState()
  expect(draw()).toEqual(before)
})

test('a device without any extension draws the same colours', () => {
  // Built anew for each draw, so that the two renderers share no material or texture.
  const box = () => [
    { matrix: boxAt(0, 0, 0), material: new PhongMaterial({ map: redAndGreen(), mrtIdBuffer: true }) },
  ]
  const draw = () => {
    const target = new RenderTarget(64, 64, { hasDepth: true })
    renderer.lighting.change({ lights: [new AmbientLight()] })
    renderer.clearTarget(target)
    renderer.render(batchOf(box()), camera, target)
    renderer.render(new Scene().add(new LineSegments(new BoxGeometry(), new LineMaterial())), camera, target)
    expect(renderer.context.getError()).toBe(0)
    return pixelsOf(renderer, target)
  }
  renderer = makeRenderer('webgl')
  const expected = draw()
  // By hand, since afterEach reaches only the renderer assigned last.
  renderer.dispose()
  // Has to come before the second renderer is made, so that it finds no extension from the start.
  // Null is also what WebGL answers for one it lacks.
  vi.spyOn(WebGLRenderingContext.prototype, 'getExtension').mockReturnValue(null)
  renderer = makeRenderer('webgl')
  expect([
    renderer.supportsMRT(),
    renderer.supportsStandardDerivatives(),
    renderer.getMaxAnisotropy(),
  ]).toEqual([false, false, 1])
  expect(draw()).toEqual(expected)
})
