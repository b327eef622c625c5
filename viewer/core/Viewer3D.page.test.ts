/*
 * Drives a whole viewer in a real browser page and checks it by what a host page can see: events,
 * picked objects, bounds, saved states and pixels. `viewer` is shared by the helpers and the
 * tests; it is opened anew before each test and ended afterwards. Tests that must change the
 * browser's own functions first finish that viewer, then open another. Drawing takes place in
 * later frames, so most tests wait with `settled` or `expect.poll` before they look at a picture.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadBlockHouse } from '../../test/fixtures/blockHouse'
import { heard, loadSample, openViewer, settled } from '../../test/fixtures/pageViewer'
import { withoutWebGl2 } from '../../test/fixtures/withoutWebGl2'
import { FrameLoop } from '../engine/frame/FrameLoop'
import { Vector4 } from '../foundation/three'
import { RenderContext } from '../render/RenderContext'
import { ErrorCodes } from '../shared/errorCodes'
import { Viewer3D } from './Viewer3D'

let viewer: Viewer3D

beforeEach(() => {
  // A quarter of the pixels are enough here.
  vi.stubGlobal('devicePixelRatio', 0.5)
  // Must come before the viewer opens, as preferences read the storage when they are loaded.
  // Choices of an earlier test would otherwise carry over.
  localStorage.clear()
  viewer = openViewer()
})

afterEach(() => {
  // Some tests finish the viewer themselves, and then there may be no `impl` left to end.
  if (viewer.impl) viewer.finish()
})

/** Events of these types, in order. */
function record(...types: string[]): string[] {
  const list: string[] = []
  for (const type of types) viewer.addEventListener(type, () => list.push(type))
  return list
}

/**
 * Finds a node by a part of its name. When several match, the last one visited wins; without a
 * match or a tree the answer is -1.
 */
function idOf(name: string): number {
  const tree = viewer.model?.getData().instanceTree
  let found = -1
  tree?.enumNodeChildren(
    tree.getRootId(),
    (dbId) => {
      if (tree.getNodeName(dbId)?.includes(name)) found = dbId
    },
    true,
  )
  return found
}

test('a house is loaded, picked, hidden, isolated, pulled apart, cut, and loaded again', async () => {
  const events = record('vktLoaded', 'geometryLoaded', 'modelUnloaded')
  await loadSample(viewer, 'house')
  await settled(viewer)
  const hit = viewer.clientToWorld(200, 310)
  const roof = hit?.dbId as number
  expect(viewer.model?.getData().instanceTree?.getNodeName(roof)).toContain('屋')
  // The picked point is projected back and must land within half a pixel of where the pick was
  // made.
  const back = viewer.worldToClient(hit!.point)
  expect([back.x, back.y]).toEqual([expect.closeTo(200, 0), expect.closeTo(310, 0)])

  viewer.select(roof)
  expect(viewer.getSelection()).toEqual([roof])
  viewer.hide(roof)
  // Not an id, so nothing may be isolated by it: the roof stays the one hidden object.
  viewer.isolate('all' as never)
  expect([viewer.getSelection(), viewer.getHiddenNodes(), viewer.areAllVisible()]).toEqual([
    [],
    [roof],
    false,
  ])
  // The pick below must meet a picture that was drawn after the roof was hidden.
  await settled(viewer)
  expect(viewer.clientToWorld(200, 310)?.dbId).not.toBe(roof)
  // Isolating a hidden object also takes it off the hidden list.
  viewer.isolate(roof)
  expect([viewer.getIsolatedNodes(), viewer.getHiddenNodes()]).toEqual([[roof], []])
  // What is hidden can still be selected, to show it again.
  viewer.select(idOf('墙'))
  await settled(viewer)
  expect(viewer.getSelection()).toEqual([idOf('墙')])
  viewer.showAll()
  expect(viewer.areAllVisible()).toBe(true)
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  viewer.setViewFromViewBox([0, 0, 1, 1])
  expect(warn).toHaveBeenCalledWith('Viewer3D.setViewFromViewBox is not applicable to 3D')
  warn.mockRestore()

  const built = viewer.impl.getVisibleBounds()
  viewer.explode(0.5)
  expect(viewer.impl.getVisibleBounds().containsBox(built)).toBe(true)
  viewer.explode(0)
  expect(viewer.impl.getVisibleBounds().min.distanceTo(built.min)).toBeLessThan(1e-3)
  const middle = built.min.clone().lerp(built.max, 0.5)
  // The plane's equation is z - middle.z = 0, so it runs level through the middle of the house.
  viewer.setCutPlanes([new Vector4(0, 0, 1, -middle.z)])
  expect(viewer.getCutPlanes()).toHaveLength(1)
  viewer.setCutPlanes()

  viewer.tearDown()
  expect(viewer.impl.modelQueue().isEmpty()).toBe(true)
  await loadSample(viewer, 'house')
  // Compared before the last unloading, hence a single `modelUnloaded`, the one from `tearDown`.
  expect(events).toEqual(['vktLoaded', 'geometryLoaded', 'modelUnloaded', 'vktLoaded', 'geometryLoaded'])
  viewer.impl.unloadModel(viewer.model!)
  expect(viewer.model).toBeNull()
})

test('the shadow on the ground is that of the buildings that are left', async () => {
  const { mock } = vi.spyOn(viewer.impl.ground.shadow, 'setTransform')
  await loadBlockHouse(viewer)
  await expect.poll(() => mock.calls.length).toBeGreaterThan(0)
  // Kept as the reference: once the house has come and gone, the shadow must be placed with these
  // same arguments again.
  const ofBlock = mock.lastCall
  await loadSample(viewer, 'house')
  await expect.poll(() => mock.lastCall).not.toEqual(ofBlock)
  viewer.impl.unloadModel(viewer.model!)
  await expect.poll(() => mock.lastCall).toEqual(ofBlock)
})

test('a house that is turned from the first moment on is whole in every picture', async () => {
  const queue = viewer.impl.modelQueue()
  // The original is bound before the spy takes its place, since it is then called without its
  // queue in front.
  const render = queue.renderSome.bind(queue)
  const wholePictures: boolean[] = []
  vi.spyOn(queue, 'renderSome').mockImplementation((draw, triangles) => {
    const left = render(draw, triangles)
    // Noted after each drawing step. A false entry stands for a picture that was shown while parts
    // of the model were still waiting.
    wholePictures.push(queue.isDone())
    return left
  })
  let isComplete = false
  const complete = loadSample(viewer, 'house').then(() => {
    isComplete = true
  })
  // While the load runs, `Number(false)` adds 0 and the loop goes on. After that it counts 20 more
  // frames, so the turning also covers the time just after completion.
  for (let after = 0; after < 20; after += Number(isComplete)) {
    const { position, target, worldup } = viewer.getCamera()
    // Turns the arm from target to eye by 0.03 radians a frame, so every frame with a model asks
    // for a new picture.
    const arm = position.clone().sub(target).applyAxisAngle(worldup, 0.03)
    if (viewer.model) viewer.navigation.setPosition(arm.add(target))
    await new Promise(requestAnimationFrame)
  }
  await complete
  // An empty list would satisfy the next check without proving anything.
  expect(wholePictures.length).toBeGreaterThan(10)
  expect(wholePictures).not.toContain(false)
})

test('a building that is pulled apart while it loads stands as one that is pulled apart later', async () => {
  // Explodes as soon as `vktLoaded` is heard. The same explosion, repeated from 0 after loading,
  // gives the bounds to compare with.
  const early = heard(viewer, 'vktLoaded').then(() => viewer.explode(0.5))
  await loadSample(viewer, 'house')
  await early
  const { max } = viewer.impl.getVisibleBounds()
  viewer.explode(0)
  viewer.explode(0.5)
  expect(max.distanceTo(viewer.impl.getVisibleBounds().max)).toBeLessThan(1e-3)
})

test('common programs are linked while a package is on its way, and no frame waits for one not started before', async () => {
  // The functions below are replaced before a viewer is opened, so that its very first programs
  // are seen too.
  viewer.finish()
  const late: (string | null)[] = []
  /** In the present frame. */
  let started: Set<WebGLProgram> | undefined
  const { tick } = FrameLoop.prototype
  const { prototype: context } = WebGL2RenderingContext
  const { linkProgram, getProgramParameter, LINK_STATUS } = context
  FrameLoop.prototype.tick = function (time) {
    // The set exists only during a tick. Programs whose linking starts between frames are
    // therefore never in it, and asking about them is no offence.
    started = new Set()
    tick.call(this, time)
    started = undefined
  }
  context.linkProgram = function (program) {
    started?.add(program)
    linkProgram.call(this, program)
  }
  context.getProgramParameter = function (program, question) {
    const [, fragmentShader] = this.getAttachedShaders(program) ?? []
    // Asking for the link status makes the browser wait until linking is done. Doing so in the
    // frame that started it stalls that frame, so the shader's source is noted for the failure
    // message.
    if (question === LINK_STATUS && started?.has(program)) late.push(this.getShaderSource(fragmentShader))
    return getProgramParameter.call(this, program, question)
  }
  viewer = openViewer()
  const prepare = vi.spyOn(viewer.impl.glrenderer(), 'prepare')
  await loadSample(viewer, 'house')
  const forParts = prepare.mock.results.filter(
    (_, i) => prepare.mock.calls[i][1] && !prepare.mock.calls[i][2],
  )
  await settled(viewer)
  // These were replaced by assignment, not by spies, so restoring mocks would not bring them back
  // for later tests.
  Object.assign(FrameLoop.prototype, { tick })
  Object.assign(context, { linkProgram, getProgramParameter })
  // The first of the selected calls answers two entries and the second none, so nothing is
  // prepared twice.
  expect(forParts.map(({ value }) => value.length)).toEqual([2, 0])
  expect(late).toEqual([])
})

test('a page’s own loader may be no more than a `loadFile`; a viewer that does not run refuses models', () => {
  class OwnLoader {
    loadFile() {
      return true
    }
  }
  expect(viewer.loadModel('a.own', { fileLoader: OwnLoader as never })).toBe(true)
  viewer.finish()
  const onError = vi.fn()
  // One viewer has been finished and the other was never started. Both must answer false and
  // report code 1.
  for (const idle of [viewer, new Viewer3D(document.createElement('div'))]) {
    expect(idle.loadModel('/data/models/house.vkt', null, undefined, onError)).toBe(false)
  }
  expect(onError.mock.calls.map(([code]) => code)).toEqual([1, 1])
})

test('what a cut takes away leaves no trace where depths are drawn alone', async () => {
  viewer.finish()
  withoutWebGl2()
  viewer = openViewer()
  // Mocks are undone as soon as the viewer is open, so they affect its opening and not the drawing
  // that follows.
  vi.restoreAllMocks()
  await loadBlockHouse(viewer)
  const colorsAt = (...points: [x: number, y: number][]) => {
    const { impl } = viewer
    // Presented again right before reading, in the same task, because a browser may clear the
    // drawing buffer once it has shown it.
    impl.renderer().presentBuffer()
    const gl = impl.glrenderer().context
    return points.map(([x, y]) => {
      const pixel = new Uint8Array(4)
      const ratio = gl.drawingBufferHeight / 700
      // Page coordinates count from the top, WebGL's from the bottom. With a buffer 350 pixels
      // high the ratio is 0.5, and the point (180, 300) is read at (90, 200).
      gl.readPixels(x * ratio, (700 - y) * ratio, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel)
      return [...pixel]
    })
  }
  await settled(viewer)
  let [building, background] = colorsAt([180, 300], [5, 300])
  expect(building).not.toEqual(background)
  // A point is cut away where z + 10000 is positive, which holds for the whole building. Its pixel
  // must then show the bare background.
  viewer.setCutPlanes([new Vector4(0, 0, 1, 1e4)])
  await settled(viewer)
  ;[building, background] = colorsAt([180, 300], [5, 300])
  expect(building).toEqual(background)
})

test('a saved view comes back', async () => {
  await loadSample(viewer, 'house')
  await settled(viewer)
  viewer.hide(idOf('窗'))
  // The window is hidden and selected at once, so the saved state has to carry both facts about
  // one object.
  viewer.select([idOf('墙'), idOf('窗')])
  viewer.setCutPlanes([new Vector4(1, 0, 0, -3)])
  const saved = viewer.getState()
  expect(saved.objectSet?.[0].id).toHaveLength(2)

  viewer.clearSelection()
  viewer.showAll()
  viewer.setCutPlanes()
  viewer.navigation.toOrthographic()
  viewer.setFOV(20)
  await settled(viewer)
  // Sent through JSON, as a page would keep it, so nothing in the record may depend on live
  // objects.
  expect(viewer.restoreState(JSON.parse(JSON.stringify(saved)), undefined, true)).toBe(true)
  await settled(viewer)
  // The `guid` is blanked on both sides, so it takes no part in the comparison.
  expect(rounded({ ...viewer.getState(), guid: '' })).toEqual(rounded({ ...saved, guid: '' }))

  // What is so already stays alone.
  const { sceneVersion } = viewer.impl
  const redraw = vi.spyOn(viewer.impl, 'redraw')
  expect(viewer.restoreState(viewer.getState())).toBe(true)
  await settled(viewer)
  // Neither a new scene version nor a redraw may result from restoring the state the viewer is
  // already in.
  expect([viewer.impl.sceneVersion, redraw.mock.calls.length]).toEqual([sceneVersion, 0])
  redraw.mockRestore()

  // A part of what the lists name was changed by itself.
  const [front, back] = viewer.getHiddenNodes()
  expect(back).toBeUndefined()
  viewer.isolate(viewer.model?.getRootId())
  viewer.isolate(front)
  viewer.hide(front)
  // Empty lists mean that nothing is isolated or hidden, so they must also undo the isolating and
  // hiding just done by hand.
  viewer.restoreState({ objectSet: [{ isolated: [], hidden: [] }] })
  expect(viewer.areAllVisible()).toBe(true)

  // The looks of a view are no choice for all other buildings.
  const chosen = { ...localStorage }
  const { renderOptions } = saved
  const appearance = {
    ghostHidden: false,
    displayLines: false,
    antiAliasing: false,
    progressiveDisplay: false,
  }
  const view = { renderOptions: { ...renderOptions, environment: 'Plaza', appearance } }
  viewer.restoreState(view)
  expect(viewer.getState().renderOptions).toMatchObject({ environment: 'Plaza', appearance })
  expect({ ...localStorage }).toEqual(chosen)
  viewer.restoreState({ renderOptions })

  // Records also come from other people.
  const hostile = {
    objectSet: [{ id: ['x', null], isolated: 'all', hidden: [Number.NaN], explodeScale: 'far' }],
    viewport: {
      eye: [1, 'a', 2],
      up: [null, 1, 1],
      fieldOfView: 'wide',
      orthographicHeight: {},
      isOrthographic: true,
    },
    renderOptions: {
      environment: '__proto__',
      toneMap: { exposure: 'x', lightMultiplier: 1 },
      appearance: null,
    },
    cutplanes: [[1, 2], ['a', 0, 0, 1], null],
  }
  // Unusable parts are dropped without failing the whole record. The camera must stay finite and
  // apart from its target, and no cut plane may come of it.
  expect(viewer.restoreState(hostile as never, undefined, true)).toBe(true)
  await settled(viewer)
  const { position, target, projectionMatrix } = viewer.getCamera()
  expect([...position, ...projectionMatrix.elements].every(Number.isFinite)).toBe(true)
  expect(position.distanceTo(target)).toBeGreaterThan(1)
  expect(viewer.getCutPlanes()).toEqual([])

  // Nor do they stay for the next one.
  viewer.restoreState({ ...view, cutplanes: [[1, 0, 0, -3]] })
  viewer.tearDown()
  await loadSample(viewer, 'house')
  expect(viewer.getCutPlanes()).toEqual([])
  expect(viewer.getState().renderOptions).toMatchObject({
    environment: renderOptions?.environment,
    appearance: renderOptions?.appearance,
  })
})

/** Cameras keep single precision, and a light that is off comes back as one of strength 2^-1e-20. */
function rounded(value: object): unknown {
  // Three decimals hide the loss: 0.1 in single precision reads 0.10000000149 and becomes 0.1
  // again. The plus turns the text of `toFixed` back into a number.
  return JSON.parse(JSON.stringify(value, (_, part) => (typeof part === 'number' ? +part.toFixed(3) : part)))
}

test('what a page throws keeps no model from coming, and no viewer from ending', async () => {
  // Catches the reports here, which would otherwise reach the test runner as errors of the page.
  const reported = vi.spyOn(window, 'reportError').mockReturnValue()
  for (const type of ['progress', 'selection', 'modelUnloaded']) {
    viewer.addEventListener(type, () => {
      throw new Error(type)
    })
  }
  await loadBlockHouse(viewer)
  viewer.select(idOf('House'))
  viewer.finish()
  expect(viewer.container?.isConnected ?? false).toBe(false)
  // `progress` can be told many times, so repeats are merged. A set keeps the order of first
  // arrival, which makes this a check of the order as well.
  const types = new Set(reported.mock.calls.map(([error]) => (error as Error).message))
  expect([...types]).toEqual(['progress', 'selection', 'modelUnloaded'])
  reported.mockRestore()
})

test('without an object tree a saved view hides at once, and tells that it isolates nothing', async () => {
  await loadBlockHouse(viewer)
  const { model, impl } = viewer
  // The model now answers every request for its tree with the error callback.
  model!.getObjectTree = (_, onError) => onError?.()
  const state = (objects: object) => ({
    objectSet: [objects],
    renderOptions: { environment: 'Dark Sky', ambientOcclusion: { radius: 3, intensity: 0.7 } },
  })
  // Counts the viewer's listeners, to show at the end that neither restoring left one waiting for
  // a tree.
  const before = [...viewer.listeners!.values()].flat().length
  const house = idOf('House')
  expect(viewer.restoreState(state({ hidden: [house] }))).toBe(true)
  expect(viewer.getHiddenNodes()).toEqual([house])
  expect([impl.renderer().getAORadius(), impl.renderer().getAOIntensity()]).toEqual([3, 0.7])
  expect(viewer.restoreState(state({ isolated: [house] }))).toBe(false)
  expect([...viewer.listeners!.values()].flat()).toHaveLength(before)
})

test('a light preset looks the same after any other', async () => {
  await loadBlockHouse(viewer)
  const lampIn = (preset: number) => {
    viewer.setLightPreset(preset)
    // `toArray` takes a copy, so a later preset that moves the same lamp can't change an earlier
    // result.
    return viewer.impl.engineLights.direct?.position.toArray()
  }
  const [plain, fromAbove] = [lampIn(0), lampIn(2)]
  expect(fromAbove).not.toEqual(plain)
  expect(lampIn(0)).toEqual(plain)
})

test('an animated building ends whole', async () => {
  // Listening starts before the load, so the event can't be missed.
  const ready = heard(viewer, 'animationReady')
  await loadSample(viewer, 'office')
  await ready
  const animator = viewer.impl.keyFrameAnimator!
  const whole = viewer.impl.getVisibleBounds()
  const percents: number[] = []
  viewer.playAnimation((percent) => percents.push(percent))
  const boundsAfter = (seconds: number) => {
    animator.update(seconds)
    // The parts have moved, so the scene is told before its bounds are read.
    viewer.impl.sceneUpdated(true)
    return viewer.impl.getVisibleBounds()
  }
  expect(boundsAfter(animator.duration / 2).equals(whole)).toBe(false)
  expect(boundsAfter(animator.duration).max.distanceTo(whole.max)).toBeLessThan(1e-3)
  // The last report must be exactly 100, even though the animation is driven by hand in large
  // steps.
  expect(percents.at(-1)).toBe(100)
})

test('a load that is left at once changes nothing any more', async () => {
  const loaded = record('vktLoaded')
  viewer.load('/data/models/tower.vkt')
  viewer.tearDown()
  await loadBlockHouse(viewer)
  // The one event belongs to the block house; the tower that was given up must not announce
  // itself.
  expect(loaded).toHaveLength(1)
  expect(viewer.impl.modelQueue().getModels()).toEqual([viewer.model])

  viewer.load('/data/models/office.vkt')
  // Listening must begin before `finish()`, which is what brings the event about.
  const gone = heard(viewer, 'viewerUninitialized')
  viewer.finish()
  await gone
  expect(document.querySelector('.kelv-viewing-viewer')).toBeNull()
})

test.each([
  ['/data/models/none.vkt', ErrorCodes.NETWORK_FILE_NOT_FOUND],
  ['/data/models/house.vkt?v=1', ErrorCodes.BAD_DATA],
])('%s fails with %i', async (url, code) => {
  const failure = new Promise((resolve) => viewer.load(url, undefined, undefined, resolve))
  expect(await failure).toBe(code)
  // The local name hides the global console, hence `globalThis` here.
  const console = vi.spyOn(globalThis.console, 'error').mockReturnValue()
  // Without an error callback the failure goes to the console instead, and it arrives later, so it
  // is polled for.
  viewer.loadModel(url)
  await expect
    .poll(() => console.mock.calls)
    .toEqual([[expect.stringContaining(`${url} could not be loaded`)]])
  console.mockRestore()
})

test('the picture comes back after the GPU has forgotten everything', async () => {
  await loadBlockHouse(viewer)
  await settled(viewer)
  const { canvas, impl } = viewer
  const centre = () => [impl.renderer().idAtPixel(0, 0), impl.renderer().settings.sao]
  const before = centre()
  // Something must be hit at first. Two empty pictures would also be equal.
  expect(before[0]).toBeGreaterThan(0)
  expect(before[1]).toBe(true)
  const gpu = impl.glrenderer().context.getExtension('WEBGL_lose_context')
  const told = (type: string) =>
    new Promise((resolve) => canvas.addEventListener(type, resolve, { once: true }))
  const lost = told('webglcontextlost')
  gpu?.loseContext()
  await lost
  // Resizing while the context is gone, and the pause after it, must do no harm to the later
  // recovery.
  viewer.resize()
  await new Promise((resolve) => setTimeout(resolve, 50))
  const restored = told('webglcontextrestored')
  gpu?.restoreContext()
  await restored
  await settled(viewer)
  expect(centre()).toEqual(before)
})

test('what is loaded while the page hides the viewer looks as any other; until then pictures are empty', async () => {
  const { clientContainer, impl } = viewer
  clientContainer.style.display = 'none'
  viewer.resize()
  await loadBlockHouse(viewer)
  // Each style is applied after a picture was asked for. The first picture is thus taken with the
  // viewer not displayed, the second with a width of 0, and then the normal width returns.
  const sizes = [{ display: 'block', width: '0' }, { width: '' }]
  for (const style of sizes) {
    const address = await new Promise<string>((resolve) => viewer.getScreenShotBuffer(60, 40, resolve))
    expect(address).toMatch(/^data:image/)
    Object.assign(clientContainer.style, style)
    viewer.resize()
    await settled(viewer)
  }
  expect(impl.renderer().idAtPixel(0, 0)).toBeGreaterThan(0)
  expect(impl.highlightMaterial.mrtNormals).toBe(true)
})

test('whichever render context is in use shows what holds now', async () => {
  const { impl } = viewer
  const [own, other] = [impl.renderer(), new RenderContext()]
  viewer.setQualityLevel(true, false)
  impl.setUserRenderContext(other)
  // The context that is put in place must take over the quality chosen before it came.
  expect(other.settings).toMatchObject({ sao: true, antialias: false })
  expect(impl.highlightMaterial.mrtNormals).toBe(true)
  viewer.setBackgroundColor(255, 0, 0, 255, 0, 0)
  // Called while `other` is in use; the viewer's own context has to show this quality and the red
  // background once it is back.
  viewer.setQualityLevel(false, true)
  const visit = async () => {
    impl.setUserRenderContext(new RenderContext())
    await settled(viewer)
    impl.setUserRenderContext()
    await settled(viewer)
    // All that the picture is ever drawn into is there by then.
    viewer.getScreenShot()
    return impl.glrenderer().info.memory
  }
  await visit()
  expect(await visit()).toEqual(await visit())
  expect(own.settings).toMatchObject({ sao: false, antialias: true })
  expect(impl.highlightMaterial.mrtNormals).toBe(false)
  await settled(viewer)
  const picture = await createImageBitmap(await (await fetch(viewer.getScreenShot() as string)).blob())
  // One pixel is enough: both background colours are the same red, so the picture's corner must be
  // exactly that.
  const pen = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D
  pen.drawImage(picture, 0, 0)
  expect([...pen.getImageData(0, 0, 1, 1).data]).toEqual([255, 0, 0, 255])
})

test('without a GPU context the viewer tells so, and starts when there is one', () => {
  viewer.finish()
  // Kept before the spy is set, since the replacement calls it for canvases outside the document.
  const { getContext } = HTMLCanvasElement.prototype
  // Only the viewer's own canvas gets none.
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockImplementation(function (
    this: HTMLCanvasElement,
    ...given
  ) {
    return this.isConnected ? null : (getContext.apply(this, given) as never)
  })
  const page = document.createElement('div')
  // The page has to be in the document, because the replacement tells the viewer's canvas from
  // others by `isConnected`.
  document.body.append(page)
  viewer = new Viewer3D(page)
  expect(viewer.start()).toBe(ErrorCodes.BROWSER_WEBGL_DISABLED)
  vi.restoreAllMocks()
  // The same viewer is started again, so the failed attempt must not have left it unusable.
  expect(viewer.start()).toBe(0)
})
