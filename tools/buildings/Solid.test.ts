/*
 * Builds bodies with `Solid` and checks each mesh twice: its signed volume shows that the
 * triangles wind outwards, and `findTopology` counts its faces and edges.
 */
import { expect, test } from 'vitest'
import { findTopology } from '../modelFiles/topology'
import { outline, path, Solid } from './Solid'

const square = outline(0, 0, 4, 0, 4, 4, 0, 4)
/**
 * Runs clockwise, against the square. The frame's volume is (16 - 4) * 2 = 24.
 */
const hole = outline(1, 1, 1, 3, 3, 3, 3, 1)
/**
 * Area of a regular polygon inscribed in the unit circle: 12 sides give 6 * sin 30° = 3, so the
 * pillar, 2 high, holds 6.
 */
const ring = (sides: number) => (sides / 2) * Math.sin((2 * Math.PI) / sides)

test.each([
  { name: 'box', solid: new Solid().box([1, 1, 1], [3, 4, 5]), volume: 24, faces: 6, edges: 12 },
  {
    name: 'frame',
    solid: new Solid().extrude('xz', square, [-1, 1], [hole]),
    volume: 24,
    faces: 10,
    edges: 24,
  },
  {
    name: 'pillar',
    solid: new Solid().cylinder([5, 0, 0], 1, 2, 12),
    volume: 2 * ring(12),
    faces: 3,
    edges: 2,
  },
  {
    name: 'bar',
    solid: new Solid().rod(path(0, 0, 0, 3, 4, 0), 1, 8),
    volume: 5 * ring(8),
    faces: 3,
    edges: 2,
  },
])('a $name is closed and looks outwards', ({ solid, volume, faces, edges }) => {
  const mesh = solid.mesh()
  expect(volumeOf(mesh)).toBeCloseTo(volume, 6)
  const topology = findTopology(mesh)
  // A round side counts as one face however many sides approximate it, so pillar and bar have 3
  // with their ends.
  expect([topology.faces.length, topology.edges.length]).toEqual([faces, edges])
})

/** Of all tetrahedra between the origin and a triangle; negative for a body that is inside out. */
function volumeOf({ positions, indices }: ReturnType<Solid['mesh']>): number {
  let volume = 0
  for (let i = 0; i < indices.length; i += 3) {
    const [[a, b, c], [d, e, f], [g, h, j]] = [0, 1, 2].map((corner) =>
      [0, 1, 2].map((axis) => positions[3 * indices[i + corner] + axis]),
    )
    volume += (a * (e * j - f * h) + b * (f * g - d * j) + c * (d * h - e * g)) / 6
  }
  return volume
}
