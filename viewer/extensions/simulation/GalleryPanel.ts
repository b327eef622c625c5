import './simulation.css'
import type { Viewer3D } from '../../core/Viewer3D'
import { element, markOwn, showKey, showKeyIn } from '../../foundation/dom'
import { type InstanceTree, idOf, type TreeNode } from '../../scene/InstanceTree'
import { ISOLATE_EVENT } from '../../shared/eventNames'
import {
  DockingPanel,
  type PanelOptions,
  TITLE_HEIGHT,
  ViewerPanelMixin,
} from '../../ui/widgets/DockingPanel'
import { type NodeValues, readNodes } from '../shared/nodeValues'
import { markWhole, showBesidePanels } from '../shared/viewCommands'
import { type Entry, figureOf, groupsOf, hasPlots, modesOf, plotsIn, type StudyValues } from './results'
import { fileNode, roleOf, textOf } from './roles'
import type { Simulation } from './Simulation'
import { NONE, publishDef, SimulationDef, withdrawDef } from './SimulationDef'

/** In pixels, of a panel that is no sheet. */
const WIDTH = 380

/**
 * Offers the results of a simulation study, and shows the chosen one on the model. It knows what belongs to the
 * simulation, and decides which of that is visible.
 */
export class GalleryPanel extends DockingPanel {
  /** Until the panel's end. */
  declare viewer: Viewer3D
  /** From the first time that all objects are sorted. */
  simDef: SimulationDef | null = null
  instanceTree: InstanceTree | null = null
  readonly kPanelExpandedHeight = 420
  readonly kPanelCollapsedHeight = 35

  readonly resultsGroup = element('select', 'simulation-resultGroup')
  readonly resultTypes = element('select', 'simulation-resultTypes')
  readonly colorScale = element('div', 'simulation-colorscale')
  readonly colorScaleTopText = element('span')
  readonly colorScaleBottomText = element('span')
  private readonly figures = element('table', 'simulation-figures')
  private readonly analysisType = this.addFigure('Analysis Type')
  private readonly nodeCount = this.addFigure('Nodes')
  private readonly elementCount = this.addFigure('Elements')
  private readonly smallest = this.addFigure('Min')
  private readonly largest = this.addFigure('Max')

  private values: StudyValues = new Map()
  /** The model without its root, in as few objects as possible. */
  private modelParts: number[] = []
  private readonly marked = new Set<number>()
  private sorting: AbortController | undefined

  constructor(viewer: Viewer3D) {
    super(viewer.container, 'Simulation-Panel', 'Simulation Results', undefined, { viewer })
    const { container, resultsGroup, resultTypes, colorScale, figures } = this
    container.classList.add('measurePanel', 'simulation-panel')
    container.dockRight = true
    container.style.width = `${WIDTH}px`
    container.style.minHeight = `${this.kPanelCollapsedHeight}px`
    container.style.setProperty('--expanded-height', `${this.kPanelExpandedHeight}px`)
    const ends = element('div', 'simulation-ends', {}, this.colorScaleTopText, this.colorScaleBottomText)
    this.createScrollContainer({ heightAdjustment: TITLE_HEIGHT }).append(
      element('div', 'simulation-lists', {}, resultsGroup, resultTypes),
      element('div', 'simulation-scale', {}, colorScale, ends),
      figures,
    )
    showKeyIn(resultsGroup, 'Simulation Results')
    showKeyIn(resultTypes, 'Type')
    this.addEventListener(resultsGroup, 'change', () => {
      this.fillTypes()
      this.setSimObjectsVisibility()
    })
    this.addEventListener(resultTypes, 'change', () => this.setSimObjectsVisibility())
    this.addEventListener(viewer, ISOLATE_EVENT, ({ nodeIdArray, model }) => {
      if (model === viewer.engine.model) this.followIsolation(nodeIdArray)
    })
  }

  override uninitialize(): void {
    this.sorting?.abort()
    this.unmarkAll()
    if (this.simDef) withdrawDef(this.simDef)
    this.simDef = null
    super.uninitialize()
    Reflect.deleteProperty(this, 'viewer')
  }

  /** A study without a name is one of several simulations. */
  override setTitle(text: string, options?: PanelOptions): void {
    if (text) super.setTitle(text, options)
    else super.setTitle('Simulations', { localizeTitle: true })
  }

  // --- What belongs to the simulation -------------------------------------------------------------------------

  /** Shows the results of a model as soon as its objects are sorted. */
  initModel(tree: InstanceTree, extension: Simulation): void {
    if (!this.viewer) return
    this.processNodes(tree, (def) => {
      def.simExt = extension
      this.setSimulationDef(def)
      extension.initPanels()
    })
  }

  /** Sorts all objects of the viewer's model. Only the latest run completes. */
  async processNodes(tree: InstanceTree, onComplete: (def: SimulationDef) => void): Promise<void> {
    const { viewer } = this
    const { model } = viewer.engine
    if (!model) return
    this.sorting?.abort()
    this.sorting = new AbortController()
    const { signal } = this.sorting
    const nodes: number[] = []
    tree.enumNodeChildren(tree.getRootId(), (node) => nodes.push(node), true)

    const modelNodes: number[] = []
    const values = new Map<number, NodeValues>()
    const sort = (node: number, own: NodeValues) => {
      const role = roleOf(own)
      if (role) values.set(node, own)
      else modelNodes.push(node)
      // All plots lie in the same place.
      if (role === 'SIM_RESULTS') viewer.hide(node)
    }
    await readNodes(model, nodes, sort, signal)
    if (signal.aborted || treeOf(viewer) !== tree) return

    this.values = values
    const def = this.simDef ?? new SimulationDef()
    def.reset()
    def.modelNodes = modelNodes
    for (const [node, own] of values) fileNode(def, node, own)
    publishDef(def)
    onComplete(def)
  }

  isModelNode(node: number): boolean {
    return this.sorted?.modelNodes.includes(node) ?? false
  }

  isSimLoadNode(node: number): boolean {
    return this.sorted?.loadNodes.includes(node) ?? false
  }

  isSimConstraintNode(node: number): boolean {
    return this.sorted?.constraintNodes.includes(node) ?? false
  }

  isSimLoadsNode(node: number): boolean {
    return isThere(node) && node === this.sorted?.loadsNode
  }

  isSimConstraintsNode(node: number): boolean {
    return isThere(node) && node === this.sorted?.constraintsNode
  }

  isSimStudyNode(node: number): boolean {
    return isThere(node) && node === this.sorted?.studyNode
  }

  isSimResultsNode(node: number): boolean {
    return isThere(node) && node === this.sorted?.resultsNode
  }

  /** None while it still tells of the model before. */
  private get sorted(): SimulationDef | null {
    return this.simDef && this.instanceTree === treeOf(this.viewer) ? this.simDef : null
  }

  // --- Lists and figures --------------------------------------------------------------------------------------

  /** Fills the panel. It shows itself when there is any result. */
  setSimulationDef(def: SimulationDef): void {
    const { values, viewer } = this
    this.simDef = def
    this.instanceTree = treeOf(viewer)
    this.modelParts = this.findModelParts(def)
    this.marked.clear()
    this.setTitle(textOf(values.get(def.studyNode ?? NONE), 'Name'), { localizeTitle: true })
    showKey(this.analysisType, def.modalAnalysis ? 'Modal Frequencies' : 'Static Stress')
    const results = values.get(def.resultsNode)
    this.nodeCount.textContent = textOf(results, 'Nodes')
    this.elementCount.textContent = textOf(results, 'Elements')

    setEntries(this.resultsGroup, groupsOf(def))
    this.fillTypes()
    if (hasPlots(def, values)) {
      def.simExt?.showResultsDlg(true)
      def.simExt?.applySettings()
    }
    this.setSimObjectsVisibility()
    showBesidePanels(viewer)
  }

  /** Lists the plots of a static study that belong to a group. */
  fillResultTypes(group: number): void {
    const { simDef, values } = this
    if (simDef) setEntries(this.resultTypes, plotsIn(group, simDef, values))
  }

  /** Lists the modes of a modal study by the name of their result. */
  fillModalResultTypes(name: string): void {
    const { simDef, values } = this
    if (!simDef) return
    const modes = modesOf(name, simDef, values)
    for (const { value, text } of modes) simDef.associateResult(text, Number(value))
    setEntries(this.resultTypes, modes)
  }

  private fillTypes(): void {
    const { value } = this.resultsGroup
    if (this.simDef?.modalAnalysis) this.fillModalResultTypes(value)
    else this.fillResultTypes(Number(value))
  }

  private showFigures(plot: NodeValues | undefined): void {
    const endOf = (name: string) => {
      const figure = figureOf(plot, name)
      return figure && `- ${figure}`
    }
    this.smallest.textContent = figureOf(plot, 'Minimal value')
    this.largest.textContent = figureOf(plot, 'Maximal value')
    this.colorScaleTopText.textContent = endOf('Upper referential value')
    this.colorScaleBottomText.textContent = endOf('Lower referential value')
    const isReversed = textOf(plot, 'Scale reversed').toLowerCase() === 'true'
    this.colorScale.classList.toggle('reversed', isReversed)
  }

  private addFigure(key: string): HTMLElement {
    const row = markOwn(this.figures.insertRow())
    row.append(element('td', '', { key }))
    return markOwn(row.insertCell())
  }

  // --- What is visible ----------------------------------------------------------------------------------------

  /** Shows the chosen plot with loads and constraints. One of these is marked when it is given. */
  setSimObjectsVisibility(node?: number): void {
    const def = this.sorted
    if (!def) return
    const { value } = this.resultTypes
    const plot = value ? Number(value) : NONE
    // What is shown later may lie in what is hidden before.
    this.setModelNodesVisible(plot === NONE)
    this.setNodeVisibility(def.resultsNode, false)
    this.showFigures(this.values.get(plot))
    if (plot === NONE) {
      if (!hasPlots(def, this.values)) def.simExt?.showResultsDlg(false)
      return
    }
    for (const shown of [plot, def.loadsNode, def.constraintsNode]) this.setNodeVisibility(shown, true)
    if (node !== undefined && node !== def.studyNode) this.hightlightNode(node, true)
  }

  setModelNodesVisible(visible: boolean): void {
    if (!this.sorted) return
    if (visible) this.viewer.show(this.modelParts)
    else this.viewer.hide(this.modelParts)
  }

  setNodeVisibility(node: number | undefined, visible: boolean): void {
    if (!this.sorted || !isThere(node)) return
    if (visible) this.viewer.show(node)
    else this.viewer.hide(node)
  }

  /** Marks an object with all that lies below it, or takes the marks away. The root is never marked. */
  hightlightNode(node: number | undefined, on: boolean): void {
    const { instanceTree, marked, sorted } = this
    if (!instanceTree || !sorted || !isThere(node) || (on && node === instanceTree.getRootId())) return
    if (on) marked.add(node)
    else marked.delete(node)
    markWhole(this.viewer, node, on)
  }

  /** Leaves the model alone in the picture. */
  hideSimulation(): void {
    const { loadsNode, constraintsNode, resultsNode } = this.sorted ?? {}
    for (const node of [loadsNode, constraintsNode, resultsNode]) this.setNodeVisibility(node, false)
  }

  private unmarkAll(): void {
    for (const node of this.marked) this.hightlightNode(node, false)
  }

  private followIsolation(nodes: readonly TreeNode[]): void {
    this.unmarkAll()
    if (nodes.length === 0) this.setSimObjectsVisibility()
    else if (nodes.length === 1 && this.isModelNode(idOf(nodes[0]))) this.hideSimulation()
  }

  private findModelParts({ modelNodes }: SimulationDef): number[] {
    const { instanceTree } = this
    if (!instanceTree) return []
    const ofModel = new Set(modelNodes)
    const parts: number[] = []
    const collect = (node: number) => {
      if (ofModel.has(node)) parts.push(node)
      else instanceTree.enumNodeChildren(node, collect)
    }
    instanceTree.enumNodeChildren(instanceTree.getRootId(), collect)
    return parts
  }
}

ViewerPanelMixin(GalleryPanel)

/** Visibility acts on the first of several models. */
function treeOf({ engine }: Viewer3D): InstanceTree | null {
  return engine.model?.getData().instanceTree ?? null
}

function isThere(node: number | undefined): node is number {
  return node !== undefined && node !== NONE
}

/** A list with a single entry offers no choice, and shows that. */
function setEntries(list: HTMLSelectElement, entries: readonly Entry[]): void {
  const options = entries.map(({ value, ...shown }) => Object.assign(element('option', '', shown), { value }))
  list.replaceChildren(...options)
  list.disabled = options.length < 2
}
