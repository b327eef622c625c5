/*
 * Drives the camera of one loaded house with simulated fingers, mouse and keys, and checks where
 * the eye ends up and what the host page is told. The page's callbacks feed a single mock, `told`,
 * whose calls are compared. Before each test the fingers are lifted, the selection is cleared and
 * the camera flies to the recorded home view; the mock is emptied last. Since input and flights
 * run over several frames, the tests wait for the viewer to settle before they read the camera.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { loadBlockHouse } from '../../test/fixtures/blockHouse'
import { heard, openViewer, settled } from '../../test/fixtures/pageViewer'
import { quickFlights } from '../../test/fixtures/quickFlights'
import { doubleTap, mouse, touch } from '../../test/hands'
import { Vector3 } from '../foundation/three'
import { ToolInterface } from '../tools/ToolInterface'
import type { Viewer3D } from './Viewer3D'

/** A house, moved by real fingers, mouse and keys. */

const told = vi.fn<(what: string, about?: unknown) => void>()
/** The roof at first, and a corner of the sky. */
const ROOF = '180,300'
const SKY = '20,90'

let viewer: Viewer3D

beforeAll(async () => {
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  // A quarter of the pixels are enough here.
  vi.stubGlobal('devicePixelRatio', 0.5)
  localStorage.clear()
  quickFlights()
  viewer = openViewer()
  Object.assign(viewer.config as object, {
    onTriggerContextMenuCallback: () => told('menu'),
    onTriggerSelectionChangedCallback: (dbIds: unknown) => told('selection', dbIds),
  })
  // Here it is the camera that counts, and frames should be quick.
  viewer.setQualityLevel(false, false)
  viewer.setGroundShadow(false)
  await loadBlockHouse(viewer)
  // As for a wide screen: the house is cut off at both sides.
  viewer.impl.setViewFromCamera({ ...viewer.model!.getDefaultCamera()! }, true)
  // Has to follow the change of view above: this cut-off view is the home that each test starts
  // from and that the gestures for going home must reach.
  viewer.impl.controls.recordHomeView()
})

beforeEach(async () => {
  // Lifts fingers that an earlier test may have left down when it failed, as they would take part
  // in the next gesture.
  await touch('up')
  viewer.clearSelection()
  viewer.navigation.setRequestHomeView(true)
  await standsStill()
  // Comes last, so that a selection cleared above is not counted as something the test itself
  // caused.
  told.mockClear()
})

afterAll(() => viewer.finish())

/** What was asked for has begun and ended. */
async function standsStill(): Promise<void> {
  const { navigation } = viewer
  // The viewer can settle while a request still waits for its turn, so the requests are looked at
  // after each round, and one that is left means another round.
  do await settled(viewer)
  while (
    navigation.getRequestFitToView() ||
    navigation.getRequestHomeView() ||
    navigation.getRequestTransition()
  )
}

const eye = () => viewer.getCamera().position.clone()

function isWholeHouseShown(): boolean {
  const { min, max } = viewer.impl.getVisibleBounds()
  // Each bit of the number picks min or max on one axis: corner 5, binary 101, is min.x, max.y,
  // min.z. After projection a point is on the screen when x and y lie between -1 and 1.
  return [0, 1, 2, 3, 4, 5, 6, 7].every((corner) => {
    const point = new Vector3(
      corner & 1 ? min.x : max.x,
      corner & 2 ? min.y : max.y,
      corner & 4 ? min.z : max.z,
    )
    const { x, y } = point.project(viewer.getCamera())
    return Math.abs(x) <= 1 && Math.abs(y) <= 1
  })
}

/** Red, green and blue of the picture where the point lies that the view turns about. */
async function pivotColor(): Promise<number[]> {
  const picture = await createImageBitmap(await (await fetch(viewer.getScreenShotBuffer() as string)).blob())
  const pen = new OffscreenCanvas(1, 1).getContext('2d') as OffscreenCanvasRenderingContext2D
  const { x, y } = viewer.worldToClient(viewer.navigation.getPivotPoint())
  const scale = picture.width / viewer.canvas.clientWidth
  // Shifts the picture so that the wanted pixel falls on the only pixel of the canvas. If the
  // picture is twice as wide as the canvas on the page, x = 100 shifts it by 200.
  pen.drawImage(picture, -Math.floor(x * scale), -Math.floor(y * scale))
  return [...pen.getImageData(0, 0, 1, 1).data.slice(0, 3)]
}

test('a tap selects and tells the page, a held finger asks for the menu, two fingers go home', async () => {
  const home = eye()
  const roof = viewer.clientToWorld(180, 300)?.dbId
  await touch(`${ROOF} | up`)
  await vi.waitFor(() => expect(told.mock.calls).toEqual([['selection', [roof]]]))
  expect(viewer.getSelection()).toEqual([roof])
  // A finger held for 600 ms asks for the menu and, unlike a tap, leaves the selection as it was.
  await touch(`${SKY} | wait 600 | up`)
  expect(told).toHaveBeenLastCalledWith('menu')
  expect(viewer.getSelection()).toEqual([roof])

  await touch('100,300 | > 200,340 | up')
  await settled(viewer)
  expect(eye().distanceTo(home)).toBeGreaterThan(5)
  await touch('100,300 200,300 | up')
  await vi.waitFor(() => expect(eye().distanceTo(home)).toBeLessThan(1e-6))
})

test('a double tap shows the whole house; a green ball shows through the walls what it turns about', async () => {
  expect(isWholeHouseShown()).toBe(false)
  await doubleTap(SKY)
  await vi.waitFor(() => expect(isWholeHouseShown()).toBe(true))
  await standsStill()
  // The finger stays down, since the ball is looked for during the turn. Once it is lifted, the
  // same reading must find the red of the roof again.
  await touch('100,300 | > 150,300')
  await settled(viewer)
  const [red, green] = await pivotColor()
  expect(green).toBeGreaterThan(red as number)
  await touch('up')
  await settled(viewer)
  const [roofRed, roofGreen] = await pivotColor()
  expect(roofRed).toBeGreaterThan(roofGreen as number)
})

test('two fingers hold the roof that lies between them, in both projections', async () => {
  for (const project of ['toPerspective', 'toOrthographic'] as const) {
    viewer.navigation[project]()
    await settled(viewer)
    // The point of the house under 180,300, midway between the fingers as they land.
    const held = viewer.clientToWorld(180, 300)?.point as Vector3
    await touch('130,300 230,300 | 120,300 240,300 | > 100,360 300,380')
    await settled(viewer)
    const { x, y } = viewer.worldToClient(held)
    // The fingers end at 100,360 and 300,380, so their middle is 200,370. The held point must
    // follow it to within two pixels, although the fingers have also spread and tilted.
    expect(Math.hypot(x - 200, y - 370)).toBeLessThan(2)
    await touch('up')
  }
})

test('a locked view stays, but for what the page allows', async () => {
  const home = eye()
  viewer.setNavigationLock(true)
  await touch('100,300 | > 200,340 | up')
  await doubleTap(SKY)
  await touch('130,300 230,300 | > 100,360 300,380 | up')
  await standsStill()
  // Compared exactly: while locked, neither the drag, the double tap nor the pinch may move the
  // eye at all.
  expect(eye()).toEqual(home)
  viewer.setNavigationLockSettings({ zoom: true })
  // The fingers spread from 100 to 200 pixels about the same middle, 180,300, so the gesture is
  // zoom alone, the one thing allowed.
  await touch('130,300 230,300 | > 80,300 280,300 | up')
  await settled(viewer)
  expect(eye().distanceTo(home)).toBeGreaterThan(1)
  // The viewer is shared and the preparation before each test does not unlock it.
  viewer.setNavigationLock(false)
})

test('keys hold a tool or ask for a view; the right button opens the menu unless it drags', async () => {
  const home = eye()
  await mouse.move(180, 300)
  await userEvent.keyboard('{Shift>}')
  expect(viewer.getActiveNavigationTool()).toBe('pan')
  await userEvent.keyboard('{/Shift}{Alt>}')
  expect(viewer.getActiveNavigationTool()).toBe('orbit')
  await userEvent.keyboard('{/Alt}{Shift>}')
  await mouse.press(180, 300, { shift: true })
  await mouse.move(190, 300, { button: 'left', shift: true })
  await settled(viewer)
  // Alt goes down and up while Shift and the mouse button are still held. After everything is
  // released the tool must be orbit again, not one that a key had asked for.
  await userEvent.keyboard('{Alt>}{/Alt}')
  await mouse.release(190, 300, { shift: true })
  await userEvent.keyboard('{/Shift}')
  await vi.waitFor(() => expect(viewer.getActiveNavigationTool()).toBe('orbit'))
  await userEvent.keyboard('f')
  await vi.waitFor(() => expect(isWholeHouseShown()).toBe(true))
  await standsStill()
  await userEvent.keyboard('{Home}')
  await vi.waitFor(() => expect(eye().distanceTo(home)).toBeLessThan(1e-6))
  const escaped = heard(viewer, 'escape')
  await userEvent.keyboard('{Escape}')
  await escaped

  await mouse.drag([180, 300], [220, 300], { button: 'right' })
  // A right drag of 40 pixels must not open the menu; pressing and releasing on one spot, next,
  // must do so exactly once.
  expect(told).not.toHaveBeenCalled()
  await mouse.press(180, 300, { button: 'right' })
  await mouse.release(180, 300, { button: 'right' })
  await vi.waitFor(() => expect(told.mock.calls).toEqual([['menu']]))
})

test('a tool that is taken away in the middle of its drag leaves the way to the others', () => {
  const { toolController } = viewer
  const tool = Object.assign(new ToolInterface(), { names: ['borrowed'] })
  toolController.registerTool(tool)
  expect(viewer.setActiveNavigationTool('borrowed')).toBe(true)
  // The tool holds the lock when it is removed. That pan can be chosen afterwards shows that the
  // lock went with it.
  toolController.setIsLocked(true, tool)
  toolController.deregisterTool(tool)
  expect(viewer.getActiveNavigationTool()).toBe('orbit')
  expect([viewer.setActiveNavigationTool('pan'), viewer.getActiveNavigationTool()]).toEqual([true, 'pan'])
  viewer.setActiveNavigationTool()
})

test('a view that is set at once stays, also in the middle of a fit', async () => {
  const { navigation } = viewer
  // Taken from a clone, so that the flight started below cannot change the values that are applied
  // and compared.
  const { position, target, up, fov, isPerspective } = viewer.getCamera().clone()
  navigation.setRequestFitToView(true)
  // A flight may be over after the next one.
  await new Promise(requestAnimationFrame)
  // Proves that the fit is really under way; otherwise setting the view would interrupt nothing.
  expect(navigation.getTransitionActive()).toBe(true)
  viewer.applyCamera({ position, target, up, fov, isPerspective })
  await standsStill()
  expect(eye()).toEqual(position)
})
