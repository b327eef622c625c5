import { type Flat, Solid } from '../../buildings/Solid'
import type { SimpleMaterial } from '../../modelFiles/materials'
import type { Piece } from '../Workpiece'
import { LENGTH, SIDE } from './beam'

/** The bar's pieces along its length and over its height. */
const COLUMNS = 40
const LAYERS = 12

/** How many pieces these are, and how many corners. */
export const COUNTS = { Elements: COLUMNS * LAYERS, Nodes: 2 * (COLUMNS + 1) * (LAYERS + 1) }

/** From the smallest value to the largest. */
const RAMP: [number, number, number][] = [
  [0, 0, 1],
  [0, 1, 1],
  [0, 1, 0],
  [1, 1, 0],
  [1, 0, 0],
]

const BAND_COUNT = 24
const BANDS = Array.from({ length: BAND_COUNT }, (_, band): SimpleMaterial => {
  const at = (band / (BAND_COUNT - 1)) * (RAMP.length - 1)
  const [from, to] = [RAMP[Math.floor(at)], RAMP[Math.ceil(at)]]
  const [r, g, b] = from.map((value, i) => value + (to[i] - value) * (at % 1))
  return { color: [r, g, b], specular: [0, 0, 0], glossiness: 5 }
})

/**
 * The bar once more, bent and in short pieces. `lift` is how far its middle lies above its place, in metres; `share`
 * tells where a piece stands between the ends of the colour scale, from 0 to 1.
 */
export function bentBar(lift: (x: number) => number, share: (x: number, z: number) => number): Piece[] {
  const solids = new Map<number, Solid>()
  const corner = (column: number, layer: number): Flat => {
    const x = (column / COLUMNS) * LENGTH
    const z = (layer / LAYERS - 0.5) * SIDE
    // Cuts across the bar stay flat and upright to it.
    return [x - z * slopeAt(lift, x), z + lift(x)]
  }
  for (let column = 0; column < COLUMNS; column++) {
    for (let layer = 0; layer < LAYERS; layer++) {
      const x = ((column + 0.5) / COLUMNS) * LENGTH
      const z = ((layer + 0.5) / LAYERS - 0.5) * SIDE
      const band = Math.round(Math.min(Math.max(share(x, z), 0), 1) * (BAND_COUNT - 1))
      const outline = [
        corner(column, layer),
        corner(column + 1, layer),
        corner(column + 1, layer + 1),
        corner(column, layer + 1),
      ]
      const solid = solids.get(band) ?? new Solid()
      solids.set(band, solid.extrude('xz', outline, [-SIDE / 2, SIDE / 2]))
    }
  }
  return Array.from(solids, ([band, solid]) => ({ solid, material: BANDS[band] }))
}

function slopeAt(lift: (x: number) => number, x: number): number {
  const step = 1e-4
  return (lift(x + step) - lift(x - step)) / (2 * step)
}
