/*
 * Runs every notification in the table against four kinds of host page and compares what the
 * native side hears. Fake iOS and Android hosts write into one list, so a message sent to the
 * wrong host, or to both, shows up as a difference.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { MobileCallbacks } from './MobileCallbacks'

afterEach(() => vi.unstubAllGlobals())

/** Arguments, what iOS gets, and what is called on Android. */
const TABLE: [name: keyof MobileCallbacks, args: unknown[], ios: object | null, android: unknown[]][] = [
  ['animationReady', [], { command: 'animationReady' }, ['animationReady']],
  ['onSelectionChanged', [7], { command: 'selectionChanged', data: 7 }, ['onSelectionChanged', 7]],
  ['onLongTap', [1, 2], { command: 'onLongTap', data: [1, 2] }, ['onLongTap', 1, 2]],
  ['onSingleTap', [1, 2], { command: 'onSingleTap', data: [1, 2] }, ['onSingleTap', 1, 2]],
  ['onDoubleTap', [1, 2], { command: 'onDoubleTap', data: [1, 2] }, ['onDoubleTap', 1, 2]],
  ['setRTCSession', ['s'], { command: 'setRTCSession', data: { id: 's' } }, ['setRTCSessionID', 's']],
  [
    'putProperties',
    ['a', 'b'],
    { command: 'putProperties', data: { name: 'a', value: 'b' } },
    ['putProperties', 'a', 'b'],
  ],
  [
    'onPropertyRetrievedSuccess',
    [],
    { command: 'onPropertyRetrievedSuccess' },
    ['onPropertyRetrievedSuccess'],
  ],
  [
    'onPropertyRetrievedFailOrEmptyProperties',
    [],
    { command: 'onPropertyRetrievedFailOrEmptyProperties' },
    ['onPropertyRetrievedFailOrEmptyProperties'],
  ],
  ['resetAnimationStatus', [], { command: 'resetAnimationStatus' }, ['resetAnimationStatus']],
  ['setPauseUI', [], { command: 'setPauseUI' }, ['setToPaused']],
  ['updateAnimationTime', [3], { command: 'updateAnimationTime', data: 3 }, ['updateAnimationTime', 3]],
  ['setLoadingProgress', [4], { command: 'setLoadingProgress', data: 4 }, ['setLoadingProgress', 4]],
  ['objectTreeCreated', [], { command: 'objectTreeCreated' }, ['objectTreeCreated']],
  ['geometryLoaded', [], { command: 'geometryLoaded' }, ['geometryLoaded']],
  ['putSheets', ['A', 'g'], { command: 'putSheets', data: ['A', 'g'] }, ['putSheets', 'A', 'g']],
  ['hideLoadingView', [], null, ['hideLoadingView']],
]

test.each([
  ['no host', false, false],
  ['iOS', true, false],
  ['Android', false, true],
  ['both', true, true],
])('all notifications reach %s', (_, hasIos, hasAndroid) => {
  const heard: unknown[] = []
  // An app may register other handlers alone.
  const handler = { postMessage: (message: unknown) => heard.push(message) }
  // Without iOS, `webkit` still exists but has no `callbackHandler`, which must count as no iOS
  // host.
  vi.stubGlobal('webkit', { messageHandlers: hasIos ? { callbackHandler: handler } : { other: {} } })
  const host: Record<string, unknown> = {}
  for (const [, , , [method]] of TABLE) {
    // Such methods work on their own object only.
    host[method as string] = function (this: unknown, ...args: unknown[]) {
      if (this !== host) throw new TypeError('Java bridge method can’t be invoked on a non-injected object')
      heard.push([method, ...args])
    }
  }
  if (hasAndroid) vi.stubGlobal('JSINTERFACE', host)

  // Must come after the stubs, since the constructor reads both hosts from the globals.
  const callbacks = new MobileCallbacks()
  for (const [name, args, ios, android] of TABLE) {
    // Emptied in place, because the fake hosts hold on to this same array.
    heard.length = 0
    ;(callbacks[name] as (...args: unknown[]) => void)(...args)
    // iOS wins when both are there. `hideLoadingView` has null for iOS, so with both hosts it goes
    // to Android, and with iOS alone nothing is heard.
    const expected = hasIos && ios ? [ios] : hasAndroid ? [android] : []
    // Strict equality also tells a missing `data` from one that is undefined, so `animationReady`
    // must send the command alone.
    expect(heard, name).toStrictEqual(expected)
  }
})
