/*
 * Checks that a house stays well framed when the phone's screen changes between upright and
 * sideways, at rest and in the middle of a flight. The viewer's container is resized to play the
 * turn, and the result is judged by the share of the screen that the house takes and by the
 * position of the eye. All tests share one viewer, so size and view are set back before each. A
 * view that was framed for the user adapts to the new shape, while one moved by hand must stay.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { loadBlockHouse } from '../../test/fixtures/blockHouse'
import { heard, openViewer, settled } from '../../test/fixtures/pageViewer'
import { quickFlights } from '../../test/fixtures/quickFlights'
import { Vector3 } from '../foundation/three'
import type { Viewer3D } from './Viewer3D'

/** One house, seen on a phone that is held upright and on its side. */

let viewer: Viewer3D

beforeAll(async () => {
  // Here it is the camera that counts, and frames should be quick.
  vi.stubGlobal('devicePixelRatio', 0.5)
  localStorage.clear()
  quickFlights()
  viewer = openViewer()
  viewer.setQualityLevel(false, false)
  viewer.setGroundShadow(false)
  await loadBlockHouse(viewer)
})

/** As after the load. */
beforeEach(async () => {
  Object.assign(viewer.clientContainer.style, { width: '375px', height: '700px' })
  // The promise is made before the resize and awaited after it, so the event is caught even if it
  // comes at once.
  const resized = heard(viewer, 'viewerResize')
  viewer.resize()
  await resized
  viewer.impl.setViewFromFile(viewer.model!, true)
})

afterAll(() => viewer.finish())

/** How much of the screen's width or height the house takes. */
function shareOfScreen(): number {
  const { min, max } = viewer.impl.getVisibleBounds()
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].map((corner) =>
    new Vector3(corner & 1 ? min.x : max.x, corner & 2 ? min.y : max.y, corner & 4 ? min.z : max.z).project(
      viewer.getCamera(),
    ),
  )
  // Projected coordinates run from -1 to 1, so an extent is halved to give a share. A house from
  // -0.9 to 0.9 across and -0.4 to 0.4 up takes 0.9 of the width and 0.4 of the height, and 0.9 is
  // returned.
  const sizes = (['x', 'y'] as const).map((axis) => {
    const places = corners.map((corner) => corner[axis])
    return (Math.max(...places) - Math.min(...places)) / 2
  })
  return Math.max(...sizes)
}

test('a house fills the phone however it is held, and stays where somebody has moved it', async () => {
  const turn = async (width: number, height: number) => {
    // `resize` is not called here: the viewer has to notice the new size of its container by
    // itself.
    Object.assign(viewer.clientContainer.style, { width: `${width}px`, height: `${height}px` })
    await heard(viewer, 'viewerResize')
    expect(viewer.toolController.cameraUpdated, 'moved as by a hand').toBe(false)
  }
  const { navigation } = viewer
  const walkAround = () => {
    const { position, target, worldup } = viewer.getCamera()
    navigation.setPosition(position.clone().sub(target).applyAxisAngle(worldup, 2).add(target))
  }
  const goHome = () => navigation.setRequestHomeView(true)
  // Four ways to come to a view: as loaded, by a fit, by going home, and by walking 2 radians
  // around the house. After each, a turn to the side and back must bring the eye to where it was.
  for (const arrive of [() => {}, () => viewer.fitToView(), goHome, walkAround]) {
    arrive()
    await settled(viewer)
    const [upright, eye] = [shareOfScreen(), navigation.getPosition()]
    await turn(700, 375)
    expect(shareOfScreen()).toBeGreaterThan(0.6 * upright)
    await turn(375, 700)
    expect(navigation.getPosition().distanceTo(eye)).toBeLessThan(1e-3)
  }
  // Moves the eye along its line of sight, as a user's zoom would. From then on a turn may not
  // reframe the house, so the position is compared exactly.
  navigation.dollyFromPoint(-1, navigation.getTarget())
  const eye = navigation.getPosition()
  await turn(700, 375)
  expect(navigation.getPosition()).toEqual(eye)
  goHome()
  await settled(viewer)
  expect(shareOfScreen()).toBeGreaterThan(0.7)

  const { gyrel } = viewer
  viewer.fitToView()
  await settled(viewer)
  // Starts the move to the front view by hand: the goal is worked out first, then the clock is set
  // to zero and the flight begins. The phone is still on its side here, and turning it upright
  // must not cut the house off.
  gyrel.calculateCubeTransform('front')
  gyrel.elapsedTime = 0
  gyrel.sphericallyInterpolateTransition()
  await settled(viewer)
  await turn(375, 700)
  expect(shareOfScreen(), 'seen from the front').toBeLessThan(1)
})

// With 0 the size changes before any frame of the flight has passed, with 5 in the middle of it.
test.each([0, 5])(
  'a phone that is turned %i frames after a flight has begun shows all of the house',
  async (frames) => {
    const { navigation } = viewer
    const flights = [() => viewer.fitToView(), () => navigation.setRequestHomeView(true)]
    for (const [i, fly] of flights.entries()) {
      navigation.dollyFromPoint(-20, navigation.getTarget())
      fly()
      for (let frame = 0; frame < frames; frame++) await new Promise(requestAnimationFrame)
      // 200 pixels for the first flight and 150 for the second, so that each one really meets a
      // change of size.
      Object.assign(viewer.clientContainer.style, { width: `${200 - 50 * i}px`, height: '700px' })
      viewer.resize()
      await settled(viewer)
      const eye = navigation.getPosition()
      // The same flight once more, now undisturbed at the new size. It must end where the
      // interrupted one did.
      fly()
      await settled(viewer)
      expect(navigation.getPosition().distanceTo(eye)).toBeLessThan(1e-3)
    }
  },
)
