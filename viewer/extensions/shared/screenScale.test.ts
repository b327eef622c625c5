/*
 * Lays the world length for 30 pixels upwards from a point before a random camera, then projects
 * both ends to measure what it covers.
 */
import { expect, test } from 'vitest'
import { randomCamera } from '../../../test/fixtures/randomCamera'
import type { Viewer3D } from '../../core/Viewer3D'
import { Vector3 } from '../../foundation/three'
import { screenScale } from './screenScale'

test.each(['perspective', 'orthographic'])('a length covers its pixels with %s', (projection) => {
  const { camera, navigation } = randomCamera()
  if (projection === 'orthographic') navigation.toOrthographic()
  navigation.updateCamera()
  const viewer = { getCamera: () => camera, navigation } as unknown as Viewer3D
  const point = new Vector3(0.3, -0.2, 0.7).unproject(camera)
  // Along the camera's own up the depth stays equal, so one scale fits both ends.
  const up = new Vector3(0, 1, 0).applyQuaternion(camera.quaternion)
  const above = point.clone().addScaledVector(up, screenScale(viewer, point, 30))
  const height = navigation.getScreenViewport().height
  // Projected y spans 2 over the full height: 0.1 apart at a height of 600 gives 30.
  const pixels = ((above.project(camera).y - point.project(camera).y) / 2) * height
  expect(pixels).toBeCloseTo(30, 4)
})
