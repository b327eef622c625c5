/*
 * Plays sequences of keys, lost focus and frames into a fresh HotkeyManager and compares the
 * callbacks as one text. Every test starts with "pan" on Shift and "fov" on Control with Shift.
 * Callbacks note their sign, id and the held codes, and take their answer from a table that a test
 * may change between steps.
 */
import { beforeEach, expect, test } from 'vitest'
import { KeyCode } from '../shared/keyCodes'
import { HotkeyManager } from './HotkeyManager'
import { forgetViewer, useViewer } from './viewerInUse'

const { SHIFT, CONTROL, ALT } = KeyCode

let manager: HotkeyManager
let calls: string[]
/** Answers of the callbacks by their call; all others answer true. */
let answers: Record<string, boolean>

beforeEach(() => {
  manager = new HotkeyManager()
  calls = []
  answers = {}
  push('pan', [SHIFT])
  push('fov', [CONTROL, SHIFT])
})

/**
 * Here a failed callback is retried unless a test says otherwise, while the manager itself doesn't
 * retry by default. The answer is looked up at each call, so changing the table affects hotkeys
 * already pushed.
 */
function push(id: string, keycodes: number[], tryUntilSuccess = true): boolean {
  const call = (name: string) => (keys: number[]) => {
    calls.push(`${name}(${keys})`)
    return answers[name] ?? true
  }
  return manager.pushHotkeys(id, [{ keycodes, onPress: call(`+${id}`), onRelease: call(`-${id}`) }], {
    tryUntilSuccess,
  })
}

/** "+" and "-" before a key code, "blur", or "frame". */
function play(...steps: (string | number)[]): string {
  // A negative number lifts the key: -16 becomes a key-up of 16.
  for (const step of steps) {
    if (step === 'blur') manager.handleBlur()
    else if (step === 'frame') manager.update()
    else if (Number(step) > 0) manager.handleKeyDown(null, Number(step))
    else manager.handleKeyUp(null, -Number(step))
  }
  // Gives everything noted since the list was last emptied, not just the calls of these steps.
  return calls.join(' ')
}

test.each([
  [
    'a combination replaces the one it grew from',
    [SHIFT, CONTROL, -CONTROL],
    '+pan(16) -pan(16) +fov(16,17) -fov(16,17) +pan(16)',
  ],
  ['a key that repeats', [SHIFT, SHIFT, SHIFT], '+pan(16)'],
  ['a key-up whose key-down another tool took', [SHIFT, -187], '+pan(16)'],
  [
    'lost focus lifts the highest key first',
    [SHIFT, CONTROL, 'blur'],
    '+pan(16) -pan(16) +fov(16,17) -fov(16,17) +pan(16) -pan(16)',
  ],
])('%s', (_name, steps, expected) => {
  expect(play(...steps)).toBe(expected)
})

test('what fails is tried in every frame, for as long as the keys mean the same', () => {
  answers = { '+pan': false, '-pan': false }
  expect(play(SHIFT, 'frame', 'frame')).toBe('+pan(16) +pan(16) +pan(16)')
  calls = []
  expect(play(-SHIFT, 'frame')).toBe('-pan(16) -pan(16)')
  calls = []
  answers = {}
  // Pressing Shift again drops the release that was still waiting for it, so no "-pan" comes. The
  // press succeeds at once and the frames stay silent.
  expect(play(SHIFT, 'frame', 'frame')).toBe('+pan(16)')
})

test('the latest set comes first, and the next one only when it does not do its work', () => {
  push('other', [SHIFT], false)
  expect(play(SHIFT, -SHIFT)).toBe('+other(16) -other(16)')
  calls = []
  answers = { '+other': false }
  // "other" fails but was pushed without retrying, and "pan" did its work, so the frame adds
  // nothing.
  expect(play(SHIFT, 'frame')).toBe('+other(16) +pan(16)')
})

test('an id belongs to one set, until that is popped', () => {
  expect(push('pan', [ALT])).toBe(false)
  expect(play(ALT, -ALT)).toBe('')
  expect(manager.popHotkeys('pan')).toBe(true)
  expect(manager.popHotkeys('pan')).toBe(false)
  expect(push('pan', [ALT])).toBe(true)
  expect(play(ALT)).toBe('+pan(18)')
})

test('popped hotkeys are never called again, even from a running pass', () => {
  answers = { '+pan': false, '+later': false }
  push('later', [SHIFT])
  play(SHIFT)
  manager.popHotkeys('pan')
  manager.popHotkeys('later')
  calls = []
  expect(play('frame')).toBe('')

  manager.handleBlur()
  push('victim', [ALT])
  // The latest set runs first. It removes "victim" and answers false, so the pass goes on to an
  // entry that is no longer on the stack and must skip it.
  manager.pushHotkeys('killer', [{ keycodes: [ALT], onPress: () => !manager.popHotkeys('victim') }])
  expect(play(ALT)).toBe('')
})

test('a closed viewer leaves no key held', () => {
  answers = { '+pan': false }
  play(SHIFT)
  manager.deregister()
  calls = []
  // Were Shift still held, Control would complete the combination of "fov"; were the failed press
  // still waiting, the frame would repeat it.
  expect(play('frame', CONTROL)).toBe('')
})

test('each viewer has its own set, and only the one in use hears of its keys', () => {
  const [left, right] = [{}, {}]
  const pushFor = (viewer: object, name: string) =>
    manager.pushHotkeys('fit', [{ keycodes: [KeyCode.f], onPress: () => Boolean(calls.push(name)) }], {
      viewer,
    })
  expect([pushFor(left, 'left'), pushFor(right, 'right'), pushFor(right, 'again')]).toEqual([
    true,
    true,
    false,
  ])
  for (const viewer of [left, right]) {
    // The key is never lifted in this loop. The blur on changing viewers releases it, otherwise
    // the second press would pass for a repeat.
    useViewer(viewer, () => manager.handleBlur())
    play(KeyCode.f)
  }
  manager.popHotkeys('fit', right)
  forgetViewer(right)
  // The first two names come from the loop above. Popping with a viewer removed the set of that
  // viewer alone, so the left one still answers.
  expect(play(-KeyCode.f, KeyCode.f)).toBe('left right left')
})
