/*
 * Checks the product and the mirror answer of `place` against the library's own matrix
 * multiplication, then its precision far from the origin.
 */
import { Matrix4 } from 'three'
import { expect, test } from 'vitest'
import { place } from './place'

const view = new Matrix4().makeRotationX(0.7).setPosition(3, -2, 5)

test.each([
  ['turned and stretched', new Matrix4().makeRotationY(1).multiply(new Matrix4().makeScale(1, 2, 3)), false],
  ['mirrored', new Matrix4().makeScale(1, -2, 1).setPosition(4, 5, 6), true],
])('matrices of an object that is %s', (_, world, isMirrored) => {
  const modelView = new Float32Array(16)
  expect(place(view.elements, world.elements, modelView)).toBe(isMirrored)
  const expected = new Matrix4().multiplyMatrices(view, world)
  expect(new Matrix4().fromArray(modelView).elements).toEqual(
    expected.elements.map((x) => expect.closeTo(x, 5)),
  )
})

test('what is far from the origin keeps its place to the millimetre', () => {
  const eye = new Matrix4().makeTranslation(-500000.25, -3200000.5, 0)
  const modelView = new Float32Array(16)
  // Single floats near 500000 lie 0.03125 apart, so 500001.251 - 500000.25 gives 1.001 only if the
  // sum is formed in doubles before it is rounded.
  place(eye.elements, new Matrix4().makeTranslation(500001.251, 3200000.5, 0).elements, modelView)
  expect(modelView[12]).toBeCloseTo(1.001, 6)
})
