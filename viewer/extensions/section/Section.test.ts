/*
 * Checks the geometry of cuts by numbers alone, without a viewer. One test looks at the side that
 * a single plane takes away; the other pushes the sides of a box about and compares their corners
 * with a plain Box3 that is moved alongside.
 */
import { expect, test } from 'vitest'
import { randomNumber, randomVector } from '../../../test/fixtures/randomCamera'
import { Box3, Color, Vector3 } from '../../foundation/three'
import { AXES, Section } from './Section'

const MODEL = new Box3(new Vector3(-4, -2, 1), new Vector3(6, 8, 5))

test('a plane through the origin takes away the side of the eye', () => {
  const eyeVector = new Vector3(3, -1, -2)
  for (const axis of Object.values(AXES)) {
    const [{ planeVec }] = Section.ofPlane(axis, eyeVector, MODEL, new Color()).meshes
    const { x, y, z, w } = planeVec
    // The normal points against the eye vector: for (3, -1, -2) it is -1 along X and +1 along Y
    // and Z.
    expect(new Vector3(x, y, z).dot(axis)).toBeCloseTo(-Math.sign(eyeVector.dot(axis)), 12)
    expect(w).toBeCloseTo(0, 12)
  }
})

test('the sides of a box meet in its corners, however they are pushed', () => {
  const section = Section.ofBox(MODEL, new Color())
  const box = new Box3(MODEL.min.clone(), MODEL.getCenter(new Vector3()))
  // In the order of the section's meshes: the three upper sides, then the three lower ones. So one
  // index picks the mesh, its direction and the corner of the box to move.
  const outwards = [...Object.values(AXES), ...Object.values(AXES).map((axis) => axis.clone().negate())]
  for (let step = 0; step < 50; step++) {
    const side = step % 6
    const way = outwards[side].clone().multiplyScalar(3 * randomNumber() - 1)
    section.meshes[side].position.add(way)
    ;(side < 3 ? box.max : box.min).add(way)
    const drift = randomVector(1)
    section.position.add(drift)
    box.translate(drift)
    section.followMeshes()

    section.meshes.forEach((mesh, i) => {
      const { position } = mesh.geometry.attributes
      const corners = [0, 1, 2, 3].map((at) =>
        mesh.localToWorld(new Vector3().fromBufferAttribute(position, at)),
      )
      const face = box.clone()
      // Flattens the box onto one side. Its minimum and maximum then agree along that axis, and
      // the eight combinations below give four corners, each twice.
      if (i < 3) face.min.setComponent(i, box.max.getComponent(i))
      else face.max.setComponent(i - 3, box.min.getComponent(i - 3))
      const { min, max } = face
      for (const x of [min.x, max.x]) {
        for (const y of [min.y, max.y]) {
          for (const z of [min.z, max.z]) {
            const expected = new Vector3(x, y, z)
            expect(Math.min(...corners.map((corner) => corner.distanceTo(expected)))).toBeLessThan(1e-5)
          }
        }
      }
    })
  }
})
