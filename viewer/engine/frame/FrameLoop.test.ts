import { afterEach, expect, test, vi } from 'vitest'
import { boxAt, makeWholeModel } from '../../../test/fixtures/makeModel'
import { recordingEngine } from '../../../test/fixtures/recordingEngine'
import { Box3, Mesh, PlaneGeometry, Scene, Vector3 } from '../../foundation/three'
import { PhongMaterial } from '../../render/PhongMaterial'
import { KeyFrameAnimator } from '../animation/KeyFrameAnimator'
import { clipPlanes } from '../clipPlanes'
import type { Viewer3DImpl } from '../Viewer3DImpl'

vi.stubGlobal('ENABLE_TRACE', false)
vi.stubGlobal('cancelAnimationFrame', () => {})

afterEach(() => {
  vi.restoreAllMocks()
})

const PARTS = Array.from({ length: 40 }, (_, i) => ({ matrix: boxAt(i, 0, 0) }))
const DRAWING = new Set([
  'beginScene',
  'highlighted',
  'parts',
  'ghosts',
  'after scene',
  'renderOverlays',
  'clearAllOverlays',
  'composeFinalFrame',
  'rehearse',
])

function engineWithModel() {
  const made = recordingEngine()
  const { engine, calls } = made
  engine.loop.rehearsal.tryEffects()
  engine.addModel(makeWholeModel(PARTS))
  engine.onLoadComplete(engine.model!)
  let time = 0
  const frame = () => {
    calls.length = 0
    time += 16
    engine.loop.tick(time)
    // A phase takes several batches.
    return calls.filter((call) => DRAWING.has(call)).filter((call, i, all) => call !== all[i - 1])
  }
  frame()
  frame()
  return { ...made, frame }
}

/** The GPU can take no more than one batch at a time, until the answer is called. */
function limitPictures({ loop: { budget } }: Viewer3DImpl): () => void {
  const { triangles } = budget
  vi.spyOn(budget, 'begin').mockImplementation(() => {})
  const goOn = vi.spyOn(budget, 'goOn').mockImplementation(() => budget.triangles)
  budget.triangles = 1
  return () => {
    goOn.mockReturnValue(triangles)
    budget.triangles = triangles
  }
}

test.each<[string, (made: ReturnType<typeof engineWithModel>) => void, string[][]]>([
  ['nothing to do', () => {}, [[]]],
  [
    'settings as they are',
    ({ engine }) => {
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

test('a view of several pictures can finish each pass before the next one changes the batches', () => {
  const { engine, calls, frame } = engineWithModel()
  engine.model?.setHighlighted(3, true)
  engine.model?.setVisibility(5, false)
  engine.redraw()
  frame()
  const passes = calls.filter((call) => ['highlighted', 'parts', 'ghosts', 'finishBatches'].includes(call))
  expect(passes.filter((call, i) => call !== passes[i - 1])).toEqual(
    ['highlighted', 'parts', 'ghosts'].flatMap((pass) => [pass, 'finishBatches']),
  )
})

test('what stands after the model is drawn once in a picture, and later only what has come since', () => {
  const { engine, frame } = engineWithModel()
  const drawn: string[] = []
  vi.spyOn(engine.renderer(), 'renderScenePart').mockImplementation((scene) => {
    if (scene instanceof Scene) drawn.push(...scene.children.map(({ name }) => name))
  })
  const drawnIn = (change: () => void) => {
    change()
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
  expect(drawnIn(() => engine.redraw())).toBe('group')
  expect(drawnIn(rest)).toBe('group')
  expect(drawnIn(() => engine.redrawOverlays())).toBe('')
})

test('while the view moves no picture has occlusion, and where it stops nothing is drawn before it rests', () => {
  const { engine, frame } = engineWithModel()
  const { settings, beginScene } = engine.renderer()
  Object.assign(settings, { sao: true })
  engine.setOptimizeNavigation(true)
  const begun = vi.fn(beginScene)
  Object.assign(engine.renderer(), { beginScene: begun })
  const heard = vi.fn()
  engine.api.addEventListener('cameraChanged', heard)
  const controls = { ...engine.controls, isHeld: false, update: () => true }
  engine.controls = controls
  frame()
  controls.isHeld = true
  expect([frame(), frame()]).toEqual([[], []])
  controls.update = () => false
  controls.isHeld = false
  expect([frame(), frame()]).toEqual([['beginScene', 'parts', 'composeFinalFrame'], []])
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
  expect([whole, begun, frame(), frame()]).toEqual([
    ['parts', 'composeFinalFrame'],
    ['beginScene', 'parts'],
    ['parts', 'composeFinalFrame'],
    [],
  ])
})

test('a frame that fails is drawn again, and who follows the camera still hears of it', () => {
  const { engine, events, frame } = engineWithModel()
  vi.spyOn(engine.matman(), 'getCutPlanesRaw').mockImplementationOnce(() => {
    throw new Error('ours')
  })
  engine.syncCamera()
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
  expect(reported).toHaveBeenCalledTimes(3)
})

test('an animation may end the viewer', () => {
  const { engine } = engineWithModel()
  const steer = vi.spyOn(engine.controls, 'update')
  engine.keyFrameAnimator = { update: () => engine.loop.stop() } as never
  engine.loop.tick(100)
  expect(steer).not.toHaveBeenCalled()
})

test('the shadow stays until the next one is done, which takes several pictures, also while parts move', () => {
  const { engine, calls, frame } = engineWithModel()
  const batches = Array.from({ length: 35 }, () => ({}))
  vi.spyOn(engine.modelQueue(), 'batchesOfBuildings').mockReturnValue(batches as never)
  const steps = new Set(['clear', 'postprocess', 'renderShadow', 'composeFinalFrame'])
  const shadowSteps = (moves: boolean) => {
    if (moves) engine.sceneUpdated(true)
    frame()
    return calls.filter((call) => steps.has(call)).join(' ')
  }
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
  expect(after).toEqual(['', '', '', 'postprocess', 'renderShadow composeFinalFrame', ''])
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
  expect([drawsShadowWithout(PARTS.length / 2), drawsShadowWithout(PARTS.length - 1)]).toEqual([true, false])
  expect([drawsShadow(), drawsShadow()]).toEqual([true, false])
})

test('a reflection is finished with the shadow that lies on it', () => {
  const { engine, frame } = engineWithModel()
  const isValid = vi.fn(() => false)
  Object.assign(engine.ground.shadow, { isValid })
  engine.toggleProgressive(false)
  engine.toggleGroundReflection(true)
  frame()
  frame()
  expect(engine.loop.lacksSomething()).toBe(true)
  isValid.mockReturnValue(true)
  expect(frame()).toEqual(['composeFinalFrame'])
  expect(engine.loop.lacksSomething()).toBe(false)
})

test('where there is no single picture the ground stays empty, and nothing waits for it', () => {
  const { engine, calls, frame } = engineWithModel()
  engine.toggleGroundReflection(true)
  vi.spyOn(engine.renderer(), 'getColorTarget').mockReturnValue(undefined)
  frame()
  expect(engine.loop.lacksSomething()).toBe(false)
  expect(calls).not.toContain('renderIntoShadow')
})

test('the page is free until the GPU has the programs of the first building', () => {
  const { engine, calls } = recordingEngine()
  let next = () => {}
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => {
    next = run
  })
  let isLinking = true
  Object.assign(engine.glrenderer(), { isLinking: () => isLinking })
  const draws = () => {
    calls.length = 0
    next()
    return calls.includes('beginScene')
  }
  engine.run()
  const empty = draws()
  const model = makeWholeModel(PARTS)
  vi.spyOn(model, 'isLoadDone').mockReturnValue(false)
  engine.addModel(model)
  const waiting = draws()
  isLinking = false
  const first = draws()
  // Those of later materials are waited for one by one.
  isLinking = true
  engine.redraw()
  expect([empty, waiting, first, draws()]).toEqual([false, false, true, true])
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
    return begun.mock.calls.map(([, , , , kind]) => kind)
  }
  expect([frames(3), calls.includes('renderIntoShadow')]).toEqual([['moving'], false])
  areReady = true
  expect([frames(8).slice(0, 2), calls.includes('renderIntoShadow')]).toEqual([['moving', 'resting'], true])
  expect(engine.loop.lacksSomething()).toBe(false)
})

test('the console tells what was drawn, and why', () => {
  const { engine, frame } = engineWithModel()
  frame()
  engine.addOverlay('selection', new Mesh())
  frame()
  frame()
  const lines = engine.whyDrawn().split('\n')
  expect(lines).toContain('overlays: what lies over the model has changed')
  expect(lines.map((line) => line.split(':')[0])).toEqual(['objects after the model', 'overlays', 'screen'])
})

test('what comes into use soon is drawn once, when nothing else is to do', () => {
  const { engine, frame } = engineWithModel()
  engine.loop.rehearsal.add([new PhongMaterial(), new PhongMaterial()])
  engine.redraw()
  const pictures = [frame(), frame(), frame(), frame()]
  expect(pictures).toEqual([['beginScene', 'parts', 'composeFinalFrame'], ['rehearse'], ['rehearse'], []])
})

test('a hidden page has no size, and the camera keeps its last one', () => {
  const { engine, frame } = engineWithModel()
  engine.resize(0, 0)
  frame()
  expect([engine.camera.aspect, engine.camera.projectionMatrix.elements.every(Number.isFinite)]).toEqual([
    2,
    true,
  ])
})

test('the model lies between the planes, wherever the camera stands', () => {
  for (let round = 0; round < 500; round++) {
    const random = () => (Math.random() - 0.5) * 200
    const box = new Box3().setFromPoints([
      new Vector3(random(), random(), random()),
      new Vector3(random(), random(), random()),
    ])
    for (const isPerspective of [true, false]) {
      const { near, far } = clipPlanes(box, isPerspective, 0)
      expect(far).toBeGreaterThan(near)
      for (const z of [box.min.z, box.max.z]) {
        if (-z > 1) expect([near <= -z, far >= -z]).toEqual([true, true])
      }
    }
  }
})

test('unloading tells once and leaves an empty scene', () => {
  const { engine, events, frame } = engineWithModel()
  engine.explode(0.5)
  engine.selector.setSelection([1])
  events.length = 0
  engine.unloadCurrentModel()
  expect(events.map(({ type }) => type)).toEqual(['modelUnloaded'])
  expect([engine.model, engine.getExplodeScale(), engine.getVisibleBounds().isEmpty()]).toEqual([
    null,
    0,
    true,
  ])
  expect(frame()).not.toContain('parts')
})

test('among buildings, layers of a few millimetres stay apart where the user looks', () => {
  const site = new Box3(new Vector3(-80, -40, -120), new Vector3(80, 40, 40))
  const depthStep = (distance: number) => distance ** 2 / (clipPlanes(site, true, distance).near * 2 ** 24)
  expect(depthStep(50)).toBeLessThan(0.002)
  expect(depthStep(5)).toBeLessThan(0.0002)
})

test('inside a building the near plane goes ahead as far as there is nothing', () => {
  const { engine, frame } = engineWithModel()
  const nearAt = (y: number) => {
    engine.camera.position.set(20, y, 0)
    engine.camera.target.set(20, y, 10)
    engine.syncCamera()
    frame()
    return engine.camera.near
  }
  expect(engine.modelQueue().distanceTo(new Vector3(20, 4.5, 0))).toBe(4)
  expect(nearAt(4.5)).toBeCloseTo(1)
  expect(nearAt(0)).toBeLessThan(0.05)
})

test('what is wider than the models, as the plane of a section, leaves the depth steps fine', () => {
  const { engine, frame } = engineWithModel()
  const { x, y, z } = engine.getVisibleBounds().getSize(new Vector3()).multiplyScalar(1.5)
  engine.camera.position.set(0, 0, 2 * (x + y + z))
  engine.camera.target.set(0, 0, 0)
  engine.camera.lookAt(engine.camera.target)
  const nearWith = (change: () => void) => {
    change()
    engine.syncCamera()
    frame()
    return engine.camera.near
  }
  const alone = nearWith(() => {})
  engine.createOverlayScene('plane')
  const plane = new Mesh(new PlaneGeometry(100 * x, 100 * y))
  expect(nearWith(() => engine.addOverlay('plane', plane))).toBeCloseTo(alone)
})
