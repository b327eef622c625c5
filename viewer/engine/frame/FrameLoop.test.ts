/*
 * Drives the engine frame by frame and checks which steps each frame takes. In most tests frame()
 * returns the names of the steps drawn, so an empty list means that nothing was left to do, while
 * events gathers what the page would hear. Where the start of the viewer matters, a recording
 * engine runs on a stubbed requestAnimationFrame instead. Many tests call frame() several times in
 * a row, and the order of those calls is what they are about.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { engineWithModel, limitPictures, PARTS } from '../../../test/fixtures/drawnFrames'
import { makeWholeModel } from '../../../test/fixtures/makeModel'
import { recordingEngine } from '../../../test/fixtures/recordingEngine'
import { UPDATE_CAMERA, UPDATE_SCENE } from '../animation/Animation'
import { KeyFrameAnimator } from '../animation/KeyFrameAnimator'

afterEach(() => {
  vi.restoreAllMocks()
})

/** Answers what brings the next one. */
function displayFrames(): () => void {
  // Only the callback requested last is kept, and it runs when the test calls the returned
  // function, so the test decides when a display frame comes.
  let next = () => {}
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => {
    next = run
  })
  return () => next()
}

test('while the view moves no picture has occlusion, and where it stops nothing is drawn before it rests', () => {
  const { engine, frame } = engineWithModel()
  const { settings, beginScene } = engine.renderer()
  Object.assign(settings, { sao: true })
  engine.setOptimizeNavigation(true)
  // The spy still calls the former beginScene, so frame() goes on listing it.
  const begun = vi.fn(beginScene)
  Object.assign(engine.renderer(), { beginScene: begun })
  const heard = vi.fn()
  engine.api.addEventListener('cameraChanged', heard)
  const controls = { ...engine.controls, isHeld: false, update: () => true }
  engine.controls = controls
  frame()
  controls.isHeld = true
  // While a finger holds the view, neither a moving nor a resting picture is drawn, even though
  // the controls still report movement.
  expect([frame(), frame()]).toEqual([[], []])
  controls.update = () => false
  controls.isHeld = false
  expect([frame(), frame()]).toEqual([['beginScene', 'parts', 'composeFinalFrame'], []])
  // The fifth argument of beginScene is the kind of picture.
  expect(begun.mock.calls.map(([, , , , kind]) => kind)).toEqual(['moving', 'resting'])
  // Some wait for the end of a movement.
  expect(heard).toHaveBeenCalledTimes(3)
})

test('a request made during a frame is served by the next one', () => {
  const { engine, frame } = engineWithModel()
  const ask = vi.fn(() => engine.redraw())
  engine.api.addEventListener('cameraChanged', ask)
  engine.syncCamera()
  frame()
  // With the listener gone, only the request made during the first frame is left: one more
  // picture, then nothing.
  engine.api.removeEventListener('cameraChanged', ask)
  expect(frame()).toContain('beginScene')
  expect(frame()).toEqual([])
})

test('a detail that has become old waits for the whole picture, and then changes at once', () => {
  const { engine, frame } = engineWithModel()
  const rest = limitPictures(engine)
  engine.redraw()
  frame()
  engine.changes.count('details')
  rest()
  const whole = frame()
  limitPictures(engine)
  const begun = frame()
  rest()
  // The picture under way is finished first, although the detail is already old. The new one then
  // begins without composeFinalFrame, so the whole picture stays on the canvas until the next
  // frame has completed its successor.
  expect([whole, begun, frame(), frame()]).toEqual([
    ['parts', 'composeFinalFrame'],
    ['beginScene', 'parts'],
    ['parts', 'composeFinalFrame'],
    [],
  ])
})

test('a frame that fails is drawn again, and who follows the camera still hears of it', () => {
  const { engine, events, frame } = engineWithModel()
  // The cut planes are read while the camera is fitted, so this fails once, in the middle of a
  // frame.
  vi.spyOn(engine.matman(), 'getCutPlanesRaw').mockImplementationOnce(() => {
    throw new Error('ours')
  })
  engine.syncCamera()
  // Emptied in place, because the fixture goes on writing to the same array.
  events.length = 0
  expect(frame).toThrow('ours')
  expect(frame()).toContain('beginScene')
  expect(events.map(({ type }) => type)).toContain('cameraChanged')
})

test('what a page throws goes to the browser, and the picture goes on', () => {
  const reported = vi.fn()
  vi.stubGlobal('reportError', reported)
  const { engine, frame } = engineWithModel()
  const fail = () => {
    throw new Error('the page')
  }
  engine.api.addEventListener('cameraChanged', fail)
  engine.fpsCallback = fail
  engine.keyFrameAnimator = new KeyFrameAnimator(engine, engine.model!, { duration: 5 })
  engine.keyFrameAnimator.play(0, fail)
  engine.syncCamera()
  expect(frame()).toContain('composeFinalFrame')
  // One report each for the camera listener, the fps callback and the function handed to play.
  expect(reported).toHaveBeenCalledTimes(3)
})

test('what an animation moves is drawn, and who follows the camera hears of its way', () => {
  const { engine, events, frame } = engineWithModel()
  const animate = (changes: number) => {
    engine.keyFrameAnimator = { update: () => changes } as never
    events.length = 0
    // The order within the array matters: frame() runs first, and only then are its events looked
    // through.
    return [frame().includes('beginScene'), events.some(({ type }) => type === 'cameraChanged')]
  }
  expect([0, UPDATE_SCENE, UPDATE_CAMERA].map(animate)).toEqual([
    [false, false],
    [true, false],
    [true, true],
  ])
})

test('an animation may end the viewer', () => {
  const { engine } = engineWithModel()
  const steer = vi.spyOn(engine.controls, 'update')
  engine.keyFrameAnimator = { update: () => engine.loop.stop() } as never
  // The animation stops the loop in the middle of this tick, and the controls must not be asked
  // for a movement after that.
  engine.loop.tick(100)
  expect(steer).not.toHaveBeenCalled()
})

test('the page is free until the GPU has the programs of the first building', () => {
  const { engine, calls } = recordingEngine()
  const next = displayFrames()
  let isLinking = true
  Object.assign(engine.glrenderer(), { isLinking: () => isLinking })
  const draws = () => {
    calls.length = 0
    next()
    return calls.includes('beginScene')
  }
  const { style } = engine.canvas
  engine.run()
  const empty = draws()
  isLinking = false
  const early = draws()
  isLinking = true
  const model = makeWholeModel(PARTS)
  // The model counts as still loading, so the first picture may not depend on the end of the
  // download.
  vi.spyOn(model, 'isLoadDone').mockReturnValue(false)
  engine.addModel(model)
  const waiting = draws()
  // Read before the next frame, which makes the canvas visible.
  const emptyCanvas = style.opacity
  isLinking = false
  const first = draws()
  // Those of later materials are waited for one by one.
  isLinking = true
  engine.redraw()
  // No picture comes while there is no model, even when nothing is being linked, nor while the
  // programs of the first model are linked. After the first picture, linking holds up nothing any
  // more.
  expect([empty, early, waiting, first, draws()]).toEqual([false, false, false, true, true])
  expect([emptyCanvas, style.opacity]).toEqual(['0', ''])
})

test('on a slow line the background comes before the building', () => {
  const { engine, calls } = recordingEngine()
  const next = displayFrames()
  Object.assign(engine.glrenderer(), { isLinking: () => false })
  engine.run()
  const now = performance.now()
  // The clock now stands a second after the start. Without that wait the same state, no model and
  // nothing being linked, draws nothing, as the test above shows.
  vi.spyOn(performance, 'now').mockReturnValue(now + 1000)
  next()
  expect(calls).toContain('composeFinalFrame')
})

test('a hidden page has no size, and the camera keeps its last one', () => {
  const { engine, frame } = engineWithModel()
  // An aspect of 0 / 0 would be NaN and spread through the projection matrix, so the former aspect
  // of 2 has to stay.
  engine.resize(0, 0)
  frame()
  expect([engine.camera.aspect, engine.camera.projectionMatrix.elements.every(Number.isFinite)]).toEqual([
    2,
    true,
  ])
})

test('what is selected stays on its part when that moves', () => {
  const { engine, frame } = engineWithModel()
  engine.selector.setSelection([1])
  const [selected] = engine.overlayScenes.get('selection')?.scene.children ?? []
  // A copy, since the matrix may be updated in place. If nothing had been selected, both values
  // would be undefined and the check below would fail.
  const before = selected?.matrixWorld.clone()
  engine.explode(1)
  frame()
  expect(selected?.matrixWorld).not.toEqual(before)
})

test('unloading tells once and leaves an empty scene', () => {
  const { engine, events, frame } = engineWithModel()
  engine.explode(0.5)
  engine.selector.setSelection([1])
  // Also what an extension has marked.
  engine.highlightFragment(engine.model!, 3, true)
  events.length = 0
  engine.unloadCurrentModel()
  // The exact list also proves that taking back the selection and the explosion sends no events of
  // its own.
  expect(events.map(({ type }) => type)).toEqual(['modelUnloaded'])
  expect(engine.overlayScenes.get('selection')?.scene.children.length).toBe(0)
  expect([engine.model, engine.getExplodeScale(), engine.getVisibleBounds().isEmpty()]).toEqual([
    null,
    0,
    true,
  ])
  expect(frame()).not.toContain('parts')
})

test('where a frame of a moving view has failed the picture gets its occlusion all the same', () => {
  const { engine, frame } = engineWithModel()
  const context = engine.renderer()
  Object.assign(context.settings, { sao: true })
  engine.setOptimizeNavigation(true)
  // This strikes after beginScene, so the moving picture has begun but is never completed.
  vi.spyOn(context, 'renderScenePart').mockImplementationOnce(() => {
    throw new Error('ours')
  })
  const begun = vi.fn(context.beginScene)
  Object.assign(context, { beginScene: begun })
  engine.syncCamera()
  expect(frame).toThrow('ours')
  for (let i = 0; i < 3; i++) frame()
  // The failed picture is not begun again as a moving one: the frames that follow go straight to
  // the resting picture, and only once.
  expect(begun.mock.calls.map(([, , , , kind]) => kind)).toEqual(['moving', 'resting'])
  expect(engine.loop.lacksSomething()).toBe(false)
})

test('a small picture is taken while parts move, and doesn’t wait for their shadow', () => {
  const { engine, frame } = engineWithModel()
  const looks: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (look: () => void) => looks.push(look))
  const take = vi.fn()
  // Nothing is lacking yet, so the function is called at once, without waiting for a display
  // frame.
  engine.loop.whenWhole(take)
  expect(take).toHaveBeenCalledOnce()
  take.mockClear()
  engine.sceneUpdated(true)
  engine.loop.whenWhole(take)
  expect(take).not.toHaveBeenCalled()
  // The parts move again before the picture is drawn. One frame must be enough all the same, or a
  // lasting movement would put the small picture off for ever.
  engine.sceneUpdated(true)
  frame()
  looks.pop()?.()
  expect(take).toHaveBeenCalledOnce()
})

test('a large model is shown while it grows, unless it is to come as a whole', () => {
  const { engine, frame } = engineWithModel()
  limitPictures(engine)
  engine.redraw()
  const draw = () => [frame().at(-1), engine.modelQueue().isDone()]
  const growing = [draw(), draw()]
  engine.toggleProgressive(false)
  // With the limit in force, the first two frames each show a picture while the queue still holds
  // parts. Once progressive drawing is off, the same limit no longer counts, and one frame draws
  // the queue to its end.
  expect([...growing, draw()]).toEqual([
    ['composeFinalFrame', false],
    ['composeFinalFrame', false],
    ['composeFinalFrame', true],
  ])
})

test('a GPU that keeps the pictures waiting gets smaller ones, and a view that rests tells nothing of it', () => {
  const { engine } = engineWithModel()
  const { loop } = engine
  const { triangles } = loop.budget
  const draw = (start: number, interval: number, rests: boolean) => {
    for (let i = 0; i < 10; i++) {
      engine.redraw()
      loop.tick(start + i * interval)
      // This tick has nothing to draw and so ends the series. The two seconds until the next
      // picture then say nothing about the GPU.
      if (rests) loop.tick(start + i * interval + 16)
    }
    return loop.budget.triangles
  }
  expect(draw(1000, 2000, true)).toBe(triangles)
  // Without such a tick, each gap of 200 ms counts as time the GPU needed, far above the wanted 33
  // ms.
  expect(draw(30_000, 200, false)).toBeLessThan(triangles)
})

test('what lies over a model is there while the model grows, unless a page wants it otherwise', () => {
  const { engine, frame } = engineWithModel()
  const begin = () => {
    const rest = limitPictures(engine)
    engine.syncCamera()
    const drawn = frame()
    // The picture is completed here, so that the next call starts with a new one.
    rest()
    frame()
    return drawn
  }
  expect(begin()).toContain('renderOverlays')
  engine.toggleOverlaysWhileMoving(false)
  expect(begin()).toContain('clearAllOverlays')
})

test.each([
  // [occlusion, quick movements, what is drawn while the view moves, and whether it shows occlusion]
  [true, false, 'resting', true],
  [true, true, 'moving', false],
  [false, true, 'resting', false],
])(
  'occlusion %s, quick movements %s: a moving view is drawn as a %s one, and all is there when it rests',
  (sao, isQuick, kind, isThere) => {
    const { engine, frame } = engineWithModel()
    const context = engine.renderer()
    const begun = vi.fn(context.beginScene)
    const composed = vi.fn()
    Object.assign(context.settings, { sao })
    Object.assign(context, { beginScene: begun, composeFinalFrame: composed })
    engine.setOptimizeNavigation(isQuick)
    engine.syncCamera()
    frame()
    // The only argument of composeFinalFrame is true when a moving view is shown without
    // occlusion.
    expect([begun.mock.lastCall?.[4], composed.mock.lastCall]).toEqual([kind, [!isThere]])
    frame()
    // At rest the argument is false even where the setting is off. lastCall still holds the first
    // frame's call if this one had nothing to draw, as when the moving view was already complete.
    expect([begun.mock.lastCall?.[4], composed.mock.lastCall]).toEqual(['resting', [false]])
  },
)
