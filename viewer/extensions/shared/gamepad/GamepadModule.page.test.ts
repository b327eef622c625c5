/*
 * Drives the gamepad module frame by frame with a faked controller and checks what reaches the
 * camera and the viewer. Each test gets a walker from start, whose viewer notes its commands as
 * texts in done, sets the controller's state with hold, and lets frame run the module's update. A
 * state counts from the next frame on, so a press takes two frames, one down and one released.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { makeWalker, UPS } from '../../../../test/fixtures/walker'
import { Vector3 } from '../../../foundation/three'
import { GamepadModule } from './GamepadModule'

afterEach(() => vi.restoreAllMocks())

/** Buttons by index, and the four axes: left stick, right stick. */
type Held = { buttons?: Record<number, number>; axes?: number[] }

/**
 * Buttons left out read 0, and axes left out are missing, which readSticks takes for 0. The state
 * stays until the next call.
 */
function hold({ buttons = {}, axes = [] }: Held = {}): void {
  const all = Array.from({ length: 16 }, (_, index) => ({ value: buttons[index] ?? 0 }))
  vi.spyOn(navigator, 'getGamepads').mockReturnValue([{ buttons: all, axes } as unknown as Gamepad])
}

function start(size = 10, worldUp = UPS.z, toolName = 'firstperson') {
  const done: string[] = []
  const note = (name: string) => (value?: unknown) =>
    void done.push(value === undefined ? name : `${name} ${value}`)
  const model = {}
  const kept = {
    getState: () => ({ name: `view ${done.length}` }),
    restoreState: ({ name }: { name: string }) => note('restore')(name),
  }
  const viewer = {
    engine: {
      // Looks up walker when a button asks what is aimed at. It is assigned further down, so
      // reading it while this object is built would throw.
      hitTestViewport: () => ({ dbId: 7, model: walker.viewer.engine.model }),
      selector: { toggleSelection: note('toggle') },
      visibilityManager: { getHiddenNodes: () => [] },
    },
    viewerState: kept,
    hide: note('hide'),
    showAll: note('showAll'),
    clearSelection: note('clear'),
    explode: note('explode'),
    ...model,
  }
  const walker = makeWalker(size, worldUp, viewer)
  // A button that is down when the tool starts would be ignored until its release.
  hold()
  const pad = new GamepadModule(walker.viewer)
  pad.activate(toolName)
  const tool = { update: () => Boolean(pad.update()) }
  walker.frame(tool)
  const press = (index: number) => {
    hold({ buttons: { [index]: 1 } })
    walker.frame(tool)
    hold()
    walker.frame(tool)
    // Empties the list as well, so that each press answers with its own effects.
    return done.splice(0)
  }
  return { ...walker, pad, tool, done, press }
}

test('sticks and shoulders move by the size of the model, and turn by the same angle in all', () => {
  // Right is the view direction, x, crossed with up: z when y is up, minus y when z is up.
  const side = { y: UPS.z, z: UPS.y.clone().negate() }
  for (const name of ['y', 'z'] as const) {
    const up = UPS[name]
    const right = side[name]
    for (const size of [10, 10000]) {
      // Five frames of 0.02 s make 0.1 s, which gives 0.1 * 2 * 6 = 1.2 units for a model of size
      // 10, and 0.1 * 1 * 6 = 0.6 radians. The 0.1 in the second case lies on the edge of the dead
      // zone and doesn't count.
      const cases: [held: Held, way: Vector3, eye: Vector3][] = [
        [{ axes: [0, -1, 0, 0] }, new Vector3(1.2), new Vector3(1)],
        [{ axes: [1, 0.1, 0, 0] }, right.clone().multiplyScalar(1.2), new Vector3(1)],
        [{ axes: [0, 0, 1, 0] }, new Vector3(), turned(right, 0.6)],
        [{ axes: [0, 0, 0, -1] }, new Vector3(), turned(up, 0.6)],
        [{ buttons: { 4: 1 } }, up.clone().multiplyScalar(-1.2), new Vector3(1)],
        [{ buttons: { 5: 1 }, axes: [] }, up.clone().multiplyScalar(1.2), new Vector3(1)],
      ]
      for (const [held, way, eye] of cases) {
        const { frame, tool, moved, navigation } = start(size, up)
        hold(held)
        for (let i = 0; i < 5; i++) frame(tool, 0.02)
        expect(
          moved()
            .divideScalar(size / 10)
            .distanceTo(way),
          JSON.stringify(held),
        ).toBeLessThan(1e-6)
        expect(navigation.getEyeVector().normalize().distanceTo(eye), JSON.stringify(held)).toBeLessThan(1e-6)
      }
    }
  }
})

/** From straight ahead towards another direction. */
const turned = (towards: Vector3, angle: number) =>
  new Vector3(Math.cos(angle)).addScaledVector(towards, Math.sin(angle))

test('each button does its work once, when it is released', () => {
  const { press, navigation } = start()
  expect(press(0)).toEqual(['toggle 7'])
  expect(press(2)).toEqual(['hide 7'])
  expect(press(10)).toEqual(['showAll', 'clear', 'explode 0'])
  expect(press(11)).toEqual(['clear'])
  expect(press(15)).toEqual([])
  for (let i = 0; i < 3; i++) press(1)
  expect([press(14), press(15), press(15)].flat()).toHaveLength(3)
  press(13)
  expect(navigation.getRequestHomeView()).toBe(true)
  const headset = start(10, UPS.z, 'headtracker')
  expect([headset.press(1), headset.press(15)]).toEqual([[], []])
  expect(headset.press(6)).toEqual(['explode 1', 'explode 0'])
})

test('triggers change lens and speed as long as they are pulled, also when the controller goes', () => {
  const { frame, tool, camera, moved } = start()
  // 75 - 45 * 0.6 = 48. Exactly 0.5 counts as untouched, so it brings the lens back to 75 like a
  // release.
  for (const [value, fov] of [
    [0.6, 48],
    [0.5, 75],
    [1, 30],
  ] as const) {
    hold({ buttons: { 6: value } })
    frame(tool)
    expect(camera.fov).toBeCloseTo(fov)
  }
  vi.spyOn(navigator, 'getGamepads').mockImplementation(() => {
    throw new DOMException('Permissions policy')
  })
  frame(tool)
  expect(camera.fov).toBe(75)
  // The step is measured before the buttons are handled, so this frame slows down the next one:
  // the factor becomes 6 - 5.5 = 0.5, and 1 s * 2 * 0.5 = 1 unit.
  hold({ buttons: { 7: 1 } })
  frame(tool)
  hold({ buttons: { 7: 1 }, axes: [0, -1] })
  frame(tool, 1)
  expect(moved().x).toBeCloseTo(1)
})

test('with the height locked, walking downhill stays level in any world, and the shoulders still lift', () => {
  for (const up of [UPS.y, UPS.z]) {
    const { frame, tool, moved, navigation, press } = start(10, up)
    // Looks 45 degrees down, so that 6 * cos 45° of the 6 units walked in half a second remain
    // level.
    navigation.setTarget(navigation.getPosition().add(new Vector3(10)).addScaledVector(up, -10))
    press(12)
    hold({ axes: [0, -1] })
    frame(tool, 0.5)
    expect(moved().dot(up)).toBeCloseTo(0)
    expect(moved().x).toBeCloseTo(6 * Math.SQRT1_2)
    hold({ buttons: { 5: 1 } })
    frame(tool, 0.5)
    expect(moved().dot(up)).toBeCloseTo(6)
  }
})

test('a button that is held while the tool is left hides nothing when it comes back', () => {
  const { frame, tool, pad, done } = start()
  hold({ buttons: { 2: 1 } })
  frame(tool)
  pad.deactivate()
  // The button is still down here, so activate ignores it. Otherwise its release would hide object
  // 7.
  pad.activate('firstperson')
  frame(tool)
  hold()
  frame(tool)
  expect(done).toEqual([])
})
