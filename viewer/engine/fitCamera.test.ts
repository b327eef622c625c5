/*
 * Checks where the near and far planes come to lie, first with bare boxes and then through an
 * engine that draws. The tests with an engine move the camera, call syncCamera and draw a frame
 * before they read the planes from the camera.
 */
import { expect, test } from 'vitest'
import { engineWithModel } from '../../test/fixtures/drawnFrames'
import { Box3, Mesh, PlaneGeometry, Vector3 } from '../foundation/three'
import { clipPlanes } from './clipPlanes'

test('the model lies between the planes, wherever the camera stands', () => {
  for (let round = 0; round < 500; round++) {
    const random = () => (Math.random() - 0.5) * 200
    const box = new Box3().setFromPoints([
      new Vector3(random(), random(), random()),
      new Vector3(random(), random(), random()),
    ])
    for (const isPerspective of [true, false]) {
      const { near, far } = clipPlanes(box, isPerspective, 0)
      expect(far).toBeGreaterThan(near)
      for (const z of [box.min.z, box.max.z]) {
        // With a focus of 0 the near plane of a perspective camera is pushed out to 1 at most, so
        // only what lies deeper has to be between the planes.
        if (-z > 1) expect([near <= -z, far >= -z]).toEqual([true, true])
      }
    }
  }
})

test('among buildings, layers of a few millimetres stay apart where the user looks', () => {
  const site = new Box3(new Vector3(-80, -40, -120), new Vector3(80, 40, 40))
  // A step of a 24-bit depth buffer is about distance² / (near * 2^24). At 50 the near plane is 50
  // / 500 = 0.1, which gives 0.0015.
  const depthStep = (distance: number) => distance ** 2 / (clipPlanes(site, true, distance).near * 2 ** 24)
  expect(depthStep(50)).toBeLessThan(0.002)
  expect(depthStep(5)).toBeLessThan(0.0002)
})

test('inside a building the near plane goes ahead as far as there is nothing', () => {
  const { engine, frame } = engineWithModel()
  const nearAt = (y: number) => {
    engine.camera.position.set(20, y, 0)
    engine.camera.target.set(20, y, 10)
    engine.syncCamera()
    frame()
    return engine.camera.near
  }
  expect(engine.modelQueue().distanceTo(new Vector3(20, 4.5, 0))).toBe(4)
  // The nearest part is 4 away, but the user looks 10 ahead, and a tenth of that is the limit.
  expect(nearAt(4.5)).toBeCloseTo(1)
  expect(nearAt(0)).toBeLessThan(0.05)
})

test('what is wider than the models, as the plane of a section, leaves the depth steps fine', () => {
  const { engine, frame } = engineWithModel()
  const { x, y, z } = engine.getVisibleBounds().getSize(new Vector3()).multiplyScalar(1.5)
  engine.camera.position.set(0, 0, 2 * (x + y + z))
  engine.camera.target.set(0, 0, 0)
  engine.camera.lookAt(engine.camera.target)
  const nearWith = (change: () => void) => {
    change()
    engine.syncCamera()
    frame()
    return engine.camera.near
  }
  const alone = nearWith(() => {})
  engine.createOverlayScene('plane')
  const plane = new Mesh(new PlaneGeometry(100 * x, 100 * y))
  plane.position.z = -100 * z
  // Only the margin grows with the plane, by far less than toBeCloseTo forgives.
  expect(nearWith(() => engine.addOverlay('plane', plane))).toBeCloseTo(alone)
  // And is seen itself.
  expect(engine.camera.far).toBeGreaterThan(engine.camera.position.z - plane.position.z)
})

test('the image of the models in the ground is not cut off', () => {
  const { engine, frame } = engineWithModel()
  const { max } = engine.getVisibleBounds()
  // Looking exactly straight down would be parallel to the up vector, hence the small offset.
  engine.camera.position.set(0, 3 * max.y, 0.01)
  engine.camera.target.set(0, 0, 0)
  const farWith = (hasReflection: boolean) => {
    engine.toggleGroundReflection(hasReflection)
    engine.syncCamera()
    frame()
    return engine.camera.far
  }
  const height = engine.getVisibleBounds().getSize(new Vector3()).y
  // From above, the mirror image adds the model's height once more to the depth.
  expect(farWith(true) - farWith(false)).toBeGreaterThan(0.9 * height)
})
