import type { TriangleMesh } from '../../modelFiles/meshes'
import type { Point } from '../../modelFiles/transforms'
import { type Flat, Solid } from '../Solid'
import { random } from '../textures'

/** Metres. */
export const BOARD = { width: 0.14, length: 1.2 }

/**
 * A rectangle of boards that lie along y, with staggered joints. Each comes from a trunk of its own: "UVW" tells where
 * in the trunk a vertex was, in centimetres, with the pith along z.
 */
export function floorboards(across: number, along: number, thickness: number): TriangleMesh {
  const floor = new Solid()
  const coordinates: number[] = []
  const values: number[] = []
  const cut = (piece: Solid, middle: number, board: number) => {
    const face = placeInTrunk(board)
    const { positions } = piece.mesh()
    for (let at = 0; at < positions.length; at += 3) {
      const [x, y, z] = [positions[at], positions[at + 1], positions[at + 2]]
      coordinates.push(y, x)
      values.push(100 * (x - middle) + face.x, 100 * z + face.y, 100 * y + face.z, 1)
    }
    floor.add(piece)
  }

  const xOf = (row: number) => row * BOARD.width
  const yOf = (half: number) => (half * BOARD.length) / 2
  for (let row = 0; row < across; row++) {
    // In halves, since the floor would have fine cracks where a corner meets the middle of another board.
    for (let half = 0; half < 2 * along; half++) {
      const face = corners([xOf(row), xOf(row + 1)], [yOf(half), yOf(half + 1)], 0)
      const board = Math.floor((half + (row % 2)) / 2)
      cut(new Solid().face(face, [0, 0, 1]), xOf(row + 0.5), row * (along + 1) + board)
    }
  }
  // Sides between the boards would shine through their joints.
  const [top, bottom] = [0, -thickness].map((z) => corners([0, xOf(across)], [0, yOf(2 * along)], z))
  const rest = new Solid().face(bottom, [0, 0, -1])
  const outward: Point[] = [
    [0, -1, 0],
    [1, 0, 0],
    [0, 1, 0],
    [-1, 0, 0],
  ]
  top.forEach((corner, i) => {
    const next = (i + 1) % 4
    rest.face([bottom[i], bottom[next], top[next], corner], outward[i])
  })
  cut(rest, xOf(across / 2), 0)
  return { ...floor.mesh(), uvs: [{ coordinates }], attributes: [{ name: 'UVW', values }] }
}

function corners([x0, x1]: Flat, [y0, y1]: Flat, z: number): Point[] {
  return [
    [x0, y0, z],
    [x1, y0, z],
    [x1, y1, z],
    [x0, y1, z],
  ]
}

/** Of the middle of a board's upper face. The pith lies 4 to 12 cm away, more or less below it. */
function placeInTrunk(board: number): { x: number; y: number; z: number } {
  const distance = 4 + 8 * random(board, 1)
  const angle = 2 * random(board, 2) - 1
  return { x: distance * Math.sin(angle), y: distance * Math.cos(angle), z: 1000 * random(board, 3) }
}
