/*
 * Drives a `Navigation` over random and fixed cameras and judges it by results: where points are
 * drawn, where eye and target end up, whether the camera is marked dirty. The tests of places on
 * the screen share one path, in which `drawnAt` brings the camera up to date and projects a point,
 * and `expectDrawnAt` compares that with the place asked for. The later tests check what must be
 * refused: locked actions, numbers that are not finite, and calls that a drawing does not take.
 * Every test builds its own navigation, so no state passes between them.
 */
import { describe, expect, test, vi } from 'vitest'
import { randomCamera, randomNumber, randomVector } from '../../test/fixtures/randomCamera'
import { Box3, Vector3 } from '../foundation/three'
import { Navigation } from './Navigation'
import type { NavigationAction } from './NavigationSettings'
import { UnifiedCamera } from './UnifiedCamera'

const PROJECTIONS = ['toPerspective', 'toOrthographic'] as const

/** Where a point is drawn, in shares of the view from its top left corner. */
function drawnAt(navigation: Navigation, point: Vector3): [number, number] {
  // A move may still wait to be applied, so the camera is brought up to date before its matrices
  // are used.
  navigation.updateCamera()
  const { x, y } = point.clone().project(navigation.getCamera() as UnifiedCamera)
  // Projected coordinates run from -1 to 1 with y upwards, shares from 0 to 1 with y downwards.
  // The top left corner (-1, 1) becomes (0, 0), and the middle (0, 0) becomes (0.5, 0.5).
  return [(x + 1) / 2, (1 - y) / 2]
}

function expectDrawnAt(navigation: Navigation, point: Vector3, [x, y]: [number, number]) {
  const [drawnX, drawnY] = drawnAt(navigation, point)
  expect(drawnX).toBeCloseTo(x, 6)
  expect(drawnY).toBeCloseTo(y, 6)
}

// Each entry is both the title of the group and the name of the method that
// `navigation[project]()` calls.
describe.each(PROJECTIONS)('%s', (project) => {
  test.each(['without pivot', 'with pivot', 'in a drawing'])(
    'a world point lies under its place, %s',
    (how) => {
      for (let i = 0; i < 20; i++) {
        const { navigation } = randomCamera()
        navigation[project]()
        // Comes after the choice of projection, because a drawing refuses `toPerspective`.
        navigation.setIs2D(how === 'in a drawing')
        navigation.setPivotPoint(navigation.getTarget().add(randomVector(5)))
        // The flag is also set for the drawing, so only the first case leaves the pivot that was
        // just placed unused.
        navigation.setPivotSetFlag(how !== 'without pivot')
        navigation.updateCamera()
        const place: [number, number] = [Math.abs(randomNumber()), Math.abs(randomNumber())]
        expectDrawnAt(navigation, navigation.getWorldPoint(...place), place)
      }
    },
  )

  test('what lies under a finger stays there when the view dollies', () => {
    // Negative distances bring the eye nearer to the point, positive ones take it away. The eye
    // starts 10 from the target, so the steps run from most of that distance to four times as
    // much.
    for (const distance of [-9, -0.5, 3, 40]) {
      const { navigation } = randomCamera()
      navigation[project]()
      navigation.setPosition(navigation.getTarget().add(randomVector(1).setLength(10)))
      navigation.updateCamera()
      const finger: [number, number] = [0.1, 0.8]
      const point = navigation.getWorldPoint(...finger)
      navigation.dollyFromPoint(distance, point)
      expectDrawnAt(navigation, point, finger)
    }
  })

  test.each([undefined, new Vector3(0, 1, 0), new Vector3(0, 0, 1)])(
    'a pan follows the finger, up %o',
    (up) => {
      const { navigation } = randomCamera()
      // Placing the eye straight above the target along `up` makes the view run exactly against
      // the up that is set next. The case without an up keeps the random view.
      navigation[project]()
      // A view along its own up still has a right side.
      if (up) navigation.setPosition(navigation.getTarget().addScaledVector(up, 30))
      if (up) navigation.setCameraUpVector(up)
      // Taken before the pan and used after it as a fixed point of the world. A target that moved
      // along with the pan would still be drawn in the middle.
      const target = navigation.getTarget()
      navigation.panRelative(-0.25, 0.1, navigation.getEyeVector().length())
      // The target starts at (0.5, 0.5). The pan's x counts to the left and its y down, so -0.25
      // and 0.1 bring it to 0.5 + 0.25 = 0.75 and 0.5 + 0.1 = 0.6.
      expectDrawnAt(navigation, target, [0.75, 0.6])
    },
  )

  test.each([
    [0.46, { left: 0, right: 1, top: 0, bottom: 1 }],
    [2.2, { left: 0, right: 1, top: 0, bottom: 1 }],
    [0.6, { left: 0, right: 1, top: 0, bottom: 0.4 }],
    [2.2, { left: 0.5, right: 0.8, top: 0.1, bottom: 1 }],
  ])('a fit on a screen of aspect %f shows the whole box within %o', (aspect, part) => {
    const box = new Box3(new Vector3(-20, 3, -8), new Vector3(20, 15, 8))
    for (let i = 0; i < 20; i++) {
      const { navigation } = randomCamera(aspect)
      navigation.setVerticalFov(45)
      navigation[project]()
      navigation.freePart = () => part
      navigation.fitBounds(true, box)
      // The bits of the index choose the sides: bit 0 for x, bit 1 for y, bit 2 for z. Corner 5,
      // binary 101, is (20, 15, 8).
      const corners = Array.from({ length: 8 }, (_, corner) =>
        drawnAt(navigation, new Vector3(corner & 1 ? 20 : -20, corner & 2 ? 3 : 15, corner & 4 ? 8 : -8)),
      )
      for (const [x, y] of corners) {
        // The smallest of the four margins is above 0 only if the corner lies strictly inside the
        // free part on all sides.
        expect(Math.min(x - part.left, part.right - x, y - part.top, part.bottom - y)).toBeGreaterThan(0)
      }
      // `middle` is the sum of two opposite edges, twice the real middle, and is compared with the
      // sum of the outermost corners. For a part from 0.5 to 0.8 both must come to 1.3, which
      // means equal margins left and right.
      for (const [axis, middle] of [part.left + part.right, part.top + part.bottom].entries()) {
        const places = corners.map((corner) => corner[axis])
        expect(Math.min(...places) + Math.max(...places)).toBeCloseTo(middle, 2)
      }
      expect(navigation.getPivotPoint()).toEqual(new Vector3(0, 9, 0))
    }
  })
})

test('a view of the whole building gets as much room as a fit, and one of a detail stays', () => {
  const navigation = new Navigation(new UnifiedCamera(100, 100))
  const tower = new Box3(new Vector3(-5, -50, -5), new Vector3(5, 50, 5))
  navigation.freePart = () => ({ left: 0, right: 1, top: 0, bottom: 0.8 })
  navigation.wholeBounds = () => tower
  navigation.setView(new Vector3(0, 0, 1), new Vector3())
  const { position, target } = navigation.fitBounds(true, tower)
  const distance = position.distanceTo(target)
  // An eye on the z axis that looks at the origin from a share of the fitted distance.
  const from = (share: number) => ({ position: new Vector3(0, 0, share * distance), target: new Vector3() })
  const seenFrom = (share: number) => navigation.makeRoom(from(share), new Vector3(0, 1, 0))
  // At 0.9 of the fitted distance the tower lacks room, so the eye must move to within one percent
  // of where the fit puts it.
  expect(seenFrom(0.9).position.distanceTo(position)).toBeLessThan(0.01 * distance)
  // At 0.4 the view counts as one of a detail, and at 2 it has room enough. Both must come back
  // unchanged.
  for (const share of [0.4, 2]) expect(seenFrom(share)).toEqual(from(share))
})

test.each([
  { is2D: false, isPerspective: true, distance: 4.704233 },
  { is2D: false, isPerspective: false, distance: 4.037931 },
  { is2D: true, isPerspective: false, distance: 3.464101 },
])('a fit stands back $distance', ({ is2D, isPerspective, distance }) => {
  const navigation = new Navigation(new UnifiedCamera(100, 100))
  if (!isPerspective) navigation.toOrthographic()
  navigation.setIs2D(is2D)
  const box = new Box3(new Vector3(-1, -1, -1), new Vector3(1, 1, 1))
  const { position } = navigation.computeFit(
    new Vector3(0, 0, 10),
    new Vector3(),
    navigation.getVerticalFov(),
    box,
  )
  expect(position.z).toBeCloseTo(distance, 5)
  // With the eye on the target the two points give no direction to look from. The fit must still
  // stand back along positive z by the same distance.
  const onTarget = navigation.computeFit(new Vector3(), new Vector3(), navigation.getVerticalFov(), box)
  expect(onTarget.position.z).toBeCloseTo(distance, 5)
})

test('a fit by transition only posts a request and sets the pivot', () => {
  const { navigation } = randomCamera()
  const before = navigation.getPosition()
  const { position, target } = navigation.fitBounds(false, new Box3(new Vector3(), new Vector3(2, 2, 2)))
  expect(navigation.getPosition()).toEqual(before)
  // What the fit returns is what it has posted: the request carries the same eye, and the target
  // as `coi`.
  expect(navigation.getRequestTransition()).toMatchObject({ position, coi: target, reorient: false })
  expect(navigation.getPivotSetFlag()).toBe(true)
  navigation.setRequestTransition(false)
  expect(navigation.getRequestTransition()).toBeNull()
})

test.each([false, true])('another angle keeps the size of what is looked at, pivot %s', (hasPivot) => {
  const navigation = new Navigation(new UnifiedCamera(100, 100))
  navigation.setView(new Vector3(0, 0, 10), new Vector3())
  navigation.setPivotPoint(new Vector3(0.5, 0, -4))
  navigation.setPivotSetFlag(hasPivot)
  navigation.updateCamera()
  // The size is kept at the pivot's plane if a pivot is set, otherwise at the target.
  const distance = () => (hasPivot ? navigation.getPivotPlaneDistance() : navigation.getEyeVector().length())
  const height = navigation.getWorldSize(distance()).height
  navigation.setVerticalFov(22.5, true)
  expect(navigation.getWorldSize(distance()).height).toBeCloseTo(height)
  // Halving the angle from 45 to 22.5 degrees needs 10 × tan(22.5°) / tan(11.25°) = 20.8239 to
  // show the same height. With a pivot the eye keeps its 10 to the target, so both move back
  // together.
  expect(navigation.getEyeVector().length()).toBeCloseTo(hasPivot ? 10 : 20.8239, 4)
})

test('angles have limits, as lenses too', () => {
  const navigation = new Navigation(new UnifiedCamera(100, 100))
  expect(navigation.getFocalLength()).toBe(29)
  for (const [lens, fov] of [
    [10, 100],
    [1, 100],
    [200, 6.88],
    [0, 100],
  ]) {
    navigation.setFocalLength(lens)
    expect(navigation.getVerticalFov()).toBe(fov)
  }
  navigation.toOrthographic()
  navigation.setVerticalFov(30)
  // An orthographic camera holds its own fixed angle, so the 30 asked for has no effect.
  expect(navigation.getVerticalFov()).toBe(UnifiedCamera.ORTHO_FOV)
})

test.each<[NavigationAction, (navigation: Navigation) => void]>([
  ['pan', (navigation) => navigation.panRelative(0.1, 0.1, 5)],
  ['zoom', (navigation) => navigation.dollyFromPoint(2, new Vector3())],
  ['roll', (navigation) => navigation.setCameraUpVector(new Vector3(1, 0, 0))],
  ['roll', (navigation) => navigation.setWorldUpVector(new Vector3(1, 0, 0), true)],
  ['fov', (navigation) => navigation.setVerticalFov(30, true)],
  ['gotoview', (navigation) => navigation.fitBounds(true, new Box3(new Vector3(), new Vector3(1, 1, 1)))],
])('a lock holds "%s" until it is allowed', (action, act) => {
  const { camera, navigation } = randomCamera()
  // Kept as text because the vectors may be changed in place, and a kept reference would then
  // equal itself.
  const before = JSON.stringify([camera.position, camera.up, camera.worldup, camera.fov])
  navigation.setIsLocked(true)
  // Only the value true allows an action, and only known actions have a setting.
  navigation.setLockSettings({ [action]: 1, dolly: true })
  expect(navigation.getLockSettings()).not.toHaveProperty('dolly')
  act(navigation)
  expect(camera.dirty).toBe(false)
  expect(JSON.stringify([camera.position, camera.up, camera.worldup, camera.fov])).toBe(before)

  navigation.setLockSettings({ [action]: true })
  // The same call now gets through, which proves that the lock held it before and not its
  // arguments.
  act(navigation)
  expect(camera.dirty).toBe(true)
})

/**
 * Only one component is bad, so a check that looks at x alone would let it pass.
 */
const NOWHERE = new Vector3(1, Number.NaN, 1)

test.each<[string, (navigation: Navigation) => void]>([
  ['a view', (navigation) => navigation.setView(NOWHERE, NOWHERE)],
  ['ups', (navigation) => navigation.setWorldUpVector(new Vector3(0, Infinity, 0))],
  ['a pivot', (navigation) => navigation.setPivotPoint(NOWHERE)],
  ['a pan', (navigation) => navigation.panRelative(Number.NaN, 0, 5)],
  ['a dolly', (navigation) => navigation.dollyFromPoint(Number.NaN, new Vector3())],
  ['a dolly from nowhere', (navigation) => navigation.dollyFromPoint(1, NOWHERE)],
  ['an angle', (navigation) => navigation.setVerticalFov(Number.NaN, true)],
  ['a lens', (navigation) => navigation.getCamera()?.setLens(Number.NaN)],
  ['a fit', (navigation) => navigation.fitBounds(true, new Box3(new Vector3(), NOWHERE))],
  ['a transition', (navigation) => navigation.setRequestTransition(true, NOWHERE)],
])('no camera takes a number that is not finite: %s', (_, act) => {
  const { camera, navigation } = randomCamera()
  const state = () => {
    const { position, target, up, worldup, pivot, fov } = camera
    // JSON writes NaN and Infinity as null, so a bad number that got into the camera shows up as a
    // difference.
    return JSON.stringify([position, target, up, worldup, pivot, fov])
  }
  const before = state()
  act(navigation)
  expect([state(), camera.dirty, navigation.getRequestTransition()]).toEqual([before, false, null])
})

test('a locked view takes no request, but lets one be cleared', () => {
  const { navigation } = randomCamera()
  // Asked for before the lock, so that there is a request left to clear while the view is locked.
  navigation.setRequestFitToView(true)
  navigation.setIsLocked(true)
  navigation.setRequestHomeView(true)
  expect(navigation.getRequestHomeView()).toBe(false)
  expect(navigation.getRequestFitToView()).toBe(true)
  navigation.setRequestFitToView(false)
  expect(navigation.getRequestFitToView()).toBe(false)
})

test('a drawing refuses what only a model has', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const navigation = new Navigation(new UnifiedCamera(100, 100))
  navigation.toOrthographic()
  navigation.setIs2D(true)
  navigation.setOrbitPastWorldPoles(false)
  navigation.toPerspective()
  expect(navigation.getOrbitPastWorldPoles()).toBe(false)
  expect(navigation.getCamera()?.isPerspective).toBe(false)
  // One warning for each refused call, in the order of the calls. The third comes from reading the
  // setting, which answers false in a drawing.
  expect(warn.mock.calls.flat()).toEqual([
    'Kelvoran.Viewing.Navigation.setOrbitPastWorldPoles is not applicable to 2D',
    'Kelvoran.Viewing.Navigation.toPerspective is not applicable to 2D',
    'Kelvoran.Viewing.Navigation.orbitPastWorldPoles is not applicable to 2D',
  ])
  navigation.setIs2D(false)
  // The setting is true again outside the drawing, so the false given above was not stored.
  expect(navigation.getOrbitPastWorldPoles()).toBe(true)
  warn.mockRestore()
})

test('a drawing never becomes a speck, nor larger than its numbers tell, and stays under the pointer', () => {
  const navigation = new Navigation(new UnifiedCamera(100, 100))
  navigation.toOrthographic()
  navigation.setIs2D(true)
  navigation.sheet = () => new Box3(new Vector3(0, 0, 0), new Vector3(80, 60, 0))
  const height = () => {
    navigation.updateCamera()
    return navigation.getEyeVector().length()
  }
  navigation.setView(new Vector3(40, 30, 80), new Vector3(40, 30, 0))
  // The second round starts where the first one ends, at 240 × 1.3 = 312. From there 0.7 needs
  // about 30 steps to reach 0.008, so 50 steps run into the limit both times.
  for (const [factor, limit] of [
    [1.3, 240],
    [0.7, 0.008],
  ]) {
    const pointer = navigation.getWorldPoint(0.9, 0.2)
    for (let i = 0; i < 50; i++) {
      const away = navigation.getPosition().distanceTo(pointer)
      // A positive distance leads away from the pointer, so this step multiplies the eye's
      // distance to it by `factor`.
      navigation.dollyFromPoint((factor - 1) * away, pointer)
      // Called for its update, so that each step starts from a camera on which the limits have
      // been applied.
      height()
    }
    expect(height()).toBeCloseTo(limit, 6)
    expect(navigation.getWorldPoint(0.9, 0.2).distanceTo(pointer)).toBeLessThan(1e-3 * limit)
    // A program may go farther away, but not nearer.
    navigation.setPosition(navigation.getEyeVector().multiplyScalar(-factor).add(navigation.getTarget()))
    // Going out, 240 × 1.3 = 312 is accepted. Going in, 0.008 × 0.7 is refused and the height
    // stays at 0.008.
    expect(height()).toBeCloseTo(limit * Math.max(factor, 1), 6)
  }
})

test('the world up is kept at unit length and levels the camera when asked', () => {
  const { camera, navigation } = randomCamera()
  navigation.setWorldUpVector(new Vector3(0, 0, 2), true)
  expect(navigation.getWorldUpVector()).toEqual(new Vector3(0, 0, 1))
  navigation.updateCamera()
  // A right vector without a share along the world up means that the camera is level.
  expect(navigation.getCameraRightVector().z).toBeCloseTo(0)
  navigation.setWorldUpVector(new Vector3(0, 0, 5))
  navigation.setWorldUpVector(new Vector3(0, 0, 0))
  // The update above has cleared the mark. An up of the same direction but another length changes
  // nothing, and one of length zero is ignored, so neither sets it again.
  expect(camera.dirty).toBe(false)
})

test('axes snap to the largest component', () => {
  expect(Navigation.snapToAxis(new Vector3(0.2, -0.9, 0.3))).toEqual(new Vector3(0, -1, 0))
  // The sign of the largest component is kept, but x and y tie here and neither wins. The answer
  // then falls to negative z.
  expect(Navigation.snapToAxis(new Vector3(1, 1, 0))).toEqual(new Vector3(0, 0, -1))
})
