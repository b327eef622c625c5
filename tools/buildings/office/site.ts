/*
 * Lays out what surrounds the building: ground, street, parking, planting, lamps and the lines of
 * the column grid. addSite places everything in one storey, with heights measured from its zero.
 * Flat surfaces end at slightly different heights, since faces in the same plane would flicker
 * when rendered: grass at -0.02, asphalt at 0.005, paint at 0.01, paving at 0.02 and the axes at
 * 0.03.
 */
import type { LineSet } from '../../modelFiles/meshes'
import { block, type Piece, type Storey } from '../Building'
import { bench, car, hedge, tree } from '../elements/garden'
import type { MaterialName } from '../materials'
import { Solid } from '../Solid'
import { BAY, BAYS_ACROSS, BAYS_ALONG, DEPTH, LENGTH } from './plan'

const PAINTS: MaterialName[] = ['bluePaint', 'redPaint', 'aluminium', 'greenPaint', 'ceramic']

export function addSite(storey: Storey): void {
  storey.add('ground', [block('grass', [-16, -22, -0.5], [LENGTH + 16, DEPTH + 12, -0.02])])
  storey.add('paving', [block('paving', [-8, -11, -0.02], [LENGTH + 8, DEPTH + 4, 0.02])])
  storey.add('road', [block('asphalt', [-16, -21, -0.02], [LENGTH + 16, -14, 0.005])])
  // Dashes of 2.2 every 5, along the middle of a road that runs from y -21 to -14.
  for (let x = -14; x < LENGTH + 14; x += 5)
    storey.add('road', [block('paint', [0, -0.07, 0.005], [2.2, 0.07, 0.01])], x, -17.5)
  storey.add('road', [block('asphalt', [LENGTH + 8, -14, -0.02], [LENGTH + 15, DEPTH + 4, 0.005])])

  for (let i = 0; i < 8; i++) {
    const y = -8 + i * 3.2
    storey.add('road', [block('paint', [0, -0.05, 0.005], [5, 0.05, 0.01])], LENGTH + 10, y)
    if (i % 3 !== 2)
      storey.add(
        'car',
        car(PAINTS[i % PAINTS.length]),
        LENGTH + 12.4,
        y + 1.6,
        i % 2 ? Math.PI / 2 : -Math.PI / 2,
      )
  }
  for (let i = 0; i < 8; i++) {
    const x = -4 + i * 7.2
    // Heights go round 6.5, 7.5 and 8.5.
    storey.add('tree', tree(6.5 + (i % 3), i), x, -12.4)
    if (i % 2) storey.add('bench', bench(), x + 3.6, -9.6)
    storey.add('lamp', streetLamp(), x + 3.6, -12.4)
  }
  for (let i = 0; i < 4; i++) storey.add('tree', tree(8.5, i, 'darkLeaves'), -12 + 16 * i, DEPTH + 8)
  storey.add('hedge', hedge(18), -6, DEPTH + 5)
  storey.add('hedge', hedge(18), 20, DEPTH + 5)
  storey.add('grid', [{ material: 'axis', solid: axes() }], 0, 0, 0, 0.03)
}

function streetLamp(): Piece[] {
  return [
    {
      material: 'darkMetal',
      solid: new Solid().cylinder([0, 0, 0], 0.06, 4.4, 10).cylinder([0, 0, 4.62], 0.26, 0.05, 16),
    },
    { material: 'light', solid: new Solid().cylinder([0, 0, 4.4], 0.16, 0.22, 16) },
  ]
}

/** The axes of the columns, each with a ring at its end. */
function axes(): LineSet {
  const positions: number[] = []
  const polylines: number[][] = []
  const draw = (points: [number, number][]) => {
    // push returns the new length of the flat list, so dividing by 3 and taking 1 off gives the
    // index of the point just added: 3 / 3 - 1 = 0 for the first.
    polylines.push(points.map(([x, y]) => positions.push(x, y, 0) / 3 - 1))
  }
  const axis = (x: number, y: number, toX: number, toY: number) => {
    draw([
      [x, y],
      [toX, toY],
    ])
    const along = Math.hypot(toX - x, toY - y)
    // The ring's centre lies one radius behind the start, so the ring touches the line: an axis
    // from y -6.5 has it at -7.2.
    const centre = [x - (0.7 * (toX - x)) / along, y - (0.7 * (toY - y)) / along]
    draw(
      Array.from({ length: 25 }, (_, i) => {
        const angle = (Math.PI * i) / 12
        return [centre[0] + 0.7 * Math.cos(angle), centre[1] + 0.7 * Math.sin(angle)]
      }),
    )
  }
  for (let i = 0; i <= BAYS_ALONG; i++) axis(i * BAY, -6.5, i * BAY, DEPTH + 3)
  for (let j = 0; j <= BAYS_ACROSS; j++) axis(-5.5, j * BAY, LENGTH + 5, j * BAY)
  return { positions, polylines }
}
