/*
 * Measures the controls on viewers that draw nothing: time and memory of orbit frames, ray casts
 * for each kind of input, and what is left after `dispose`. Made-up events go through `send`
 * straight to the tool controller, and `frame` is called by hand, so that neither browser input
 * nor the screen's rhythm enters the numbers. The results go to `figure` as ratios or counts.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import type { InputOperation, ToolGestureEvent } from '../../viewer/tools/ToolInterface'
import { fastest, figure } from '../figure'
import { BoxViewer } from './BoxViewer'

/**
 * Milliseconds that a frame may take at 30 frames a second, about 33.3.
 */
const FRAME_BUDGET = 1000 / 30
const FRAMES = 10_000

/**
 * Neither is standard: `memory` is found in Chromium, and `gc` only where the browser was started
 * with it exposed.
 */
const page = globalThis as unknown as { gc(): void; performance: { memory: { usedJSHeapSize: number } } }

beforeEach(() => {
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5)
  document.body.style.cssText = 'margin:0;height:100vh'
})

const place = { canvasX: 0, canvasY: 0, normalizedX: 0, normalizedY: 0 }

/** The pointer or the middle of two fingers, at a share of the canvas's width. */
function event(type: string, x: number): ToolGestureEvent {
  // A share of 0.25 becomes -0.5 in normalized coordinates. The two pointers are 100 pixels apart
  // at 0 and 110 at 0.5, so two fingers also spread while they move.
  return {
    ...place,
    type,
    target: document.body,
    canvasX: x * innerWidth,
    canvasY: 200,
    normalizedX: x * 2 - 1,
    center: { x: x * innerWidth, y: 200 },
    start: { x: x * innerWidth, y: 200 },
    pointers: [
      { clientX: x * innerWidth - 50, clientY: 200 },
      { clientX: x * innerWidth + 50 + 20 * x, clientY: 200 },
    ],
    pointerType: 'touch',
    deltaX: 0,
    deltaY: 0,
    scale: 1,
    rotation: 0,
    preventDefault() {},
  }
}

function send(viewer: BoxViewer, operation: InputOperation, ...given: unknown[]): void {
  // The cast gives up the check that the arguments fit the operation, so callers have to see to
  // it.
  viewer.controller.distributeEvent(operation, ...(given as never))
}

/** One event and one frame each. */
function orbit(viewer: BoxViewer, frames: number): void {
  send(viewer, 'handleGesture', event('dragstart', 0.5))
  for (let i = 0; i < frames; i++) {
    // Runs from 0 to 0.99 of the width and then starts again, so that any number of frames stays
    // on the canvas.
    send(viewer, 'handleGesture', event('dragmove', (i % 100) / 100))
    viewer.frame(i)
  }
  send(viewer, 'handleGesture', event('dragend', 0.5))
  // Lets the tools take in the end of the drag before the next one begins.
  viewer.frame(0)
}

function idle(viewer: BoxViewer, frames: number): void {
  for (let i = 0; i < frames; i++) viewer.frame(i)
}

/** Bytes that a hundred frames leave behind. A collection between them is seen by the memory shrinking. */
function garbage(act: (viewer: BoxViewer, frames: number) => void, viewer: BoxViewer): number {
  const growth: number[] = []
  for (let done = 0; done < FRAMES; done += 100) {
    const before = page.performance.memory.usedJSHeapSize
    act(viewer, 100)
    growth.push(page.performance.memory.usedJSHeapSize - before)
  }
  // The median, here the value at index 50 of 100. Collections give negative growth, which sorts
  // to the front and hardly shifts the middle while they are few.
  return growth.sort((a, b) => a - b)[growth.length >> 1] as number
}

test('one-finger orbit', () => {
  const viewer = new BoxViewer(document.body, { draws: false })
  // A warm-up, so that the first runs, which are slower, aren't timed.
  orbit(viewer, 2000)
  const time = fastest(() => orbit(viewer, 1000)) / 1000
  figure('a frame of a one-finger orbit ÷ the frame budget', time / FRAME_BUDGET, 0.01)
  idle(viewer, 2000)
  const [moving, still] = [garbage(orbit, viewer), garbage(idle, viewer)]
  figure('memory used by orbit frames ÷ by idle frames', moving / still)
  viewer.dispose()
})

test('what the engine is asked', () => {
  const viewer = new BoxViewer(document.body, { draws: false })
  const { asked } = viewer
  // The counter is never reset, so each act is measured by its difference.
  const rays = (act: () => void) => {
    const before = asked.rays
    act()
    return asked.rays - before
  }
  const gesture = (name: string) => () => {
    send(viewer, 'handleGesture', event(`${name}start`, 0.3))
    for (let i = 0; i < 50; i++) {
      send(viewer, 'handleGesture', event(`${name}move`, 0.3 + i / 200))
      viewer.frame(i)
    }
    send(viewer, 'handleGesture', event(`${name}end`, 0.6))
    viewer.frame(0)
  }
  const hover = () => {
    for (let i = 0; i < 500; i++) {
      send(viewer, 'handleMouseMove', event('', i / 500))
      // Moves outnumber frames ten to one: 500 moves give 50 frames, the number by which the
      // highlights are divided below.
      if (i % 10 === 0) viewer.frame(i)
    }
  }
  const wheel = () => {
    for (let i = 0; i < 20; i++) {
      send(viewer, 'handleWheelInput', 1)
      viewer.frame(i)
    }
    // Ray casts that come after the last turn of the wheel are counted too.
    idle(viewer, 30)
  }
  figure('ray casts of a two-finger pan', rays(gesture('pan')), 1)
  figure('ray casts of a pinch', rays(gesture('pinch')), 1)
  figure(
    'ray casts of an orbit, the wheel and pointer moves',
    rays(gesture('drag')) + rays(wheel) + rays(hover),
    0,
  )
  figure('highlights asked for ÷ frames with pointer moves', asked.rollovers / 50, 1)
  viewer.dispose()
})

test('what ten released sets of controls leave over', async () => {
  const listeners = async () => {
    // Listeners of unreachable objects count until they are collected.
    page.gc()
    const { metrics } = await cdp().send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'JSEventListeners')?.value ?? Number.NaN
  }
  await cdp().send('Performance.enable', {})
  // Set before the viewers are built, so that their timers are known to `getTimerCount`. Nothing
  // moves this clock on, so whatever `dispose` doesn't cancel stays pending.
  vi.useFakeTimers()
  const before = await listeners()
  for (let i = 0; i < 10; i++) {
    const viewer = new BoxViewer(document.body, { draws: false })
    viewer.run()
    // Gives `dispose` a view change to break off.
    viewer.navigation.setRequestFitToView(true)
    orbit(viewer, 3)
    viewer.dispose()
  }
  const after = await listeners()
  figure('timers and frame callbacks left over', vi.getTimerCount(), 0)
  figure('listeners left over', after - before, 0)
  vi.useRealTimers()
  expect(document.body.children.length).toBe(0)
})
