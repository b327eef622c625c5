/*
 * Drives real render contexts with a fake renderer that draws nothing and writes down which
 * full-screen step read which target and wrote to which. `setUp` connects the two at 64 x 64, and
 * most tests then compare the notes or count them. Others look at the settings or the targets,
 * which are reached through a cast because they are private. The notes pile up in one array for a
 * whole test, so a test that is interested in a single frame empties them first.
 */
import { expect, test, vi } from 'vitest'
import { Mesh, Scene, Vector3 } from '../foundation/three'
import { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { GlimmetWebGLRenderer } from './GlimmetWebGLRenderer'
import { LightingState } from './LightingState'
import { makeLooksState } from './LooksState'
import { PhongMaterial } from './PhongMaterial'
import type { FullScreenPass } from './PostProcessing'
import { RenderContext } from './RenderContext'
import type { RenderContextSettings } from './RenderContextSettings'
import { RenderTarget } from './RenderTarget'
import type { ShaderMaterial } from './ShaderMaterial'
import { StepWatch } from './StepWatch'
import { BlendShader, CelShader, CopyShader, FXAAShader, SAOShader } from './shaders/postShaders'

Object.assign(globalThis, { ENABLE_TRACE: false })

/** The chain of a picture, told by a renderer that only takes notes. */

const STEPS = new Map<unknown, string>([
  [BlendShader, 'compose'],
  [CelShader, 'cel'],
  [FXAAShader, 'fxaa'],
  [CopyShader, 'copy'],
  [SAOShader, 'sao'],
])

/**
 * `settings` are what the context wishes for before it meets the renderer. With `works` false both
 * checks of drawing into targets fail, as on a device that lacks the ability.
 */
function setUp(settings: Partial<RenderContextSettings>, works = true) {
  const notes: string[] = []
  const renderer = {
    lighting: new LightingState(),
    looks: makeLooksState(),
    stepWatch: new StepWatch(),
    getPixelRatio: () => 1,
    isContextLost: () => false,
    setSize: vi.fn(),
    prepare() {},
    supportsMRT: () => true,
    verifyMRTWorks: () => works,
    verifyTargetWorks: () => works,
    context: { clearColor: vi.fn() },
    setClearColor() {},
    getClearAlpha: () => 0,
    setClearAlpha() {},
    clearTarget: vi.fn(),
    readRenderTargetPixels: vi.fn((..._: unknown[]) => {}),
    // Full-screen steps arrive as a scene whose first child carries the shader, which is how they
    // are recognised. Other meshes are noted as 'other', and an empty scene leaves no note.
    render(scene: Scene, _camera: unknown, target: RenderTarget | null = null) {
      const material = (scene.children[0] as Mesh | undefined)?.material as ShaderMaterial | undefined
      const step = STEPS.get(material?.shader)
      // A step without a `tDiffuse` picture gets 'screen' as its source too, because `nameOf`
      // answers that for anything missing. Hence 'sao screen>post2' further down.
      if (step) notes.push(`${step} ${nameOf(material?.uniforms.tDiffuse?.value)}>${nameOf(target)}`)
      else if (material) notes.push('other')
    },
  }
  const context = new RenderContext()
  // Has to precede `init`: as long as the looks have version 0, `init` copies the effects from
  // these settings into them, and then derives the settings from the looks again.
  Object.assign(context.settings, settings)
  context.init(renderer as unknown as GlimmetWebGLRenderer, 64, 64)
  const { targets } = context as unknown as { targets: Record<string, RenderTarget | undefined> }
  // Searches the live targets at the moment of drawing, so names stay right after a resize. It is
  // initialised only after `init`, which therefore must not draw any of the known steps.
  const nameOf = (target: unknown) =>
    target ? Object.keys(targets).find((name) => targets[name] === target) : 'screen'
  const finalPass: FullScreenPass = {
    render: (_, to, from) => notes.push(`final ${nameOf(from)}>${nameOf(to)}`),
  }
  return { context, renderer, targets, notes, finalPass }
}

// All steps but the last write to post1 and post2 in turn, and the next one reads what was
// written. With three steps, compose fills post1, fxaa reads it and fills post2, and the last
// reads post2 and draws on the screen.
test.each([
  // [composed, antialias, finish, chain]
  [false, true, 'final', 'fxaa color>post1, final post1>screen'],
  [false, true, 'toon', 'cel color>post1, fxaa post1>screen'],
  [false, true, '', 'fxaa color>screen'],
  [false, false, 'final', 'final color>screen'],
  [false, false, 'toon', 'cel color>post1, copy post1>screen'],
  [false, false, '', 'copy color>screen'],
  [true, true, 'final', 'compose color>post1, fxaa post1>post2, final post2>screen'],
  [true, true, 'toon', 'compose color>post1, cel post1>post2, fxaa post2>screen'],
  [true, true, '', 'compose color>post1, fxaa post1>screen'],
  [true, false, 'final', 'compose color>post1, final post1>screen'],
  [true, false, 'toon', 'compose color>post1, cel post1>post2, copy post2>screen'],
  [true, false, '', 'compose color>screen'],
])('composed %s, smooth %s, %s: %s', (isComposed, antialias, finish, chain) => {
  const customPresentPass = finish === 'final'
  const { context, notes, finalPass } = setUp({ antialias, customPresentPass, toonShaded: finish === 'toon' })
  // The background under the pointer counts as well.
  if (isComposed) context.rolloverObjectId(-1)
  context.presentBuffer(customPresentPass ? finalPass : undefined)
  expect(notes.join(', ')).toBe(chain)
})

/** Something to see. */
const thing = () => new Scene().add(new Mesh())

test('occlusion is computed once for a scene that has something in it, and left out on request', () => {
  const { context, notes } = setUp({ sao: true })
  const compose = (...args: boolean[]) => {
    // Emptied in place, since the renderer holds on to this very array.
    notes.length = 0
    context.composeFinalFrame(...args)
    return notes.length
  }
  const camera = new UnifiedCamera(64, 64)
  context.beginScene(new Scene(), camera, [], true)
  // Nothing stands before the background, so occlusion is off, compose has nothing to add, and
  // only smoothing is left.
  expect(compose()).toBe(1)
  context.beginScene(thing(), camera, [], true)
  // Five levels, occlusion, two blurs, compose, smooth.
  expect(compose()).toBe(10)
  // The scene has kept its version, so the occlusion in post2 is used again: compose and smooth
  // remain.
  expect(compose()).toBe(2)
  expect(compose(true)).toBe(1)
  expect(context.getBlendPass().uniforms.useAO.value).toBe(0)
  context.setAOOptions(3)
  // The new radius made the occlusion stale. Without presenting, 5 levels + 1 occlusion + 2 blurs
  // = 8 passes.
  expect(compose(false, false, true)).toBe(8)
  expect(compose()).toBe(2)
  // Without clearing, the earlier mesh still counts as something to see, although this scene is
  // empty. The version has moved on, so all 10 passes run again.
  context.beginScene(new Scene(), camera, [], false)
  expect(compose()).toBe(10)
  context.beginScene(new Scene(), camera, [], true)
  expect(compose()).toBe(1)
})

test('a last pass that needs the target of the occlusion makes it stale', () => {
  const { context, notes, finalPass } = setUp({ sao: true, customPresentPass: true })
  context.beginScene(thing(), new UnifiedCamera(64, 64), [], true)
  context.composeFinalFrame(false, false, true)
  // Compose goes to post1 and fxaa to post2, where the occlusion was, so it has to be computed
  // anew even though the scene is the same.
  context.presentBuffer(finalPass)
  notes.length = 0
  context.computeSSAO()
  expect(notes).toContain('sao screen>post2')
})

test('a size of 0 x 0 releases all targets, whose depth buffer they share', () => {
  const { context, targets, notes } = setUp({ sao: true })
  const ids = targets.ids as RenderTarget
  const released = vi.fn()
  ids.addEventListener('dispose', released)
  context.setSize(0, 0)
  expect(released).toHaveBeenCalledOnce()
  expect(Object.values(targets).some((target) => target instanceof RenderTarget)).toBe(false)
  const told = vi.spyOn(console, 'error').mockReturnValue()
  context.beginScene(new Scene(), new UnifiedCamera(64, 64), [], true)
  // The second frame shows that the message about a canvas of size zero is given once per context,
  // not once per frame.
  context.beginScene(new Scene(), new UnifiedCamera(64, 64), [], true)
  context.composeFinalFrame()
  expect(told).toHaveBeenCalledOnce()
  expect(notes).toEqual([])
  context.setSize(64, 64)
  expect(targets.ids).not.toBe(ids)
  expect(targets.ids?.shareDepthFrom).toBe(targets.color)
})

test('materials write what can be drawn together', () => {
  const { context } = setUp({})
  const material = new PhongMaterial()
  const { version } = material
  context.applyMRTFlags(material)
  context.applyMRTFlags(material)
  // One step of the version for two calls: the second finds the flags as they should be and
  // returns before asking for another program.
  expect(material).toMatchObject({ mrtNormals: false, mrtIdBuffer: true, version: version + 1 })
  context.initPostPipeline(true, true)
  context.applyMRTFlags(material)
  expect(material).toMatchObject({ mrtNormals: true, mrtIdBuffer: true })
})

test('a phone, which has no ids, draws a part of the scene once for colours and depths', () => {
  vi.stubGlobal('navigator', { userAgent: 'Android' })
  const { context, renderer, targets } = setUp({ sao: true })
  // The user agent matters only while the context is set up; what was decided then holds for the
  // rest of the test.
  vi.unstubAllGlobals()
  const render = vi.spyOn(renderer, 'render')
  context.beginScene(new Scene(), new UnifiedCamera(64, 64), [], true)
  // Forgets what `beginScene` may have drawn, so that only the part below is counted.
  render.mockClear()
  context.renderScenePart(thing(), true, true, true)
  expect(render.mock.calls.map(([, , into]) => into)).toEqual([[targets.color, targets.normalDepth]])
})

test('toon shading and occlusion exclude each other; drawings have neither, and give both back', () => {
  const { context } = setUp({ sao: true })
  const state = () => {
    const { sao, toonShaded, idbuffer, antialias } = context.settings
    return { sao, toonShaded, idbuffer, antialias }
  }
  const idMaterial = new PhongMaterial()
  context.enter2DMode(idMaterial)
  // Entering twice must not spoil what `exit2DMode` gives back.
  context.enter2DMode(idMaterial)
  expect(state()).toEqual({ sao: false, toonShaded: false, idbuffer: true, antialias: false })
  context.exit2DMode()
  expect(state()).toEqual({ sao: true, toonShaded: false, idbuffer: true, antialias: true })
  context.toggleCelShading(true)
  expect(state()).toEqual({ sao: false, toonShaded: true, idbuffer: true, antialias: true })
  context.toggleCelShading(false)
  expect(state()).toEqual({ sao: true, toonShaded: false, idbuffer: false, antialias: true })
})

test('all contexts of a renderer have the same looks; a plain one draws no effects', () => {
  const { context, renderer } = setUp({ sao: true })
  const plain = new RenderContext()
  // Set before `init`, which already reads it when it derives the settings from the looks.
  plain.settings.isPlain = true
  plain.init(renderer as unknown as GlimmetWebGLRenderer, 64, 64)
  plain.initPostPipeline(true, false)
  plain.setAOOptions(3)
  expect(plain.settings).toMatchObject({ sao: false, antialias: false, idbuffer: false })
  // The looks are shared but the settings are not: the first context sees what the plain one
  // changed only when it follows.
  context.followLooks()
  expect(context.settings).toMatchObject({ sao: true, antialias: false, idbuffer: true })
  expect(context.getAORadius()).toBe(3)
})

test('a device that cannot draw depths has neither occlusion nor toon shading', () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  const { context, targets } = setUp({ sao: true }, false)
  expect([context.settings.sao, targets.normalDepth]).toEqual([false, undefined])
})

test('an id is read once for each pixel until something is drawn', () => {
  const { context, renderer } = setUp({})
  const { readRenderTargetPixels: read } = renderer
  context.beginScene(new Scene(), new UnifiedCamera(64, 64), [], true)
  context.idAtPixel(0, 0)
  // 64 pixels span 2 units, so 0.001 is about 0.03 of a pixel and the point stays in the same one.
  context.idAtPixel(0.001, 0.001)
  expect(read).toHaveBeenCalledTimes(1)
  // Drawing raises the version of the targets, which makes the remembered id stale.
  context.renderScenePart(thing(), true, true, true)
  context.idAtPixel(0, 0)
  expect(read).toHaveBeenCalledTimes(2)
})

test('one colour clears; two make a gradient, which is drawn', () => {
  const { context, renderer, notes } = setUp({})
  const begin = () => context.beginScene(new Scene(), new UnifiedCamera(64, 64), [], true)
  context.setClearColors(new Vector3(1, 0, 0), new Vector3(1, 0, 0))
  begin()
  expect(renderer.context.clearColor).toHaveBeenCalledWith(1, 0, 0, 0)
  expect(notes).toEqual([])
  context.setClearColors(new Vector3(1, 0, 0), new Vector3(0, 0, 0))
  begin()
  // The scene is empty, so the single note is the gradient itself.
  expect(notes).toEqual(['other'])
})
