import type { TriangleMesh } from '../../../test/fixtures/meshes'
import { Solid } from '../Solid'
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
  const end = along * BOARD.length
  for (let row = 0; row < across; row++) {
    const left = row * BOARD.width
    const stagger = row % 2
    for (let i = 0; i < along + stagger; i++) {
      const start = (i - stagger / 2) * BOARD.length
      const board = new Solid().box(
        [left, Math.max(start, 0), -thickness],
        [left + BOARD.width, Math.min(start + BOARD.length, end), 0],
      )
      const face = placeInTrunk(values.length)
      const { positions } = board.mesh()
      for (let at = 0; at < positions.length; at += 3) {
        const [x, y, z] = [positions[at], positions[at + 1], positions[at + 2]]
        coordinates.push(y, x)
        values.push(100 * (x - left - BOARD.width / 2) + face.x, 100 * z + face.y, 100 * y + face.z, 1)
      }
      floor.add(board)
    }
  }
  return { ...floor.mesh(), uvs: [{ coordinates }], attributes: [{ name: 'UVW', values }] }
}

/** Of the middle of a board's upper face. The pith lies 4 to 12 cm away, more or less below it. */
function placeInTrunk(seed: number): { x: number; y: number; z: number } {
  const distance = 4 + 8 * random(seed, 1)
  const angle = 2 * random(seed, 2) - 1
  return { x: distance * Math.sin(angle), y: distance * Math.cos(angle), z: 1000 * random(seed, 3) }
}
