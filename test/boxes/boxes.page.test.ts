/*
 * Works one running viewer with touch, mouse and keys, and checks where the camera ends up and
 * what is selected. The tests share that viewer, so each begins with a return to the home view and
 * an empty selection. Helpers convert between points of the scene and pixels of the window with
 * the camera as it is at that moment, which lets a test say that a point stayed under the finger.
 * The view changes in animation frames, so checks first wait with `shown` or `settled`.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Vector3 } from '../../viewer/foundation/three'
import { doubleTap, mouse, touch } from '../hands'
import type { BoxViewer } from './BoxViewer'

/**
 * Pixels of the window, counted from its top left corner.
 */
type Place = [x: number, y: number]

let viewer: BoxViewer

beforeAll(async () => {
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  document.body.style.cssText = 'margin:0;height:100vh;overflow:hidden'
  // Only the camera is looked at.
  vi.stubGlobal('devicePixelRatio', 0.2)
  // Imported only now, because a static import would run first and build the viewer without the
  // stubs above.
  viewer = (await import('./main')).viewer
})

beforeEach(async () => {
  viewer.navigation.setRequestHomeView(true)
  await settled()
  viewer.selector?.setSelection([])
})

afterAll(() => viewer.dispose())

/** Until the view stands still. */
async function settled(): Promise<void> {
  const { navigation } = viewer
  // Requests count as movement too, since a transition becomes active only once a request has been
  // taken up.
  const isMoving = () =>
    navigation.getTransitionActive() ||
    navigation.getRequestFitToView() ||
    navigation.getRequestHomeView() ||
    navigation.getRequestTransition() !== null
  // Waits before it asks for the first time, so that a request made just now has frames in which
  // to start.
  do await shown()
  while (isMoving())
  await shown()
}

/**
 * The first callback may come before the viewer's own in the same frame; by the second, a whole
 * frame of the viewer has run.
 */
const shown = () => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))

/** Where a point of the scene is drawn, in pixels of the window. */
function drawnAt(point: Vector3): Place {
  // `project` overwrites its vector, hence the clone. It gives -1 to 1 with y upwards: x = 0 lands
  // in the middle of the window and y = 1 at its top.
  const { x, y } = point.clone().project(viewer.camera)
  return [((x + 1) / 2) * innerWidth, ((1 - y) / 2) * innerHeight]
}

function pointAt([x, y]: Place): Vector3 {
  // Takes shares of the window from 0 to 1. The cast relies on the place lying on a box.
  return viewer.utilities.getHitPoint(x / innerWidth, y / innerHeight) as Vector3
}

function distance(point: Vector3, [x, y]: Place): number {
  const [drawnX, drawnY] = drawnAt(point)
  return Math.hypot(drawnX - x, drawnY - y)
}

/** The middle of a box's front, as it is drawn now. */
function boxAt(index: number): Place {
  const box = viewer.boxes[index] as BoxViewer['boxes'][number]
  // Projects the box's centre. A ray through that place meets the surface first, so tests take the
  // point to hold from `pointAt`.
  return drawnAt(box.position).map(Math.round) as Place
}

function isWholeModelShown(): boolean {
  const { min, max } = viewer.getFitBounds(true)
  // The three bits of the number choose the sides: corner 5, binary 101, is min x, max y and min
  // z.
  return [0, 1, 2, 3, 4, 5, 6, 7].every((corner) => {
    const [x, y] = drawnAt(
      new Vector3(corner & 1 ? min.x : max.x, corner & 2 ? min.y : max.y, corner & 4 ? min.z : max.z),
    )
    return x >= 0 && y >= 0 && x <= innerWidth && y <= innerHeight
  })
}

/**
 * A copy, since the camera's own vector goes on changing while a test keeps the value.
 */
const eye = () => viewer.camera.position.clone()
const view = () => viewer.navigation.getEyeVector()

test('one finger orbits, and what it does shows in the next frame', async () => {
  const [start, arm] = [eye(), eye().distanceTo(viewer.navigation.getPivotPoint())]
  await touch('100,300 | > 200,340 | up')
  await shown()
  expect(eye().distanceTo(start)).toBeGreaterThan(5)
  // Orbiting moves the eye on a sphere around the pivot, so the distance must not change.
  expect(eye().distanceTo(viewer.navigation.getPivotPoint())).toBeCloseTo(arm, 6)
})

test('two fingers pan, zoom and roll, and hold what lies between them', async () => {
  const [x, y] = boxAt(2)
  // The gesture is recognised on the way, so the place counts from there on.
  await touch(`${x - 50},${y} ${x + 50},${y} | ${x - 60},${y} ${x + 60},${y}`)
  await shown()
  const held = pointAt([x, y])
  const [start, up] = [eye(), viewer.navigation.getCameraUpVector()]
  // The middle moves by 40 and 80 pixels, the distance between the fingers grows from 120 to about
  // 165, and their line tilts by about 14 degrees: one move that pans, zooms and rolls.
  await touch(`> ${x - 40},${y + 60} ${x + 120},${y + 100}`)
  await shown()
  expect(distance(held, [x + 40, y + 80])).toBeLessThan(2)
  expect(eye().distanceTo(held)).toBeLessThan(0.9 * start.distanceTo(held))
  expect(viewer.navigation.getCameraUpVector().angleTo(up)).toBeGreaterThan(0.1)
  await touch('up')
})

test('a tap marks a box, a double tap on empty ground shows the whole model, a two-finger tap goes home', async () => {
  const home = eye()
  const [x, y] = boxAt(2)
  await touch(`${x},${y} | up`)
  // Index 2 has `dbId` 3, since ids count from 1.
  await vi.waitFor(() => expect([...viewer.selected]).toEqual([3]))

  // Without this, the same check after the double tap would prove nothing.
  expect(isWholeModelShown()).toBe(false)
  await doubleTap('180,40')
  await settled()
  expect([...viewer.selected]).toEqual([])
  expect(isWholeModelShown()).toBe(true)

  await touch('100,300 | 100,300 200,300 | up')
  await settled()
  expect(eye().distanceTo(home)).toBeLessThan(1e-6)
})

test('a finger that goes down during a fit and drags on causes no jump', async () => {
  viewer.navigation.setRequestFitToView(true)
  // Lets the fit begin, so that the finger comes down in the middle of it.
  await shown()
  let last = eye()
  let longest = 0
  const note = () => {
    longest = Math.max(longest, eye().distanceTo(last))
    last = eye()
  }
  viewer.addEventListener('cameraChanged', note)
  await touch('100,300 | > 130,300')
  await settled()
  // Forgets the steps of the fit and of the first move; only the drag that follows is judged.
  longest = 0
  await touch('> 140,300 | > 150,300 | up')
  await shown()
  viewer.removeEventListener('cameraChanged', note)
  // Shows that the drag moved the camera at all, without which the upper limit would prove
  // nothing.
  expect(longest).toBeGreaterThan(0)
  expect(longest).toBeLessThan(10)
})

test('mouse: left orbits, left with SHIFT and right pan, the wheel zooms to the pointer', async () => {
  const before = view()
  await mouse.drag([100, 300], [160, 300])
  await shown()
  expect(view().angleTo(before)).toBeGreaterThan(0.1)

  for (const state of [{ shift: true }, { button: 'right' }] as const) {
    const start = boxAt(2)
    const held = pointAt(start)
    const direction = view()
    await mouse.drag(start, [start[0] + 60, start[1] + 90], state)
    await shown()
    // The point that was grabbed has to follow the pointer, and below, the unchanged direction
    // tells a pan from an orbit.
    expect(distance(held, [start[0] + 60, start[1] + 90])).toBeLessThan(0.01)
    expect(view().angleTo(direction)).toBeLessThan(1e-6)
  }

  const place = boxAt(2)
  const held = pointAt(place)
  const away = eye().distanceTo(held)
  await mouse.move(...place)
  await mouse.wheel(...place, 300)
  // The zoom may take several frames, so the distance is asked for until it has shrunk enough.
  await vi.waitFor(() => expect(eye().distanceTo(held)).toBeLessThan(0.85 * away))
  expect(distance(held, place)).toBeLessThan(0.01)
})

test('keys: f fits, h goes home; lost focus lets go of a drag', async () => {
  const home = eye()
  await mouse.move(180, 300)
  await userEvent.keyboard('f')
  await settled()
  expect(isWholeModelShown()).toBe(true)
  await userEvent.keyboard('h')
  await settled()
  expect(eye().distanceTo(home)).toBeLessThan(1e-6)

  await mouse.press(100, 300)
  await mouse.move(120, 300, { button: 'left' })
  await shown()
  window.dispatchEvent(new Event('blur'))
  await shown()
  const left = eye()
  // The button is still down, but after the blur this move must no longer turn the view.
  await mouse.move(300, 300, { button: 'left' })
  await shown()
  expect(eye()).toEqual(left)
  expect(viewer.controller.getIsLocked()).toBe(false)
  // Lifts the button that was pressed above, so that it isn't left down.
  await mouse.release(300, 300)
})
