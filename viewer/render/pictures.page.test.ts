/*
 * Draws small scenes through `RenderContext` and checks what comes out: the pixels on the canvas,
 * the ids of the parts and the depths in the targets. A test makes a `Picture`, adds parts to its
 * queue, calls `begin`, draws one or more phases and then asks `shown`, which composes the frame
 * before it reads it. Settings and a mocked user agent must be in place before the `Picture` is
 * made, because its constructor sets up the targets. Renderers are shared between pictures, and
 * the variable `renderer` is that of the latest picture.
 */
import { afterAll, afterEach, describe, expect, test, vi } from 'vitest'
import { boxAt, makeWholeModel, type Part } from '../../test/fixtures/makeModel'
import { CONTEXTS, type ContextKind, makeRenderer, pixelAt } from '../../test/fixtures/renderer'
import {
  AmbientLight,
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  DirectionalLight,
  Euler,
  LineSegments,
  Matrix4,
  Mesh,
  Scene,
  Vector3,
} from '../foundation/three'
import { UnifiedCamera } from '../navigation/UnifiedCamera'
import { RENDER_HIDDEN, RENDER_HIGHLIGHTED, RENDER_NORMAL } from '../scene/flags'
import type { RenderBatch } from '../scene/RenderBatch'
import type { RenderModel } from '../scene/RenderModel'
import { RenderScene } from '../scene/RenderScene'
import { isMobileDevice } from '../shared/device'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { LineMaterial } from './LineMaterial'
import { makeLooksState } from './LooksState'
import { PhongMaterial } from './PhongMaterial'
import { RenderContext } from './RenderContext'
import type { RenderContextSettings } from './RenderContextSettings'
import type { RenderTarget } from './RenderTarget'
import type { PictureKind } from './targetPlan'
import type { ViewerMaterial } from './ViewerMaterial'

// Imports are evaluated before this line, so the flag is there for code that runs within the
// tests, not for the top level of the imported modules.
Object.assign(globalThis, { ENABLE_TRACE: false })

/**
 * Width and height of the canvas in pixels. It is even, so that `SIZE / 2` is a whole row and
 * column. Some tests name pixels or margins outright, such as 60 and 80 on the diagonal, and
 * depend on this value.
 */
const SIZE = 96

/** One for each kind of device, because to link its programs takes longer than most pictures. */
const renderers = new Map<string, GlimmetWebGLRenderer>()
let renderer: GlimmetWebGLRenderer

/**
 * The map has to be emptied too, or the next `Picture` would be handed a renderer that is already
 * disposed.
 */
function disposeRenderers(): void {
  for (const one of renderers.values()) one.dispose()
  renderers.clear()
}

afterAll(disposeRenderers)

afterEach(() => {
  // WebGL keeps an error until it is asked for, so one question after the test covers the calls
  // before it. Zero is `NO_ERROR`.
  expect(renderer.context.getError()).toBe(0)
  // Brings back the real user agent after a test that posed as a phone, so that the next picture
  // gets the renderer of its own device.
  vi.restoreAllMocks()
})

/**
 * The context, camera and queue of one picture. Several frames may be drawn with it, each opened
 * by `begin`; without a new `begin`, further phases and overlays add to the frame that is there.
 */
class Picture {
  readonly context = new RenderContext()
  readonly camera = new UnifiedCamera(SIZE, SIZE)
  readonly queue = new RenderScene()

  constructor(kind: ContextKind, settings: Partial<RenderContextSettings> = {}) {
    // The device is part of the key, as in "webgl2 true", so a picture for a phone doesn't get the
    // renderer that was made for a desktop.
    const device = `${kind} ${isMobileDevice()}`
    renderer = renderers.get(device) ?? makeRenderer(kind, SIZE, { premultipliedAlpha: false })
    renderers.set(device, renderer)
    // A reused renderer still has the looks that an earlier test gave it. They are reset in place,
    // within the same object.
    Object.assign(renderer.looks, makeLooksState())
    // Comes before `init`. The caller's settings are spread last, so a test can ask for smoothing;
    // otherwise edges stay hard and colours can be compared exactly.
    Object.assign(this.context.settings, { antialias: false, ...settings })
    this.context.init(renderer, SIZE, SIZE)
    this.context.setClearColors(new Vector3(0, 0, 1))
    this.lookFrom(0, 0, 10)
  }

  /**
   * Always looks at the origin. A new `near` or `far` has no effect until the projection matrix is
   * made again, so whoever changes them later must do that too. Call it before `begin`.
   */
  lookFrom(x: number, y: number, z: number, far = 40): void {
    const { camera } = this
    camera.position.set(x, y, z)
    camera.near = 1
    camera.far = far
    camera.lookAt(0, 0, 0)
    camera.updateProjectionMatrix()
    camera.updateMatrixWorld()
  }

  /** Gives each part a material, which takes part in everything that the picture has. */
  add(parts: Part[], materialOf: (index: number) => ViewerMaterial): RenderModel {
    const model = makeWholeModel(parts)
    parts.forEach((_, i) => {
      // A part's place in `parts` is its fragment index, which the tests use to hide or highlight
      // it. The id that it leaves in the picture is one higher.
      model.getFragmentList().setMaterial(i, this.prepare(materialOf(i)))
    })
    this.queue.addModel(model)
    return model
  }

  /**
   * Changes the material itself and hands the same one back, so that it can be used within an
   * expression. It needs the context to be initialised, which the constructor has done.
   */
  prepare<Kind extends ViewerMaterial>(material: Kind): Kind {
    this.context.applyMRTFlags(material)
    return material
  }

  /**
   * The lights matter to plain materials only: those from `glow` are black apart from what they
   * emit.
   */
  begin(scene = new Scene(), kind?: PictureKind): void {
    const sun = new DirectionalLight(0xffffff, 0.7)
    sun.position.set(1, 2, 3)
    this.context.beginScene(scene, this.camera, [sun, new AmbientLight(0x808080)], true, kind)
  }

  /** One phase of the picture, as the frame loop draws it. */
  drawPhase(phase: number, override: ViewerMaterial | null = null): void {
    this.queue.reset(this.camera, phase, true)
    // One call of `renderSome` may leave batches over, so it is called until the queue is done.
    while (!this.queue.isDone()) {
      this.queue.renderSome((batch) => {
        batch.overrideMaterial = override
        // Ghosts take another way than solid parts, which is why they leave no trace in the
        // colour, depth and id targets.
        if (phase === RENDER_HIDDEN) this.context.renderGhosts(batch)
        else this.context.renderScenePart(batch, true, phase === RENDER_NORMAL, true)
        // The same batch can come up again in a later phase, where it should show its own
        // materials.
        batch.overrideMaterial = null
      }, 1000)
    }
  }

  /**
   * The field isn't public, hence the cast. The compiler therefore won't notice here when the
   * field is renamed.
   */
  targets(): { normalDepth: RenderTarget; color: RenderTarget } {
    return (this.context as unknown as { targets: ReturnType<Picture['targets']> }).targets
  }

  ids(): number[] {
    const { buffer } = this.context.readbackTargetId() ?? { buffer: new Uint8Array() }
    // An id is spread over two bytes, the low one in red: 2 and 1 give 2 + 256 = 258. Where no
    // part was drawn both are 255, which gives 65535. Without a target to read, the list is empty.
    return Array.from({ length: buffer.length / 4 }, (_, i) => buffer[4 * i] + 256 * buffer[4 * i + 1])
  }

  /** What stands on the screen: red, green, blue and alpha of each pixel, from the bottom row up. */
  shown(): number[][] {
    // Composes on each call, so overlays or ghosts drawn since the last call are in the result.
    this.context.composeFinalFrame()
    const { context: gl } = renderer
    const pixels = new Uint8Array(SIZE * SIZE * 4)
    // Without a framebuffer the pixels come from the canvas. They are read in the same task that
    // drew them, because a browser may empty the canvas after it has presented it.
    gl.bindFramebuffer(gl.FRAMEBUFFER, null)
    gl.readPixels(0, 0, SIZE, SIZE, gl.RGBA, gl.UNSIGNED_BYTE, pixels)
    // The pixel in column x of row y is at `y * SIZE + x`, so the middle of the picture is at 48 *
    // 96 + 48 = 4656.
    return Array.from({ length: SIZE * SIZE }, (_, i) => [...pixels.subarray(4 * i, 4 * i + 4)])
  }
}

describe.each(CONTEXTS)('%s', (kind) => {
  test('a rehearsal of the full-screen steps leaves nothing in the picture', () => {
    const [unprepared, rehearsed] = [false, true].map((isRehearsed) => {
      // Both pictures start with a new renderer. With a shared one the second would find programs
      // and state that the first left behind.
      disposeRenderers()
      const picture = new Picture(kind, { sao: true, antialias: true })
      if (isRehearsed) picture.context.rehearse()
      picture.add([{ matrix: boxAt(0, 0, 0) }, { matrix: boxAt(1, 0, 1) }], () => glow(0xff0000))
      picture.begin()
      picture.drawPhase(RENDER_NORMAL)
      return picture.shown()
    })
    expect(rehearsed).toEqual(unprepared)
  })

  test('a picture at rest is as clean as one that was drawn sixteen times over, also below a selection', () => {
    const picture = new Picture(kind, { sao: true, antialias: true })
    picture.context.setClearColors(new Vector3(0.8, 0.8, 0.8))
    // Bars 0.06 wide are thinner than a pixel, which covers about 0.09 at this distance. The
    // slight turn makes their edges cross the pixel columns, so a single picture shows them
    // broken.
    const bar = (x: number) =>
      new Matrix4()
        .makeRotationZ(0.1)
        .setPosition(x, 0, 0)
        .scale(new Vector3(0.06, 7, 0.06))
    const bars = [-3, -1, 1, 3].map((x) => ({ matrix: bar(x) }))
    picture.add([...bars, { matrix: boxAt(0, 0, -3, 4) }], (i) => glow(i < 4 ? 0x808080 : 0xc0c0c0))
    const { context, camera } = picture
    const draw = (what: PictureKind = 'resting') => {
      picture.begin(undefined, what)
      picture.drawPhase(RENDER_NORMAL)
      return true
    }
    // Each shift starts from this copy; shifts applied to the camera's own matrix would add up.
    const projection = camera.projectionMatrix.clone()

    context.initPostPipeline(true, false)
    const sum = new Float64Array(SIZE * SIZE * 4)
    for (let i = 0; i < 16; i++) {
      // A pixel is `2 / SIZE` wide in clip space, so places 0 to 15 become shifts from -0.47 to
      // 0.47 of a pixel. As 7 and 16 share no factor, y also takes each of the 16 places once: x =
      // 3 goes with y = 21 % 16 = 5.
      const [x, y] = [i, (i * 7) % 16].map((place) => (place - 7.5) / 8 / SIZE)
      // Multiplied from the left, the shift acts after the projection and is scaled by w, so that
      // near and far things move by the same part of a pixel.
      camera.projectionMatrix.copy(projection).premultiply(new Matrix4().makeTranslation(x, y, 0))
      draw()
      picture.shown().forEach((pixel, at) => {
        pixel.forEach((channel, k) => {
          sum[4 * at + k] += channel / 16
        })
      })
    }
    // The pictures under test have to be drawn without a shift, as the reference is the mean
    // around this position.
    camera.projectionMatrix.copy(projection)
    // Share of the pixels in which some channel is more than 24 steps from the mean. Of 9216
    // pixels, 0.02 are about 184 and 0.001 are 9.
    const shareOff = () => {
      const off = picture
        .shown()
        .filter((pixel, at) => pixel.some((channel, k) => Math.abs(channel - sum[4 * at + k]) > 24))
      return off.length / SIZE ** 2
    }

    context.initPostPipeline(true, true)
    draw()
    // A single picture must be visibly worse than the mean, or the limit after refining would
    // prove nothing.
    expect(shareOff()).toBeGreaterThan(0.02)
    const ids = picture.ids()
    // `refine` is called until it reports that nothing is left to do. Whatever it does to the
    // camera meanwhile, the projection must be back after each step.
    while (context.refine(() => draw('refining'))) expect(camera.projectionMatrix).toEqual(projection)
    expect(shareOff()).toBeLessThan(0.001)
    expect(picture.ids()).toEqual(ids)
    // What lies over the model is smooth at its edges, and leaves the rest as it is.
    const mark = new Mesh(new BoxGeometry(0.5, 0.5, 0.5)).translateY(-3.5)
    const materialPre = new PhongMaterial({ color: 0, specular: 0, emissive: 0x0000ff, depthWrite: false })
    context.renderOverlays([{ scene: new Scene().add(mark), isSelection: true, materialPre }])
    expect(shareOff()).toBeLessThan(0.012)
    context.clearAllOverlays()
    // A new picture at rest starts over from a single drawing, so it is as rough as the first one.
    draw()
    expect(shareOff()).toBeGreaterThan(0.02)
  })

  test('what each state of a part leaves in the targets', () => {
    const picture = new Picture(kind, { sao: true })
    const columns = { normal: -4, highlighted: -2, hidden: 0, off: 2, background: 4 }
    const [normal, highlighted, hidden, off] = [0, 1, 2, 3]
    picture.lookFrom(0, 0, 12)
    const model = picture.add(
      [columns.normal, columns.highlighted, columns.hidden, columns.off].map((x) => ({
        matrix: boxAt(x, 0, 0),
      })),
      () => glow(0xff0000),
    )
    // The three states are set before any phase is drawn, since the phase decides by them which
    // parts it takes.
    model.setHighlighted(highlighted, true)
    model.setVisibility(hidden, false)
    model.getFragmentList().setFragOff(off, true)
    // Green tells the override from the parts' own red, so a colour in the result shows which
    // phase drew it.
    const look = { color: 0, specular: 0, emissive: 0x00ff00 }
    picture.begin()
    picture.drawPhase(RENDER_HIGHLIGHTED, picture.prepare(new PhongMaterial(look)))
    picture.drawPhase(RENDER_NORMAL)
    picture.drawPhase(
      RENDER_HIDDEN,
      picture.prepare(new PhongMaterial({ ...look, transparent: true, opacity: 0.2, depthWrite: false })),
    )

    const { normalDepth, color } = picture.targets()
    const seen = Object.fromEntries(
      Object.entries(columns).map(([state, x]) => {
        // From a place on the x axis to a pixel column. Half the height seen at distance 12 is 12
        // * tan(22.5°) = 4.97, so x = -4 lands at (0.5 - 4 / 9.94) * 96 = 9.4, column 9.
        const at = Math.round((0.5 + x / (2 * 12 * Math.tan(Math.PI / 8))) * SIZE)
        const depth = new Float32Array(4)
        // The third channel holds the depth in the camera's space, which is negative in front of
        // it. The front of a box is at z = 0.5, seen from 12: -11.5. Zero means that nothing was
        // written.
        renderer.readRenderTargetPixels(normalDepth, at, SIZE / 2, 1, 1, depth)
        const [r, g, b] = pixelAt(renderer, color, at, SIZE / 2)
        return [state, [[r, g, b], picture.ids()[(SIZE / 2) * SIZE + at], Math.round(depth[2] * 10) / 10]]
      }),
    )
    expect(seen).toEqual({
      normal: [[255, 0, 0], normal + 1, -11.5],
      // Where all targets are drawn at once, highlighted parts throw occlusion as well.
      highlighted: [[0, 255, 0], highlighted + 1, kind === 'webgl2' ? -11.5 : 0],
      // Ghosts have a target of their own.
      hidden: [[0, 0, 255], 65535, 0],
      off: [[0, 0, 255], 65535, 0],
      background: [[0, 0, 255], 65535, 0],
    })
  })

  test.each([true, false])('behind many ghosts a part is as clear as alone, with occlusion: %s', (sao) => {
    const picture = new Picture(kind, { sao })
    // Three columns to look at: a single ghost, twenty ghosts in a row, and twenty ghosts before a
    // solid red box.
    const [one, many, before] = [-3, 0, 3]
    const row = (x: number) => Array.from({ length: 20 }, (_, i) => ({ matrix: boxAt(x, 0, i / 10) }))
    const ghosts = [{ matrix: boxAt(one, 0, 0) }, ...row(many), ...row(before)]
    const model = picture.add([...ghosts, { matrix: boxAt(before, 0, -2, 2) }], () => glow(0xff0000))
    ghosts.forEach((_, i) => {
      model.setVisibility(i, false)
    })
    const look = { color: 0, specular: 0, transparent: true, opacity: 0.1, depthWrite: false }
    picture.begin()
    picture.drawPhase(RENDER_NORMAL)
    const seen = () => {
      const shown = picture.shown()
      return [one, many, before].map((x) => {
        // 9.5 is the distance to the front of a box at the origin, seen from 10. For x = 3 this
        // gives column 85.
        const column = Math.round((0.5 + x / (2 * 9.5 * Math.tan(Math.PI / 8))) * SIZE)
        // In tenths of full brightness: 255 becomes 10 and 230 becomes 9.
        return shown[(SIZE / 2) * SIZE + column].slice(0, 3).map((channel) => Math.round(channel / 25.5))
      })
    }
    const alone = seen()
    // Adds the ghosts to the frame that `alone` was read from. One black ghost of opacity 0.1
    // leaves 0.9 of the blue. Twenty blended one over the other would leave 0.9 ** 20 = 0.12, far
    // below the 7 tenths expected here.
    picture.drawPhase(RENDER_HIDDEN, picture.prepare(new PhongMaterial(look)))
    // What is shown gets no darker than behind a single ghost, and the background stays light.
    expect([alone, seen()]).toEqual([
      [
        [0, 0, 10],
        [0, 0, 10],
        [10, 0, 0],
      ],
      [
        [0, 0, 9],
        [0, 0, 7],
        [9, 0, 0],
      ],
    ])
  })

  test('a selection shines faintly through what hides it', () => {
    const picture = new Picture(kind)
    picture.add([{ matrix: boxAt(-2, 0, 2, 4) }], () => glow(0xffffff))
    picture.begin()
    picture.drawPhase(RENDER_NORMAL)
    // Reaches from x = -3 to 3 at the origin. The white box covers x = -4 to 0 and comes nearer to
    // the eye, so it hides the left half and leaves the right half free.
    const selected = new Scene().add(new Mesh(new BoxGeometry(6, 2, 1)))
    const look = { color: 0, specular: 0, emissive: 0x4040ff, depthWrite: false }
    const materialPre = new PhongMaterial(look)
    const materialPost = new PhongMaterial({ ...look, transparent: true, opacity: 0.15 })
    picture.context.renderOverlays([
      { scene: new Scene() },
      { scene: selected, isSelection: true, materialPre, materialPost },
    ])

    const shown = picture.shown()
    const at = (x: number) => shown[(SIZE / 2) * SIZE + x].slice(0, 3)
    // Over the blue background a quarter of its grey stays, over the white box nearly everything.
    expect(at(SIZE / 2 + 12)[0] / 255).toBeCloseTo(0.25 * 0.114 + 0.75 * (64 / 255), 1)
    expect(at(SIZE / 2 - 12)[0] / 255).toBeGreaterThan(0.85)
    // The selection must leave some trace on the white box, or it wouldn't shine through at all.
    expect(at(SIZE / 2 - 12)[0]).toBeLessThan(255)
    // `renderOverlays` clears its target first, so an empty scene takes the selection away without
    // the model being drawn again.
    picture.context.renderOverlays([{ scene: new Scene() }])
    expect(picture.shown()[(SIZE / 2) * SIZE + SIZE / 2 + 12].slice(0, 3)).toEqual([0, 0, 255])
  })

  test('a selected part is marked all over, also by who stands in the middle of the building', () => {
    const picture = new Picture(kind)
    const matrix = new Matrix4().makeRotationFromEuler(new Euler(0.3, 0.5, 0.7)).scale(new Vector3(3, 3, 3))
    const model = picture.add([{ matrix }], () => glow(0xff0000))
    const frags = model.getFragmentList()
    // The same geometry, but placed by the library's mesh and not by the model's batch. The two
    // depths can differ by rounding, and the mark must still win everywhere.
    const part = new Mesh(frags.getVizmesh(0)?.geometry)
    part.applyMatrix4(matrix)
    const materialPre = new PhongMaterial({ color: 0, specular: 0, emissive: 0x0000ff, depthWrite: false })
    // Only the near plane differs between the two pictures. Even 5 cuts nothing off: the box
    // reaches 2.6 from the origin at most, and the eye is 10 away.
    const shownWith = (near: number) => {
      picture.camera.near = near
      picture.camera.updateProjectionMatrix()
      picture.begin()
      picture.drawPhase(RENDER_NORMAL)
      picture.context.renderOverlays([{ scene: new Scene().add(part), isSelection: true, materialPre }])
      return picture.shown()
    }
    for (let angle = 0; angle < 6; angle++) {
      picture.lookFrom(10 * Math.sin(angle), 1, 10 * Math.cos(angle))
      // A near plane just before the eyes leaves few steps of depth for the rest.
      const [close, far] = [shownWith(0.003), shownWith(5)]
      const others = close.filter((pixel, i) => pixel.join() !== far[i].join())
      expect(others.length, `seen from ${angle}`).toBeLessThan(20)
    }
  })

  test('a batch that is drawn for shadows shows what the last phase left out', () => {
    const picture = new Picture(kind)
    const model = picture.add([{ matrix: boxAt(0, 0, 0, 4) }], () => new PhongMaterial())
    picture.begin()
    // Highlighted parts belong to another phase, so the normal phase leaves this one out and its
    // pixel has no id.
    model.setHighlighted(0, true)
    picture.drawPhase(RENDER_NORMAL)
    // The list can have empty places, which `find(Boolean)` skips.
    const batch = model.getGeomScenes().find(Boolean) as RenderBatch
    const draw = () => {
      picture.context.renderScenePart(batch, true, true, true)
      return picture.context.idAtPixel(0, 0)
    }
    expect(draw()).toBe(-1)
    batch.forceVisible = true
    expect(draw()).toBe(1)
  })

  test('a line on a box is seen and keeps the id below it, also after the targets changed', () => {
    const picture = new Picture(kind)
    const material = new PhongMaterial()
    // The line lies 0.001 inside the box, whose front is at z = 2. Only because the offset pushes
    // the box back in depth does the line pass the depth test.
    Object.assign(material, { polygonOffset: true, polygonOffsetUnits: 1000 })
    picture.add([{ matrix: boxAt(0, 0, 0, 4) }], () => material)
    const ends = new BufferAttribute(new Float32Array([-2, 0.01, 1.999, 2, 0.01, 1.999]), 3)
    const line = new LineSegments(
      new BufferGeometry().setAttribute('position', ends),
      picture.prepare(new LineMaterial({ color: 0xffff00 })),
    )
    for (const sao of [false, true]) {
      picture.context.initPostPipeline(sao, false)
      // Occlusion changes the targets, so the box's material gets its flags anew in each round.
      picture.prepare(material)
      picture.begin()
      picture.drawPhase(RENDER_NORMAL)
      picture.context.renderScenePart(new Scene().add(line), true, true, true)
      // Part 0 has id 1. The line is drawn over this pixel but must not replace the id, so that a
      // click on it still finds the part.
      expect(picture.context.idAtPixel(0, 0.005)).toBe(1)
      const yellow = picture.shown().filter(([r, g, b]) => r > 250 && g > 250 && b < 5)
      expect(yellow.length).toBeGreaterThan(SIZE / 3)
    }
  })

  test.each(['perspective', 'orthographic', 'fine'])('a corner is darker than the floor, %s', (view) => {
    const picture = new Picture(kind, { sao: true, useSSAA: view === 'fine' })
    picture.add(
      [
        { matrix: new Matrix4().makeScale(200, 10, 200).setPosition(0, -5, 0) },
        { matrix: new Matrix4().makeScale(200, 60, 10).setPosition(0, 30, -30) },
      ],
      () => glow(0xffffff),
    )
    picture.lookFrom(0, 80, 80, 400)
    picture.context.setAOOptions(40)
    // Converts the camera that `lookFrom` has just placed, so it has to follow that call and
    // precede `begin`.
    if (view === 'orthographic') picture.camera.toOrthographic()
    picture.begin()
    picture.drawPhase(RENDER_NORMAL)
    const shown = picture.shown()
    // The corner of floor and wall runs across the picture, in the row that its point in the middle has.
    const corner = new Vector3(0, 0, -25).project(picture.camera)
    const row = (y: number) => {
      // Clip space runs from -1 to 1: y = -0.5 becomes row 24, on the floor well before the wall.
      // Twenty pixels at either side are left out of the mean.
      const start = Math.round((y * 0.5 + 0.5) * SIZE) * SIZE
      const greens = shown.slice(start + 20, start + SIZE - 20).map(([, g]) => g)
      return greens.reduce((sum, g) => sum + g, 0) / greens.length
    }
    expect(row(corner.y)).toBeLessThan(row(-0.5) - 15)
    expect(row(-0.5)).toBeGreaterThan(245)
    expect(Math.min(...shown.map(([, g, b]) => g + b))).toBeGreaterThan(60)
  })

  test('depths on a phone end before its half floats do', () => {
    vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Android')
    const picture = new Picture(kind, { sao: true })
    // In millimetres.
    picture.add([{ matrix: new Matrix4().makeScale(3e5, 3e5, 1) }], () => glow(0xffffff))
    // The wall is about 100,000 away, beyond the 65,504 at which half floats end.
    picture.lookFrom(0, 0, 1e5, 4e5)
    picture.begin()
    picture.drawPhase(RENDER_NORMAL)
    const texel = new Float32Array(4)
    renderer.readRenderTargetPixels(picture.targets().normalDepth, SIZE / 2, SIZE / 2, 1, 1, texel)
    // A precision of -2 allows a difference of 50, so neither infinity nor the largest half float
    // would pass.
    expect(texel[2]).toBeCloseTo(-65000, -2)
    expect(new Set(picture.shown().map(([, g]) => g))).toEqual(new Set([255]))
  })

  test.each(['a desktop', 'a phone', 'fine'])(
    'a plain wall hides nothing of itself, seen from anywhere on %s',
    (on) => {
      if (on === 'a phone') vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Android')
      const picture = new Picture(kind, { sao: true, useSSAA: on === 'fine' })
      picture.add([{ matrix: new Matrix4().makeScale(4000, 4000, 1) }], () => glow(0xffffff))
      for (const distance of [6, 40, 300]) {
        for (const degrees of [0, 20, 40, 60]) {
          const angle = (degrees * Math.PI) / 180
          // The far plane moves away with the eye, so the ratio of the depths stays alike at each
          // distance.
          picture.lookFrom(distance * Math.sin(angle), 0, distance * Math.cos(angle), 5 * distance)
          picture.begin()
          picture.drawPhase(RENDER_NORMAL)
          const darkest = Math.min(...picture.shown().map(([, g]) => g))
          expect(darkest, `${degrees} degrees, ${distance} away`).toBeGreaterThan(252)
        }
      }
    },
  )

  test.each(['a desktop', 'a phone'])('slabs that meet in hairline cracks are one white roof on %s', (on) => {
    if (on === 'a phone') vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Android')
    const picture = new Picture(kind, { sao: true })
    const turned = new Matrix4().makeRotationZ(0.1)
    const slab = (x: number, z: number, width: number) => ({
      matrix: turned.clone().multiply(new Matrix4().makeScale(width, 40, 1).setPosition(x, 0, z)),
    })
    // Slabs 1.98 wide stand 2 apart, which leaves cracks of 0.02, about a quarter of a pixel.
    const slabs = Array.from({ length: 20 }, (_, i) => slab(2 * i - 19, 0, 1.98))
    // The wide slab behind is white as well and closes the view through the cracks. Anything
    // darker is therefore occlusion and not the background.
    picture.add([...slabs, slab(0, -4, 40)], () => glow(0xffffff))
    for (const x of [0, 8]) {
      picture.lookFrom(x, 0, 10)
      picture.begin()
      picture.drawPhase(RENDER_NORMAL)
      // The outermost pixels have no neighbours to go by.
      const inside = picture.shown().filter((_, i) => Math.abs((i % SIZE) - SIZE / 2) < SIZE / 2 - 6)
      expect(Math.min(...inside.map(([, g]) => g)), `from ${x}`).toBeGreaterThan(250)
    }
  })

  test('the corner of a room is no darker where it leaves the picture', () => {
    const picture = new Picture(kind, { sao: true })
    const plate = (x: number, y: number, width: number, height: number) => ({
      matrix: new Matrix4().makeTranslation(x, y, 0).scale(new Vector3(width, height, 40)),
    })
    // The plates meet at x = y = 1 and reach past the eye in depth, so the edge between them runs
    // along the picture's diagonal and out at its top right.
    picture.add([plate(0, 1.5, 9, 1), plate(1.5, 0, 1, 9)], () => glow(0xffffff))
    picture.begin()
    picture.drawPhase(RENDER_NORMAL)
    const shown = picture.shown()
    // The darkest green on the diagonal, where row and column are equal.
    const along = (from: number, to: number) =>
      Math.min(...Array.from({ length: to - from }, (_, i) => shown[(from + i) * SIZE + from + i][1]))
    expect(along(80, SIZE)).toBeGreaterThan(along(60, 80) - 10)
  })

  test.each(['occlusion', 'lines'])('half floats leave no %s on a slanted wall', (effect) => {
    vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Android')
    const picture = new Picture(kind, { sao: true })
    picture.context.setAOOptions(10, 5)
    if (effect === 'lines') picture.context.toggleCelShading(true)
    picture.add([{ matrix: new Matrix4().makeScale(500, 500, 1) }], () => glow(0xffffff))
    // The eye is 170 away at 45 degrees. Between 128 and 256 half floats are 0.125 apart, so the
    // depths of the smooth wall become small stairs, which must not be taken for edges.
    picture.lookFrom(120, 0, 120, 600)
    picture.begin()
    picture.drawPhase(RENDER_NORMAL)
    expect(Math.min(...picture.shown().map(([, g]) => g))).toBeGreaterThan(250)
  })
})

/**
 * Light adds nothing to a black material without highlights, so the emitted colour arrives as it
 * is: 0xff0000 is read back as 255, 0, 0.
 */
function glow(emissive: number): PhongMaterial {
  return new PhongMaterial({ color: 0, emissive, specular: 0 })
}
