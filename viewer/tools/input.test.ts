/*
 * Checks with plain objects, cast where an event is needed, which buttons and key codes the tools
 * get. The steps of a button case share one `ButtonMapping` and run in order, because an answer
 * depends on what was held before.
 */
import { expect, test } from 'vitest'
import { KeyCode } from '../shared/keyCodes'
import { ButtonMapping } from './buttons'
import { isMacShortcut, keyCodeOf } from './keys'

/** An event's `button` and its mask, and the button that tools get for it. */
test.each([
  [
    'plain buttons',
    false,
    [
      [0, 1, 0],
      [0, 0, 0],
      [2, 2, 2],
      [2, 0, 2],
    ],
  ],
  [
    'a left press reported as a right one, up to its release',
    false,
    [
      [2, 1, 0],
      [2, 0, 0],
      [2, 2, 2],
    ],
  ],
  [
    'left-handed',
    true,
    [
      [0, 1, 2],
      [1, 4, 1],
      [2, 2, 0],
    ],
  ],
])('%s', (_name, leftHanded, steps) => {
  const mapping = new ButtonMapping()
  for (const [button, buttons, expected] of steps) {
    const event = { button, buttons } as MouseEvent
    expect(mapping.buttonOf(event, leftHanded)).toBe(expected)
    // The same event is asked about twice. For the release [2, 0] after [2, 1], working it out
    // anew would find nothing held before and give 2 instead of 0.
    expect(mapping.buttonOf(event, leftHanded)).toBe(expected)
  }
})

test('keys of all browsers arrive under one code', () => {
  const codes = [91, 93, 224, 61, 173, 109, 65].map((keyCode) =>
    keyCodeOf({ keyCode, metaKey: true, shiftKey: true }, false),
  )
  expect(codes).toEqual([17, 17, 17, 187, 189, 189, 65])
})

test('Command on a Mac', () => {
  const key = (keyCode: number, shiftKey = false) => ({ keyCode, metaKey: true, shiftKey })
  expect(keyCodeOf(key(KeyCode.LCOMMAND), true)).toBe(KeyCode.CONTROL)
  // Whichever of Command and Shift goes down second, the pair gives null.
  expect(keyCodeOf(key(KeyCode.LCOMMAND, true), true)).toBe(null)
  expect(keyCodeOf(key(KeyCode.SHIFT), true)).toBe(null)
  expect([isMacShortcut(key(KeyCode.f), true), isMacShortcut(key(KeyCode.LCOMMAND), true)]).toEqual([
    true,
    false,
  ])
})
