/*
 * Drives the section extension in a real page, by mouse, finger, keyboard and toolbar, and checks
 * what a user would see. state() sums that up as planes, caps, button and overlay; other tests
 * look at pixels or at what is left after unloading. All tests share one viewer, and beforeEach
 * only ends the cut and resets the camera. So the order counts: the last tests unload the building
 * and load another one.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { contentsOf, keepModel, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { COARSE, heard, setPixelRatio, settled } from '../../../test/fixtures/pageViewer'
import { box } from '../../../test/fixtures/tinyPackage'
import { mouse, touch } from '../../../test/hands'
import { MathUtils, type Object3D, Vector3, Vector4 } from '../../foundation/three'
import type { GuiViewer3D } from '../../full'
import { TransformControls } from './gizmos/TransformControls'
import { Section } from './Section'
import type { SectionExtension, SectionStyle } from './SectionExtension'
import { SectionMesh } from './SectionMesh'

/** A block of 4 m on a slab of 8 m, cut by hand. */

const ID = 'Kelvoran.Section'
/**
 * Ids follow the order of the objects below and start at 1, which is also how parent refers to the
 * yard.
 */
const [YARD, BLOCK, SLAB] = [1, 2, 3]
/**
 * Places on the page for the camera that beforeEach sets: a drag from the first turns the view,
 * and the second lies on the section.
 */
const SKY: [number, number] = [60, 60]
const MIDDLE: [number, number] = [500, 350]

let opened: OpenedModel
let page: HTMLElement
let viewer: GuiViewer3D

beforeAll(async () => {
  // Must come before the viewer opens, so that code asking for touch during the start finds it.
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  opened = await openGuiViewer(
    'cut',
    {
      meshes: [box([4, 4, 4]), box([8, 8, 1])],
      materials: [{ color: [0.8, 0.8, 0.8] }],
      objects: [
        { name: 'Yard' },
        { name: 'Block', parent: 1, parts: [{ mesh: 0, material: 0, place: { at: [2, 2, 1] } }] },
        { name: 'Slab', parent: 1, parts: [{ mesh: 1, material: 0 }] },
      ],
    },
    COARSE,
  )
  ;({ page, viewer } = opened)
})
beforeEach(async () => {
  // Some tests end with the button still down, and the drag would reach into the next one.
  await mouse.release(...SKY)
  extension().enableSectionTool(false)
  // The planes that are expected below depend on this eye: it looks along (-14, 20, -12), so X and
  // Z get a normal of +1 and Y gets -1.
  viewer.navigation.setView(new Vector3(14, -20, 12), new Vector3())
  viewer.navigation.setCameraUpVector(new Vector3(0, 0, 1))
  await settled(viewer)
})
afterAll(() => opened.close())

/** The corners of a square of 4 m around the z axis, in their order round it. */
function square(right: 'x' | 'y', up: 'y' | 'z', middle: number): Vector3[] {
  // The coordinate that isn't named stays 0, in the plane of the cut. With a middle of 0.5, the
  // height goes from -1.5 to 2.5: that is the block on its slab, as the building of 5 m is centred
  // on the origin.
  return [
    [-2, -2],
    [2, -2],
    [2, 2],
    [-2, 2],
  ].map(([a, b]) => Object.assign(new Vector3(), { [right]: a, [up]: b + middle }))
}

const extension = () => viewer.getExtension(ID) as SectionExtension

/** The handles that push and tilt a plane. */
const handles = () =>
  viewer.impl.overlayScenes
    .get('gizmo')
    ?.scene.children.find(
      (part) => part instanceof TransformControls && part.object instanceof SectionMesh,
    ) as TransformControls

/** On the page, from a place in the gizmo's frame. */
function placeOf(x: number, y: number, z: number): [number, number] {
  const place = viewer.impl.worldToClient(handles().localToWorld(new Vector3(x, y, z)))
  return [place.x, place.y]
}

/** On the arrow's tip, and where that is to go. */
function wayOf(metres: number): [from: [number, number], to: [number, number]] {
  // The handles have a scale of their own, so metres are divided by it: at a scale of 2, a push of
  // 1 m is half a unit in the gizmo's frame.
  return [placeOf(0, 0, 0.8), placeOf(0, 0, 0.8 + metres / handles().scale.z)]
}

const push = (metres: number) => mouse.drag(...wayOf(metres))

async function pushByFinger(metres: number): Promise<void> {
  const [from, to] = wayOf(metres)
  await touch(`${from} | > ${to} | up`)
}

/** On the arc that tilts about the x axis, some way from where the other one crosses it. */
function onArc(degrees: number): [number, number] {
  // A start 20 degrees from the z axis, on a circle of radius 1 in the gizmo's frame.
  const angle = MathUtils.degToRad(degrees + 20)
  return placeOf(0, -Math.sin(angle), Math.cos(angle))
}

/**
 * Leaves the button down, so a test can look at or interrupt the turn. The caller has to release
 * it.
 */
async function holdArc(degrees: number): Promise<void> {
  const [from, to] = [onArc(0), onArc(degrees)]
  await mouse.move(...from)
  await mouse.press(...from)
  await mouse.move(...to, { button: 'left' })
}

async function holdCamera(): Promise<void> {
  await mouse.move(...SKY)
  await mouse.press(...SKY)
  // Three pixels are enough to begin turning the view, and the button stays down until comeBack().
  await mouse.move(SKY[0] + 3, SKY[1], { button: 'left' })
}

async function comeBack(): Promise<void> {
  await mouse.release(SKY[0] + 3, SKY[1])
  await mouse.move(...MIDDLE)
}

async function choose(item: string): Promise<void> {
  await userEvent.click(page.querySelector('#toolbar-sectionToolarrow') as HTMLElement)
  await userEvent.click(page.querySelector(`#toolbar-sectionTool-${item}`) as HTMLElement)
}

const clickCombo = () => userEvent.click(page.querySelector('#toolbar-sectionTool') as HTMLElement)

/** What a user sees: cut planes, objects with caps, the button, and what hangs over the model. */
function state(): string[] {
  // Rounded to tenths, so the small inaccuracy of a drag in whole pixels doesn't count.
  const planes = viewer
    .getCutPlanes()
    .map((plane) => plane.toArray().map((part) => Math.round(part * 10) / 10 + 0))
  const caps = new Set<number>()
  // Parts that carry an object's id are taken as caps, and the set lists each object once.
  viewer.impl.sceneAfter.traverse((part) => {
    if ('dbId' in part) caps.add(part.dbId as number)
  })
  const overlay = new Set<string>()
  viewer.impl.overlayScenes.get('gizmo')?.scene.traverseVisible((part) => {
    if (!('geometry' in part)) return
    let top: Object3D = part
    // Climbs to the part directly below the scene, because what is drawn lies deeper and only its
    // top tells whose it is.
    while (top.parent?.parent) top = top.parent
    overlay.add(top instanceof TransformControls ? 'handles' : top instanceof Section ? 'outline' : 'marks')
  })
  const button = page.querySelector('#toolbar-sectionTool')
  return [
    planes.map((plane) => plane.join(' ')).join(' | '),
    [...caps].sort().join(),
    button?.classList.contains('active') ? 'on' : 'off',
    [...overlay].sort().join(),
  ]
}

/** A second try would find all of them. */
test('the first cut finds the programs for the building and its caps linked', { retry: 0 }, async () => {
  // Linking programs is slow and would show as a pause at the first cut. Pointing at the button
  // must already set it off, so that choosing a cut afterwards links fewer than three.
  const link = vi.spyOn(WebGL2RenderingContext.prototype, 'linkProgram')
  const button = page.querySelector('#toolbar-sectionTool') as HTMLElement
  button.dispatchEvent(new PointerEvent('pointerenter'))
  expect(link).toHaveBeenCalled()
  link.mockClear()
  await choose('x')
  await settled(viewer)
  // Those of the outline and the handles are small.
  expect(link.mock.calls.length).toBeLessThan(3)
  link.mockRestore()
  await userEvent.keyboard('{Escape}')
})

/**
 * The planes X and Y through the origin cross both objects. Z crosses the block alone, since the
 * slab ends at -1.5.
 */
const ALL = [BLOCK, SLAB].join()
const SEEN = 'handles,outline'
const OFF = ['', '', 'off', '']
/**
 * What Y gives for this camera, and also X after a tilt by a right angle. The cosine of 87 degrees
 * is 0.052 and would round to 0.1, so the 0 here asks for a plane closer to the right angle than
 * the drag itself.
 */
const TURNED = '0 -1 0 0'
/**
 * Three planes through the middle and three at the lowest corner, (-4, -4, -2.5), of a building
 * that measures 8 by 8 by 5.
 */
const EIGHTH = '1 0 0 0 | 0 1 0 0 | 0 0 1 0 | -1 0 0 -4 | 0 -1 0 -4 | 0 0 -1 -2.5'
/**
 * Escape ends a cut even in the middle of a tilt, but not while the camera is being turned: then
 * the planes and caps stay.
 */
const pressEscape = () => userEvent.keyboard('{Escape}')

// Each row goes on from the state that the row before it left, so rows can't be moved or dropped
// alone. After the tilt by 30 degrees is broken off, the combo button brings that same plane back:
// 0.87 and -0.5, rounded.
test.each<[what: string, steps: [what: string, act: () => unknown, state: string[]][]]>([
  [
    'moves the plane',
    [
      ['X', () => choose('x'), ['1 0 0 0', ALL, 'on', SEEN]],
      ['a push', () => push(1), ['1 0 0 -1', ALL, 'on', SEEN]],
      ['a push by a finger', () => pushByFinger(0.5), ['1 0 0 -1.5', ALL, 'on', SEEN]],
      ['a reset', () => viewer.fireEvent('reset'), ['1 0 0 0', ALL, 'on', SEEN]],
      ['a turn to nearly a right angle', () => holdArc(87), [TURNED, ALL, 'on', 'handles,marks,outline']],
      ['its end', () => mouse.release(...SKY), [TURNED, ALL, 'on', SEEN]],
      ['hiding an object', () => viewer.hide(BLOCK), [TURNED, `${SLAB}`, 'on', SEEN]],
      ['showing it again', () => viewer.show(BLOCK), [TURNED, ALL, 'on', SEEN]],
      ['exploding', () => viewer.explode(0.5), [TURNED, ALL, 'on', SEEN]],
      ['the end of that', () => viewer.explode(0), [TURNED, ALL, 'on', SEEN]],
    ],
  ],
  [
    'begins or ends the cut',
    [
      ['X', () => choose('x'), ['1 0 0 0', ALL, 'on', SEEN]],
      ['the mouse on the section', () => mouse.move(...MIDDLE), ['1 0 0 0', ALL, 'on', SEEN]],
      ['Escape while the camera turns', () => holdCamera().then(pressEscape), ['1 0 0 0', ALL, 'on', '']],
      ['the mouse back on the section', comeBack, ['1 0 0 0', ALL, 'on', SEEN]],
      ['Escape in a turn', () => holdArc(30).then(pressEscape), OFF],
      ['the release after it', () => mouse.release(...SKY), OFF],
      ['the combo button', clickCombo, ['0.9 -0.5 0 0', ALL, 'on', SEEN]],
      ['the combo button again', clickCombo, OFF],
      ['Y', () => choose('y'), [TURNED, ALL, 'on', SEEN]],
      ['Z', () => choose('z'), ['0 0 1 0', `${BLOCK}`, 'on', SEEN]],
      ['a box', () => choose('box'), [EIGHTH, '', 'on', SEEN]],
      ['a pushed side', () => push(1), [EIGHTH.replace('1 0 0 0', '1 0 0 -1'), '', 'on', SEEN]],
      ['the same choice again', () => choose('box'), OFF],
    ],
  ],
])('what each input does that %s', async (_, steps) => {
  for (const [what, act, expected] of steps) {
    await act()
    // Polled, as caps and overlay may follow some frames after the input.
    await expect.poll(state, { message: what }).toEqual(expected)
  }
})

test('a plane that is tilted stays in sight, also where the mouse can’t lead it', async () => {
  extension().setSectionStyle('Y')
  await settled(viewer)
  await holdArc(20)
  // Near the lower right corner of the page, far off the arc. The turn is still held, so the marks
  // must be there too.
  await mouse.move(980, 670, { button: 'left' })
  expect(state()[3]).toBe('handles,marks,outline')
})

function picture(): ImageData {
  // The browser may clear a WebGL canvas once its frame has been shown, so the frame is presented
  // again right before it is copied.
  viewer.impl.renderer().presentBuffer()
  const { width, height } = viewer.canvas
  const pen = new OffscreenCanvas(width, height).getContext('2d') as OffscreenCanvasRenderingContext2D
  pen.drawImage(viewer.canvas, 0, 0)
  return pen.getImageData(0, 0, width, height)
}

/** From 0 to 255. The background has 20, a cap up to 65, and its hatch lines have 150. */
function darkness({ data, width }: ImageData, x: number, y: number): number {
  // Four bytes for each pixel, row after row; the fourth, alpha, is left out of the mean.
  const at = 4 * (Math.round(y) * width + Math.round(x))
  return 255 - (data[at] + data[at + 1] + data[at + 2]) / 3
}

/** The darkest pixel near each of fifty places along a line. */
function darknessAlong(seen: ImageData, from: Vector3, to: Vector3): number[] {
  // Two pixels of play in each direction, since a projected line rarely falls on the exact pixel.
  const near = [-2, -1, 0, 1, 2]
  // The steps go from 0 to 0.98 of the way; the end is the start of the next side.
  return Array.from({ length: 50 }, (_, step) => {
    const { x, y } = viewer.impl.worldToClient(from.clone().lerp(to, step / 50))
    return Math.max(...near.flatMap((dx) => near.map((dy) => darkness(seen, x + dx, y + dy))))
  })
}

function resize(width: number, height: number, pixelRatio: number): void {
  page.style.cssText = `width:${width}px;height:${height}px`
  viewer.resize()
  setPixelRatio(viewer, pixelRatio)
}

async function hoverAndLeave(x: number, y: number): Promise<void> {
  // Going on to the section and off again brings the handles up and away, so the pictures compare
  // the state after a hover.
  await mouse.move(x, y)
  await settled(viewer)
  await mouse.move(5, 5)
  await settled(viewer)
}

test.each<[string, SectionStyle, Vector3, Vector3[]]>([
  ['from the front', 'Y', new Vector3(0, -15, 0.5), square('x', 'z', 0.5)],
  ['aslant', 'X', new Vector3(10, -8, 6), square('y', 'z', 0.5)],
  ['from below', 'Z', new Vector3(3, -4, -12.5), square('x', 'y', 0)],
])('a block cut through its middle, seen %s', async (_, style, eye, corners) => {
  // At a pixel ratio of 1, places on the page and pixels of the picture agree, and (250, 175) is
  // the centre.
  resize(500, 350, 1)
  viewer.navigation.setView(eye, new Vector3())
  extension().setSectionStyle(style)
  const [x, y] = [250, 175]
  await hoverAndLeave(x, y)
  const first = picture()
  // Lines of each material have a direction of their own, and their distance along the axis that they are steeper to.
  const distances = [
    [1, 0],
    [0, 1],
  ].map(([dx, dy]) => {
    // The limit lies between a cap, at most 65, and its hatch lines, at 150.
    const isDark = (at: number) => darkness(first, x + at * dx, y + at * dy) > 120
    // A line may cover two pixels.
    const lines = Array.from({ length: 50 }, (_, at) => at).filter((at) => isDark(at) && !isDark(at - 1))
    return lines.slice(0, 4).map((at) => at - lines[0])
  })
  // One of the two directions is enough: the lines have to be ten pixels apart along the axis that
  // they cross more steeply.
  expect(distances).toContainEqual([0, 10, 20, 30])
  const outline = corners.flatMap((corner, i) => darknessAlong(first, corner, corners[(i + 1) % 4]))
  // Even the palest place of the outline has to be darker than a cap, so a gap anywhere along the
  // four sides fails.
  expect(Math.min(...outline)).toBeGreaterThan(85)

  await hoverAndLeave(x, y)
  const second = picture()
  // Not one byte may differ: a second hover leaves the picture as it was.
  expect(first.data.filter((value, i) => value !== second.data[i])).toHaveLength(0)

  await mouse.press(x, y)
  await mouse.release(x, y)
  // A click on the cut face selects the object that the cap belongs to.
  await expect.poll(() => viewer.getSelection()).toEqual([BLOCK])
  viewer.clearSelection()
  // Back to the size that SKY and MIDDLE are meant for.
  resize(1000, 700, COARSE)
})

test('unloading leaves nothing in the viewer', async () => {
  viewer.unloadExtension(ID)
  await settled(viewer)
  // Counted without the extension, so its button and panel would show up as leftovers too.
  const before = contentsOf(opened)
  viewer.loadExtension(ID)
  for (const style of ['BOX', 'X'] as const) {
    extension().setSectionStyle(style)
    await settled(viewer)
    // Makes sure that the section has put something into the viewer; otherwise the comparison at
    // the end would prove nothing.
    await expect.poll(() => contentsOf(opened)).not.toEqual(before)
  }
  await holdArc(30)
  // Unloaded in the middle of a drag, when the most is in use. The release that follows must find
  // nothing to act on.
  viewer.unloadExtension(ID)
  await mouse.release(...SKY)
  await settled(viewer)
  expect(contentsOf(opened)).toEqual(before)
  viewer.loadExtension(ID)
})

test('a section makes way for the cut of somebody else, and for the next building', async () => {
  const others = new Vector4(0, 0, 1, -2)
  extension().setSectionStyle('X')
  await expect.poll(() => state()[1]).not.toBe('')
  viewer.setCutPlanes([others])
  // Only the foreign plane is left: the section has gone with its caps and handles, and the button
  // is off.
  await expect.poll(state).toEqual(['0 0 1 -2', '', 'off', ''])
  viewer.setCutPlanes()

  // Who holds it keeps it.
  extension().setSectionStyle('X')
  await holdArc(30)
  viewer.setCutPlanes([others])
  await mouse.release(...SKY)
  // While a handle is held, the foreign plane is refused, and the tilt by 30 degrees stays.
  expect([state()[0], extension().isActive()]).toEqual(['0.9 -0.5 0 0', true])

  // Who only turns the view doesn't hold it.
  await holdCamera()
  // Set during a turn of the camera; by the time the button is up, the section has given way.
  viewer.setCutPlanes([others])
  await comeBack()
  await expect.poll(state).toEqual(['0 0 1 -2', '', 'off', ''])
  viewer.setCutPlanes()
})

test('a section waits until there is something to cut', async () => {
  extension().setSectionStyle('X')
  // The yard is the parent of both other objects, so nothing visible is left to cut.
  viewer.hide(YARD)
  extension().setSectionStyle('Y')
  expect(viewer.getCutPlanes()).toEqual([])
  // Neither call begins a cut, so the second one isn't an end of the first.
  expect([extension().toggle(), extension().toggle()]).toEqual([false, false])
  viewer.show(YARD)
  // The style chosen while all was hidden is remembered: the cut begins as Y.
  expect(extension().toggle()).toBe(true)
  await expect.poll(state).toEqual(['0 -1 0 0', [BLOCK, SLAB].join(), 'on', 'handles,outline'])
  viewer.impl.unloadCurrentModel()
  await expect.poll(state).toEqual(['', '', 'off', ''])
})

test('a cut shows one of two objects that overlap, and not patches of both', async () => {
  viewer.impl.unloadCurrentModel()
  // Listens before loading starts, so the event can't be missed.
  const complete = heard(viewer, 'geometryLoaded')
  viewer.loadModel(
    await keepModel('overlap', {
      meshes: [box([26, 24, 2]), box([11, 9, 2])],
      materials: [{ color: [1, 1, 1] }, { color: [0.3, 0.3, 0.3] }],
      objects: [
        { name: 'Site', parts: [] },
        { name: 'Ground', parent: 1, parts: [{ mesh: 0, material: 0 }] },
        { name: 'Foundation', parent: 1, parts: [{ mesh: 1, material: 1, place: { at: [7, 8, 0] } }] },
      ],
    }),
  )
  await complete
  setPixelRatio(viewer, 1)
  viewer.navigation.setView(new Vector3(-20, -29, 16), new Vector3())
  extension().setSectionStyle('Z')
  await expect.poll(() => viewer.impl.sceneAfter.children.length).toBe(1)
  await settled(viewer)

  const seen = picture()
  /** Between two lines of the hatch. */
  const leastDarkness = (x: number, y: number) =>
    Math.min(...Array.from({ length: 12 }, (_, i) => darkness(seen, x + i, y)))
  const paints = new Set<string>()
  // Once the site is centred, the foundation covers x from -6 to 5 and y from -4 to 5, so each of
  // these places lies in both objects.
  for (let x = -4.5; x <= 4.5; x += 0.5) {
    for (let y = -3.5; y < 0; y += 0.5) {
      const place = viewer.impl.worldToClient(new Vector3(x, y, 0))
      // The white ground gives a pale cap and the dark foundation a darker one, with 35 between
      // them.
      paints.add(leastDarkness(place.x, place.y) < 35 ? 'ground' : 'foundation')
    }
  }
  // Either object may win, but it has to be the same one at all places.
  expect(paints.size).toBe(1)
})
