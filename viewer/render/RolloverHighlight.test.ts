/*
 * Checks what a highlight writes into the uniforms of the blend pass, with a faked clock for the
 * fade and cloned uniforms, so that no test sees the values of another.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { RolloverHighlight } from './RolloverHighlight'
import { cloneUniforms } from './ShaderRecord'
import { BlendShader } from './shaders/postShaders'

afterEach(() => {
  vi.useRealTimers()
})

test('an object grows brighter for 250 ms; its own id changes nothing', () => {
  vi.useFakeTimers()
  const uniforms = cloneUniforms(BlendShader.uniforms)
  const highlight = new RolloverHighlight(uniforms)
  expect(highlight.set(258)).toBe(true)
  expect(highlight.set(258)).toBe(false)
  expect(uniforms.objIDv3.value.toArray()).toEqual([2 / 255, 1 / 255, 0])

  // The waits add up to 50, 125, 300 and 400 ms. At 50 ms t is 0.2, and 0.2 * 0.2 * (3 - 0.4)
  // gives 0.104. From 250 ms on t stays at 1, so the last call finds nothing new and answers
  // false.
  const seen = [50, 75, 175, 100].map((ms) => {
    vi.advanceTimersByTime(ms)
    return [highlight.update(), Number(uniforms.highlightIntensity.value.toFixed(3))]
  })
  expect(seen).toEqual([
    [true, 0.104],
    [true, 0.5],
    [true, 1],
    [false, 1],
  ])
})

test('the background is no object, and never highlighted', () => {
  const uniforms = cloneUniforms(BlendShader.uniforms)
  const highlight = new RolloverHighlight(uniforms)
  expect(highlight.set(-1)).toBe(true)
  expect([uniforms.objID.value, uniforms.objIDv3.value.toArray()]).toEqual([-1, [0, 0, 0]])
  expect(highlight.update()).toBe(false)
})

test.each([
  [
    [3, 10, 11, 12],
    [10, 11, 12],
    [10, 12],
  ],
  [[7], [7], [7, 7]],
])('objects %j are one range', (dbIds, left, range) => {
  const uniforms = cloneUniforms(BlendShader.uniforms)
  new RolloverHighlight(uniforms).set(dbIds[0], dbIds)
  expect(dbIds).toEqual(left)
  expect([uniforms.objIDStart.value, uniforms.objIDEnd.value]).toEqual(range)
  expect(uniforms.highlightRange.value).toBe(1)
})
