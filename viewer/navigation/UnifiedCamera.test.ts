/*
 * Checks the camera against the library's own perspective and orthographic cameras and against
 * sizes worked out by hand. Each test builds its own camera, changes its projection, size or
 * placement, and reads back the matrices and extents. Values that come from trigonometry are
 * compared with a tolerance or after rounding, because two ways of computing them may differ in
 * the last digits.
 */
import { expect, test } from 'vitest'
import { randomCamera } from '../../test/fixtures/randomCamera'
import { Matrix4, Object3D, OrthographicCamera, PerspectiveCamera, Vector3 } from '../foundation/three'
import { UnifiedCamera } from './UnifiedCamera'

const rounded = (matrix: Matrix4) => matrix.elements.map((element) => Number(element.toFixed(9)))

test('both projections are those of the library, and the way back leads to the same eye', () => {
  for (let i = 0; i < 20; i++) {
    const { camera } = randomCamera()
    const { fov, aspect, near, far } = camera
    const eye = camera.position.clone()
    // Half the angle in radians is fov / 2 * π / 180. The result is half the height seen at the
    // target, which the switch to orthographic must keep.
    const halfHeight = eye.distanceTo(camera.target) * Math.tan((fov * Math.PI) / 360)
    const perspective = new PerspectiveCamera(fov, aspect, near, far)
    expect(camera.projectionMatrix).toEqual(perspective.projectionMatrix)

    camera.toOrthographic()
    const halfWidth = halfHeight * aspect
    const flat = new OrthographicCamera(-halfWidth, halfWidth, halfHeight, -halfHeight, near, far)
    expect(rounded(camera.projectionMatrix)).toEqual(rounded(flat.projectionMatrix))
    // The inverse has to be switched together with the matrix: one left over from the perspective
    // camera would not give the identity here.
    const unit = new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.projectionMatrixInverse)
    expect(rounded(unit)).toEqual(new Matrix4().elements)

    camera.toPerspective()
    expect(camera.position.distanceTo(eye)).toBeLessThan(1e-9)
    expect(camera.fov).toBe(fov)
  }
})

test('orthographic, the distance to the target is the height of the view', () => {
  const camera = new UnifiedCamera(800, 400)
  // At 45 degrees half the height is 12.0710678 * tan(22.5°) = 5, so the view is 10 high and the
  // eye moves to a distance of 10.
  camera.position.set(0, 0, 12.0710678)
  camera.target.set(0, 0, 0)
  camera.toOrthographic()
  expect(camera.position.z).toBeCloseTo(10)
  expect(camera).toMatchObject({ fov: UnifiedCamera.ORTHO_FOV, saveFov: 45 })
  camera.position.z = 4
  camera.updateProjectionMatrix()
  expect(camera).toMatchObject({ orthoScale: 4, top: 2, right: 4, bottom: -2, left: -4 })
})

test('a page without size and an eye on its target leave the projection finite', () => {
  const camera = new UnifiedCamera(0, 0)
  camera.position.set(0, 0, 3)
  camera.target.set(0, 0, 0)
  camera.toOrthographic()
  camera.aspect = 0 / 0
  // The distance is now 0, so the height from the switch above stays; a height of 0 would mean a
  // division by zero in the projection.
  camera.target.copy(camera.position)
  camera.updateProjectionMatrix()
  expect(camera).toMatchObject({ aspect: 1, top: camera.right })
  expect(camera.projectionMatrixInverse.elements.every(Number.isFinite)).toBe(true)

  camera.setSize(600, 300)
  camera.setSize(0, 300)
  expect(camera.aspect).toBe(2)
})

test('the orbit pivot does not move the drawn camera', () => {
  const { camera } = randomCamera()
  camera.pivot?.set(7, 8, 9)
  camera.updateMatrixWorld()
  const drawnAt = new Vector3().setFromMatrixPosition(camera.matrixWorld)
  expect(drawnAt.distanceTo(camera.position)).toBeLessThan(1e-12)
})

test('a clone shares nothing with its source', () => {
  const { camera } = randomCamera()
  camera.add(new Object3D())
  camera.toOrthographic()
  // Set so that the optional field takes part: two undefined values would fail the check for
  // separate objects below.
  camera.worldUpTransform = new Matrix4()
  const clone = camera.clone()
  expect(clone).toMatchObject({
    isPerspective: false,
    pivot: null,
    children: [],
    clientHeight: 2 * camera.top,
  })
  expect(clone.projectionMatrix).toEqual(camera.projectionMatrix)
  for (const field of ['projectionMatrix', 'target', 'worldup', 'worldUpTransform', 'position'] as const) {
    expect(clone[field]).toEqual(camera[field])
    expect(clone[field]).not.toBe(camera[field])
  }
  // The clone has no orthoScale, so this derives the height anew from its own position and target.
  clone.updateProjectionMatrix()
  expect(rounded(clone.projectionMatrix)).toEqual(rounded(camera.projectionMatrix))
})

test('a lens sets the vertical angle', () => {
  const camera = new UnifiedCamera(100, 100)
  // Half the frame over the focal length is 12 / 24 = 0.5, the tangent behind ORTHO_FOV; for 50 it
  // is 0.24, half of 26.99 degrees.
  expect(camera.setLens(24)).toBeCloseTo(UnifiedCamera.ORTHO_FOV)
  expect(camera.setLens(50)).toBeCloseTo(26.99, 2)
  expect(camera.fov).toBeCloseTo(26.99, 2)
})
