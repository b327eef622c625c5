/*
 * Runs `GuiViewer3D` in a real browser page, with real files, mouse clicks and measured places on
 * the screen. One viewer is started before the first test and shared by nearly all of them. After
 * each test it is torn down and set up again, so that the next load opens a scene of its own and
 * decides anew which buttons there are. Tests that change the size of the page or spy on something
 * rely on this order, and on waiting until the viewer has settled before they measure.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { page as browserPage } from 'vitest/browser'
import { keepDrawing } from '../../../test/fixtures/keepDrawing'
import { heard, loadWhole, settled } from '../../../test/fixtures/pageViewer'
import { takeFullscreenAway } from '../../../test/fixtures/takeFullscreenAway'
import { mouse } from '../../../test/hands'
import type { DrawingDescription } from '../../../tools/modelFiles/drawing'
import type { ModelLoadOptions } from '../../core/ModelOpener'
import { Matrix4, Vector3 } from '../../foundation/three'
import '../../full'
import { GuiViewer3D, sceneKindOf } from './GuiViewer3D'
import { addToolButton } from './toolButton'

/** A sheet with one room on it. */
const PLAN = 'plan.q2d'
/**
 * The room is a rectangle of two triangles that share the diagonal from corner 0 to corner 2. Its
 * object id 1 is what a click on the room must select later on.
 */
const SHEET: DrawingDescription = {
  ops: [
    { objectId: 1 },
    {
      polytriangle: {
        places: [5000, 5000, 75000, 5000, 75000, 55000, 5000, 55000],
        indices: [0, 1, 2, 0, 2, 3],
      },
    },
  ],
  paperColor: 0xffffffff,
  metadata: {
    page_dimensions: {
      page_width: 841,
      page_height: 594,
      page_units: 'mm',
      plot_width: 84100,
      plot_height: 59400,
      logical_width: 841,
      logical_height: 594,
      logical_offset_x: -25,
      logical_offset_y: -10,
      model_units: 'm',
    },
  },
  objects: [{ name: 'Room' }],
}

/**
 * The margin keeps the viewer's upper edge away from the window's, so a mix-up of places in the
 * canvas and places in the window makes clicks miss. With it the viewer needs 640 of the 700
 * pixels that the window is high.
 */
const PLACE = 'width:900px;height:600px;margin-top:40px'

let page: HTMLElement
let viewer: GuiViewer3D
let planUrl: string

beforeAll(async () => {
  // A quarter of the pixels are enough here.
  vi.stubGlobal('devicePixelRatio', 0.5)
  // What was stored earlier could change the interface, so this comes before the viewer is made.
  localStorage.clear()
  planUrl = await keepDrawing(SHEET)
  await browserPage.viewport(1000, 700)
  document.body.style.cssText = 'margin:0'
  page = document.createElement('div')
  page.style.cssText = PLACE
  document.body.append(page)
  viewer = new GuiViewer3D(page, {
    // They have tests of their own, and buttons.
    disabledExtensions: { measure: true, section: true },
  })
  expect(viewer.start()).toBe(0)
  // What counts here lies over the picture.
  viewer.setQualityLevel(false, false)
  viewer.setGroundShadow(false)
})

/** Each test has a scene of its own. */
afterEach(() => {
  // Size and style are put back while there is no toolbar; `setUp` then makes an empty one, which
  // the next load or `createUI` fills. The same configuration goes in again, so measure and
  // section stay left out.
  viewer.tearDown()
  page.style.cssText = PLACE
  viewer.resize()
  viewer.setUp(viewer.config)
})

afterAll(async () => {
  viewer.finish()
  page.remove()
  await browserPage.viewport(375, 700)
})

function load(file: string, options?: ModelLoadOptions): Promise<void> {
  return loadWhole(viewer, file === PLAN ? planUrl : `/data/models/${file}`, options)
}

/** Ids of the buttons from left to right. */
const buttons = () =>
  [...(viewer.toolbar?.container.querySelectorAll('.kelv-button') ?? [])].map(({ id }) =>
    id.slice('toolbar-'.length),
  )

/**
 * Compared in order. `debugTool` is there only in a build with `ENABLE_DEBUG`.
 */
const FOR_3D = [
  'orbitTools',
  'freeOrbitTool',
  'orbitTool',
  'panTool',
  'zoomTool',
  'firstPersonTool',
  'cameraSubmenuTool',
  'fitToViewTool',
  'focalLengthTool',
  'rollTool',
  'explodeTool',
  'modelStructureTool',
  'propertiesTool',
  'settingsTool',
  'renderOptionsTool',
  'fullscreenTool',
  'debugTool',
]
/**
 * `layersTool` is the only one that buildings lack, so a scene with both kinds needs `FOR_3D` and
 * this one.
 */
const FOR_2D = [
  'panTool',
  'zoomTool',
  'cameraSubmenuTool',
  'fitToViewTool',
  'rollTool',
  'layersTool',
  'propertiesTool',
  'settingsTool',
  'fullscreenTool',
  'debugTool',
]

test('one viewer shows a building, a drawing and the next building, each with its own interface', async () => {
  const filled = vi.fn()
  viewer.addEventListener('toolbarCreated', filled)
  for (const [file, wanted, tool] of [
    ['static.vkt', FOR_3D, 'orbit'],
    [PLAN, FOR_2D, 'pan'],
    ['static.vkt', FOR_3D, 'orbit'],
  ] as const) {
    await load(file)
    expect(buttons()).toEqual(wanted)
    expect(viewer.getDefaultNavigationToolName()).toBe(tool)
    viewer.tearDown()
    // Between two documents nothing of this finds anything to do.
    viewer.setGhosting(true)
    viewer.resize()
    viewer.fireEvent('reset')
    // Hiding must not make the panel: only showing does.
    viewer.showModelStructurePanel(false)
    expect([viewer.toolbar, viewer.dockingPanels]).toEqual([null, []])
    viewer.setUp(viewer.config)
  }
  // Once for each filled toolbar: the listener outlives `tearDown`, and `setUp` alone fills
  // nothing.
  expect(filled).toHaveBeenCalledTimes(3)
})

test('when the first of two models goes, the structure shows the other one', async () => {
  await load('house.vkt')
  viewer.showModelStructurePanel(true)
  // The second tree must not replace the first, since the panel follows the viewer's first model.
  // Only the unloading below hands it over.
  await load('static.vkt')
  const firstRow = () => viewer.modelstructure?.scrollContainer.querySelector('label')?.textContent
  expect(firstRow()).toContain('Sample house')
  viewer.impl.unloadModel(viewer.impl.model!)
  await expect.poll(firstRow).toContain('Cantilever')
})

test.each([
  ['the building', ['house.vkt', PLAN]],
  ['the plan', [PLAN, 'house.vkt']],
])('a plan in a building leaves it all its tools, also when %s came first', async (_, files) => {
  // The plan floats above the house.
  const placementTransform = new Matrix4().makeScale(0.1, 0.1, 0.1).setPosition(-10, -30, 20)
  for (const file of files) {
    await load(file, file.endsWith('q2d') ? { placementTransform, modelSpace: true } : undefined)
    // With the plan first, this button for buildings is asked for before there is one. It still
    // has to be in the toolbar once both are loaded.
    if (file === files[0])
      addToolButton(viewer, { id: 'toolbar-lamp', icon: 'kelv-icon-plus', isFor3D: true })
  }
  expect(buttons()).toEqual(expect.arrayContaining([...FOR_3D, 'layersTool', 'lamp']))
  // This is the plane z = 100, well above the plan at z = 20.
  viewer.setCutPlanes([{ x: 0, y: 0, z: 1, w: -100 }])
  expect(viewer.getCutPlanes()).toHaveLength(1)

  // `from` is the way from the target to the eye, and is changed by `add`, so each call needs a
  // fresh vector. The left click selects, and the right click then opens the menu for that
  // selection.
  const lookAt = async (target: Vector3, from: Vector3) => {
    viewer.navigation.setView(from.add(target), target)
    await settled(viewer)
    // Counted from the canvas, while the mouse counts from the window: hence the canvas's top is
    // added. The left edges coincide.
    const { x, y } = viewer.worldToClient(target)
    const place = [x, y + viewer.canvas.getBoundingClientRect().top] as const
    await mouse.press(...place)
    await mouse.release(...place)
    const [picked] = viewer.getAggregateSelection()
    await mouse.press(...place, { button: 'right' })
    await mouse.release(...place, { button: 'right' })
    const menu = Array.from(page.querySelectorAll('.menuItem'), (item) => item.getAttribute('data-i18n'))
    viewer.contextMenu?.hide()
    return { isPlan: picked?.model.is2d(), dbIds: picked?.selection, menu }
  }
  // Scaled by 0.1 and then moved, this is (3.4, 1.5, 20); the eye below is at (3.4, -3.5, 50).
  const room = new Vector3(134, 315, 0).applyMatrix4(placementTransform)
  expect(await lookAt(room, new Vector3(0, -5, 30))).toEqual({
    isPlan: true,
    dbIds: [1],
    menu: ['Show All Layers', 'Clear Selection'],
  })
  const house = viewer.impl.model?.getBoundingBox()?.getCenter(new Vector3()) as Vector3
  const wall = await lookAt(house, new Vector3(0, -30, 3))
  expect(wall).toMatchObject({ isPlan: false, menu: expect.arrayContaining(['Isolate', 'Hide Selected']) })
  viewer.getPropertyPanel(true)?.setVisible(true)
  await expect.poll(() => page.querySelectorAll('.propertyName').length).toBeGreaterThan(0)
})

test('a load that fails leaves an interface that the next one can use', async () => {
  // `resolve` stands in for the error callback, so the promise ends only when the load fails.
  const failed = (file: string) =>
    new Promise((resolve) => viewer.loadModel(`/data/models/${file}`, null, undefined, resolve))
  await failed('missing.vkt')
  expect(buttons()).toEqual(FOR_3D)
  // The failed building left a scene but no model and no waiting load, so a drawing may replace
  // the whole interface.
  await failed('missing.q2d')
  expect(buttons()).toEqual(FOR_2D)
  // Refused at once. The name counts as a building, so the drawing's interface is gone already,
  // and the next load opens a new one.
  expect(viewer.loadModel('plan.dwg', null)).toBe(false)
  await load('static.vkt')
  expect(buttons()).toEqual(FOR_3D)
})

// No load is started here, so there is no cube yet and the home button takes its place beside the
// info button.
test('while a building is on its way, its two buttons in the corner stand side by side', () => {
  viewer.createUI('3d')
  const [home, info] = ['.homeViewWrapper', '.infoButton'].map((button) =>
    (page.querySelector(button) as HTMLElement).getBoundingClientRect(),
  )
  expect(home.right).toBeLessThanOrEqual(info.left)
})

test('a page that comes back shows building and cube again', async () => {
  await load('static.vkt')
  await settled(viewer)
  const draw = vi.spyOn(WebGL2RenderingContext.prototype, 'drawElements')
  const drawn = () => new Set((draw.mock.contexts as WebGL2RenderingContext[]).map(({ canvas }) => canvas))
  // Programs are rehearsed once they are linked, which may take its time.
  const drawnInRest = async () => {
    draw.mockClear()
    await settled(viewer)
    return drawn().size
  }
  // A late frame would pass for the answer to `pageshow`, so a whole round without drawing is
  // awaited first.
  await expect.poll(drawnInRest).toBe(0)
  dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }))
  // Building and cube have a canvas each, and the spy's contexts tell which of them were drawn on.
  await expect.poll(drawn).toEqual(new Set(page.querySelectorAll('canvas')))
  draw.mockRestore()
})

test('a phone without full screen gets no button for it', () => {
  viewer.setScreenModeDelegate()
  const bringBack = takeFullscreenAway()
  viewer.createUI('3d')
  // Before the checks, so that a failing one doesn't leave the later tests without full screen.
  bringBack()
  expect(buttons()).toContain('settingsTool')
  expect(buttons()).not.toContain('fullscreenTool')
})

test('a viewer that has not started tells so to whoever loads a model', () => {
  const onError = vi.fn()
  new GuiViewer3D(page).loadModel('/data/models/house.vkt', null, undefined, onError)
  expect(onError).toHaveBeenCalledWith(1, 'The viewer has not started, or it has ended.')
})

// Without a loader of the page's own only the ending counts, in either case, and a folder's name
// doesn't. With one, `.q2d` may stand anywhere in the address, as before a query.
test.each([
  ['plan.Q2D', null, '2d'],
  ['a.q2d/b.vkt', null, '3d'],
  ['plan.q2d?v=2', { fileLoader: class {} }, '2d'],
  ['house.vkt', { fileLoader: class {} }, '3d'],
])('%s is shown as %s says', (url, options, kind) => {
  expect(sceneKindOf(url, options as never)).toBe(kind)
})

test('the slider shows how far the model is pulled apart, whoever did it', async () => {
  await load('static.vkt')
  const shown = () => Number(viewer.explodeSlider?.value)
  viewer.impl.explode(0.4)
  page.querySelector<HTMLElement>('#toolbar-explodeTool')?.click()
  expect([shown(), viewer.getExplodeScale()]).toEqual([0.4, 0.4])
  viewer.impl.unloadModel(viewer.impl.model!)
  // The kind is the same, so the interface stays and its slider has to go back to 0.
  await load('static.vkt')
  expect([shown(), viewer.getExplodeScale()]).toEqual([0, 0])
})

/** Pixels that are free between the model and the viewer's upper edge, and between it and something below. */
function freeAround(below: HTMLElement): [number, number] {
  const box = viewer.impl.getFitBounds(true)
  // The bits of the number choose the corner of the box: 5 is 101 in binary and gives (1, 0, 1).
  const heights = [0, 1, 2, 3, 4, 5, 6, 7].map((corner) => {
    const share = new Vector3(corner & 1, (corner >> 1) & 1, corner >> 2)
    return viewer.worldToClient(box.getSize(new Vector3()).multiply(share).add(box.min)).y
  })
  // Heights grow downwards, so the smallest is the gap above. A negative number means that the box
  // sticks out or is covered.
  return [Math.min(...heights), below.offsetTop - Math.max(...heights)]
}

test.each(['house.vkt', PLAN])('all of %s is seen above the toolbar, in any viewer', async (file) => {
  await load(file)
  for (const [width, height] of [
    [900, 600],
    [700, 375],
    [375, 600],
  ]) {
    Object.assign(page.style, { width: `${width}px`, height: `${height}px` })
    // Listening starts before `resize`, or the event could be missed.
    const turned = heard(viewer, 'viewerResize')
    viewer.resize()
    await turned
    const toolbar = viewer.toolbar?.container as HTMLElement
    // A building opens as its file says.
    if (viewer.impl.is2d) expect(Math.min(...freeAround(toolbar))).toBeGreaterThan(-1)
    viewer.utilities.fitToView(true)
    await settled(viewer)
    const [above, below] = freeAround(toolbar)
    // One pixel is allowed for rounding; the next line wants the model in the middle of the free
    // part.
    expect(above).toBeGreaterThan(-1)
    expect(Math.abs(above - below)).toBeLessThan(3)
  }
})

test('on a phone the model goes beside an open panel, and turns about its own middle', async () => {
  page.style.width = '375px'
  viewer.resize()
  await load('house.vkt')
  viewer.showModelStructurePanel(true)
  viewer.fitToView()
  await settled(viewer)
  const middle = viewer.impl.getFitBounds(true).getCenter(new Vector3())
  expect(viewer.navigation.getPivotPoint().distanceTo(middle)).toBeLessThan(0.01)
  // At this width the panel lies below the model, so its upper edge takes the toolbar's part as
  // the limit.
  const [above, below] = freeAround(viewer.modelstructure?.container as HTMLElement)
  expect(Math.abs(above - below)).toBeLessThan(3)
})
