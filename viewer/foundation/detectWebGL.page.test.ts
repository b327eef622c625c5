/*
 * Runs in a browser page, since the answers of `detectWebGL` hang on real contexts and on globals.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { detectWebGL } from './detectWebGL'

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('asking often costs a running viewer nothing', () => {
  const gl = document.createElement('canvas').getContext('webgl') as WebGLRenderingContext
  // Forty probes exceed the 16 or so contexts that a browser keeps, so without their release `gl`
  // would be lost.
  for (let i = 0; i < 40; i++) expect(detectWebGL()).toBe(1)
  expect(gl.isContextLost()).toBe(false)
})

test('a page without contexts, and one without the interface', () => {
  const getContext = vi.spyOn(HTMLCanvasElement.prototype, 'getContext')
  getContext.mockReturnValue(null)
  expect(detectWebGL()).toBe(0)
  getContext.mockReset().mockImplementationOnce(() => {
    throw new Error('blocked')
  })
  expect(detectWebGL()).toBe(1)
  vi.stubGlobal('WebGLRenderingContext', undefined)
  // An `in` check still finds a property that is undefined, so it must go altogether.
  Reflect.deleteProperty(globalThis, 'WebGLRenderingContext')
  expect(detectWebGL()).toBe(-1)
})
