/*
 * Drives HeadTrackingTool with a made-up head and a walker fixture, and compares the camera with
 * turns and ways worked out by hand. start activates the tool and runs one frame, so that the
 * tests begin with a pose already taken as straight ahead. After that they change the one shared
 * pose in place, press keys and run frames.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { makeWalker, UPS } from '../../../test/fixtures/walker'
import { Box3, Quaternion, Vector3 } from '../../foundation/three'
import { KeyCode } from '../../shared/keyCodes'
import { HeadPose } from './HeadPose'
import { HeadTrackingTool } from './HeadTrackingTool'

afterEach(() => vi.restoreAllMocks())

const key = {} as KeyboardEvent
/** In a building of 30 x 40 x 0 units, which are millimetres. */
const model = {
  // The diagonal is 50 units, so a key at a tenth of it moves 5 units in a second. The scale of
  // 0.001 makes a metre 1000 units.
  getBoundingBox: () => new Box3(new Vector3(), new Vector3(30, 40, 0)),
  getUnitScale: () => 0.001,
}

function start(worldUp = UPS.z) {
  const walker = makeWalker(10, worldUp, { engine: { model } })
  const pose = new HeadPose()
  let isNew = true
  const tool = new HeadTrackingTool(walker.viewer, { read: () => (isNew ? pose : null) })
  tool.activate()
  const { camera, frame, moved } = walker
  const level = camera.quaternion.clone()
  // The tool has seen no pose yet, so this frame makes the present position the one without a
  // lean.
  frame(tool, 0)
  return {
    ...walker,
    pose,
    tool,
    level,
    silence: () => {
      isNew = false
    },
    /** A second with these keys, and the way that it leads. */
    hold(...keys: number[]) {
      const before = moved()
      for (const code of keys) tool.handleKeyDown(key, code)
      // Ten frames of 0.1 s make up the second.
      for (let i = 0; i < 10; i++) frame(tool, 0.1)
      for (const code of keys) tool.handleKeyUp(key, code)
      return moved().sub(before)
    },
  }
}

const turnAbout = (axis: Vector3, angle: number) => new Quaternion().setFromAxisAngle(axis, angle)

test('the view is that of the camera, then turned about the world by keys, then by the head', () => {
  for (const worldUp of [UPS.y, UPS.z]) {
    const { camera, frame, hold, level, navigation, pose, tool } = start(worldUp)
    const turns = Array.from({ length: 20 }, () => new Quaternion().random())
    for (const turn of turns) {
      pose.orientation.copy(turn)
      frame(tool)
      expect(camera.quaternion.angleTo(level.clone().multiply(turn))).toBeLessThan(1e-5)
    }
    hold(KeyCode.q)
    // Both keys cancel each other, so only the radian from the first second stays.
    hold(KeyCode.q, KeyCode.e)
    const turned = turnAbout(worldUp, 1).multiply(level)
    expect(camera.quaternion.angleTo(turned.clone().multiply(pose.orientation))).toBeLessThan(1e-5)
    expect(navigation.getEyeVector().length()).toBeCloseTo(10)
    // Others may turn the view as well, as a game controller does.
    navigation.setView(
      camera.position,
      navigation.getEyeVector().applyAxisAngle(worldUp, 0.5).add(camera.position),
    )
    navigation.setCameraUpVector(camera.up.clone().applyAxisAngle(worldUp, 0.5))
    turned.premultiply(turnAbout(worldUp, 0.5))
    // From now on the present view is straight ahead.
    pose.orientation.identity()
    frame(tool)
    tool.handleKeyUp(key, KeyCode.SPACE)
    frame(tool)
    expect(camera.quaternion.angleTo(turned)).toBeLessThan(1e-5)
  }
})

test('the head leans by its own measure, and keys go where it looks', () => {
  const { frame, hold, moved, pose, tool } = start()
  // At 1000 units to the metre this is 100 to the right, 200 up and 300 ahead. Ahead is x and
  // right is -y here, which gives (300, -100, 200).
  pose.position.set(0.1, 0.2, -0.3)
  frame(tool)
  // The camera looks along x, with z up.
  expect(moved().distanceTo(new Vector3(300, -100, 200))).toBeLessThan(1e-6)
  // A quarter turn to the left: ahead becomes y and right becomes x.
  pose.orientation.copy(turnAbout(UPS.y, Math.PI / 2))
  expect(hold(KeyCode.w).distanceTo(new Vector3(0, 5, 0))).toBeLessThan(1e-6)
  expect(hold(KeyCode.RIGHT).distanceTo(new Vector3(5, 0, 0))).toBeLessThan(1e-6)
  expect(hold(KeyCode.UP, KeyCode.s).length()).toBeLessThan(1e-6)
})

test('a still head leaves the picture alone, and without news no key moves it', () => {
  const { hold, pose, silence, tool } = start()
  // Both changes stay just below their limits of 0.001 m and 0.1 degrees, about 0.001745 radians.
  // The next 0.0002 m counts because the way is measured from the pose last followed: 0.0011 m in
  // all.
  pose.position.x += 0.0009
  pose.orientation.copy(turnAbout(UPS.y, 0.0017))
  expect(tool.update()).toBe(false)
  pose.position.x += 0.0002
  expect(tool.update()).toBe(true)
  silence()
  expect(hold(KeyCode.w).length()).toBe(0)
})

test('who leaves with a key held, and moves meanwhile, comes back to a view that stands still', () => {
  const { frame, moved, pose, tool } = start()
  tool.handleKeyDown(key, KeyCode.w)
  tool.deactivate()
  // Activating again forgets the old pose, so this metre becomes the new rest and not a leap of
  // 1000 units.
  pose.position.x = 1
  frame(tool, 5)
  tool.activate()
  frame(tool, 1)
  expect(moved().length()).toBe(0)
  tool.handleKeyDown(key, KeyCode.w)
  tool.handleBlur()
  frame(tool, 1)
  expect(moved().length()).toBe(0)
})
