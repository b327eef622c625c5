/*
 * Drives a linked pair of cameras, the viewer's own and the one inside gyrel, through frames that
 * are passed by hand. The frame function serves a pending transition, runs a move, updates the
 * camera and fires the change event, in that order. Moves enter on either side, some through gyrel
 * and others through navigation, and the long random test compares both cameras after every frame.
 * The remaining tests cover partial locks, unusual angles and the release of the link.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type ManualFrames, manualFrames } from '../../test/fixtures/manualFrames'
import { randomCamera, randomNumber, randomVector } from '../../test/fixtures/randomCamera'
import { EventDispatcher } from '../foundation/EventDispatcher'
import { Box3, Vector3 } from '../foundation/three'
import { linkCameras } from './cameraLink'

let frames: ManualFrames

beforeEach(() => {
  frames = manualFrames()
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** The viewer's frame loop around a linked pair of cameras. */
function makeViewer() {
  const { camera, navigation } = randomCamera()
  const events = new EventDispatcher()
  const cameraChanged = camera.getCameraChangedEvent()
  let mustDraw = false
  const link = linkCameras({
    camera,
    canvas: null,
    navigation,
    events,
    syncCamera() {
      mustDraw = true
    },
    showPivot: vi.fn(),
  })
  const { gyrel } = link
  return {
    camera,
    navigation,
    events,
    ...link,
    frame(act?: () => void) {
      frames.pass(16)
      // A request made by the move below waits for the next frame, and one made during a running
      // transition waits until that has ended.
      const request = navigation.getTransitionActive() ? null : navigation.getRequestTransition()
      if (request) {
        navigation.setRequestTransition(false)
        // The request's own pivot gives way to the point looked at, which serves as both centre
        // and pivot.
        const { coi: center, ...view } = request
        gyrel.goToView({ ...view, center, pivot: center, isOrtho: !camera.isPerspective })
      }
      act?.()
      // Read before updateCamera, which clears the dirty flag.
      const moved = camera.dirty || mustDraw
      if (camera.dirty) navigation.updateCamera()
      // Cleared before the event, so that a syncCamera call from a listener still counts for the
      // next frame.
      mustDraw = false
      if (moved) events.fireEvent(cameraChanged)
    },
  }
}

type Viewer = ReturnType<typeof makeViewer>

function expectSameView({ camera, gyrel }: Viewer, done: string[]): void {
  const after = `after ${done.slice(-8).join(', ')}`
  const own = gyrel.camera
  expect([own.isPerspective, own.aspect], after).toEqual([camera.isPerspective, camera.aspect])
  expect(own.fov, after).toBeCloseTo(camera.fov, 9)
  expect(own.quaternion.angleTo(camera.quaternion), after).toBeLessThan(1e-6)
  for (const field of ['position', 'target', 'pivot'] as const) {
    expect(own[field]?.distanceTo(camera[field] as Vector3), `${field} ${after}`).toBeLessThan(1e-9)
  }
  // Smaller turns of the world are left for the last step of a transition.
  expect(own.worldup.distanceTo(camera.worldup), after).toBeLessThan(0.0101)
}

const MOVES: Record<string, (viewer: Viewer) => void> = {
  orbit({ gyrel }) {
    const arm = gyrel.camera.position.distanceTo(gyrel.pivot)
    // Moves come in random order, so an orbit may be asked for while there is no startState; it is
    // then skipped. A turn about the pivot must not change the distance to it.
    if (gyrel.startState) gyrel.orbit(undefined, undefined, randomVector(80), gyrel.startState)
    expect(gyrel.camera.position.distanceTo(gyrel.pivot)).toBeCloseTo(arm, 9)
  },
  touch({ camera, gyrel }) {
    gyrel.sync(camera)
    gyrel.startInteraction(0, 0)
  },
  pan: ({ navigation }) => navigation.panRelative(randomNumber() / 4, randomNumber() / 4, 20),
  wheel: ({ navigation }) =>
    navigation.dollyFromPoint(3 * randomNumber(), navigation.getWorldPoint(0.2, 0.7)),
  angle: ({ navigation }) => navigation.setVerticalFov(45 + 30 * randomNumber(), true),
  roll: ({ navigation }) => navigation.setWorldUpVector(randomVector(1), true),
  fit({ navigation }) {
    const corner = randomVector(10)
    navigation.fitBounds(
      randomNumber() > 0,
      new Box3(corner, corner.clone().addScalar(8)),
      randomNumber() > 0,
    )
  },
  home: ({ gyrel }) => gyrel.goHome(),
  flat: ({ gyrel }) => gyrel.toOrthographic(),
  deep: ({ navigation }) => navigation.toPerspective(),
  look: ({ gyrel }) => gyrel.look(randomVector(30)),
  front: ({ gyrel }) => gyrel.setCurrentViewAsFront(),
  lock: ({ navigation }) => navigation.setIsLocked(true),
  unlock: ({ navigation }) => navigation.setIsLocked(false),
}

test('both cameras agree after each frame, whatever moved one of them', () => {
  const viewer = makeViewer()
  // Matters only while the lock move is in force: gotoview and orbit then stay allowed, while pan
  // and zoom are refused.
  viewer.navigation.setLockSettings({ gotoview: true, orbit: true })
  const moves = Object.entries(MOVES)
  const done: string[] = []
  for (let i = 0; i < 700; i++) {
    // Dropping the sign gives an index, which needs random numbers below 1 in size.
    const [name, move] = moves[Math.floor(Math.abs(randomNumber()) * moves.length)]
    done.push(name)
    viewer.frame(() => move(viewer))
    expectSameView(viewer, done)
    // Between 0 and 4 idle frames follow, so that the next move can meet a transition at different
    // stages. After i = 7, for example, there are 7 % 5 = 2.
    for (let rest = i % 5; rest > 0; rest--) {
      viewer.frame()
      expectSameView(viewer, done)
    }
  }
})

test('a transition that is locked in part moves the eye alone', () => {
  const { camera, navigation, gyrel, frame } = makeViewer()
  // The clone has an up vector of its own; the live one would only be compared with itself below.
  const { fov, up } = camera.clone()
  navigation.setLockSettings({ gotoview: true })
  navigation.setIsLocked(true)
  const position = new Vector3(9, 8, 7)
  gyrel.goToView({ ...gyrel.getCurrentView(), position, up: new Vector3(1, 0, 0), fov: 20 })
  // These 40 steps of 16 add up to 640 and must outlast the transition, because the end position
  // is compared exactly.
  for (let i = 0; i < 40; i++) frame()
  expect(camera.position).toEqual(position)
  expect(camera).toMatchObject({ fov, up })
  expect(gyrel.camera.fov).toBe(fov)
})

test.each([5, 120])('a view of %i degrees keeps its angle, on an orbit and on the way home', (fov) => {
  const viewer = makeViewer()
  const { camera, gyrel, frame } = viewer
  camera.setFov(fov)
  // setFov does not mark the camera as dirty, so the new angle is handed to gyrel directly.
  gyrel.sync(camera)
  gyrel.setHomeViewFrom(camera)
  frame(() => MOVES.touch(viewer))
  frame(() => MOVES.orbit(viewer))
  expect(camera.fov).toBe(fov)
  gyrel.goHome()
  for (let i = 0; i < 40; i++) frame()
  expect(camera.fov).toBe(fov)
})

test('a released engine follows no more', () => {
  const viewer = makeViewer()
  const eye = viewer.gyrel.camera.position.clone()
  viewer.release()
  viewer.frame(() => viewer.navigation.setPosition(new Vector3(1, 2, 3)))
  expect(viewer.gyrel.camera.position).toEqual(eye)
  // After the release no listener may remain on the dispatcher and no frame may be waiting.
  expect([...(viewer.events.listeners?.values() ?? [])].flat()).toEqual([])
  expect(frames.waiting).toBe(0)
})
