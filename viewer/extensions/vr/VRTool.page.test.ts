import { afterEach, expect, test, vi } from 'vitest'
import { offerHeadset, withdrawHeadset } from '../../../test/fixtures/headset'
import { makeWalker, UPS } from '../../../test/fixtures/walker'
import { withoutFullscreen } from '../../../test/fixtures/withoutFullscreen'
import { Box3, Vector3 } from '../../foundation/three'
import { KeyCode } from '../../shared/keyCodes'
import type { ToolGestureEvent } from '../../tools/ToolInterface'
import { VRTool } from './VRTool'

afterEach(() => {
  vi.restoreAllMocks()
  withdrawHeadset()
  // `splice(0)` empties the list as it hands the tools over, so none is carried into the next
  // test. A tool that a test has already ended ignores the second call.
  for (const tool of started.splice(0)) tool.deactivate()
})

const started: VRTool[] = []
const key = {} as KeyboardEvent
/**
 * A timer fires after the promise callbacks that are already waiting, so those have run by then.
 */
const nextTask = () => new Promise((resolve) => setTimeout(resolve))

/** The browser answers in turn whether a page may know how the phone is held, and the tool has asked before. */
async function permission(): Promise<void> {
  // Not every browser has this function; without it the whole chain is skipped. A refusal is no
  // failure here.
  const events = DeviceOrientationEvent as unknown as { requestPermission?(): Promise<string> }
  await events.requestPermission?.().catch(() => {})
  await nextTask()
}

/** In a building of 200 units all ways are twice as long. */
async function start(worldUp = UPS.z, more: object = {}) {
  // The tool divides the shortest side of the box by 100: 200 / 100 gives the scale of 2.
  const walker = makeWalker(200, worldUp, {
    engine: { setUserRenderContext() {} },
    utilities: { getBoundingBox: () => new Box3(new Vector3(), new Vector3(200, 300, 400)) },
    resize() {},
    setScreenMode() {},
    setActiveNavigationTool: vi.fn(),
    ...more,
  })
  Object.assign(walker.viewer, { getCamera: () => walker.camera })
  const tool = new VRTool(walker.viewer)
  started.push(tool)
  tool.activate()
  await permission()
  walker.frame(tool)
  // The frame between key down and key up lasts one second, so the way moved equals the speed.
  const hold = (...keys: number[]) => {
    for (const code of keys) tool.handleKeyDown(key, code)
    walker.frame(tool, 1)
    for (const code of keys) tool.handleKeyUp(key, code)
  }
  const eye = () => walker.navigation.getEyeVector().normalize()
  return { ...walker, tool, hold, eye }
}

/** A phone that looks to a place between the compass and the sky, in degrees. */
function holdPhone(alpha: number, beta = 90): void {
  dispatchEvent(new DeviceOrientationEvent('deviceorientation', { alpha, beta, gamma: 0 }))
}

const refuseCamera = () =>
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new DOMException('Refused'))

test('keys move along the view, at their speed', async () => {
  // To the right of a view along x, which depends on the axis that is up.
  const side = { y: new Vector3(0, 0, 1), z: new Vector3(0, -1, 0) }
  for (const name of ['y', 'z'] as const) {
    // Ahead is 16 units a second times the scale of 2, so 32. Shift makes it four times as much,
    // 128. Up and down have a speed of their own, 15 * 2 = 30, and add to a step ahead.
    const cases: [keys: number[], way: Vector3][] = [
      [[KeyCode.w], new Vector3(32, 0, 0)],
      [[KeyCode.DOWN], new Vector3(-32, 0, 0)],
      [[KeyCode.d, KeyCode.SHIFT], side[name].clone().multiplyScalar(128)],
      [[KeyCode.e], UPS[name].clone().multiplyScalar(30)],
      [[KeyCode.q, KeyCode.w], UPS[name].clone().multiplyScalar(-30).setX(32)],
    ]
    for (const [keys, way] of cases) {
      const { hold, moved } = await start(UPS[name])
      hold(...keys)
      expect(moved().distanceTo(way), `${name} up, keys ${keys}`).toBeLessThan(1e-6)
    }
  }
  const { tool, hold, moved } = await start()
  // Each press makes the speed 1.1 times as high, so ten of them give 1.1 ** 10.
  for (let i = 0; i < 10; i++) hold(KeyCode.EQUALS)
  hold(KeyCode.w)
  expect(moved().x).toBeCloseTo(32 * 1.1 ** 10)
  // Zero restores the first speed, so the step back is 32 again and not as long as the step ahead.
  tool.adjustSpeed(0)
  hold(KeyCode.s)
  expect(moved().x).toBeCloseTo(32 * 1.1 ** 10 - 32)
})

test('the view follows the phone with a level horizon, and rests with it', async () => {
  refuseCamera()
  for (const name of ['y', 'z'] as const) {
    const { camera, eye, frame, navigation, tool } = await start(UPS[name])
    // An up vector that leans, to show that the tool sets the horizon level itself.
    navigation.setCameraUpVector(new Vector3(0, 1, 1))
    holdPhone(0)
    frame(tool)
    expect(eye().x).toBeCloseTo(1)
    // North lies along y, or with y up along -z.
    const north = name === 'z' ? new Vector3(0, 1, 0) : new Vector3(0, 0, -1)
    // The same place on the compass as 0, which left the view as it was; 360 does turn it north.
    holdPhone(360)
    frame(tool)
    expect(eye().distanceTo(north)).toBeLessThan(1e-6)
    expect(camera.up.toArray()).toEqual(UPS[name].toArray())
    holdPhone(90)
    frame(tool)
    expect(eye().x).toBeCloseTo(-1)
    expect(navigation.getEyeVector().length()).toBeCloseTo(200)
    // The turn is measured from the view last shown, at 90 degrees: 0.05 is too little to redraw,
    // 0.15 is enough.
    holdPhone(90.05)
    expect(tool.update()).toBe(false)
    holdPhone(90.15)
    expect(tool.update()).toBe(true)
  }
})

test('without a camera a look at the floor starts the walk, which waits until the user looks up', async () => {
  refuseCamera()
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  const { frame, moved, tool } = await start()
  const look = (beta: number, seconds: number) => {
    holdPhone(270, beta)
    // A frame without time takes in the new pose first, so the way is measured from there on.
    frame(tool, 0)
    const before = moved()
    frame(tool, seconds)
    return moved().sub(before)
  }
  // As it is laid into the headset.
  holdPhone(270, 0)
  await vi.waitFor(() => expect(log).toHaveBeenCalledWith('VideoHelper : Failed to start.'))
  look(0, 1)
  // The phone faced the floor from the start, so that was no sign and nothing moves.
  expect(look(90, 1).length()).toBe(0)
  // The limit lies at 30 degrees: 30.1 starts nothing, while 29.9 does but holds the walk back
  // until the phone is raised. It then goes 1.75 * 2 = 3.5 units in a second.
  expect(look(30.1, 1).length()).toBe(0)
  expect(look(90, 1).length()).toBe(0)
  expect(look(29.9, 1).length()).toBe(0)
  expect(look(90, 1).x).toBeCloseTo(3.5)
  // The same again stops it.
  look(10, 0.1)
  expect(look(90, 1).length()).toBe(0)
  // It gets faster after 1.5 seconds, and then each second.
  look(10, 0.1)
  // The looks add up to 0.1 + 0.9 + 0.6 = 1.6 seconds, just past the first limit, so the speed has
  // risen once, from 1.75 to 17.75.
  look(10, 0.9)
  look(10, 0.6)
  expect(look(90, 1).x).toBeCloseTo(2 * 17.75)
  tool.adjustSpeed(1)
  // This look ends the walk and with it the raised speed: the key moves at 16 * 2 = 32 again.
  look(10, 0.1)
  tool.handleKeyDown(key, KeyCode.w)
  expect(look(90, 1).x).toBeCloseTo(32)
})

test('one finger leaves, two start the walk, and both only once the phone has told how it is held', async () => {
  refuseCamera()
  const { frame, moved, tool, viewer } = await start()
  const tap = (fingers: number) =>
    tool.handleSingleTap({ pointers: Array(fingers).fill({}) } as unknown as ToolGestureEvent)
  // The phone has sent no pose yet, so both taps are left to others.
  expect([tap(1), tap(2)]).toEqual([false, false])
  holdPhone(270)
  frame(tool)
  expect(tap(2)).toBe(true)
  frame(tool, 1)
  expect(moved().x).toBeCloseTo(3.5)
  expect(tap(1)).toBe(true)
  await vi.waitFor(() => expect(viewer.setActiveNavigationTool).toHaveBeenCalledWith())
})

test('where there is no full screen, a tap leaves at any time', async () => {
  const { tool, viewer } = await start()
  // Taken away after activation, since the tool looks for full screen at the tap itself.
  withoutFullscreen()
  expect(tool.handleSingleTap({ pointers: [{}] } as unknown as ToolGestureEvent)).toBe(true)
  await vi.waitFor(() => expect(viewer.setActiveNavigationTool).toHaveBeenCalledWith())
})

test('a covered camera starts the walk and makes it faster, but not before there was light', async () => {
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  const stream = canvas.captureStream()
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(stream)
  // Only watches: the real pictures still come through, and the test can read what the tool has
  // read.
  const pictures = vi.spyOn(CanvasRenderingContext2D.prototype, 'getImageData')
  const { frame, moved, tool } = await start()
  /** Until the tool has seen it. */
  const show = async (grey: number) => {
    context.fillStyle = `rgb(${grey} ${grey} ${grey})`
    // A canvas stream sends a picture when something is drawn, so each try draws again. Video may
    // shift the grey a little, and 999 fails for as long as no picture was read.
    await vi.waitFor(() => {
      context.fillRect(0, 0, 300, 150)
      frame(tool, 0)
      const seen: ImageData | undefined = pictures.mock.results.at(-1)?.value
      expect(Math.abs((seen?.data[0] ?? 999) - grey)).toBeLessThan(4)
    })
  }
  const way = (seconds: number) => {
    const before = moved()
    frame(tool, seconds)
    return moved().sub(before).x
  }
  holdPhone(270)
  // Dark from the beginning, as when no light has been seen yet, so it is no sign.
  await show(4)
  expect(way(1)).toBe(0)
  await show(60)
  expect(way(1)).toBe(0)
  await show(4)
  // A covered camera doesn't hold the walk back as a look at the floor does: 0.2 seconds at 3.5
  // give 0.7. Kept covered, it speeds up to 35.5 a second, so 3.55 in a tenth.
  expect(way(0.2)).toBeCloseTo(0.7)
  way(0.1)
  expect(way(0.1)).toBeCloseTo(3.55)
  // Light alone changes nothing; the walk keeps its speed until the camera is covered again.
  await show(60)
  expect(way(0.1)).toBeCloseTo(3.55)
  await show(4)
  expect(way(1)).toBe(0)
  tool.deactivate()
  expect(stream.getTracks().map(({ readyState }) => readyState)).toEqual(['ended'])
})

test('the click itself asks for the sensors, then for full screen; the phone stays awake until the end', async () => {
  const asked: string[] = []
  const requestPermission = async () => asked.push('sensors')
  Object.assign(DeviceOrientationEvent, { requestPermission })
  vi.spyOn(Element.prototype, 'requestFullscreen').mockImplementation(async () => {
    asked.push('full screen')
    throw new TypeError('Refused')
  })
  const { tool } = await start()
  tool.deactivate()
  await nextTask()
  // Forgets what the activation in `start` has asked.
  asked.length = 0
  tool.activate()
  // Checked without waiting: both questions have to be put within the call, while the browser
  // still counts it as part of the click.
  expect(asked).toEqual(['sensors', 'full screen'])
  // Restoring the mocks doesn't undo an `Object.assign`.
  Reflect.deleteProperty(DeviceOrientationEvent, 'requestPermission')

  refuseCamera()
  const release = vi.fn()
  const lock = vi.spyOn(navigator.wakeLock, 'request').mockResolvedValue({ release } as never)
  await nextTask()
  holdPhone(90)
  // Browsers drop a wake lock when the page is hidden, so it is asked for again; in the end both
  // locks must be released.
  document.dispatchEvent(new Event('visibilitychange'))
  expect(lock).toHaveBeenCalledTimes(2)
  tool.deactivate()
  await vi.waitFor(() => expect(release).toHaveBeenCalledTimes(2))
})

test('a headset turns the view, and its wearer moves it by leaning', async () => {
  const sensor = offerHeadset()
  for (const [name, north, above] of [
    ['y', new Vector3(0, 0, -1), new Vector3(0, 1, 0)],
    ['z', new Vector3(0, 1, 0), new Vector3(0, 0, 1)],
  ] as const) {
    // A place away from zero, to show that leaning counts from where the head was and not from the
    // origin.
    sensor.position.set(1, 2, 3)
    sensor.orientation.identity()
    const { eye, frame, moved, navigation, tool } = await start(UPS[name])
    frame(tool)
    expect(eye().distanceTo(north)).toBeLessThan(1e-6)
    // A headset sets the target 10 units ahead, whatever the distance was before.
    expect(navigation.getEyeVector().length()).toBeCloseTo(10)
    sensor.orientation.setFromAxisAngle(UPS.y, -Math.PI / 2)
    frame(tool)
    expect(eye().x).toBeCloseTo(1)
    // Leaning moves the view only after the space key has switched it on.
    tool.handleKeyDown(key, KeyCode.SPACE)
    tool.handleKeyUp(key, KeyCode.SPACE)
    // Rising by 0.15 is still too little to move. At 0.2262 in all the push is 1, which gives 16 *
    // 2 = 32 units upwards in a second.
    sensor.position.y += 0.15
    frame(tool, 1)
    expect(moved().length()).toBeLessThan(1e-6)
    sensor.position.y += 0.0762
    frame(tool, 1)
    expect(moved().distanceTo(above.clone().multiplyScalar(32))).toBeLessThan(1e-6)
    expect(tool.handleSingleTap({ pointers: [{}] } as unknown as ToolGestureEvent)).toBe(false)
  }
})
