/*
 * Changes one thing on an engine that draws a small model, then checks frame by frame which
 * renderer calls follow. `frame()` draws one frame and answers its calls, and `calls` holds those
 * of the latest frame for tests that look for other names. The fixture hands over an engine at
 * rest, so that whatever a frame draws comes from the change. An empty frame at the end shows that
 * the engine comes to rest again. The later tests replace single methods to hold back a shadow, a
 * program or a target.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { engineWithModel, limitPictures, PARTS } from '../../../test/fixtures/drawnFrames'
import { makeWholeModel } from '../../../test/fixtures/makeModel'
import { recordingEngine } from '../../../test/fixtures/recordingEngine'
import { Mesh, Scene } from '../../foundation/three'
import { PhongMaterial } from '../../render/PhongMaterial'

afterEach(() => {
  vi.restoreAllMocks()
})

// Each row has a title, the change, and the calls expected of the frames that follow it on the
// same engine. A change that counts only for the background, such as `redraw`, leaves the overlays
// alone, while a moved camera draws them again because their step reads `view` itself.
test.each<[string, (made: ReturnType<typeof engineWithModel>) => void, string[][]]>([
  ['nothing to do', () => {}, [[]]],
  [
    'settings as they are',
    ({ engine }) => {
      // These repeat the values that the engine already has, and such a call must not make
      // anything old.
      engine.toggleGhosting(true)
      engine.toggleProgressive(true)
      engine.hideLines(false)
      engine.setCutPlanes(null)
    },
    [[]],
  ],
  [
    'camera moved',
    ({ engine }) => engine.syncCamera(),
    [['beginScene', 'parts', 'renderOverlays', 'composeFinalFrame'], []],
  ],
  ['a material changed', ({ engine }) => engine.redraw(), [['beginScene', 'parts', 'composeFinalFrame'], []]],
  [
    'parts have arrived',
    ({ engine }) => engine.drawMissing(),
    [['beginScene', 'parts', 'renderOverlays', 'composeFinalFrame'], []],
  ],
  [
    'an overlay changed',
    ({ engine }) => engine.addOverlay('selection', new Mesh()),
    [['renderOverlays', 'composeFinalFrame'], []],
  ],
  [
    'smooth edges switched off: what lies over the model has a new target',
    ({ engine }) => {
      const context = engine.renderer()
      const initPostPipeline = (sao: boolean, antialias: boolean) =>
        Object.assign(context.settings, { sao, antialias })
      Object.assign(context, { initPostPipeline })
      engine.togglePostProcess(true, false)
    },
    [['beginScene', 'parts', 'renderOverlays', 'composeFinalFrame'], []],
  ],
  [
    'highlighted parts come first',
    ({ engine }) => {
      engine.model?.setHighlighted(3, true)
      engine.redraw()
    },
    [['beginScene', 'highlighted', 'parts', 'composeFinalFrame'], []],
  ],
  [
    'ghosts come last',
    ({ engine }) => {
      engine.model?.setVisibility(3, false)
      engine.redraw()
    },
    [['beginScene', 'parts', 'ghosts', 'composeFinalFrame'], []],
  ],
  [
    'no ghosts wanted',
    ({ engine }) => {
      engine.model?.setVisibility(3, false)
      engine.toggleGhosting(false)
    },
    [['beginScene', 'parts', 'composeFinalFrame'], []],
  ],
])('%s', (_, change, frames) => {
  const made = engineWithModel()
  change(made)
  for (const expected of frames) expect(made.frame()).toEqual(expected)
})

test('a look with targets of its own is drawn into them, by the materials and by what lies over the model', () => {
  const { engine, frame } = engineWithModel()
  const context = engine.renderer()
  const toggleMRTSetting = vi.fn()
  Object.assign(engine.matman(), { toggleMRTSetting })
  Object.assign(context, { changeLooks: (looks: object) => Object.assign(context.settings, looks) })
  engine.changeLook('toonShaded', true)
  expect(toggleMRTSetting).toHaveBeenCalled()
  expect(frame()).toEqual(['beginScene', 'parts', 'renderOverlays', 'composeFinalFrame'])
})

test('a view of several pictures can finish each pass before the next one changes the batches', () => {
  const { engine, calls, frame } = engineWithModel()
  engine.model?.setHighlighted(3, true)
  engine.model?.setVisibility(5, false)
  engine.redraw()
  frame()
  const passes = calls.filter((call) => ['highlighted', 'parts', 'ghosts', 'finishBatches'].includes(call))
  // Runs of the same call are reduced to one, since a pass may draw several batches. What is left
  // must alternate: each pass, then `finishBatches`, before the next pass begins.
  expect(passes.filter((call, i) => call !== passes[i - 1])).toEqual(
    ['highlighted', 'parts', 'ghosts'].flatMap((pass) => [pass, 'finishBatches']),
  )
})

test('what stands after the model is drawn once in a picture, and later only what has come since', () => {
  const { engine, frame } = engineWithModel()
  const drawn: string[] = []
  // Only the names of the direct children are noted. `group` therefore stands for itself and all
  // that is in it, and `second` appears alone when it is drawn without its group.
  vi.spyOn(engine.renderer(), 'renderScenePart').mockImplementation((scene) => {
    if (scene instanceof Scene) drawn.push(...scene.children.map(({ name }) => name))
  })
  const drawnIn = (change: () => void) => {
    change()
    // Emptied after the change and before the frame, so that only what the frame itself draws is
    // counted.
    drawn.length = 0
    frame()
    return drawn.join(' ')
  }
  const object = (name: string) => Object.assign(new Mesh(), { name })
  const group = object('group').add(object('first'))
  engine.sceneAfter.add(group)
  expect(drawnIn(() => engine.syncCamera())).toBe('group')
  expect(drawnIn(() => engine.redrawOverlays())).toBe('')
  group.add(object('second'))
  expect(drawnIn(() => engine.redrawOverlays())).toBe('second')
  expect(drawnIn(() => engine.redrawOverlays())).toBe('')
  expect(drawnIn(() => engine.redraw())).toBe('group')
  // While a picture grows it is there from the beginning, and in the end it lies over all parts.
  const rest = limitPictures(engine)
  // The limited picture shows the group at once, though parts are still to come. When the rest has
  // been drawn the group is drawn once more, and after that an overlay change finds nothing new.
  expect(drawnIn(() => engine.redraw())).toBe('group')
  expect(drawnIn(rest)).toBe('group')
  expect(drawnIn(() => engine.redrawOverlays())).toBe('')
})

test('the shadow stays until the next one is done, which takes several pictures, also while parts move', () => {
  const { engine, calls, frame } = engineWithModel()
  const batches = Array.from({ length: 35 }, () => ({}))
  // So many batches don't fit into one frame, which spreads the shadow over five: `clear` comes in
  // the first and `postprocess` in the fifth.
  vi.spyOn(engine.modelQueue(), 'batchesOfBuildings').mockReturnValue(batches as never)
  const steps = new Set(['clear', 'postprocess', 'renderShadow', 'composeFinalFrame'])
  const shadowSteps = (moves: boolean) => {
    if (moves) engine.sceneUpdated(true)
    frame()
    return calls.filter((call) => steps.has(call)).join(' ')
  }
  // The parts change in every frame, yet the shadow that was begun is ended first. Those changes
  // stay new for its step meanwhile, and so the sixth frame clears for the next shadow.
  const whileMoving = Array.from({ length: 6 }, () => shadowSteps(true))
  expect(whileMoving).toEqual([
    'clear renderShadow composeFinalFrame',
    'renderShadow composeFinalFrame',
    'renderShadow composeFinalFrame',
    'renderShadow composeFinalFrame',
    'postprocess renderShadow composeFinalFrame',
    'clear renderShadow composeFinalFrame',
  ])
  // Then the picture is drawn once more for it, and nothing comes after.
  const after = Array.from({ length: 6 }, () => shadowSteps(false))
  // The shadow begun in the sixth moving frame is done in the fourth frame here. No background was
  // drawn in that frame, so the shadow is shown one frame later, with a new picture.
  expect(after).toEqual(['', '', '', 'postprocess', 'renderShadow composeFinalFrame', ''])
})

test('the first shadow comes with a new picture: drawn over the old one, it would lie on glass and on plans', () => {
  const { engine, calls, frame } = engineWithModel()
  engine.toggleGroundShadow(false)
  frame()
  engine.toggleGroundShadow(true)
  const withShadow = [0, 1, 2, 3].map(() => {
    frame()
    return calls.filter((call) => call === 'beginScene' || call === 'renderShadow')
  })
  // The first picture has no shadow yet. When the shadow is there its step only counts `details`,
  // which makes the background old, and the frame after that draws both.
  expect(withShadow).toEqual([['beginScene'], [], ['beginScene', 'renderShadow'], []])
})

test('where a floor was hidden no old shadow is drawn, which would be black there', () => {
  const { engine, calls, frame } = engineWithModel()
  const drawsShadow = () => {
    frame()
    return calls.includes('renderShadow')
  }
  const drawsShadowWithout = (fragId: number) => {
    engine.visibilityManager.hide(engine.model!.getFragmentList().getDbId(fragId))
    return drawsShadow()
  }
  // Both parts are hidden on the same engine, one after the other. Without the first the old
  // shadow is still drawn, without the last it is left out.
  expect([drawsShadowWithout(PARTS.length / 2), drawsShadowWithout(PARTS.length - 1)]).toEqual([true, false])
  // The new shadow needs a frame without a picture of it first, then it is drawn once and stays.
  expect([drawsShadow(), drawsShadow(), drawsShadow()]).toEqual([false, true, false])
})

test('a reflection is finished with the shadow that lies on it', () => {
  const { engine, frame } = engineWithModel()
  const isValid = vi.fn(() => false)
  // Keeps the shadow from becoming valid for as long as the test wants, which leaves the
  // reflection unfinished and the loop with something to do.
  Object.assign(engine.ground.shadow, { isValid })
  engine.toggleProgressive(false)
  engine.toggleGroundReflection(true)
  frame()
  frame()
  expect(engine.loop.lacksSomething()).toBe(true)
  isValid.mockReturnValue(true)
  // Finishing the reflection must not begin the scene again: the picture is only composed anew.
  expect(frame()).toEqual(['composeFinalFrame'])
  expect(engine.loop.lacksSomething()).toBe(false)
})

test('a reflection keeps its shape when the phone is turned', () => {
  const { engine, frame } = engineWithModel()
  const setSize = vi.fn()
  // Made in the old shape before the spy is set, so that the engine gets this very object and its
  // `setSize` can be watched.
  const reflection = Object.assign(engine.parts.createReflection(engine.glrenderer(), 200, 100), { setSize })
  vi.spyOn(engine.parts, 'createReflection').mockReturnValue(reflection)
  engine.toggleGroundReflection(true)
  engine.resize(100, 200)
  frame()
  expect(setSize).toHaveBeenLastCalledWith(100, 200)
})

test('where there is no single picture the ground stays empty, and nothing waits for it', () => {
  const { engine, calls, frame } = engineWithModel()
  engine.toggleGroundReflection(true)
  vi.spyOn(engine.renderer(), 'getColorTarget').mockReturnValue(undefined)
  frame()
  expect(engine.loop.lacksSomething()).toBe(false)
  expect(calls).not.toContain('renderIntoShadow')
})

test('a building is shown without occlusion and ground until the GPU has the programs for them', () => {
  const { engine, calls } = recordingEngine()
  Object.assign(engine.renderer().settings, { sao: true })
  let areReady = false
  Object.assign(engine.glrenderer(), { isLinking: () => !areReady })
  const begun = vi.fn(engine.renderer().beginScene)
  Object.assign(engine.renderer(), { beginScene: begun })
  engine.addModel(makeWholeModel(PARTS))
  engine.onLoadComplete(engine.model!)
  const frames = (count: number) => {
    for (let i = 0; i < count; i++) engine.loop.tick(16)
    // The fifth argument of `beginScene` tells the kind of picture. The list is never emptied, so
    // it holds the pictures of all frames since the start.
    return begun.mock.calls.map(([, , , , kind]) => kind)
  }
  expect([frames(3), calls.includes('renderIntoShadow')]).toEqual([['moving'], false])
  areReady = true
  // The first `moving` is the one from before. As soon as the programs are linked a `resting`
  // picture follows without any other change.
  expect([frames(8).slice(0, 2), calls.includes('renderIntoShadow')]).toEqual([['moving', 'resting'], true])
  expect(engine.loop.lacksSomething()).toBe(false)
})

test('what comes into use soon is drawn once, when nothing else is to do', () => {
  const { engine, frame } = engineWithModel()
  engine.loop.rehearsal.add([new PhongMaterial(), new PhongMaterial()])
  engine.redraw()
  const pictures = [frame(), frame(), frame(), frame()]
  // Rehearsing is done at leisure: the frame that draws the picture leaves it out, and each of the
  // next two takes one material.
  expect(pictures).toEqual([['beginScene', 'parts', 'composeFinalFrame'], ['rehearse'], ['rehearse'], []])
})

test('a finger that rests on a half-drawn picture keeps nothing busy, and a picture to keep is whole', () => {
  const { engine, frame } = engineWithModel()
  const context = engine.renderer()
  Object.assign(context.settings, { sao: true })
  const begun = vi.fn(context.beginScene)
  Object.assign(context, { beginScene: begun })
  engine.setOptimizeNavigation(true)
  // The frame below then leaves parts of the model undrawn, which is the state in which the finger
  // comes to rest.
  limitPictures(engine)
  engine.syncCamera()
  frame()
  engine.controls = { ...engine.controls, isHeld: true, update: () => true }
  // Nothing has changed and the view is held, so the model step isn't due, although its queue
  // isn't done.
  expect([frame(), frame()]).toEqual([[], []])
  expect(engine.modelQueue().isDone()).toBe(false)
  // No frame is drawn by the browser, so that whatever completes the picture is done by
  // `completePicture` itself.
  vi.stubGlobal('requestAnimationFrame', () => 0)
  engine.run()
  engine.loop.completePicture()
  expect(begun.mock.calls.map(([, , , , kind]) => kind)).toEqual(['moving', 'resting'])
  expect(engine.modelQueue().isDone()).toBe(true)
  // A real change is drawn even while the finger rests; only going on with something begun is put
  // off.
  engine.redraw()
  expect(frame()).toContain('parts')
})

test('an animation without an end keeps neither occlusion nor the ground away', () => {
  const { engine } = recordingEngine()
  engine.addModel(makeWholeModel(PARTS))
  engine.onLoadComplete(engine.model!)
  const animate = (frames: number) => {
    for (let i = 0; i < frames; i++) {
      engine.sceneUpdated(true)
      engine.loop.tick(16)
    }
    return engine.loop.rehearsal.hasEffects
  }
  // The second number adds to the first. Every frame has a new scene to draw, so the effects step
  // is passed over until it is overdue: not within 20 frames, but within 120.
  expect([animate(20), animate(100)]).toEqual([false, true])
})
