import type { NodeValues } from '../shared/nodeValues'
import type { SimulationDef } from './SimulationDef'

/** Display name of the property that tells what an object is to a simulation. */
const ROLE = 'A1C6011B-E1A6-4ADF-975D-A0003C592F87'

/** Empty for what belongs to the model itself. */
export function roleOf(values: NodeValues): string {
  return textOf(values, ROLE)
}

/** The study comes before its results, since it tells of which kind they are. */
export function fileNode(def: SimulationDef, node: number, values: NodeValues): void {
  def.simNodes.push(node)
  const name = textOf(values, 'Name')
  switch (roleOf(values)) {
    case 'SIM_STUDY':
      def.studyNode = node
      def.modalAnalysis ||= values.get('Study Type') === 'SimCaseModalFrequencies'
      break
    case 'SIM_CONSTRAINTS':
      def.constraintsNode = node
      break
    case 'SIM_CONSTRAINT':
      def.constraintNodes.push(node)
      break
    case 'SIM_LOADS':
      def.loadsNode = node
      break
    case 'SIM_LOAD':
      def.loadNodes.push(node)
      break
    case 'SIM_RESULTS':
      def.resultsNode = node
      break
    case 'SIM_RESULTS_GROUP':
      if (!def.modalAnalysis) def.associateResultGroup(name, node)
      break
    case 'SIM_RESULTS_SCALAR_PLOT':
      if (def.modalAnalysis) def.associateModalResult(name, node)
      else def.associateResult(name, node)
  }
}

/** Empty where the object has no such value. */
export function textOf(values: NodeValues | undefined, name: string): string {
  return String(values?.get(name) ?? '')
}
