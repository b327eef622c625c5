/*
 * Plays written finger movements on a viewer in the page and checks which gesture events reach its
 * tools. A recorder, registered and activated before the viewer runs, gathers the events; each
 * test awaits its steps and then compares the gathered types with those it expects. The table
 * covers the kinds of gesture, and the tests after it cover lifted fingers, late events, late
 * frames and switched-off gestures.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BoxViewer } from '../../test/boxes/BoxViewer'
import { touch } from '../../test/hands'
import type { GestureHandler } from './GestureHandler'
import { type ToolGestureEvent, ToolInterface } from './ToolInterface'

/** Until a tap can't become a double tap any more. */
const TAP_SETTLED = 'wait 350'
/** As real fingers do it: one after the other. */
const TWO_FINGER_TAP = '100,300 | 100,300 200,300 | - 200,300 | up'

/** Sees all gestures first and takes none. */
class Recorder extends ToolInterface {
  override names = ['recorder']
  events: ToolGestureEvent[] = []
  override handleSingleTap = (event: ToolGestureEvent) => this.note(event)
  override handleDoubleTap = (event: ToolGestureEvent) => this.note(event)
  override handleGesture = (event: ToolGestureEvent) => this.note(event)
  handlePressHold = (event: ToolGestureEvent) => this.note(event)

  /**
   * All four handlers write to one list, so its order is that in which taps, presses and gestures
   * arrived.
   */
  private note(event: ToolGestureEvent): boolean {
    this.events.push(event)
    return false
  }
}

let viewer: BoxViewer
let recorder: Recorder

// Only these two timers are faked. Animation frames and performance.now stay real, and tests below
// wait for the one and spin on the other.
beforeEach(() => {
  // A busy machine hands touches on too late for a double tap, and too late to be no press.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  document.body.style.cssText = 'margin:0;height:100vh'
  viewer = new BoxViewer(document.body, { draws: false })
  recorder = new Recorder()
  viewer.controller.registerTool(recorder)
  viewer.controller.activateTool('recorder')
  viewer.run()
})

// A test that fails midway may leave fingers down. They lift while the viewer still exists and the
// timers are still fake.
afterEach(async () => {
  await touch('up')
  viewer.dispose()
  vi.useRealTimers()
})

// The rows hold limits from both sides: a finger that rolls 5 pixels or stays 400 ms still taps,
// but 550 ms make a press; a second tap 10 pixels away makes a double tap, one 100 pixels away
// another single tap. A change in the number of fingers ends the running gesture before the next
// starts.
test.each([
  ['a tap of a finger that rolls', `100,300 | 103,304 | up | ${TAP_SETTLED}`, 'singletap'],
  ['a tap of a finger that takes its time', `100,300 | wait 400 | up | ${TAP_SETTLED}`, 'singletap'],
  ['two quick taps at two places', `100,300 | up | 200,300 | up | ${TAP_SETTLED}`, 'singletap singletap'],
  [
    'a tap, and a drag from there',
    '100,300 | up | 100,300 | > 200,300 | up',
    'singletap dragstart ... dragend',
  ],
  ['a double tap', `100,300 | up | 110,300 | up | ${TAP_SETTLED}`, 'doubletap'],
  ['a two-finger tap', `${TWO_FINGER_TAP} | ${TAP_SETTLED}`, 'singletap2'],
  [
    'a two-finger double tap',
    `${TWO_FINGER_TAP} | ${TWO_FINGER_TAP} | ${TAP_SETTLED}`,
    'singletap2 doubletap2',
  ],
  ['press and drag', '100,300 | wait 550 | > 160,300 | up', 'press dragstart ... pressup dragend'],
  ['a press that the phone takes over', '100,300 | wait 550 | cancel', 'press pressup'],
  [
    'a level pan whose fingers tremble',
    '100,300 200,300 | 112,301 212,299 | 124,299 224,301 | 136,301 236,299 | 148,299 248,301 | up',
    'panstart ... panend',
  ],
  ['a pinch about a still middle', '100,300 200,300 | > 50,300 250,300 | up', 'pinchstart ... pinchend'],
  [
    'a drag that becomes a pinch',
    '100,300 | > 150,300 | 150,300 250,300 | > 100,300 300,300 | up',
    'dragstart ... dragend pinchstart ... pinchend',
  ],
  [
    'a pan with a third finger, then with one less',
    '100,300 200,300 | > 100,400 200,400 | 100,400 200,400 150,500 | 100,400 200,400 | > 100,300 200,300 | up',
    'panstart ... panend panstart ... panend',
  ],
  ['a drag that the phone takes over', '100,300 | > 200,300 | cancel', 'dragstart ... dragend'],
  ['a pan that the phone takes over', '100,300 200,300 | > 100,400 200,400 | cancel', 'panstart ... panend'],
])('%s', async (_name, steps, expected) => {
  await touch(steps)
  const { events } = recorder
  // How many moves arrive doesn't matter: "dragstart dragmove dragmove dragend" becomes "dragstart
  // ... ... dragend", and then "dragstart ... dragend".
  const types = events.map(({ type }) => (type.endsWith('move') ? '...' : type)).join(' ')
  expect(types.replaceAll(/\.\.\.( \.\.\.)+/g, '...')).toBe(expected)
  // In degrees. The trembling fingers differ by 2 pixels in height over 100 in width, which tilts
  // them by about 1.1 either way and must not start a rotation.
  for (const { rotation } of events) expect(Math.abs(rotation)).toBeLessThan(3)
  for (const { type, deltaX, deltaY } of events) {
    if (type.endsWith('start')) expect([deltaX, deltaY]).toEqual([0, 0])
  }

  // No gesture, not even a cancelled one, may leave a tool locked or the wheel refused. The frame
  // comes first, so that an update has run before this is asked.
  viewer.frame(0)
  expect(viewer.controller.getIsLocked()).toBe(false)
  expect(viewer.controller.enableMouseButtons(true)).toBe(true)
  expect(viewer.orbitTool.handleWheelInput(3)).toBe(true)
})

test.each([
  ['first', '- 200,350'],
  ['second', '200,250 -'],
])('a turn of two fingers stays where it is when the %s lifts before the other', async (_, lifted) => {
  // The line between the fingers first tilts by 18 pixels over 98, about 10 degrees, and then
  // stands upright at 90. The finger that remains gives no angle of its own, so the end must
  // repeat the 90.
  await touch(`150,300 250,300 | 151,291 249,309 | > 200,250 200,350 | ${lifted} | up`)
  const turns = recorder.events.map(({ type, rotation }) => `${type} ${Math.round(rotation)}`)
  expect([turns[0], ...turns.slice(-2)]).toEqual(['rotatestart 10', 'rotatemove 90', 'rotateend 90'])
})

test('a tap counts by the time of the finger, however late the page hears of it', async () => {
  await touch('100,300')
  vi.advanceTimersByTime(600)
  await new Promise(requestAnimationFrame)
  // It was up before, and already looks like a press.
  vi.spyOn(Date, 'now').mockReturnValue(0)
  // The press has already gone out, yet a lift dated this early still makes a tap, after the
  // pressup that closes the press.
  await touch(`up | ${TAP_SETTLED}`)
  vi.mocked(Date.now).mockRestore()
  expect(recorder.events.map(({ type }) => type)).toEqual(['press', 'pressup', 'singletap'])
  recorder.events.length = 0
  await touch('100,300')
  const lifted = touch('up')
  // Keeps the page busy for 400 ms of real time once the lift is under way. With a faked
  // performance.now this loop would never end.
  const until = performance.now() + 400
  while (performance.now() < until);
  await lifted
  await touch(TAP_SETTLED)
  expect(recorder.events.map(({ type }) => type)).toEqual(['singletap'])
})

test('a finger that moves while a picture takes long presses nothing', async () => {
  const late: FrameRequestCallback[] = []
  // Holds frames back instead of running them; push returns the new length, which serves as the
  // number that a frame request must return.
  const frames = vi.spyOn(window, 'requestAnimationFrame').mockImplementation((run) => late.push(run))
  await touch('100,300')
  vi.advanceTimersByTime(600)
  // The time for a press is over, but no frame has run when the finger moves 60 pixels. The frames
  // held back run only after that and must not send a press any more.
  await touch('160,300')
  frames.mockRestore()
  for (const run of late) run(0)
  await touch('220,300 | up')
  const types = recorder.events.map(({ type }) => type)
  expect(types.filter((type) => type !== 'dragmove')).toEqual(['dragstart', 'dragend'])
})

test('without two-finger gestures the page keeps them, and one finger still orbits', async () => {
  const handler = viewer.controller.getTool('gestures') as GestureHandler
  await touch('100,300 200,300 | > 100,400 200,400')
  // Comes in the middle of a pan, which still gets its panend. The same fingers then spread
  // without starting a pinch.
  handler.disableTwoFingerSwipe()
  await touch('> 50,300 250,300 | up | 100,300 | > 200,300 | up')
  const types = recorder.events.map(({ type }) => type).filter((type) => !type.endsWith('move'))
  expect(types).toEqual(['panstart', 'panend', 'dragstart', 'dragend'])
})
