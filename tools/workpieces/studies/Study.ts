import { view } from '../../buildings/Building'
import { MATERIALS } from '../../buildings/materials'
import { Solid } from '../../buildings/Solid'
import type { SimpleMaterial } from '../../modelFiles/materials'
import type { ModelDescription } from '../../modelFiles/model'
import type { PropertyData } from '../../modelFiles/properties'
import { type Piece, propertiesOf, Workpiece } from '../Workpiece'
import { LENGTH, SIDE } from './beam'
import { bentBar, COUNTS } from './bentBar'

/** The property by which a viewer knows the objects of a simulation. */
const ROLE = 'A1C6011B-E1A6-4ADF-975D-A0003C592F87'

const GREEN: SimpleMaterial = { color: [0.2, 0.55, 0.3], glossiness: 20 }

type Values = Record<string, PropertyData>

export interface Plot {
  name: string
  unit?: string
  /** The smallest and the largest value, where the colour scale ends. */
  ends: readonly [number, number]
  /** Small values are red. */
  isReversed?: boolean
  /** By metres from the held end and above the bar's middle. */
  valueAt(x: number, z: number): number
  /** How far the bar is drawn above its place, in metres. */
  lift(x: number): number
  /** What tells where the plot belongs. */
  values: Values
}

/** A steel bar that is held at one end, and what a simulation says about it. */
export class Study {
  private readonly workpiece = new Workpiece('悬臂梁 Cantilever')
  private readonly node: number
  private results: number | undefined

  constructor(name: string, type: string) {
    const half = SIDE / 2
    const bar = new Solid().box([0, -half, -half], [LENGTH, half, half])
    this.workpiece.add('钢梁 Steel bar', { pieces: [{ solid: bar, material: MATERIALS.steel }] })
    this.node = this.put('SIM_STUDY', name, this.workpiece.root, { 'Study Type': type })
    const plate = new Solid().box([-0.02, -2 * SIDE, -2 * SIDE], [0, 2 * SIDE, 2 * SIDE])
    const constraints = this.put('SIM_CONSTRAINTS', 'Constraints', this.node)
    this.put('SIM_CONSTRAINT', '固定端 Fixed end', constraints, {}, [{ solid: plate, material: GREEN }])
  }

  addLoad(name: string, values: Values, piece: Piece): void {
    const loads = this.put('SIM_LOADS', 'Loads', this.node)
    this.put('SIM_LOAD', name, loads, values, [piece])
  }

  addResults(group: string, values: Values, plots: readonly Plot[]): void {
    this.results ??= this.put('SIM_RESULTS', 'Simulation Results', this.node, COUNTS)
    const node = this.put('SIM_RESULTS_GROUP', group, this.results, values)
    for (const { name, unit, ends, isReversed, valueAt, lift, values } of plots) {
      const [low, high] = ends
      const share = (x: number, z: number) => {
        const part = (valueAt(x, z) - low) / (high - low)
        return isReversed ? 1 - part : part
      }
      const figures = {
        'Minimal value': figure(low),
        'Maximal value': figure(high),
        ...(unit && { Unit: unit }),
        'Lower referential value': figure(low),
        'Upper referential value': figure(high),
        'Scale reversed': isReversed ? 'True' : 'False',
      }
      this.put('SIM_RESULTS_SCALAR_PLOT', name, node, { ...figures, ...values }, bentBar(lift, share))
    }
  }

  describe(): ModelDescription {
    // The results' panel leaves free the left of a window.
    return this.workpiece.describe({ cameras: [view([1.6, -1.4, 0.85], [0.82, 0, -0.12])] })
  }

  /** Viewers read the name among the properties, and show it by the locale key that it is. */
  private put(role: string, name: string, parent: number, values: Values = {}, pieces?: Piece[]): number {
    const properties = [{ name: ROLE, value: role, hidden: true }, ...propertiesOf({ Name: name, ...values })]
    return this.workpiece.add(name, { parent, properties, pieces })
  }
}

/** As engineers write it: three digits count. */
export function figure(value: number): string {
  return value.toPrecision(3)
}
