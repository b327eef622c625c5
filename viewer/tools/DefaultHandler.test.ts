/*
 * Runs DefaultHandler against recording objects in place of the engine, the navigation and the
 * utilities. Each test picks one of the three hits, sends clicks, taps or presses, and compares
 * the returned flag and the recorded calls with what it expects. All recorders of one handler
 * write into the same list, so the order across engine, navigation and utilities is tested too.
 * The hit test itself leaves no entry.
 */
import { expect, test } from 'vitest'
import { Vector3 } from '../foundation/three'
import { DefaultHandler } from './DefaultHandler'
import type { Hit } from './host'
import type { ToolGestureEvent, ToolMouseEvent } from './ToolInterface'

const POINT = new Vector3(1, 2, 3)
const HITS: Record<string, Hit | null> = {
  object: { dbId: 7, intersectPoint: POINT },
  /** The cap of a cut belongs to no object. */
  cap: { intersectPoint: POINT },
  nothing: null,
}

/** A handler over something that was hit. What it asks for is written down in `calls`. */
function handlerOver(hit: string) {
  const calls: string[] = []
  const note =
    (name: string, answer?: unknown) =>
    (...given: unknown[]) => {
      // Numbers, booleans and arrays are kept; points, events, null and undefined drop out. So
      // setSelection([7]) becomes "setSelection 7", an empty array leaves "setSelection " with a
      // space at its end, and triggerSelectionChanged(null) leaves the bare name.
      const told = given.filter(
        (value) => ['number', 'boolean'].includes(typeof value) || Array.isArray(value),
      )
      calls.push([name, ...told].join(' '))
      return answer
    }
  // Makes an object with one recording method for each name in the text, all giving the same
  // answer.
  const noting = (names: string, answer?: unknown) =>
    Object.fromEntries(names.split(' ').map((name) => [name, note(name, answer)]))
  const engine = {
    selector: noting('setSelection toggleSelection'),
    // Ignores the position, so events here need no normalized coordinates.
    hitTestViewport: () => HITS[hit],
    api: noting(
      'isolate showAll hide show toggleVisibility triggerSelectionChanged triggerSingleTapCallback triggerDoubleTapCallback triggerContextMenu',
      true,
    ),
  }
  const navigation = noting('fitBounds setPivotSetFlag setRequestHomeView')
  const utilities = noting('fitToView setPivotPoint pivotActive getBoundingBox')
  const handler = new DefaultHandler(engine as never, navigation as never, utilities as never)
  return { handler, calls }
}

/**
 * There is no entry for Ctrl with Shift, so that click is refused. The empty offObject list under
 * clickShift still counts as handled, and "unheard of" shows that an unknown action is passed over
 * without stopping the others.
 */
const CONFIG = {
  click: { onObject: ['selectOnly'], offObject: ['deselectAll'] },
  clickAlt: { onObject: ['setCOI'], offObject: ['setCOI'] },
  clickCtrl: { onObject: ['selectToggle'], offObject: ['deselectAll'] },
  clickShift: { onObject: ['hide', 'focus', 'unheard of'], offObject: [] },
}

test.each([
  ['', 'object', 'setSelection 7', true],
  ['', 'nothing', 'setSelection ', true],
  ['', 'cap', '', true],
  ['altKey', 'cap', 'setPivotPoint true true, pivotActive true true', true],
  ['altKey', 'nothing', '', true],
  ['metaKey', 'object', 'toggleSelection 7', true],
  ['shiftKey', 'object', 'hide 7, setSelection 7, fitToView', true],
  ['shiftKey', 'cap', 'fitToView', true],
  ['shiftKey', 'nothing', '', true],
  ['ctrlKey shiftKey', 'object', '', false],
])('a click with "%s" on %s: %s', (keys, hit, expected, handled) => {
  const { handler, calls } = handlerOver(hit)
  const event = Object.fromEntries(keys.split(' ').map((key) => [key, true])) as unknown as ToolMouseEvent
  // Without a configuration the click is refused and records nothing, so the list compared below
  // comes from the second click alone.
  expect(handler.handleSingleClick(event, 0)).toBe(false)
  handler.setClickBehavior(CONFIG)
  expect(handler.handleSingleClick(event, 0)).toBe(handled)
  expect(calls.join(', ')).toBe(expected)
})

test('buttons beside the left one', () => {
  const { handler, calls } = handlerOver('object')
  const click = (keys = {}) => keys as ToolMouseEvent
  expect(handler.handleSingleClick(click(), 2)).toBe(false)
  // Alt beside Shift makes the middle button refuse, hence no entry for this click in the list.
  expect(handler.handleSingleClick(click({ shiftKey: true, altKey: true }), 1)).toBe(false)
  expect(handler.handleSingleClick(click({ shiftKey: true }), 1)).toBe(true)
  expect(handler.handleDoubleClick(click(), 1)).toBe(true)
  // getBoundingBox stands before fitBounds because it is evaluated as its argument. Its answer
  // here is undefined, which the recorder drops, leaving "fitBounds false".
  expect(calls).toEqual([
    'setPivotPoint true true',
    'pivotActive true true',
    'getBoundingBox true',
    'fitBounds false',
    'setPivotSetFlag false',
  ])
})

test.each([
  ['Single', 1, 'object', 'setSelection 7, triggerSelectionChanged 7'],
  ['Single', 1, 'nothing', 'setSelection , triggerSelectionChanged'],
  ['Single', 1, 'cap', ''],
  ['Single', 2, 'object', 'setRequestHomeView true'],
  ['Double', 1, 'object', 'setSelection 7, triggerSelectionChanged 7, fitToView'],
  ['Double', 1, 'cap', 'fitToView'],
  ['Double', 2, 'object', 'setRequestHomeView true, fitToView'],
] as const)('a %s tap of %i on %s: %s', (kind, fingers, hit, expected) => {
  const { handler, calls } = handlerOver(hit)
  // Two fingers lie at 10 and 11; the event must end up with the 10 of the first.
  const pointers = Array.from({ length: fingers }, (_, i) => ({ clientX: 10 + i, clientY: 20 }))
  const event = { pointers } as unknown as ToolGestureEvent
  expect(handler[`handle${kind}Tap`](event)).toBe(true)
  expect(event).toMatchObject({ clientX: 10, clientY: 20 })
  const callbacks = kind === 'Double' ? ['triggerDoubleTapCallback'] : []
  // splice takes the tap callbacks off the front, so the next line compares just the work that
  // follows them. A double tap reports itself first and then runs the single tap as well.
  expect(calls.splice(0, callbacks.length + 1)).toEqual([...callbacks, 'triggerSingleTapCallback'])
  expect(calls.join(', ')).toBe(expected)
})

test('a held finger opens the context menu, and does no more when it lifts', () => {
  const { handler, calls } = handlerOver('object')
  const event = (type: string) =>
    ({ type, pointers: [{ clientX: 10, clientY: 20 }] }) as unknown as ToolGestureEvent
  // The true comes from triggerContextMenu, which the recorder lets answer true; the lifted finger
  // is refused before any call.
  expect([handler.handlePressHold(event('press')), handler.handlePressHold(event('pressup'))]).toEqual([
    true,
    false,
  ])
  expect(calls).toEqual(['triggerContextMenu'])
})
