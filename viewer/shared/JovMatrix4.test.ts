/*
 * Checks the matrix class against three.js on 200 random transforms, then on one matrix that has
 * no inverse. Both sides run the same steps in double precision, since single precision could not
 * meet the tolerances.
 */
import { Matrix4, Quaternion, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { JovMatrix4 } from './JovMatrix4'

const random = (size = 1): number => (Math.random() * 2 - 1) * size
const close = (ours: JovMatrix4, theirs: Matrix4) =>
  ours.elements.forEach((value, i) => {
    // The tolerance grows with the value, so large elements may differ by more.
    expect(Math.abs(value - theirs.elements[i])).toBeLessThan(1e-9 * (1 + Math.abs(value)))
  })

test('agrees with the 3D library on random transforms', () => {
  for (let i = 0; i < 200; i++) {
    const at = new Vector3(random(100), random(100), random(100))
    const turn = new Quaternion(random(), random(), random(), random()).normalize()
    // Sizes stay between 1 and 3 in amount, and the negative y covers mirrored transforms.
    const size = new Vector3(random() + 2, random() - 2, random() + 2)
    const ours = new JovMatrix4(true).compose(at, turn, size)
    const theirs = new Matrix4().compose(at, turn, size)
    close(ours, theirs)

    const general = Array.from({ length: 16 }, () => random(3))
    close(
      ours.multiply(new JovMatrix4(true).fromArray(general)),
      theirs.multiply(new Matrix4().fromArray(general)),
    )
    // Near a determinant of 0 rounding errors grow too large to compare. The clone is needed
    // because `invert` works in place.
    if (Math.abs(theirs.determinant()) > 0.1)
      close(new JovMatrix4(true).getInverse(ours), theirs.clone().invert())

    // Composed anew, because `multiply` has turned `ours` into the general product.
    const affine = new JovMatrix4(true).compose(at, turn, size)
    const point = { x: random(), y: random(), z: random() }
    const expected = new Vector3(point.x, point.y, point.z).applyMatrix4(
      new Matrix4().compose(at, turn, size),
    )
    affine.transformPoint(point)
    expect(expected.distanceTo(new Vector3(point.x, point.y, point.z))).toBeLessThan(1e-9)
  }
})

test('a matrix without an inverse gives zeros', () => {
  const flat = new JovMatrix4().set(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1)
  expect([...new JovMatrix4().getInverse(flat).elements]).toEqual(new Array(16).fill(0))
})
