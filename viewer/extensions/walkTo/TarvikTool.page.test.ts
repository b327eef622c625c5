/*
 * Flies the tool's camera towards a wall and checks, in metres, where it ends up. `stand` builds a
 * new scene for each call: its hit test answers with a fixed point, while the far side of the wall
 * comes from a ray cast at the model's mesh. Input goes straight to the tool's handlers, and a
 * flight advances only through the calls of `frame` that follow.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { makeWholeModel } from '../../../test/fixtures/makeModel'
import { makeWalker } from '../../../test/fixtures/walker'
import { viewportToRay } from '../../engine/Picking'
import type { Viewer3DImpl } from '../../engine/Viewer3DImpl'
import { Matrix4, type Ray, Vector3 } from '../../foundation/three'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { ToolGestureEvent, ToolMouseEvent } from '../../tools/ToolInterface'
import type { ViewingUtilities } from '../../tools/ViewingUtilities'
import { TarvikTool } from './TarvikTool'

afterEach(() => vi.restoreAllMocks())

/**
 * The stubbed hit test ignores the point, but the ray is made from it, so it has to point at the
 * wall.
 */
const MIDDLE = { normalizedX: 0, normalizedY: 0 } as ToolMouseEvent

/** Ten metres before a wall of 0.3 m, in a model with so many units to the metre. */
function stand({ units = 1, cutAt = 0 } = {}) {
  const wall = new Matrix4().makeScale(0.3 * units, 9 * units, 9 * units)
  // Centred at 10.15 with a thickness of 0.3, the wall has its faces at 10 and 10.3 metres.
  const model = makeWholeModel([{ matrix: wall.setPosition(10.15 * units, 0, 2 * units) }])
  vi.spyOn(model, 'getUnitScale').mockReturnValue(1 / units)
  const gyrel = { sync: vi.fn(), look: vi.fn() }
  const more = { gyrel, prefs: { get: () => false }, addEventListener() {} }
  const walker = makeWalker(4 * units, undefined, more)
  const { camera, navigation } = walker
  camera.far *= units
  // Exactly the longest lens that the tool accepts, so `prepareCamera` leaves it alone.
  navigation.setFocalLength(28)
  navigation.updateCamera()
  const engine = {
    model,
    // The cap of a cut is no object.
    hitTestViewport: () => ({
      intersectPoint: new Vector3((cutAt || 10) * units, 0, 2 * units),
      ...(cutAt ? {} : { model, fragId: 0 }),
    }),
    viewportToRay: (point: { x: number; y: number }, ray: Ray) => viewportToRay(camera, point, ray),
    getRenderProxy: () => model.getFragmentList().getVizmesh(0),
  }
  const tool = new TarvikTool(engine as unknown as Viewer3DImpl, walker.viewer)
  const utilities = {
    // Passed on to the navigation, because `pivotAhead` reads the pivot from the camera.
    setPivotPoint: (point: Vector3) => navigation.setPivotPoint(point),
    activatePivot: vi.fn(),
    pivotActive: vi.fn(),
  }
  tool.utilities = utilities as unknown as ViewingUtilities
  tool.activate()
  const metres = () => walker.moved().x / units
  return { ...walker, tool, gyrel, metres }
}

test('a click goes four fifths of the way in a second, at any frame rate, and a double click through the wall', () => {
  for (const units of [1, 1000]) {
    for (const rate of [30, 60, 144]) {
      const { tool, frame, metres, camera } = stand({ units })
      tool.handleSingleClick(MIDDLE, 0)
      // One frame more than half a second holds, yet the flight should be just halfway to 8: the
      // first frame adds no way.
      for (let i = 0; i <= rate / 2; i++) frame(tool, 1 / rate)
      expect(metres()).toBeCloseTo(4)
      for (let i = 0; i <= rate; i++) frame(tool, 1 / rate)
      expect(metres()).toBeCloseTo(8)
      // From 8 the goal is the far face plus 0.2, so 10.5. The pivot lies ten times as far behind
      // the face, at 12.3, which is 1.8 ahead of the camera.
      tool.handleDoubleClick(MIDDLE, 0)
      for (let i = 0; i <= rate + 1; i++) frame(tool, 1 / rate)
      expect(metres()).toBeCloseTo(10.5)
      expect(pivotAhead(camera) / units).toBeCloseTo(1.8)
    }
  }
})

// A hit without a model casts no ray, so near and far are both 10.1, and 0.2 behind that is 10.3.
test('a cut wall ends at the cut', () => {
  const { tool, frame, metres } = stand({ cutAt: 10.1 })
  tool.handleDoubleClick(MIDDLE, 0)
  for (let i = 0; i < 62; i++) frame(tool)
  expect(metres()).toBeCloseTo(10.3)
})

test('whatever else moves the camera ends the flight, and so does a click, but not a look round', () => {
  const { tool, frame, metres, navigation, gyrel } = stand()
  const disturb = () => navigation.setView(navigation.getPosition().setX(0), new Vector3(5, 0, 2))
  for (const end of [disturb, () => tool.handleSingleClick(MIDDLE, 0), () => tool.handleBlur()]) {
    // Back to the start, as the round before left the camera elsewhere.
    disturb()
    tool.handleSingleClick(MIDDLE, 0)
    for (let i = 0; i <= 30; i++) frame(tool)
    end()
    const place = metres()
    for (let i = 0; i < 10; i++) frame(tool)
    expect(metres()).toBe(place)
  }
  disturb()
  gyrel.look.mockImplementation(({ x }) => navigation.setTarget(new Vector3(50, x, 2)))
  tool.handleSingleClick(MIDDLE, 0)
  tool.handleButtonDown(pixel(0), 0)
  tool.handleMouseMove(pixel(100))
  for (let i = 0; i < 70; i++) frame(tool)
  expect(metres()).toBeCloseTo(8)
  // Each frame turns by what is left and keeps 0.3 of it: 100 + 30 + 9 and so on, which sums to
  // 100 / 0.7.
  const turned = gyrel.look.mock.calls.reduce((sum, [{ x }]) => sum + x, 0)
  expect(turned).toBeCloseTo(100 / 0.7)
})

test('what was held when the tool was left turns nothing afterwards, and two fingers are for the tools below', () => {
  const { tool, frame, gyrel } = stand()
  tool.handleButtonDown(pixel(0), 0)
  tool.deactivate()
  tool.activate()
  // The button was never released, so only the reset in `deactivate` keeps this move from turning
  // the view.
  tool.handleMouseMove(pixel(100))
  frame(tool)
  expect(gyrel.look).not.toHaveBeenCalled()
  const tap = { ...MIDDLE, pointers: [{}, {}] } as unknown as ToolGestureEvent
  expect([tool.handleSingleTap(tap), tool.handleDoubleTap(tap)]).toEqual([false, false])
})

const pixel = (canvasX: number) => ({ canvasX, canvasY: 0 }) as ToolMouseEvent

const pivotAhead = ({ pivot, position }: UnifiedCamera) => (pivot?.x ?? 0) - position.x
