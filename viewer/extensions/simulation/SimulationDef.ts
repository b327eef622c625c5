import type { ModelStructurePanel } from '../../ui/panels/ModelStructurePanel'
import type { Simulation } from './Simulation'

/** In the order in which they were filled. */
const inUse = new Set<SimulationDef>()

/** In place of an object that the model doesn't have. The object 0 may be the root. */
export const NONE = -1

/** The objects of a simulation study, sorted by what they are. All are ids of the object tree. */
export class SimulationDef {
  studyNode: number | undefined
  constraintsNode = NONE
  constraintNodes: number[] = []
  loadsNode = NONE
  loadNodes: number[] = []
  resultsNode = NONE
  /** Nothing fills it. Host pages know it, like the panel below. */
  bodyNode = NONE
  /** What each plot shows. */
  resultTypes = new Map<number, string>()
  /** Of a static study, with their names. */
  resultGroups = new Map<number, string>()
  /** All that belong to the simulation, and then those of the model itself, each before what lies below it. */
  simNodes: number[] = []
  modelNodes: number[] = []
  modalAnalysis = false
  /** The plots of a modal study by the name of the result. */
  modalResults = new Map<string, number[]>()
  modelStructurePanel: ModelStructurePanel | null = null
  simExt: Simulation | null = null

  associateResult(name: string, node: number): void {
    this.resultTypes.set(node, name)
  }

  associateResultGroup(name: string, node: number): void {
    this.resultGroups.set(node, name)
  }

  associateModalResult(name: string, node: number): void {
    const plots = this.modalResults.get(name)
    if (plots) plots.push(node)
    else this.modalResults.set(name, [node])
  }

  /** Makes it ready for another model. It stays with its extension. */
  reset(): void {
    const { simExt } = this
    Object.assign(this, new SimulationDef(), { studyNode: NONE, simExt })
  }
}

/** The one that was filled last, of all panels on the page. */
export function latestDef(): SimulationDef | undefined {
  return Array.from(inUse).at(-1)
}

export function publishDef(def: SimulationDef): void {
  inUse.delete(def)
  inUse.add(def)
}

export function withdrawDef(def: SimulationDef): void {
  inUse.delete(def)
}
