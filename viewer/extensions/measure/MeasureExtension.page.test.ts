/*
 * Measures one block in a real page with mouse, touch and keyboard, and compares labels, panel and
 * tool state with figures worked out by hand. One viewer is opened for all tests and keeps its
 * state between them, so units, picks and loaded models carry over unless a test puts them back.
 * Places are given in metres from the lowest corner of the block, projected to the screen and then
 * clicked. Results are mostly polled, because the page follows the input with some delay. The test
 * that loads a second building has to stay last, since it does not unload it.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { contentsOf, type OpenedModel, openGuiViewer } from '../../../test/fixtures/guiViewer'
import { COARSE, loadWhole, settled } from '../../../test/fixtures/pageViewer'
import { box } from '../../../test/fixtures/tinyPackage'
import { mouse, touch } from '../../../test/hands'
import { setLanguage } from '../../foundation/i18n'
import { type Box3, Matrix4, Vector3 } from '../../foundation/three'
import type { GuiViewer3D } from '../../full'
import type { RenderModel } from '../../scene/RenderModel'
import type { ToolGestureEvent, ToolMouseEvent } from '../../tools/ToolInterface'
import { SNAPPER } from '../../tools/ToolStack'
import type { MeasureExtension } from './MeasureExtension'
import type { MeasureTool } from './MeasureTool'
import type { Snapper } from './Snapper'

/** A block of 2 x 3 x 4 m, measured by hand. */

const ID = 'Kelvoran.Measure'

let opened: OpenedModel
let page: HTMLElement
let viewer: GuiViewer3D
let measuring: MeasureExtension

beforeAll(async () => {
  // Set before the viewer is opened, so that code which looks for a touch screen at the start
  // finds one.
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  opened = await openGuiViewer(
    'block',
    {
      meshes: [box([2, 3, 4])],
      materials: [{ color: [0.8, 0.8, 0.8] }],
      objects: [{ name: 'Yard' }, { name: 'Block', parent: 1, parts: [{ mesh: 0, material: 0 }] }],
      metadata: { 'distance unit': { value: 'm' } },
    },
    COARSE,
  )
  ;({ page, viewer } = opened)
  // Seen from here, the faces at x = 2, y = 0 and z = 4 are turned to the camera, so both the
  // lowest corner and the opposite one can be clicked.
  viewer.navigation.setView(inBlock(9, -8, 9), inBlock(1, 1.5, 2))
  viewer.navigation.setCameraUpVector(new Vector3(0, 0, 1))
  await settled(viewer)
})

// Some tests switch measuring off or load the extension anew, so the instance is fetched again
// before each of them.
beforeEach(async () => {
  measuring = viewer.getExtension(ID) as MeasureExtension
  measuring.setActive(true)
  await settled(viewer)
})

// The language is put back here too, in case a test failed before it could do so itself.
afterAll(async () => {
  await opened.close()
  await setLanguage('en')
})

/** From its lowest corner, wherever the viewer has put it. */
function inBlock(x: number, y: number, z: number): Vector3 {
  // Read at each call, so places follow whichever model the viewer currently holds as its own.
  const box = viewer.model?.getBoundingBox() as Box3
  return new Vector3(x, y, z).add(box.min)
}

/** On the page, a few pixels towards the middle of the block. */
function placeOf(x: number, y: number, z: number): [number, number] {
  // Moves the place 4 pixels inwards, so that a click meets the block and not the background at
  // its outline. With the corner at (100, 100) and the middle at (400, 500), 500 pixels away, the
  // result is (102.4, 103.2).
  const corner = viewer.impl.worldToClient(inBlock(x, y, z))
  const middle = viewer.impl.worldToClient(inBlock(1, 1.5, 2))
  const away = Math.hypot(middle.x - corner.x, middle.y - corner.y)
  return [corner.x + (4 * (middle.x - corner.x)) / away, corner.y + (4 * (middle.y - corner.y)) / away]
}
/**
 * Functions rather than constants: there is no viewer yet when this line runs, and the view
 * changes later.
 */
const LOW = () => placeOf(0, 0, 0)
const HIGH = () => placeOf(2, 3, 4)
const SKY: [number, number] = [60, 60]

async function click(place: [number, number]): Promise<void> {
  await mouse.move(...place)
  await mouse.press(...place)
  await mouse.release(...place)
}

/**
 * Undefined when no such label is visible, which the tests use as the sign that the figure is
 * gone.
 */
const label = () => page.querySelector('.measure-length.visible')?.textContent
const inPanel = (name: string) => page.querySelector(`.measurePanel .${name}`)?.textContent
const figures = () => [label(), inPanel('measure-result')]

// The distance is the root of 4 + 9 + 16 = 29, or 5.385 m. That reads 5.4 m with one decimal, 539
// cm with none and 5 m with none.
test('two clicks on corners give their distance, in the unit, precision and language of the user', async () => {
  await click(LOW())
  await click(HIGH())
  await expect.poll(figures).toEqual(['~ 5.4 m', '~ 5.4 m'])
  expect(measuring.getMeasurement()).toMatchObject({
    from: 'Vertex',
    to: 'Vertex',
    distance: '5.4 m',
    deltaX: '2.0 m',
    deltaY: '3.0 m',
    deltaZ: '4.0 m',
  })

  await userEvent.click(page.querySelector('.measurePanel [data-i18n="[title]Settings"]') as HTMLElement)
  // Relies on the order in the panel: units first, then precisions.
  const [units, precisions] = page.querySelectorAll<HTMLElement>('.measurePanel select')
  await userEvent.selectOptions(units, 'Centimeters')
  await userEvent.selectOptions(precisions, '0')
  // Not polled: label and panel must both be up to date once the selection has been made.
  expect(figures()).toEqual(['~ 539 cm', '~ 539 cm'])
  await userEvent.selectOptions(units, 'Meters')
  await setLanguage('zh-HANS')
  expect([inPanel('measure-pick'), ...figures()]).toEqual(['顶点', '~ 5 m', '~ 5 m'])
  await setLanguage('en')
})

test.each([
  ['a finger', 6, (snapper: Snapper, place: object) => snapper.snapTap(place as ToolGestureEvent)],
  ['a mouse', 4, (snapper: Snapper, place: object) => snapper.handleMouseMove(place as ToolMouseEvent)],
])('%s beside a corner catches it, also from the sky', (_, pixels, point) => {
  // The snapper is called directly with canvas coordinates, so this checks the catching alone,
  // without events on the page.
  const snapper = viewer.toolController.getTool(SNAPPER) as unknown as Snapper
  for (const corner of [inBlock(0, 0, 0), inBlock(0, 0, 4), inBlock(0, 3, 4), inBlock(2, 3, 4)]) {
    const { x, y } = viewer.impl.worldToClient(corner)
    for (let i = 0; i < 16; i++) {
      // Sixteen directions, 22.5 degrees apart, on a circle around the corner. With 6 pixels, i =
      // 0 gives (6, 0) and i = 4 gives (0, 6) but for rounding. Some of these points lie outside
      // the outline of the block.
      const [dx, dy] = [Math.cos, Math.sin].map((part) => pixels * part((i * Math.PI) / 8))
      point(snapper, { canvasX: x + dx, canvasY: y + dy })
      // If no vertex is caught the value is undefined, which fails the comparison as well.
      expect(snapper.getVertex()?.distanceTo(corner), `${dx}, ${dy}`).toBeLessThan(1e-4)
    }
  }
})

test('marks go with what was measured, and come back with it', async () => {
  await click(LOW())
  await click(HIGH())
  const { impl } = viewer
  // Each change takes away or displaces what was picked. The cut lies 1 m above the bottom and
  // removes what is above it, including the picked corner at 4 m.
  const changes: [what: string, change: () => void, undo: () => void][] = [
    ['hidden', () => viewer.hide(2), () => viewer.showAll()],
    [
      'cut',
      () => viewer.setCutPlanes([{ x: 0, y: 0, z: 1, w: -inBlock(0, 0, 1).z }]),
      () => viewer.setCutPlanes(),
    ],
    ['moved', () => moveBlock(1), () => moveBlock(0)],
  ]
  // May stand below the table that uses it, because the functions in the table run only in the
  // loop further down.
  const moveBlock = (by: number) => {
    const block = impl.getFragmentProxy(viewer.model as RenderModel, 0)
    block.position = new Vector3(by, 0, 0)
    block.updateAnimTransform()
    impl.sceneUpdated(true)
  }
  // Matches only the digit, so it holds for "~ 5 m", with the precision left by the first test, as
  // well as for "~ 5.4 m".
  await expect.poll(label).toMatch('5')
  for (const [what, change, undo] of changes) {
    change()
    await expect.poll(label, { message: what }).toBeUndefined()
    // Nothing is clicked again, so the label can return only if the picks were kept while it was
    // hidden.
    undo()
    await expect.poll(label, { message: what }).toMatch('5')
  }
})

test('of a face that is cut, only what is left is marked', async () => {
  // The click goes to the middle of the face at x = 2, and the colour is read on the same face at
  // a height of 3.5 m. A cut at 3 m lies between them, so it spares the picked point and removes
  // the one that is read.
  const { x, y } = viewer.impl.worldToClient(inBlock(2, 1.5, 2))
  const above = viewer.impl.worldToClient(inBlock(2, 1.5, 3.5))
  const isMarked = async () => {
    await settled(viewer)
    const picture = await createImageBitmap(await (await fetch(viewer.getScreenShot() as string)).blob())
    const pen = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D
    // The picture may have more pixels than the canvas has CSS pixels. At a scale of 2, the place
    // (300, 200) is pixel (600, 400); drawing the picture shifted by (-600, -400) brings it onto
    // the only pixel of the pen.
    const scale = picture.width / viewer.canvas.clientWidth
    pen.drawImage(picture, -Math.round(above.x * scale), -Math.round(above.y * scale))
    const [red, , blue] = pen.getImageData(0, 0, 1, 1).data
    // The block is grey, with red and blue alike, so a clear surplus of blue comes from the mark.
    return blue - red > 50
  }
  await click([x, y])
  expect(await isMarked()).toBe(true)
  viewer.setCutPlanes([{ x: 0, y: 0, z: 1, w: -inBlock(0, 0, 3).z }])
  expect(await isMarked()).toBe(false)
  viewer.setCutPlanes()
  // The picked face must not remain, because the next test expects to begin with nothing.
  measuring.setActive(false)
})

test('what each input does', async () => {
  const tool = viewer.toolController.getTool('measure') as unknown as {
    getFirstGeometry(): { type: number | null }
    getSecondGeometry(): { type: number | null }
    getResultKind(): string | null
  }
  const [repickFirst, repickSecond] = page.querySelectorAll<HTMLElement>(
    '.measurePanel [data-i18n="[title]Restart"]',
  )
  const restart = page.querySelector('.measure-restart') as HTMLElement
  // In this order: type of the first pick, type of the second, kind of result, and whether each of
  // the two icons is visible. A picked corner has type 0.
  const state = () => {
    const types = [tool.getFirstGeometry().type, tool.getSecondGeometry().type]
    const icons = ['.kelv-icon-first', '.kelv-icon-second'].map((icon) =>
      Boolean(page.querySelector(`.measure-label.visible${icon}`)),
    )
    return [...types, tool.getResultKind(), ...icons]
  }
  const NOTHING = [null, null, null, false, false]
  const FIRST = [0, null, null, true, false]
  const BOTH = [0, 0, 'distance', true, true]
  // Each step starts from the state the one before has left, so their order matters. After the
  // first repick the other corner remains and counts as the first pick; clicking that same corner
  // again therefore clears everything.
  const steps: [what: string, act: () => Promise<unknown>, state: unknown[]][] = [
    ['a click on nothing', () => click(SKY), NOTHING],
    ['a click on a corner', () => click(LOW()), FIRST],
    ['a click on nothing after it', () => click(SKY), FIRST],
    ['a movement', () => mouse.move(...HIGH()), FIRST],
    ['a click on the other', () => click(HIGH()), BOTH],
    ['a movement after it', () => mouse.move(...SKY), BOTH],
    ['the second repick', () => userEvent.click(repickSecond), FIRST],
    ['another second pick', () => click(HIGH()), BOTH],
    ['the first repick', () => userEvent.click(repickFirst), FIRST],
    ['the same corner twice', () => click(HIGH()), NOTHING],
    ['a tap on a corner', () => tap(LOW()), FIRST],
    ['a tap on the other', () => tap(HIGH()), BOTH],
    ['restart', () => userEvent.click(restart), NOTHING],
    ['a first pick after it', () => click(LOW()), FIRST],
    ['a drag', () => mouse.drag(SKY, [SKY[0] + 1, SKY[1] + 40]), FIRST],
  ]
  for (const [what, act, expected] of steps) {
    await act()
    await expect.poll(state, { message: what }).toEqual(expected)
  }
})

/** Two taps in a row would be a double tap. */
async function tap([x, y]: [number, number]): Promise<void> {
  await touch(`${x},${y} | up | wait 400`)
}

test('Escape ends measuring; during a drag it closes nothing', async () => {
  await mouse.move(...SKY)
  await mouse.press(...SKY)
  await mouse.move(SKY[0] + 30, SKY[1], { button: 'left' })
  // The button is still down here, so the request is refused and measuring goes on.
  expect(measuring.setActive(false)).toBe(false)
  await mouse.release(SKY[0] + 30, SKY[1])
  // Escape is pressed only once the lock of the drag has gone.
  await expect.poll(() => viewer.toolController.getIsLocked()).toBe(false)
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => measuring.isActive()).toBe(false)
  expect(page.querySelector('#toolbar-measureTool')?.classList).toContain('inactive')
})

test('unloading leaves nothing in the viewer', async () => {
  measuring.setActive(false)
  viewer.unloadExtension(ID)
  await settled(viewer)
  // Taken with the extension unloaded, as the state to which a later unloading has to return.
  const before = contentsOf(opened)
  viewer.loadExtension(ID)
  ;(viewer.getExtension(ID) as MeasureExtension).setActive(true)
  await click(LOW())
  await click(placeOf(1, 0, 2))
  await settled(viewer)
  // Shows that the comparison can tell a difference; without it the last one could pass with
  // nothing ever added.
  expect(contentsOf(opened)).not.toEqual(before)
  viewer.unloadExtension(ID)
  await settled(viewer)
  expect(contentsOf(opened)).toEqual(before)
  // The next test needs the extension to be loaded again.
  viewer.loadExtension(ID)
})

test('a second building leaves unit and precision alone, and is isolated like the first', async () => {
  const tool = viewer.toolController.getTool('measure') as unknown as MeasureTool
  tool.setUnits('cm')
  tool.setPrecision(2)
  // The blocks are 2 m wide, so a shift of 4 m leaves a gap of 2 m between them.
  const placementTransform = new Matrix4().makeTranslation(4, 0, 0)
  await loadWhole(viewer, opened.url, { placementTransform })
  // From here on places are those in the second.
  viewer.navigation.setView(inBlock(1, -14, 9), inBlock(-1, 1.5, 2))
  await settled(viewer)
  await click(placeOf(0, 0, 0))
  await click(placeOf(2, 0, 4))
  // The root of 4 + 16 = 20 is 4.4721 m. Centimetres with two decimals show that loading the
  // second building has changed neither setting.
  await expect.poll(label).toBe('~ 447.21 cm')
  const visible = () =>
    viewer.impl
      .modelQueue()
      .getModels()
      .map((model) => model.getFragmentList().isFragVisible(0))
  tool.setIsolates(true)
  // Both picks are in the second building, so the first is the one that gets hidden.
  expect(visible()).toEqual([false, true])
  tool.setIsolates(false)
  expect(visible()).toEqual([true, true])
})
