import { type InstanceTree, idOf } from '../../scene/InstanceTree'
import {
  AGGREGATE_SELECTION_CHANGED_EVENT,
  GEOMETRY_LOADED_EVENT,
  ISOLATE_EVENT,
  SHOW_EVENT,
} from '../../shared/eventNames'
import { ViewerModelStructurePanel } from '../../ui/panels/ViewerModelStructurePanel'
import { readNodes } from '../shared/nodeValues'
import { markWhole, showBesidePanels } from '../shared/viewCommands'
import { subtreesWithout } from './subtreesWithout'

/** Display name of the property that tells what an object is in the machining plan. */
const ROLE = '9429B915-D020-4CEB-971B-6ADD0A5D4BFA'

/**
 * The structure of a model that brings the plan of its machining along: setups, operations, tools, stock and folders.
 * The part itself is always shown, and of the plan what was asked for. All other objects have no role.
 */
export class CAMModelStructurePanel extends ViewerModelStructurePanel {
  /** Whatever has a role. */
  readonly camNodes: number[] = []
  /** The rest: the part's own objects. */
  readonly camModelNodes: number[] = []
  readonly camSetupNodes: number[] = []
  readonly camOperationNodes: number[] = []
  readonly camToolNodes: number[] = []
  readonly camStockNodes: number[] = []
  readonly camFolderNodes: number[] = []
  private readonly lists = new Map<unknown, number[]>([
    ['CAM_Setup', this.camSetupNodes],
    ['CAM_Operation', this.camOperationNodes],
    ['CAM_Tool', this.camToolNodes],
    ['CAM_Stock', this.camStockNodes],
    ['CAM_Folder', this.camFolderNodes],
  ])
  /** By node. */
  private readonly roles = new Map<number, unknown>()
  /** Together they are the part, and nothing of the plan. */
  private partNodes: number[] = []
  private sorting = new AbortController()

  override initialize(): void {
    super.initialize()
    const { viewer } = this
    if (!viewer.engine.model?.isLoadDone()) {
      const hidePlan = () => {
        this.removeEventListener(viewer, GEOMETRY_LOADED_EVENT, hidePlan)
        this.SetCAMNodeVisible(false)
      }
      this.addEventListener(viewer, GEOMETRY_LOADED_EVENT, hidePlan)
    }
    this.addEventListener(viewer, SHOW_EVENT, ({ nodeIdArray, model }) => {
      if (model !== viewer.engine.model) return
      for (const node of nodeIdArray) this.setCamNodeVisibility(idOf(node))
    })
    this.addEventListener(viewer, AGGREGATE_SELECTION_CHANGED_EVENT, ({ selections }) => {
      const own = selections.find(({ model }) => model === viewer.engine.model)
      for (const node of own?.nodeArray ?? []) this.HideHightlightCAMNode(node)
    })
    this.addEventListener(viewer, ISOLATE_EVENT, ({ nodeIdArray, model }) => {
      if (model !== viewer.engine.model) return
      for (const node of nodeIdArray) this.setCamNodeVisibility(idOf(node))
      if (nodeIdArray.length > 0) return
      this.SetModelVisible()
      this.SetCAMNodeVisible(true)
    })
  }

  override uninitialize(): void {
    this.sorting.abort()
    super.uninitialize()
  }

  /** Opens with the part alone, once it is known what belongs to it. */
  override setModel(instanceTree: InstanceTree, modelTitle?: string): void {
    this.sortCamNodes(instanceTree, () => {
      super.setModel(instanceTree, modelTitle)
      this.SetCAMNodeVisible(false)
      this.setVisible(true)
      this.ExpandSetupNodes()
      this.resizeToContent()
      showBesidePanels(this.viewer)
    })
  }

  /** A later call ends the one under way, whose `done` is never called. */
  async sortCamNodes(instanceTree: InstanceTree, done: () => void): Promise<void> {
    this.sorting.abort()
    this.sorting = new AbortController()
    const { signal } = this.sorting
    const { camNodes, camModelNodes, lists, roles } = this
    for (const list of [camNodes, camModelNodes, ...lists.values()]) list.length = 0
    roles.clear()
    this.partNodes = []

    const [, ...nodes] = nodesOf(instanceTree)
    const { model } = this.viewer.engine
    const sort = (node: number, role: unknown) => {
      if (!role) {
        camModelNodes.push(node)
        return
      }
      roles.set(node, role)
      lists.get(role)?.push(node)
      camNodes.push(node)
    }
    if (model) await readNodes(model, nodes, (node, values) => sort(node, values.get(ROLE)), signal)
    if (signal.aborted) return
    this.partNodes = subtreesWithout(instanceTree, camNodes)
    done()
  }

  // --- Roles --------------------------------------------------------------------------------------------------

  IsCAMNode(node: number): boolean {
    return this.roles.has(node)
  }

  IsCAMSetupNode(node: number): boolean {
    return this.roles.get(node) === 'CAM_Setup'
  }

  IsCAMStockNode(node: number): boolean {
    return this.roles.get(node) === 'CAM_Stock'
  }

  IsCAMToolNode(node: number): boolean {
    return this.roles.get(node) === 'CAM_Tool'
  }

  IsCAMOperationNode(node: number): boolean {
    return this.roles.get(node) === 'CAM_Operation'
  }

  IsCAMFolderNode(node: number): boolean {
    return this.roles.get(node) === 'CAM_Folder'
  }

  // --- Rows ---------------------------------------------------------------------------------------------------

  override shouldInclude(node: number): boolean {
    return !this.IsCAMStockNode(node)
  }

  override isGroupNode(node: number): boolean {
    return !this.IsCAMOperationNode(node) && super.isGroupNode(node)
  }

  override onClick(node: number, event: MouseEvent): void {
    super.onClick(node, event)
    this.SetModelVisible()
    this.setCamNodeVisibility(node)
    this.viewer.fitToView()
  }

  /** Also opens the way to them. */
  ExpandSetupNodes(): void {
    for (const node of this.camSetupNodes) {
      this.tree?.setCollapsed(node, false, true)
      this.tree?.setCollapsed(node, false)
    }
  }

  // --- What is shown ------------------------------------------------------------------------------------------

  /** With all that lies below. The panel hears of it like everybody else, and so of each node that it shows itself. */
  setNodeVisibility(node: number | number[], visible: boolean): void {
    if (Array.isArray(node) && node.length === 0) return
    if (visible) this.viewer.show(node)
    else this.viewer.hide(node)
  }

  SetModelVisible(): void {
    this.setNodeVisibility(this.partNodes, true)
  }

  /** Tools stay hidden in any case. */
  SetCAMNodeVisible(visible: boolean): void {
    // Each node that appears hides some of those below it, and one of these may be next.
    if (visible) for (const node of this.camNodes) this.setNodeVisibility(node, true)
    else this.setNodeVisibility(this.camNodes, false)
    this.SetToolNodeVisible(false)
  }

  SetToolNodeVisible(visible: boolean): void {
    this.setNodeVisibility(this.camToolNodes, visible)
  }

  /** For a node that has appeared: a setup shows its stock, and what has rows of its own waits for a click. */
  setCamNodeVisibility(node: number): void {
    if (this.IsCAMSetupNode(node)) {
      this.setNodeVisibility(
        this.childrenOf(node).filter((child) => this.IsCAMStockNode(child)),
        true,
      )
    }
    this.setNodeVisibility(this.childrenApart(node), false)
  }

  HideHightlightCAMNode(node: number): void {
    for (const child of this.childrenApart(node)) this.HideHightlightNode(child)
  }

  HideHightlightNode(node: number): void {
    markWhole(this.viewer, node, false)
  }

  /** Those right below a node that are neither shown nor marked with it. */
  private childrenApart(node: number): number[] {
    const children = this.childrenOf(node)
    if (this.IsCAMSetupNode(node)) return children.filter((child) => !this.IsCAMStockNode(child))
    if (this.IsCAMOperationNode(node)) return children.filter((child) => this.IsCAMToolNode(child))
    return this.IsCAMFolderNode(node) ? children : []
  }

  private childrenOf(node: number): number[] {
    const children: number[] = []
    this.instanceTree?.enumNodeChildren(node, (child) => children.push(child))
    return children
  }
}

/** The root comes first, and each child before those below it. */
function nodesOf(tree: InstanceTree): number[] {
  const nodes: number[] = []
  tree.enumNodeChildren(tree.getRootId(), (node) => nodes.push(node), true)
  return nodes
}
