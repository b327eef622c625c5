/*
 * Lays out the plot around the house on a storey whose zero is the garden level: lawn and paving,
 * hedges and trees from tables of numbers, then the terrace and the carport. addGarden hands the
 * same storey to both helpers, which add their elements to it and return nothing. What stands on
 * the deck or the drive gets that surface's height as its last argument, so a surface and the
 * things on it have to change together.
 */
import { block, type Storey } from '../Building'
import { chair, sofa, table } from '../elements/furniture'
import { bench, car, hedge, parasol, pottedPlant, tree } from '../elements/garden'
import { EAST, GROUND, NORTH } from './plan'

export function addGarden(storey: Storey): void {
  storey.add('ground', [block('grass', [-6, -10, -0.4], [19, 14, 0])])
  storey.add('paving', [block('paving', [7.2, -10, 0], [9, 0, 0.03])])
  storey.add('paving', [block('paving', [7.2, -0.9, 0.03], [9, 0, 0.16])])
  for (const [x, y, angle, length] of [
    [-5.6, -9.7, 0, 12.4],
    [9.4, -9.7, 0, 3.6],
    [-5.6, -9.2, EAST, 22.8],
    [18.7, -9.7, EAST, 23.3],
    [-5.2, 13.6, 0, 23.6],
  ]) {
    storey.add('hedge', hedge(length), x, y, angle)
  }
  for (const [x, y, height, crown] of [
    [-3.2, 9.8, 7.5, 0],
    [3.8, 11.6, 6, 1],
    [15.8, 9.4, 8.2, 2],
    [-4.4, 3.6, 4.6, 3],
    [11.4, -5.6, 4.2, 0],
  ]) {
    storey.add('tree', tree(height, crown, height > 7 ? 'leaves' : 'darkLeaves'), x, y)
  }
  storey.add('bench', bench(), -2.6, 3.2, EAST)
  addTerrace(storey)
  addCarport(storey)
}

function addTerrace(storey: Storey): void {
  // The deck lies four centimetres below the ground floor, at 0.3 - 0.04 = 0.26; the step in front
  // of it is half as high, 0.13.
  const top = GROUND - 0.04
  storey.add('paving', [block('wood', [0.2, -3.6, 0], [6.6, 0, top])])
  storey.add('paving', [block('wood', [2.4, -3.95, 0], [4.4, -3.6, top / 2])])
  storey.add('table', table(1.5, 0.85), 1.9, -1.9, 0, top)
  for (const x of [1.5, 2.3]) {
    storey.add('chair', chair('linen'), x, -2.6, NORTH, top)
    storey.add('chair', chair('linen'), x, -1.2, 0, top)
  }
  storey.add('parasol', parasol(), 1.9, -1.9, 0, top)
  storey.add('sofa', sofa(1.7, 'linen'), 5.2, -2.9, NORTH, top)
  storey.add('table', table(0.7, 0.7, 0.36, 'walnut'), 5.2, -1.8, 0, top)
  for (const [x, y] of [
    [0.55, -0.45],
    [6.2, -0.45],
    [0.55, -3.2],
  ]) {
    // x - y differs from pot to pot: 1, 6.65 and 3.75.
    storey.add('pottedPlant', pottedPlant(1.1, x - y), x, y, 0, top)
  }
}

function addCarport(storey: Storey): void {
  storey.add('paving', [block('paving', [13.4, -10, 0], [17, 3.4, 0.03])])
  for (const x of [13.5, 16.8]) {
    for (const y of [-2.6, 0.4, 3.2]) {
      // Heights stack up: the columns end at 2.53, the beams add 0.2, and the oak roof starts at
      // 2.73.
      storey.add('column', [block('darkMetal', [-0.06, -0.06, 0], [0.06, 0.06, 2.53])], x, y)
    }
    storey.add('beam', [block('darkMetal', [-0.06, -3.2, 0], [0.06, 3.2, 0.2])], x, 0.3, 0, 2.53)
  }
  storey.add('roof', [block('oak', [13.2, -3, 2.73], [17.1, 3.6, 2.83])])
  storey.add('car', car('bluePaint'), 15.2, -0.6, 0, 0.03)
}
