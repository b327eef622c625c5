/*
 * Checks the dispatcher's promises to its listeners: a stable list during a dispatch, the first
 * source as target, and separate lists for objects that borrow the operations.
 */
import { expect, test, vi } from 'vitest'
import { EventDispatcher } from './EventDispatcher'

test('a dispatch calls the listeners that the type had when it began', () => {
  const source = new EventDispatcher()
  const calls: string[] = []
  const b = () => calls.push('b')
  const late = () => calls.push('late')
  const a = () => {
    calls.push('a')
    source.removeEventListener('x', b)
    source.addEventListener('x', late)
  }
  source.addEventListener('x', a)
  source.addEventListener('x', b)
  // Added twice on purpose: `a` removes just one of the two, so the first event still calls `b`
  // twice and the second calls it once.
  source.addEventListener('x', b)
  source.fireEvent('x')
  expect(calls).toEqual(['a', 'b', 'b'])
  source.removeEventListener('x', a)
  source.dispatchEvent('x')
  expect(calls.slice(3)).toEqual(['b', 'late'])
})

test('an event names its first source, and one without a type is refused', () => {
  const source = new EventDispatcher()
  const heard = vi.fn()
  source.addEventListener('x', heard)
  const event: { type: string; target?: unknown } = { type: 'x' }
  source.fireEvent(event)
  expect(heard.mock.contexts[0]).toBe(source)
  const relay = new EventDispatcher()
  relay.addEventListener('x', heard)
  // The same object is fired again, so the target set by `source` must survive the relay.
  relay.fireEvent(event)
  expect(heard.mock.calls[1][0].target).toBe(source)
  expect(() => source.fireEvent('')).toThrow('event type unknown.')
})

test('a class takes the operations, and each object keeps its own listeners', () => {
  class Control {}
  EventDispatcher.prototype.apply(Control.prototype)
  const [one, other] = [new Control(), new Control()] as EventDispatcher[]
  const heard = vi.fn()
  expect(one.hasEventListener('x', heard)).toBe(false)
  one.addEventListener('x', heard)
  other.dispatchEvent('x')
  expect(heard).not.toHaveBeenCalled()
  // `other` has a map of its own although nobody listens to it, since firing creates one.
  expect([one.hasEventListener('x', heard), Object.hasOwn(other, 'listeners')]).toEqual([true, true])
  // `apply` hands over the operations but not itself.
  expect('apply' in one).toBe(false)
})
