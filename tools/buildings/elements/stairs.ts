import type { Piece } from '../Building'
import type { MaterialName } from '../materials'
import { type Flat, Solid } from '../Solid'

/** Climbs from the origin towards y; x runs across. */
export interface Flight {
  width: number
  /** Between the floors that it joins. */
  rise: number
  steps: number
  going: number
}

export function flight({ width, rise, steps, going }: Flight, material: MaterialName = 'concrete'): Piece[] {
  const riser = rise / steps
  const outline: Flat[] = []
  for (let i = 0; i < steps; i++) outline.push([i * going, i * riser], [i * going, (i + 1) * riser])
  const run = steps * going
  outline.push([run, rise], [run, rise - 0.22], [going, 0])
  return [{ material, solid: new Solid().extrude('yz', outline, [0, width]) }]
}

/** Posts a metre apart and bars along a line that may climb; the line gives the height of the floor or the steps. */
export function railing(
  from: readonly [number, number, number],
  to: readonly [number, number, number],
  height = 1,
): Piece[] {
  const distance = Math.hypot(to[0] - from[0], to[1] - from[1])
  const posts = Math.max(1, Math.round(distance))
  const at = (part: number, z: number): [number, number, number] => [
    from[0] + part * (to[0] - from[0]),
    from[1] + part * (to[1] - from[1]),
    from[2] + part * (to[2] - from[2]) + z,
  ]
  const frame = new Solid().rod([at(0, height), at(1, height)], 0.025)
  for (let i = 0; i <= posts; i++) frame.rod([at(i / posts, 0), at(i / posts, height)], 0.016, 6)
  const bars = new Solid()
  for (let i = 1; i < 6; i++) bars.rod([at(0, (i * height) / 6), at(1, (i * height) / 6)], 0.006, 6)
  return [
    { material: 'steel', solid: frame },
    { material: 'steel', solid: bars },
  ]
}
