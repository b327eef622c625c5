/*
 * Checks the choice of a mode as tables. Each case changes a few fields of an idle situation, and
 * the modes that come back are joined by spaces and compared with one expected line.
 */
import { expect, test } from 'vitest'
import { Trigger } from '../Interaction'
import { type Situation, triggeredMode } from './modes'

/**
 * The first mode differs from the activated one, so "freeorbit" tells which was used: the middle
 * button gives it in the columns s, sc, sa and sca.
 */
const IDLE: Situation = {
  activated: 'orbit',
  first: 'freeorbit',
  trigger: Trigger.NONE,
  touch: null,
  shift: false,
  control: false,
  alt: false,
  dollying: false,
  is2D: false,
}
/** Held keys by their first letters, in the order of the columns below. */
const HELD = ['', 's', 'c', 'a', 'sc', 'sa', 'ca', 'sca']

function modeFor(keys: string, changes: Partial<Situation>): string {
  const held = { shift: keys.includes('s'), control: keys.includes('c'), alt: keys.includes('a') }
  return triggeredMode({ ...IDLE, ...held, ...changes })
}

test.each([
  ['left', Trigger.LEFT, 'orbit pan orbit orbit orbit orbit orbit orbit'],
  ['middle', Trigger.MIDDLE, 'pan freeorbit pan pan freeorbit freeorbit pan freeorbit'],
  ['right', Trigger.RIGHT, 'pan dolly orbit dolly pan orbit pan pan'],
])('%s button with every combination of modifiers', (_name, trigger, expected) => {
  expect(HELD.map((keys) => modeFor(keys, { trigger })).join(' ')).toBe(expected)
})

test.each([
  ['orbit', 'orbit dollypan dollypan'],
  ['freeorbit', 'freeorbit dollypan dollypan'],
  ['pan', 'pan pan dollypan'],
  ['dolly', 'dolly dolly dollypan'],
] as const)('fingers while "%s" is active', (activated, expected) => {
  // Two fingers that pan keep to an active pan or dolly, while a pinch gives "dollypan" under all
  // four.
  const touches = [
    { touch: 'drag', trigger: Trigger.LEFT },
    { touch: 'pan', trigger: Trigger.TOUCH },
    { touch: 'pinch', trigger: Trigger.TOUCH },
  ] as const
  expect(touches.map((touch) => modeFor('', { activated, ...touch })).join(' ')).toBe(expected)
})

test('a drawing is panned where a model would be turned', () => {
  expect(modeFor('', { is2D: true, trigger: Trigger.LEFT })).toBe('pan')
  // Only the two turning modes give way to pan, so dolly stays.
  expect(modeFor('', { is2D: true, trigger: Trigger.WHEEL, dollying: true })).toBe('dolly')
})
