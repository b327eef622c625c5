import type { NodeValues } from '../shared/nodeValues'
import { textOf } from './roles'
import type { SimulationDef } from './SimulationDef'

/** What a list offers: a text as it is, or one that follows the language. */
export interface Entry {
  value: string
  text?: string
  key?: string
}

/** What each object of the study says about itself. */
export type StudyValues = ReadonlyMap<number, NodeValues>

/** Of a static study the groups of its results, of a modal one the results themselves. */
export function groupsOf({ modalAnalysis, modalResults, resultGroups }: SimulationDef): Entry[] {
  if (modalAnalysis) return Array.from(modalResults.keys(), (name) => ({ value: name, key: name }))
  return byRisingId(resultGroups).map(([node, name]) => ({ value: String(node), key: name }))
}

/** The plots of a static study that belong to a group. Values are their ids. */
export function plotsIn(group: number, { resultTypes }: SimulationDef, values: StudyValues): Entry[] {
  const groupOf = (node: number) => values.get(node)?.get('Result group')
  return byRisingId(resultTypes)
    .filter(([plot]) => groupOf(plot) === groupOf(group))
    .map(([plot, name]) => ({ value: String(plot), key: name }))
}

/** The plots of a modal study by the name of their result, each with its frequency. */
export function modesOf(name: string, { modalResults }: SimulationDef, values: StudyValues) {
  return (modalResults.get(name) ?? [])
    .filter((plot) => textOf(values.get(plot), 'Result type') === name)
    .map((plot) => ({ value: String(plot), text: textOf(values.get(plot), 'Mode') }))
}

export function hasPlots(def: SimulationDef, values: StudyValues): boolean {
  return groupsOf(def).some(({ value }) => {
    const plots = def.modalAnalysis ? modesOf(value, def, values) : plotsIn(Number(value), def, values)
    return plots.length > 0
  })
}

/** With its unit, if there is any. */
export function figureOf(plot: NodeValues | undefined, name: string): string {
  const value = textOf(plot, name)
  const unit = textOf(plot, 'Unit')
  return value && unit ? `${value} ${unit}` : value
}

function byRisingId(names: ReadonlyMap<number, string>): [number, string][] {
  return Array.from(names).sort(([a], [b]) => a - b)
}
