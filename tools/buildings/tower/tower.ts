/*
 * Assembles the whole model: a plaza at ground level, 84 storeys and two crown levels on top. One
 * function of the level, `shapeAt`, gives side and turn to storeys and crown alike, so the facade
 * runs on without a break. `HEIGHT` sets the distance between levels and must stay the one that
 * the storeys are built with.
 */
import type { ModelDescription } from '../../modelFiles/model'
import { Building, block, type Storey, view } from '../Building'
import { bench, hedge, tree } from '../elements/garden'
import { addCrown, addTowerStorey, HEIGHT } from './storey'

const STOREYS = 84
/** Side of the lowest floor. */
const BASE = 49.7
/** Radians from the ground to the top. */
const TWIST = 1.75

/**
 * A slender tower that turns as it rises, with all its desks and ceiling tiles: some 300,000 parts to measure
 * the viewer with.
 */
export function tower(): ModelDescription {
  const building = new Building('示范高层 Sample tower', false)
  addPlaza(building.storey('广场 Plaza', 0))
  // Narrows slowly at first and faster higher up, while the turn grows evenly. Halfway the side is
  // 0.89 of `BASE`, about 44.2; at level 84 it is 0.66, about 32.8. The second crown level goes
  // slightly beyond 1.
  const shapeAt = (level: number) => {
    const part = level / STOREYS
    return [BASE * (1 - 0.1 * part - 0.24 * part * part), part * TWIST] as const
  }
  for (let level = 0; level < STOREYS; level++) {
    addTowerStorey(building.storey(`${level + 1}F`, 0.8 + level * HEIGHT), ...shapeAt(level))
  }
  for (const level of [STOREYS, STOREYS + 1]) {
    addCrown(building.storey(`屋顶 Roof ${level - STOREYS + 1}`, 0.8 + level * HEIGHT), ...shapeAt(level))
  }
  return building.describe({ cameras: [view([-270, -440, 230], [0, 0, 172])] })
}

function addPlaza(storey: Storey): void {
  storey.add('road', [block('asphalt', [-92, -92, -0.6], [92, 92, -0.1])])
  storey.add('paving', [block('paving', [-80, -80, -0.1], [80, 80, 0])])
  // Half sides of three flat squares, each 0.1 high and smaller than the one below, which makes
  // steps up to 0.3.
  for (const [step, side] of [
    [0, 30],
    [1, 28.5],
    [2, 27],
  ]) {
    storey.add('foundation', [block('concrete', [-side, -side, step / 10], [side, side, (step + 1) / 10])])
  }
  for (let quarter = 0; quarter < 4; quarter++) {
    const angle = (quarter * Math.PI) / 2
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
    // Passes on the quarter's angle alone: an angle or height given to `add` would be dropped.
    const add = (...[kind, pieces, x = 0, y = 0]: Parameters<Storey['add']>) =>
      storey.add(kind, pieces, cos * x - sin * y, sin * x + cos * y, angle)
    // Lawns from -45 to -7 and from 7 to 45 leave a way 14 wide between them. They begin 46 from
    // the middle, so those of neighbouring quarters don't overlap.
    for (const x of [-45, 7]) {
      add('ground', [block('grass', [0, 0, 0], [38, 24, 0.25])], x, -70)
      add('hedge', hedge(34, 0.9), x + 2, -47.5)
      for (let i = 0; i < 4; i++) {
        add(
          'tree',
          tree(9 + (i % 3) * 1.5, i, i % 2 ? 'leaves' : 'darkLeaves'),
          x + 6 + i * 9.5,
          -58 - (i % 2) * 6,
        )
        add('bench', bench(), x + 6 + i * 9.5, -44)
      }
    }
  }
}
