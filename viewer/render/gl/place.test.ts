import { Matrix3, Matrix4 } from 'three'
import { expect, test } from 'vitest'
import { place, placeNormals } from './place'

const view = new Matrix4().makeRotationX(0.7).setPosition(3, -2, 5)

test.each([
  ['turned and stretched', new Matrix4().makeRotationY(1).multiply(new Matrix4().makeScale(1, 2, 3)), false],
  ['mirrored', new Matrix4().makeScale(1, -2, 1).setPosition(4, 5, 6), true],
])('matrices of an object that is %s', (_, world, isMirrored) => {
  const modelView = new Float32Array(16)
  const normal = new Float32Array(9)
  expect(place(view.elements, world.elements, modelView)).toBe(isMirrored)
  placeNormals(modelView, normal)
  const expected = new Matrix4().multiplyMatrices(view, world)
  expect(new Matrix4().fromArray(modelView).elements).toEqual(
    expected.elements.map((x) => expect.closeTo(x, 5)),
  )
  const normals = new Matrix3().getNormalMatrix(expected).elements
  expect([...normal]).toEqual(normals.map((x) => expect.closeTo(x, 5)))
})

test('what is far from the origin keeps its place to the millimetre', () => {
  const eye = new Matrix4().makeTranslation(-500000.25, -3200000.5, 0)
  const modelView = new Float32Array(16)
  place(eye.elements, new Matrix4().makeTranslation(500001.251, 3200000.5, 0).elements, modelView)
  expect(modelView[12]).toBeCloseTo(1.001, 6)
})

test('what is flat still has a normal', () => {
  const normal = new Float32Array(9)
  placeNormals(new Float32Array(new Matrix4().makeScale(1, 1, 0).elements), normal)
  expect([...normal].map(Math.abs)).toEqual([0, 0, 0, 0, 0, 0, 0, 0, 1])
})
