/*
 * Tests the controller's tool on a fake walker, without a real model or network. Each test feeds
 * messages to take(), runs a number of frames, and compares how far the camera went, where it
 * looks, or which viewer calls were noted. Because the diagonal is 100, the shares per frame in
 * the tool turn into round distances.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { makeWalker, UPS } from '../../../test/fixtures/walker'
import { Vector3 } from '../../foundation/three'
import { RemoteControllerTool } from './RemoteControllerTool'

afterEach(() => vi.restoreAllMocks())

/** The diagonal of the walker's cube is 100. */
const SIZE = 100 / Math.sqrt(3)

/**
 * The fakes write each call into done, in order, so a test can compare the whole course of events.
 * The explosion is a plain number here, which scaleNow() reads.
 */
function start(worldUp = UPS.z, hit: object | null = null) {
  const done: string[] = []
  let scale = 0
  const note = (what: string) => (id: number, model: { name: string }) =>
    done.push(`${what} ${id} of ${model.name}`)
  const walker = makeWalker(SIZE, worldUp, {
    engine: {
      hitTestViewport: () => hit,
      selector: { toggleSelection: note('toggle') },
    },
    hide: note('hide'),
    explode: (wanted: number) => {
      scale = wanted
    },
    getExplodeScale: () => scale,
    showAll: () => done.push('show all'),
    clearSelection: () => done.push('clear'),
    viewerState: {
      // push returns the new length, so each kept view is named after its place in the log: the
      // first one in an empty log is 'view 1'.
      getState: () => `view ${done.push('keep')}`,
      restoreState: (view: string) => done.push(view),
    },
  })
  const tool = new RemoteControllerTool(walker.viewer)
  const frames = (count: number) => {
    for (let i = 0; i < count; i++) walker.frame(tool)
  }
  return { ...walker, tool, frames, done, scaleNow: () => scale }
}

test('sticks move by shares of the diagonal and turn by the same angles, whatever points up', () => {
  const ahead = new Vector3(1, 0, 0)
  for (const [up, right] of [
    [UPS.y, UPS.z],
    [UPS.z, UPS.y.clone().negate()],
  ] as const) {
    // The expected values are for 60 frames. A full stick walks 60 × 0.02 × 100 = 120, half a
    // stick back to the left 60, and a look of 0.1 turns by 60 × 0.05 × 0.1 = 0.3 radians. A full
    // look makes 3 radians, well past the vertical.
    const cases: [state: object, way: Vector3, eye: Vector3][] = [
      [{ y1: 1 }, ahead.clone().multiplyScalar(120), ahead],
      [{ x1: -0.5 }, right.clone().multiplyScalar(-60), ahead],
      [{ x2: 0.1 }, new Vector3(), turned(ahead, right, 0.3)],
      [{ y2: 0.1 }, new Vector3(), turned(ahead, up, 0.3)],
      // Over the top, and on.
      [{ y2: 1 }, new Vector3(), turned(ahead, up, 3)],
      [
        { x1: '1', y1: null, x2: Number.NaN, y2: Number.POSITIVE_INFINITY, explode: {} },
        new Vector3(),
        ahead,
      ],
    ]
    for (const [state, way, eye] of cases) {
      const { tool, frames, moved, navigation } = start(up)
      tool.take(state)
      frames(60)
      const name = JSON.stringify(state)
      expect(moved().distanceTo(way), name).toBeLessThan(1e-6)
      expect(navigation.getEyeVector().normalize().distanceTo(eye), name).toBeLessThan(1e-6)
      expect(navigation.getEyeVector().length(), name).toBeCloseTo(SIZE)
      // A message without content puts the sticks to rest, so one more frame must not move the
      // camera.
      tool.take(null)
      frames(1)
      expect(moved().distanceTo(way), name).toBeLessThan(1e-6)
    }
  }
})

/** Both are unit vectors at a right angle. */
function turned(from: Vector3, to: Vector3, angle: number): Vector3 {
  return from.clone().multiplyScalar(Math.cos(angle)).addScaledVector(to, Math.sin(angle))
}

test('a flight follows the look until the second command', () => {
  const { tool, frames, moved } = start()
  tool.take({ command: 'fly' })
  frames(10)
  expect(moved().x).toBeCloseTo(2)
  // Ten frames at this value turn by 10 × 0.05 × π, a right angle to the right, so a flight along
  // x goes on along negative y. Ten frames of flight cover 10 × 0.002 × 100 = 2.
  tool.take({ x2: Math.PI })
  frames(10)
  tool.take({})
  const before = moved()
  frames(10)
  expect(moved().sub(before).toArray()).toEqual([0, -2, 0].map((value) => expect.closeTo(value)))
  tool.take({ command: 'fly' })
  frames(10)
  expect(moved().sub(before).y).toBeCloseTo(-2)
})

test('the explosion keeps its limits, and home takes it back', () => {
  const { tool, frames, navigation, done, scaleNow } = start()
  tool.take({ explode: 1 })
  // 150 frames at 0.01 would come to 1.5; the scale has to stop at exactly 1.
  frames(150)
  expect(scaleNow()).toBe(1)
  tool.take({ explode: 0.5, y1: 1, command: 'gohome' })
  expect([scaleNow(), navigation.getRequestHomeView(), done]).toEqual([0, true, ['show all', 'clear']])
  // The stick for the explosion outlives the way home, so it grows again from 0 by 10 × 0.01 × 0.5
  // = 0.05.
  frames(10)
  expect(scaleNow()).toBeCloseTo(0.05)
  tool.take({ explode: -1 })
  frames(10)
  expect(scaleNow()).toBe(0)
})

test('kept views come back in their order, and then again', () => {
  const { tool, done } = start()
  // Nothing is kept yet, so this must leave the log empty; otherwise the first view below wouldn't
  // be called 'view 1'.
  tool.take({ command: 'nextsavepoint' })
  for (let i = 0; i < 3; i++) tool.take({ command: 'savepoint' })
  done.length = 0
  for (let i = 0; i < 4; i++) tool.take({ command: 'nextsavepoint' })
  expect(done).toEqual(['view 1', 'view 2', 'view 3', 'view 1'])
})

test('what lies under the cross is selected and hidden in its own model', () => {
  const model = { name: 'annex', is2d: () => false }
  for (const [hit, expected] of [
    [{ dbId: 7, model }, ['toggle 7 of annex', 'hide 7 of annex']],
    // The cap of a cut is no object.
    [{ model }, []],
    [null, ['clear']],
  ] as const) {
    const { tool, done } = start(UPS.z, hit)
    // With nothing under the cross, 'select' clears the selection and 'hide' does nothing, hence
    // the single 'clear'.
    for (const command of ['select', 'hide']) tool.take({ command })
    expect(done).toEqual(expected)
  }
})
