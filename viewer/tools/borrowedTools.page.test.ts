/*
 * Checks the lens and world-up tools in a page, driven by the wheel and by simulated touches. The
 * wheel test chooses its tool directly and steps the frames itself, while the touch tests let the
 * viewer run and watch tools being borrowed and given back. Results are read from the camera as
 * focal length and as lean, and the navigation lock must be free again afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BoxViewer } from '../../test/boxes/BoxViewer'
import { touch } from '../../test/hands'
import { FovTool } from './FovTool'
import { HotGestureTool } from './HotGestureTool'
import { WorldUpTool } from './worldUp/WorldUpTool'

let viewer: BoxViewer

beforeEach(() => {
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  document.body.style.cssText = 'margin:0;height:100vh'
  viewer = new BoxViewer(document.body, { draws: false })
  const hot = new HotGestureTool(viewer)
  for (const tool of [hot, new FovTool(viewer), new WorldUpTool(viewer, viewer)]) {
    viewer.controller.registerTool(tool)
  }
  viewer.controller.activateTool('hottouch')
})

afterEach(() => {
  vi.useRealTimers()
  viewer.dispose()
})

const lens = () => viewer.navigation.getFocalLength()
/**
 * Degrees by which the up vector leans to the left: 0 for (0, 1), 90 for (-1, 0). Rounding hides
 * tiny drifts.
 */
const lean = () => {
  const up = viewer.navigation.getCameraUpVector()
  return Math.round((Math.atan2(-up.x, up.y) * 180) / Math.PI)
}

test.each([30, 60, 144])('the wheel adds whole millimetres at %i frames a second', (rate) => {
  // `WheelStops` reads `performance.now`, so advancing the fake clock decides when a notch is due.
  vi.useFakeTimers({ toFake: ['performance'] })
  viewer.setActiveNavigationTool('fov')
  const roll = (...units: number[]) => {
    const before = lens()
    // The zeros add a second of frames without input, well past the 100 ms after which a rest is
    // paid out.
    for (const delta of [...units, ...Array(rate).fill(0)]) {
      if (delta) viewer.controller.distributeEvent('handleWheelInput', delta)
      vi.advanceTimersByTime(1000 / rate)
      viewer.frame(0)
    }
    expect(viewer.controller.getIsLocked()).toBe(false)
    return lens() - before
  }
  // 3 units make one notch, 12 make four, and 0.4 is raised to a whole one.
  expect([roll(3), roll(-3), roll(12), roll(0.4)]).toEqual([1, -1, 4, 1])
  // A flick on a trackpad: many small steps.
  const flick = roll(...Array(rate / 2).fill(1))
  expect(flick % 1).toBe(0)
  expect(flick).toBeGreaterThanOrEqual(rate / 6)
  // At 60 frames a second the flick sends 30 units, or 10 notches; small rests are rounded up,
  // hence the margin.
  expect(flick).toBeLessThan(rate / 6 + 3)
})

/** Two fingers go round the point between them, clockwise, by 40 degrees. */
const TWIST = [0, 8, 16, 24, 32, 40]
  .map((degrees) => {
    // With y pointing down, a growing angle turns clockwise on the screen.
    const x = 80 * Math.cos((degrees * Math.PI) / 180)
    const y = 80 * Math.sin((degrees * Math.PI) / 180)
    return `${180 - x},${200 - y} ${180 + x},${200 + y}`
  })
  .join(' | ')

test.each([
  ['three fingers', '100,300 180,300 260,300 | > 160,300 240,300 320,300', { lens: 1, lean: 0 }],
  ['a twist', TWIST, { lens: 0, lean: 1 }],
])(
  '%s borrow a tool, which goes back when they lift or when the phone takes over',
  async (_, hands, changes) => {
    viewer.run()
    for (const end of ['up', 'cancel']) {
      const [lensBefore, leanBefore] = [lens(), lean()]
      await touch(`${hands} | wait 200 | ${end}`)
      // Giving back fails while no tool can change, so the return may come later than the lift.
      await vi.waitFor(() => expect(viewer.getActiveNavigationTool()).toBe('orbit'))
      // Reduced to 0 or 1: whether it changed counts, not how far or which way.
      expect(Math.sign(Math.abs(lens() - lensBefore))).toBe(changes.lens)
      expect(Math.sign(Math.abs(lean() - leanBefore))).toBe(changes.lean)
      expect(viewer.controller.getIsLocked()).toBe(false)
    }
  },
)

test('what the page has locked is not borrowed', async () => {
  viewer.run()
  viewer.navigation.setIsLocked(true)
  const chosen = vi.spyOn(viewer, 'setActiveNavigationTool')
  await touch(
    `100,300 180,300 260,300 | > 160,300 240,300 320,300 | wait 100 | up | ${TWIST} | wait 100 | up`,
  )
  // `borrowTool` calls this setter itself, so a locked view has to be noticed before borrowing is
  // tried.
  expect(chosen).not.toHaveBeenCalled()
})
