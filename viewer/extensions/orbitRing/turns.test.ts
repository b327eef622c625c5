/*
 * Checks the camera turns by plain geometry, without a viewer. `cameraAt` places a camera ten away
 * from the pivot, the turns change it in place, and `rightOf` derives its right side, whose z is 0
 * when the view is level. The expected angles follow from 0.005 radians for a pixel, so 100 pixels
 * make 0.5.
 */
import { expect, test } from 'vitest'
import { MathUtils, Vector3 } from '../../foundation/three'
import { centrePivot, roll, turnSideways, turnUpwards } from './turns'

const SKY = new Vector3(0, 0, 1)
const PIVOT = new Vector3(3, -2, 5)

/** Ten away from the pivot, level, at so many degrees round it and above it. */
function cameraAt(round: number, above: number) {
  const [azimuth, height] = [round, above].map(MathUtils.degToRad) as [number, number]
  const ahead = new Vector3(Math.cos(azimuth), Math.sin(azimuth), 0)
  const position = ahead.clone().multiplyScalar(-Math.cos(height)).addScaledVector(SKY, Math.sin(height))
  const up = ahead.multiplyScalar(Math.sin(height)).addScaledVector(SKY, Math.cos(height))
  // The target and the world up must be clones, as the turns write into the camera's vectors. With
  // PIVOT itself as the target, subtracting the pivot would set it to zero for the tests that
  // follow.
  return {
    position: position.multiplyScalar(10).add(PIVOT),
    target: PIVOT.clone(),
    up,
    worldup: SKY.clone(),
    near: 0.1,
  }
}

const rightOf = ({ position, target, up }: ReturnType<typeof cameraAt>) =>
  new Vector3().subVectors(target, position).cross(up).normalize()

test('from any side and height the building turns as on a turntable', () => {
  for (let side = 0; side < 16; side++) {
    // At 89.9 the squared sine between view and world up is about 3e-6, still above the limit of
    // 1e-6, so the camera is levelled. At 90 it is practically 0, and the camera keeps its own up.
    for (const above of [20, 44, 46, 70, 89.9, 90]) {
      const camera = cameraAt(side * 22.5, above)
      const right = rightOf(camera)
      const height = camera.position.z
      turnSideways(camera, PIVOT, 100, true)
      const where = `${side * 22.5} round, ${above} above`
      expect(camera.position.distanceTo(PIVOT), where).toBeCloseTo(10)
      expect(camera.position.z, where).toBeCloseTo(height)
      expect(rightOf(camera).z, where).toBeCloseTo(0)
      expect(rightOf(camera).angleTo(right), where).toBeCloseTo(0.5)
      // What is near moves to the right with the pointer, so the camera goes to the left.
      expect(rightOf(camera).cross(right).z, where).toBeGreaterThan(0)
    }
  }
})

test('a drag down brings the top into view, and a lean is put right first', () => {
  const camera = cameraAt(30, 20)
  roll(camera, 100, 0, 0, 20)
  expect(Math.abs(rightOf(camera).z)).toBeGreaterThan(0.1)
  turnUpwards(camera, PIVOT, 100, true)
  expect(rightOf(camera).z).toBeCloseTo(0)
  // 20 degrees are 0.349 radians, and with 0.5 more the camera stands at 0.849, about 7.5 above
  // the pivot.
  expect(camera.position.z - PIVOT.z).toBeCloseTo(10 * Math.sin(MathUtils.degToRad(20) + 0.5))
})

test('the building follows the rim', () => {
  const camera = cameraAt(0, 0)
  // Clockwise by an eighth: the camera leans the other way.
  roll(camera, 100, 0, 0, 100)
  expect(camera.up.angleTo(SKY)).toBeCloseTo(Math.PI / 4)
  expect(camera.up.dot(new Vector3(0, 1, 0))).toBeGreaterThan(0)
})

test('across the middle, a quarter of a turn is one, however it is rounded', () => {
  for (let i = 0; i < 1000; i++) {
    const camera = cameraAt(0, 0)
    const [x, y] = [Math.random(), Math.random()]
    // The way leads from (x, y) to (-y, x). For 0.3 and 0.4 the cross product is 0.25 and the dot
    // product 0, which rounding may push to either side of zero.
    roll(camera, x, y, -y - x, x - y)
    expect(camera.up.angleTo(SKY)).toBeCloseTo(Math.PI / 2)
  }
})

test('a view from straight above that has the sky for its up can be turned', () => {
  for (const turn of [turnSideways, turnUpwards]) {
    // Up and view lie on one line here, so their cross product has no length and gives no right
    // side.
    const camera = { ...cameraAt(0, 90), up: SKY.clone() }
    turn(camera, PIVOT, 50, false)
    expect(camera.up.length()).toBeCloseTo(1)
    turn(camera, PIVOT, 50, true)
    expect([camera.up.length(), camera.position.distanceTo(PIVOT)]).toEqual([
      expect.closeTo(1),
      expect.closeTo(10),
    ])
    expect(rightOf(camera).length()).toBeCloseTo(1)
  }
})

test.each([
  ['ahead', 4, 4],
  ['behind the camera', -4, 10],
  ['beside it', 0, 10],
])('a pivot %s comes into the middle', (_, depth, wanted) => {
  // This camera looks along x, so `depth` is the way ahead, and 7 and 1 lie aside. The 10 is the
  // distance to the target, used when the depth isn't beyond `near`.
  const camera = cameraAt(0, 0)
  const pivot = new Vector3(depth, 7, 1).add(camera.position)
  expect(centrePivot(camera, pivot).sub(camera.position).toArray()).toEqual([wanted, 0, 0])
})
