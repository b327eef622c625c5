/*
 * Builds furniture and ceiling fittings from upright boxes around the origin, so that `addDesks`
 * and `addCeiling` can place the same lists again and again by offset, angle and height.
 */
import { block, type Piece } from '../Building'
import { Solid } from '../Solid'

/** One mesh of one material each and few triangles: the tower holds tens of thousands of them. */

export const DESK: Piece[] = [
  {
    material: 'oak',
    solid: new Solid()
      .box([-0.8, -0.4, 0.7], [0.8, 0.4, 0.74])
      .box([-0.78, -0.36, 0], [-0.74, 0.36, 0.7])
      .box([0.74, -0.36, 0], [0.78, 0.36, 0.7]),
  },
]

/**
 * The backrest lies on the +y side, so the seat faces -y; `addDesks` turns it by half a circle to
 * match.
 */
export const CHAIR: Piece[] = [
  {
    material: 'blueFabric',
    solid: new Solid()
      .box([-0.24, -0.24, 0.42], [0.24, 0.24, 0.5])
      .box([-0.22, 0.2, 0.56], [0.22, 0.26, 1.02])
      .box([-0.03, -0.03, 0.05], [0.03, 0.03, 0.42])
      .box([-0.26, -0.04, 0], [0.26, 0.04, 0.05])
      .box([-0.04, -0.26, 0], [0.04, 0.26, 0.05]),
  },
]

export const SCREEN: Piece[] = [
  {
    material: 'plastic',
    solid: new Solid().box([-0.3, -0.015, 0.12], [0.3, 0.015, 0.46]).box([-0.1, -0.06, 0], [0.1, 0.08, 0.12]),
  },
]

export const DRAWERS: Piece[] = [block('whiteWood', [-0.2, -0.28, 0], [0.2, 0.28, 0.55])]

export const LAMP: Piece[] = [block('light', [-0.6, -0.15, 0], [0.6, 0.15, 0.04])]

export const OUTLET: Piece[] = [block('aluminium', [-0.3, -0.3, 0], [0.3, 0.3, 0.03])]

/**
 * Reaches 0.06 below its own zero: placed at ceiling height, it sticks out under the tiles.
 */
export const SPRINKLER: Piece[] = [block('copper', [-0.03, -0.03, -0.06], [0.03, 0.03, 0.04])]
