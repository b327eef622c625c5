/*
 * Compares the closed formula of lookOfPhone with the same turns made by matrices, at three chosen
 * positions and 200 random ones.
 */
import { expect, test } from 'vitest'
import { MathUtils, Matrix4, Vector3 } from '../../foundation/three'
import { lookOfPhone } from './watchPhone'

test('the back of a phone points where its turns about z, x and y take it', () => {
  const angles = [
    [0, 0, 0],
    [30, 90, 0],
    [200, 0, -90],
    ...Array.from({ length: 200 }, () => [360, 360, 180].map((range) => (Math.random() - 0.5) * range)),
  ]
  for (const [alpha, beta, gamma] of angles as [number, number, number][]) {
    const [z, x, y] = [alpha, beta, gamma].map(MathUtils.degToRad) as [number, number, number]
    const turn = new Matrix4().makeRotationZ(z)
    // Each factor is multiplied on from the right, so the vector meets y first and z last.
    turn.multiply(new Matrix4().makeRotationX(x)).multiply(new Matrix4().makeRotationY(y))
    const wanted = new Vector3(0, 0, -1).applyMatrix4(turn)
    expect(lookOfPhone(alpha, beta, gamma).distanceTo(wanted), `${alpha} ${beta} ${gamma}`).toBeLessThan(1e-9)
  }
  // Flat with its screen up, a phone looks straight down whatever alpha is.
  expect(lookOfPhone(77, 0, 0).z).toBe(-1)
})
