import type { TriangleMesh } from '../../../test/fixtures/meshes'
import type { Point } from '../../../test/fixtures/transforms'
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
  const cut = (piece: Solid, middle: number) => {
    const face = placeInTrunk(values.length)
    const { positions } = piece.mesh()
    for (let at = 0; at < positions.length; at += 3) {
      const [x, y, z] = [positions[at], positions[at + 1], positions[at + 2]]
      coordinates.push(y, x)
      values.push(100 * (x - middle) + face.x, 100 * z + face.y, 100 * y + face.z, 1)
    }
    floor.add(piece)
  }

  const [width, length] = [across * BOARD.width, along * BOARD.length]
  for (let row = 0; row < across; row++) {
    const left = row * BOARD.width
    const stagger = row % 2
    for (let i = 0; i < along + stagger; i++) {
      const start = (i - stagger / 2) * BOARD.length
      const ends = [Math.max(start, 0), Math.min(start + BOARD.length, length)] as const
      cut(new Solid().face(corners([left, left + BOARD.width], ends, 0), [0, 0, 1]), left + BOARD.width / 2)
    }
  }
  // Sides between the boards would shine through their joints.
  const [top, bottom] = [0, -thickness].map((z) => corners([0, width], [0, length], z))
  const rest = new Solid().face(bottom, [0, 0, -1])
  top.forEach((corner, i) => {
    const next = (i + 1) % 4
    const outward = [[0, -1, 0] as const, [1, 0, 0] as const, [0, 1, 0] as const, [-1, 0, 0] as const][i]
    rest.face([bottom[i], bottom[next], top[next], corner], outward)
  })
  cut(rest, width / 2)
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
function placeInTrunk(seed: number): { x: number; y: number; z: number } {
  const distance = 4 + 8 * random(seed, 1)
  const angle = 2 * random(seed, 2) - 1
  return { x: distance * Math.sin(angle), y: distance * Math.cos(angle), z: 1000 * random(seed, 3) }
}
