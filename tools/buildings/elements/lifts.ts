import { block, type Piece } from '../Building'
import { Solid } from '../Solid'

/** Doors stand at the origin, open towards -y. */
export function liftDoor(): Piece[] {
  // It covers the edges of the opening, whose faces would else lie in its own.
  const frame = new Solid()
    .box([-0.7, -0.03, 0], [-0.53, 0.1, 2.25])
    .box([0.53, -0.03, 0], [0.7, 0.1, 2.25])
    .box([-0.53, -0.03, 2.08], [0.53, 0.1, 2.25])
  const leaves = new Solid()
    .box([-0.55, 0.03, 0], [-0.004, 0.07, 2.1])
    .box([0.004, 0.03, 0], [0.55, 0.07, 2.1])
  return [
    { material: 'darkMetal', solid: frame },
    { material: 'steel', solid: leaves },
    block('light', [0.8, -0.02, 1.1], [0.86, 0, 1.2]),
  ]
}

export function lift(): Piece[] {
  const shell = new Solid()
    .box([-0.95, 0.2, 0], [0.95, 1.9, 0.08])
    .box([-0.95, 0.2, 2.3], [0.95, 1.9, 2.4])
    .box([-0.95, 0.2, 0.08], [-0.91, 1.9, 2.3])
    .box([0.91, 0.2, 0.08], [0.95, 1.9, 2.3])
    .box([-0.91, 1.86, 0.08], [0.91, 1.9, 2.3])
  return [{ material: 'steel', solid: shell }]
}
