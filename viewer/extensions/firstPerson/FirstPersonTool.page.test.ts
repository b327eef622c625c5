/*
 * Drives the walking tool directly: keys, wheel and pointer go into its handlers, and each frame
 * then makes it take one step of the given length in seconds. Input only gathers in the tool until
 * a frame uses it up, so nothing moves before that. The tests compare how far the camera has come
 * and where it looks.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { makeWalker, UPS } from '../../../test/fixtures/walker'
import { MathUtils, Vector3 } from '../../foundation/three'
import { upOfView } from '../../navigation/viewAxes'
import { KeyCode } from '../../shared/keyCodes'
import type { ToolGestureEvent, ToolMouseEvent } from '../../tools/ToolInterface'
import { FirstPersonTool } from './FirstPersonTool'

afterEach(() => vi.restoreAllMocks())

const key = (repeat = false) => ({ repeat }) as KeyboardEvent
const at = (canvasX: number, canvasY: number, more = {}) => ({ canvasX, canvasY, ...more }) as ToolMouseEvent

/**
 * One frame runs before the test begins, because the first frame after activation counts no time.
 */
function walk(worldUp = UPS.z) {
  const walker = makeWalker(20, worldUp)
  const tool = new FirstPersonTool(walker.viewer)
  tool.activate()
  walker.frame(tool)
  return { ...walker, tool }
}

test('the walk begins where the user stands, with a wider view', () => {
  const { viewer, navigation, moved } = makeWalker(20)
  navigation.setVerticalFov(45)
  new FirstPersonTool(viewer).activate()
  expect([moved().length(), navigation.getVerticalFov()]).toEqual([0, 75])
})

test('a second with a key moves by its share of the model', () => {
  const side = { y: new Vector3(0, 0, 1), z: new Vector3(0, -1, 0) }
  for (const name of ['y', 'z'] as const) {
    // The scale here is 2, so w gives 2 steps × 2 = 4 units in a second, q gives 0.5 × 2 = 1, and
    // Shift makes 16 of the 4. Two keys for the same way add nothing, and opposite ones cancel
    // out.
    const cases: [keys: number[], way: Vector3][] = [
      [[KeyCode.w], new Vector3(4, 0, 0)],
      [[KeyCode.UP, KeyCode.w], new Vector3(4, 0, 0)],
      [[KeyCode.s], new Vector3(-4, 0, 0)],
      [[KeyCode.d], side[name].clone().multiplyScalar(4)],
      [[KeyCode.a], side[name].clone().multiplyScalar(-4)],
      [[KeyCode.q], UPS[name].clone()],
      [[KeyCode.e], UPS[name].clone().negate()],
      [[KeyCode.w, KeyCode.SHIFT], new Vector3(16, 0, 0)],
      [[KeyCode.w, KeyCode.s], new Vector3()],
    ]
    for (const [keys, way] of cases) {
      const { tool, frame, moved } = walk(UPS[name])
      for (const code of keys) tool.handleKeyDown(key(), code)
      for (let i = 0; i < 50; i++) frame(tool, 0.02)
      expect(moved().distanceTo(way), `${name} up, keys ${keys}`).toBeLessThan(1e-6)
    }
  }
})

test('the wheel steps, at any frame rate, and the speed keys change the walk alone', () => {
  const { tool, frame, moved } = walk()
  tool.handleWheelInput(3)
  // The wheel isn't multiplied by time, so 3 units × scale 2 = 6 arrive even in a frame of no
  // length.
  frame(tool, 0)
  expect(moved().x).toBeCloseTo(6)
  for (let i = 0; i < 3; i++) tool.handleKeyDown(key(), KeyCode.EQUALS)
  tool.handleKeyDown(key(), KeyCode.w)
  frame(tool, 1)
  // Each press adds a tenth: 2 × 1.1³ = 2.662 steps, times scale 2, is about 5.32 units on top of
  // the 6.
  expect(moved().x).toBeCloseTo(6 + 2 * 2 * 1.1 ** 3)
})

test('out of a top view the picture turns as the pointer asks, to both limits and never over', () => {
  for (const worldUp of [UPS.y, UPS.z]) {
    const { tool, frame, camera, navigation } = walk(worldUp)
    const ahead = new Vector3(1, 0, 0)
    navigation.setTarget(navigation.getPosition().addScaledVector(worldUp, -20))
    // Looking straight down leaves no level part in the eye vector, so the up vector has to say
    // which way is ahead.
    navigation.setCameraUpVector(ahead)
    navigation.updateCamera()
    let y = 0
    const drag = (pixels: number) => {
      const before = camera.quaternion.clone()
      y += pixels
      tool.handleMouseMove(at(0, y))
      frame(tool)
      // A sudden roll near the pole would turn the picture further than the pointer asked, and
      // shows up here.
      expect(camera.quaternion.angleTo(before)).toBeLessThan(Math.abs(pixels) * 0.0035 + 1e-4)
      return MathUtils.radToDeg(navigation.getEyeVector().angleTo(worldUp))
    }
    tool.handleButtonDown(at(0, 0), 0)
    expect(drag(5)).toBeCloseTo(180)
    expect(drag(-5)).toBeCloseTo(180 - MathUtils.radToDeg(5 * 0.0035))
    let angle = 180
    for (let i = 0; i < 200; i++) angle = drag(-5)
    // The drags ask for about 200 degrees in steps of one. A step that would pass the limit is
    // dropped whole, so the view may stop up to one step short of 5.
    expect(angle).toBeGreaterThanOrEqual(5)
    expect(angle).toBeLessThan(6.1)
    // Twenty degrees in one slow frame would lead over the top.
    expect(drag(-100)).toBe(angle)
    for (let i = 0; i < 200; i++) angle = drag(5)
    expect(angle).toBeLessThanOrEqual(175)
    expect(upOfView(navigation.getEyeVector(), camera.up).dot(ahead)).toBeGreaterThan(0.9)
  }
})

test('who leaves with everything held comes back to a camera that stands still', () => {
  const { tool, frame, moved, navigation } = walk()
  for (const code of [KeyCode.w, KeyCode.SHIFT]) tool.handleKeyDown(key(), code)
  tool.handleButtonDown(at(0, 0), 0)
  tool.handleMouseMove(at(50, 0))
  tool.handleWheelInput(3)
  tool.deactivate()
  tool.activate()
  // Keys and button are still down.
  tool.handleKeyDown(key(true), KeyCode.w)
  tool.handleMouseMove(at(90, 0))
  // Activation restarts the clock, so even 30 seconds count as none.
  frame(tool, 30)
  frame(tool)
  expect(moved().length()).toBe(0)
  expect(navigation.getEyeVector().normalize().x).toBe(1)
  // Leaving has emptied the held keys, so the tool no longer claims this release.
  expect(tool.handleKeyUp(key(), KeyCode.SHIFT)).toBe(false)
})

test('while walking is locked, turns and wheel are lost and held keys wait', () => {
  const { tool, frame, moved, navigation } = walk()
  navigation.setIsLocked(true)
  tool.handleKeyDown(key(), KeyCode.w)
  tool.handleWheelInput(3)
  tool.handleButtonDown(at(0, 0), 0)
  tool.handleMouseMove(at(50, 0))
  frame(tool, 5)
  navigation.setIsLocked(false)
  frame(tool, 5)
  // The clock restarted in the locked frame, so these five seconds count for nothing. The held key
  // then works on: 2 × 2 × 0.5 = 2 units.
  expect(moved().length()).toBe(0)
  frame(tool, 0.5)
  expect(moved().toArray()).toEqual([2, 0, 0])
})

test('one finger looks round, two pan and zoom below, three and a twist do nothing', () => {
  const { tool, frame, navigation } = walk()
  const gesture = (type: string, canvasX = 0) =>
    tool.handleGesture(at(canvasX, 0, { type }) as unknown as ToolGestureEvent)
  // False leaves a gesture to the tools below, while true keeps it from them without any effect.
  expect(['panstart', 'pinchmove', 'drag3start', 'rotatemove'].map((type) => gesture(type))).toEqual([
    false,
    false,
    true,
    true,
  ])
  gesture('dragstart')
  gesture('dragmove', 100)
  frame(tool)
  const eye = navigation.getEyeVector()
  // 100 pixels × 0.0035 are 0.35 radians to the right, which is negative with z up.
  expect(Math.atan2(eye.y, eye.x)).toBeCloseTo(-0.35)
})
