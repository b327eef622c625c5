import { block, type Piece } from '../Building'
import { Solid } from '../Solid'
import { rectangle } from './walls'

/** Curtain walls run along x with their outside towards -y, like other walls. */

export function glassPanel(width: number, height: number, glass: Piece['material'] = 'tintedGlass'): Piece[] {
  const bar = 0.05
  const frame = new Solid().extrude(
    'xz',
    rectangle(0, 0, width, height),
    [0, 0.1],
    [rectangle(bar, bar, width - 2 * bar, height - 2 * bar)],
  )
  return [
    { material: 'darkMetal', solid: frame },
    block(glass, [bar, 0.04, bar], [width - bar, 0.06, height - bar]),
  ]
}

/** The closed band in front of a floor's edge. */
export function spandrel(width: number, height: number): Piece[] {
  return [block('whiteWood', [0.01, -0.03, 0.01], [width - 0.01, 0.08, height - 0.01])]
}

/** A blade that stands out from the facade and gives shade. */
export function fin(height: number, depth = 0.3): Piece[] {
  return [block('bronze', [-0.03, -depth, 0], [0.03, 0, height])]
}
