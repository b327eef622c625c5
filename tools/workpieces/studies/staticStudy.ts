import { Solid } from '../../buildings/Solid'
import type { ModelDescription } from '../../modelFiles/model'
import { bendingStress, deflection, FORCE, LENGTH, SIDE } from './beam'
import { type Plot, Study } from './Study'

/** What the steel bears before it stays bent, in pascals. */
const YIELD_STRENGTH = 235e6
/** More than this is safe enough to be all the same. */
const HIGHEST_SAFETY = 15
/** The bar bends so little that nobody would see it. */
const EXAGGERATION = 20

/** A steel bar that a force bends: how much it is strained, and how far it gives way. */
export function staticStudy(): ModelDescription {
  const study = new Study('Static Stress', 'SimCaseStaticStress')
  const arrow = new Solid().revolve(
    [
      [0, 0],
      [0.02, 0.045],
      [0.007, 0.045],
      [0.007, 0.16],
      [0, 0.16],
    ],
    { at: [LENGTH - 0.01, 0, SIDE / 2] },
  )
  study.addLoad(
    '力 Force',
    { Magnitude: `${FORCE} N` },
    { solid: arrow, material: { color: [0.85, 0.45, 0.1], glossiness: 20 } },
  )

  const megapascals = (x: number, z: number) => Math.abs(bendingStress(x, z)) / 1e6
  const safety = (x: number, z: number) => Math.min(YIELD_STRENGTH / 1e6 / megapascals(x, z), HIGHEST_SAFETY)
  const most = megapascals(0, SIDE / 2)
  const least = safety(0, SIDE / 2)
  const sag = deflection(LENGTH) * 1000
  const lift = (x: number) => -EXAGGERATION * deflection(x)
  const plot = (group: string, name: string, more: Omit<Plot, 'name' | 'lift' | 'values'>): Plot => ({
    name,
    lift,
    values: { 'Result group': group },
    ...more,
  })
  study.addResults('Stress', { 'Result group': 'Stress' }, [
    plot('Stress', 'Von Mises', { unit: 'MPa', ends: [0, most], valueAt: megapascals }),
    plot('Stress', 'Safety Factor', { ends: [least, HIGHEST_SAFETY], isReversed: true, valueAt: safety }),
  ])
  study.addResults('Displacement', { 'Result group': 'Displacement' }, [
    plot('Displacement', 'Total', { unit: 'mm', ends: [0, sag], valueAt: (x) => deflection(x) * 1000 }),
  ])
  return study.describe()
}
