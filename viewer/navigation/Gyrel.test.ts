/*
 * Drives the camera engine without a page: orbit and look, timed transitions, the orientation cube
 * and the world's axes. The tests start from the view that makeEngine sets up, act on the engine
 * and compare its camera, center and pivot with vectors worked out by hand. Time is under the
 * tests' control: a transition goes on only when frames.pass is called, and frames.waiting tells
 * whether another frame has been asked for. A view changed from outside enters through sync, as it
 * would from a viewer with a camera of its own.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { type ManualFrames, manualFrames } from '../../test/fixtures/manualFrames'
import { Vector3 } from '../foundation/three'
import type { CameraView } from './CameraView'
import { Gyrel } from './Gyrel'
import { Navigation } from './Navigation'
import { UnifiedCamera } from './UnifiedCamera'

/** Pixels of the browser window. */
const WIDTH = 1000
/**
 * The window differs in size from the 800 x 400 camera but has the same proportions. The orbit
 * tests count in window pixels.
 */
const HEIGHT = 500

/**
 * Made anew for each test, so that no frame is left over from the one before.
 */
let frames: ManualFrames

beforeEach(() => {
  frames = manualFrames(WIDTH, HEIGHT)
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** An engine that looks from the front at a centre beside its pivot. */
function makeEngine(worldUp = new Vector3(0, 1, 0), up = worldUp): Gyrel {
  // The eye stands 10 in front of the center and looks along -z. The pivot lies off that line, so
  // turning about the wrong point would show.
  const camera = new UnifiedCamera(800, 400)
  camera.position.set(1, 2, 13)
  camera.target.set(1, 2, 3)
  camera.up.copy(up)
  camera.worldup.copy(worldUp).normalize()
  camera.pivot = new Vector3(-1, 0, 0)
  const gyrel = new Gyrel(camera, new Navigation(null))
  // Fills startState, which drag hands on to orbit and takes for granted.
  gyrel.startInteraction(0, 0)
  return gyrel
}

/** Drags over the canvas as the orbit tool hands it on: right and down are positive. */
function drag(gyrel: Gyrel, x: number, y: number): void {
  // The full window width of 1000 pixels comes to 5 rad, and so does the full height of 500.
  gyrel.orbit(undefined, undefined, { x: -2 * x, y: 2 * y }, gyrel.startState!)
}

function expectClose(actual: Vector3, expected: Vector3) {
  // The message spells out both vectors, as a bare distance would not tell which axis is off.
  expect(actual.distanceTo(expected), `${actual.toArray()} is not ${expected.toArray()}`).toBeLessThan(1e-9)
}

describe('orbit', () => {
  // The last two rows enclose the point where the sense of turning flips. With its up just below
  // the horizon, at -0.005, the camera still counts as upright; at -0.01 it counts as upside down
  // and turns the other way.
  test.each([
    { worldUp: [0, 1, 0], up: [0, 1, 0], angle: -2.5 },
    { worldUp: [0, 0.6, 0.8], up: [0, 1, 0], angle: -2.5 },
    { worldUp: [0, 1, 0], up: [1, -0.005, 0], angle: -2.5 },
    { worldUp: [0, 1, 0], up: [1, -0.01, 0], angle: 2.5 },
  ])('half the window turns $angle rad about the pivot, up $up in a world with up $worldUp', (row) => {
    const worldUp = new Vector3(...row.worldUp)
    const gyrel = makeEngine(worldUp, new Vector3(...row.up).normalize())
    // Has to be worked out before the drags, because it reads the camera and the center where they
    // stand now.
    const turned = (point: Vector3) =>
      point.clone().sub(gyrel.pivot).applyAxisAngle(worldUp, row.angle).add(gyrel.pivot)
    const eye = turned(gyrel.camera.position)
    const center = turned(gyrel.center)
    // 50 steps of 10 pixels are 500, half the window, which makes 2.5 rad. Small steps also show
    // whether errors add up.
    for (let step = 0; step < 50; step++) drag(gyrel, WIDTH / 100, 0)
    expectClose(gyrel.camera.position, eye)
    expectClose(gyrel.center, center)
    expectClose(gyrel.pivot, new Vector3(-1, 0, 0))
  })

  test.each([1, -1])('a pole stops the view, and the way back starts at once (%i)', (direction) => {
    const gyrel = makeEngine()
    gyrel.navApi.setOrbitPastWorldPoles(false)
    // 400 pixels down the window would be 4 rad, far more than the quarter turn to the pole. The
    // view must stop there, along the world up, with its length of 10 kept.
    for (let step = 0; step < 20; step++) drag(gyrel, 1, direction * 20)
    expectClose(gyrel.getView(), new Vector3(0, -10 * direction, 0))
    // Ten pixels back are 10 / 500 * 5 = 0.1 rad. The view must be just that far from the pole, so
    // the surplus of the earlier drags may not be stored up.
    drag(gyrel, 0, -direction * 10)
    const height = gyrel.getView().normalize().y
    expect(height).toBeCloseTo(-direction * Math.cos((10 / HEIGHT) * 5))
    expect(gyrel.camera.up.y).toBeGreaterThan(0)

    gyrel.navApi.setOrbitPastWorldPoles(true)
    // Another 1 rad towards the pole that is 0.1 rad away. With the limit lifted the camera passes
    // over it and ends upside down.
    for (let step = 0; step < 10; step++) drag(gyrel, 0, direction * 10)
    expect(gyrel.camera.up.y).toBeLessThan(0)
  })

  test('a view that lies on its side does not tip', () => {
    const gyrel = makeEngine(undefined, new Vector3(1, 0, 0))
    const eye = gyrel.camera.position.clone()
    // The camera's up is at right angles to the world up, so the 100 pixels, otherwise 1 rad, must
    // have no effect.
    drag(gyrel, 0, 100)
    expectClose(gyrel.camera.position, eye)
  })

  test('goes on from where something else has put the view', () => {
    const gyrel = makeEngine()
    drag(gyrel, 100, 30)
    const moved = gyrel.camera.clone()
    moved.position.add(new Vector3(5, 0, 0))
    moved.target.copy(gyrel.center).add(new Vector3(5, 0, 0))
    gyrel.sync(moved)
    // An empty drag must leave the view where sync has put it. An orbit that went on from its own
    // remembered state would jump back by 5.
    drag(gyrel, 0, 0)
    expectClose(gyrel.camera.position, moved.position)
    expectClose(gyrel.center, moved.target)
  })

  test('leaves an orthographic face in perspective, without a jump', () => {
    const gyrel = makeEngine()
    gyrel.setOrthographicFaces(true)
    const eye = gyrel.camera.position.clone()
    gyrel.toOrthographic()
    // The interaction starts again after the switch, so that its start state belongs to the
    // orthographic view.
    gyrel.startInteraction(0, 0)
    drag(gyrel, 0, 0)
    expect(gyrel.camera.isPerspective).toBe(true)
    expectClose(gyrel.camera.position, eye)
  })

  test('stands still while it is locked or a transition runs', () => {
    const gyrel = makeEngine()
    const eye = gyrel.camera.position.clone()
    gyrel.navApi.setIsLocked(true)
    drag(gyrel, 50, 50)
    gyrel.navApi.setIsLocked(false)
    // The destination is the present view, so the transition itself moves nothing and any movement
    // would come from the drag.
    gyrel.goToView(gyrel.getCurrentView())
    drag(gyrel, 50, 50)
    expectClose(gyrel.camera.position, eye)
  })
})

describe('look', () => {
  test('turns the view about the eye, the scene follows the pointer', () => {
    const gyrel = makeEngine()
    gyrel.userLookSpeed = 0.8
    const eye = gyrel.camera.position.clone()
    // A drag over the whole window width turns by the look speed times half a turn.
    const expected = gyrel.getView().applyAxisAngle(new Vector3(0, 1, 0), 0.8 * Math.PI)
    gyrel.look({ x: WIDTH, y: 0 })
    expectClose(gyrel.getView(), expected)
    expectClose(gyrel.camera.position, eye)
  })

  test.each([
    { from: 80, by: 20, to: 90 },
    { from: -80, by: 20, to: -60 },
    { from: -80, by: -20, to: -90 },
  ])('from $from degrees by $by ends at $to', ({ from, by, to }) => {
    const gyrel = makeEngine()
    gyrel.navApi.setOrbitPastWorldPoles(false)
    // Turns the engine's rule round to get pixels from degrees: a drag over the full height gives
    // speed * 180 / aspect degrees. With an aspect of 2, a pixel then counts the same upwards as
    // sideways.
    const pitch = (degrees: number) =>
      gyrel.look({ x: 0, y: (((degrees / 180) * gyrel.camera.aspect) / gyrel.userLookSpeed) * HEIGHT })
    pitch(from)
    pitch(by)
    // The first and last rows would reach 100 and -100 and are held at the poles; the middle one
    // stays in range and just adds up.
    expect((Math.asin(gyrel.getView().normalize().y) * 180) / Math.PI).toBeCloseTo(to, 4)
  })
})

describe('transitions', () => {
  // Place, up, center, pivot and world up all differ from those of makeEngine, so a field left out
  // would show. The tests share this object and compare with it, so the engine must not write to
  // it.
  const destination: CameraView = {
    position: new Vector3(30, -4, 7),
    up: new Vector3(0, 0, 1),
    center: new Vector3(3, 5, 6),
    pivot: new Vector3(0.1, 0.2, 0.3),
    fov: 31,
    worldUp: new Vector3(0, 0, 1),
    isOrtho: false,
  }

  test.each([30, 60, 144])('at %i frames a second half a second leads to the very destination', (rate) => {
    const gyrel = makeEngine()
    gyrel.goToView(destination)
    let shown = 0
    // The limit of 1000 frames ends the loop should a transition not finish.
    while (frames.waiting && shown < 1000) {
      expect(gyrel.navApi.getTransitionActive()).toBe(true)
      frames.pass(1000 / rate)
      shown++
    }
    // Half a second is 15, 30 or 72 frames at the three rates; one frame more or less is allowed
    // for rounding.
    expect(Math.abs(shown - rate / 2)).toBeLessThanOrEqual(1)
    // Compared without a tolerance: a remainder from interpolating would fail.
    expect(gyrel.getCurrentView()).toEqual(destination)
    expect(gyrel.currentlyAnimating || gyrel.navApi.getTransitionActive()).toBe(false)
  })

  test('an orthographic destination switches the projection and keeps its angle', () => {
    const gyrel = makeEngine()
    gyrel.goToView({ ...destination, isOrtho: true })
    frames.pass(500)
    // The angle of 31 that the destination brings is not taken over: the camera has the fixed
    // orthographic angle, and 45 stays saved.
    expect(gyrel.camera).toMatchObject({ isPerspective: false, fov: UnifiedCamera.ORTHO_FOV, saveFov: 45 })
    expect(gyrel.camera.position).toEqual(destination.position)
  })

  test('a new one ends the one that runs, and so does the end of the engine', () => {
    const gyrel = makeEngine()
    gyrel.goToView(destination)
    frames.pass(250)
    gyrel.goHome()
    // The way home has a full half second of its own, counted from its start. After 499
    // milliseconds one frame is waiting, not two, so the interrupted transition no longer runs
    // beside it.
    frames.pass(499)
    expect(frames.waiting).toBe(1)
    frames.pass(1)
    expect(gyrel.getCurrentView()).toEqual(gyrel.homeVector)

    gyrel.goToView(destination)
    // Ends the engine in mid-transition, which must withdraw the waiting frame and clear the
    // shared flag.
    gyrel.dtor()
    expect(frames.waiting).toBe(0)
    expect(gyrel.navApi.getTransitionActive()).toBe(false)
  })

  test('a locked view goes nowhere', () => {
    const gyrel = makeEngine()
    gyrel.navApi.setIsLocked(true)
    gyrel.goToView(destination)
    gyrel.goHome()
    expect(frames.waiting).toBe(0)
  })

  test('"focus and set as home" waits for the end of the fit', () => {
    const gyrel = makeEngine()
    const viewer = gyrel.camera.clone()
    gyrel.setCurrentViewAsHome(true)
    expect(gyrel.navApi.getRequestFitToView()).toBe(true)
    // Plays the part of the fit that was asked for. While the flag is up, the synced x of 20 must
    // not become home; the first sync after it, with 30, does.
    gyrel.navApi.setTransitionActive(true)
    viewer.position.x = 20
    gyrel.sync(viewer)
    expect(gyrel.homeVector.position.x).toBe(1)
    gyrel.navApi.setTransitionActive(false)
    viewer.position.x = 30
    gyrel.sync(viewer)
    expect(gyrel.homeVector.position.x).toBe(30)

    // Goes back to the home from before, at x = 1, and not to the one just set.
    gyrel.resetHome()
    frames.pass(500)
    expect(gyrel.camera.position.x).toBe(1)
  })
})

describe('orientation cube', () => {
  // Stands in for the drawn cube. The tests share it, so calls to render have to be cleared before
  // they are counted.
  const cube = { currentFace: 'front', render: vi.fn(), refreshCube: vi.fn() }

  // Takes the three steps of a click on the cube in order: work out the destination, set the clock
  // to zero, start. It then passes frames until the engine is at rest.
  function turnTo(gyrel: Gyrel, region: string): void {
    const distance = gyrel.getView().length()
    gyrel.calculateCubeTransform(region)
    gyrel.elapsedTime = 0
    gyrel.sphericallyInterpolateTransition()
    while (gyrel.currentlyAnimating) {
      // Checked on the way, too: the eye swings round on an arc, whereas a straight line would
      // bring it nearer to the center.
      expect(gyrel.getView().length()).toBeCloseTo(distance)
      frames.pass(40)
    }
    cube.currentFace = region
  }

  // In a world with up y and front -z: where the camera stands, and its up.
  test.each<[string, number[], number[]]>([
    ['front', [0, 0, 1], [0, 1, 0]],
    ['back', [0, 0, -1], [0, 1, 0]],
    ['left', [-1, 0, 0], [0, 1, 0]],
    ['top', [0, 1, 0], [0, 0, -1]],
    ['bottom', [0, -1, 0], [0, 0, 1]],
    ['top,front', [0, 1, 1], [0, 1, 0]],
    ['front,top,right', [1, 1, 1], [0, 1, 0]],
  ])('%s is seen from %o', (region, from, up) => {
    const gyrel = makeEngine()
    turnTo(gyrel, region)
    // getView leads from the eye to the center, so its negation tells where the camera stands, at
    // the distance of 10 it started with.
    expectClose(gyrel.getView().negate(), new Vector3(...from).setLength(10))
    expectClose(gyrel.camera.up, new Vector3(...up))
    // Turning by the cube moves the pivot from beside the center onto it.
    expectClose(gyrel.pivot, gyrel.center)
  })

  test('every face can be seen from every other in a world with a slanting up', () => {
    const faces = ['front', 'top', 'left', 'bottom', 'back', 'right']
    const gyrel = makeEngine(new Vector3(0.3, 0.7, -0.2).normalize())
    // All 36 pairs, a face to itself included. The slanting up keeps the faces off the coordinate
    // axes, where rounding could make a face view go unrecognised.
    for (const from of faces) {
      for (const to of faces) {
        turnTo(gyrel, from)
        turnTo(gyrel, to)
        expect(gyrel.isFaceView()).toBe(true)
      }
    }
  })

  test.each(['front', 'back', 'left', 'right', 'top', 'bottom'])(
    'tells how the camera is rolled on %s',
    (face) => {
      const gyrel = makeEngine()
      gyrel.setCube(cube)
      turnTo(gyrel, face)
      // From above or below, the world up lies along the view and cannot serve as the camera's up,
      // so the front direction or its opposite takes its place.
      const upright =
        { top: new Vector3(0, 0, -1), bottom: new Vector3(0, 0, 1) }[face] ?? new Vector3(0, 1, 0)
      const right = gyrel.getView().normalize().cross(upright)
      for (const [orientation, up] of Object.entries({
        up: upright,
        right,
        down: upright.clone().negate(),
        left: right.clone().negate(),
      })) {
        // A roll that is off by 0.03 rad, not quite 2 degrees, still counts as the named one.
        gyrel.camera.up.copy(up).applyAxisAngle(gyrel.getView().normalize(), 0.03)
        expect(gyrel.getOrientation()).toBe(orientation)
      }
      // Comes on top of the last roll's 0.03. At 0.33 rad, about 19 degrees, no name fits.
      gyrel.camera.up.applyAxisAngle(gyrel.getView().normalize(), 0.3)
      expect(gyrel.getOrientation()).toBeUndefined()
    },
  )

  test('ends on a face without perspective when asked', () => {
    const gyrel = makeEngine()
    gyrel.setOrthographicFaces(true)
    // An edge is not a face, so it keeps its perspective even with the setting on.
    turnTo(gyrel, 'top,left')
    expect(gyrel.camera.isPerspective).toBe(true)
    turnTo(gyrel, 'left')
    expect(gyrel.camera.isPerspective).toBe(false)
  })

  test('takes the view as front or top, and gives the first frame back', () => {
    const gyrel = makeEngine()
    const told = vi.fn()
    gyrel.cameraChangedCallback = told
    turnTo(gyrel, 'right')
    gyrel.setCurrentViewAsFront()
    // Seen from the right the camera looks along -x, which becomes the front.
    expectClose(gyrel.sceneFrontDirection, new Vector3(-1, 0, 0))
    gyrel.setCurrentViewAsTop()
    // The top faces the viewer, so the world up is the reverse of the view. The camera's up, +y,
    // becomes the new front.
    expectClose(gyrel.getWorldUpVector(), new Vector3(1, 0, 0))
    expectClose(gyrel.sceneFrontDirection, new Vector3(0, 1, 0))
    gyrel.sync(gyrel.camera.clone())
    // Must lead back to the very first frame, past both changes and the sync in between.
    gyrel.resetOrientation()
    expect(told).toHaveBeenLastCalledWith(true)
    expectClose(gyrel.getWorldUpVector(), new Vector3(0, 1, 0))
    expectClose(gyrel.sceneFrontDirection, new Vector3(0, 0, -1))
    expectClose(gyrel.camera.up, new Vector3(0, 1, 0))
  })

  test('is drawn once a frame, however often it was asked for', () => {
    const gyrel = makeEngine()
    gyrel.setCube(cube)
    cube.render.mockClear()
    // Three requests before a frame has passed share a single one, and the drawing itself asks for
    // no more.
    for (let i = 0; i < 3; i++) gyrel.sync(gyrel.camera.clone())
    frames.pass(16)
    expect(cube.render).toHaveBeenCalledOnce()
    expect(frames.waiting).toBe(0)
  })
})

// In each row the front is the cross product of up and right: y cross x gives -z, for instance.
// The first up has a length of 2 and has to come back as a unit vector.
test.each([
  { up: [0, 2, 0], right: [1, 0, 0], front: [0, 0, -1] },
  { up: [0, 0, 1], right: [1, 0, 0], front: [0, 1, 0] },
  { up: [0, 0, -1], right: [1, 0, 0], front: [0, -1, 0] },
  { up: [1, 0, 0], right: [0, -1, 0], front: [0, 0, -1] },
])('a world with up $up has right $right and front $front', ({ up, right, front }) => {
  // Starts from another up, so that even the first row makes a change.
  const gyrel = makeEngine(new Vector3(0.6, 0.8, 0))
  const given = new Vector3(...up)
  gyrel.setWorldUpVector(given)
  // The caller's vector must keep its length. It is normalised only on the next line, for the
  // comparison.
  expect(given).toEqual(new Vector3(...up))
  expectClose(gyrel.getWorldUpVector(), given.normalize())
  expectClose(gyrel.getWorldRightVector(), new Vector3(...right))
  expectClose(gyrel.getWorldFrontVector(), new Vector3(...front))
  expectClose(gyrel.cubeFront, new Vector3(...right))
})
