import { HIDE_EVENT, ISOLATE_EVENT, SHOW_EVENT } from '../shared/eventNames'
import { type InstanceTree, idOf, type TreeNode } from './InstanceTree'
import type { RenderModel } from './RenderModel'
import type { SceneHost } from './SceneHost'

/**
 * Hides, isolates and switches off the objects of one model. Hidden ones can be drawn as ghosts; what is off is not
 * drawn at all. The two states don't touch each other.
 */
export class VisibilityManager {
  /** While something is isolated: what is shown. */
  private readonly isolatedNodes = new Set<TreeNode>()
  /** While nothing is isolated: what is hidden. */
  private readonly hiddenNodes = new Set<TreeNode>()
  /** The two lists tell all. They don't when a part of what they name was changed by itself. */
  private isAllListed = true
  /**
   * Before there is a tree nobody knows what lies below an object. What each was told last is kept in that order,
   * and done once more when the tree comes.
   */
  private readonly early = {
    isolated: false,
    visible: new Map<number, boolean>(),
    off: new Map<number, boolean>(),
  }

  constructor(
    private readonly engine: SceneHost,
    private readonly model: RenderModel,
  ) {}

  getInstanceTree(): InstanceTree | undefined {
    return this.model.getData().instanceTree
  }

  getIsolatedNodes(): TreeNode[] {
    return Array.from(this.isolatedNodes)
  }

  getHiddenNodes(): TreeNode[] {
    return Array.from(this.hiddenNodes)
  }

  /** Whether isolating these, or hiding those where nothing is isolated, would change nothing. */
  isShownAs(isolated: readonly number[], hidden: readonly number[]): boolean {
    const [wanted, actual] = isolated.length
      ? [isolated, this.isolatedNodes]
      : [hidden, this.isolatedNodes.size ? null : this.hiddenNodes]
    const ids = new Set(Array.from(actual ?? [], idOf))
    return (
      this.isAllListed &&
      actual !== null &&
      new Set(wanted).size === ids.size &&
      wanted.every((id) => ids.has(id))
    )
  }

  /** The root, or nothing, ends an isolation. */
  isolate(node?: TreeNode | TreeNode[] | null): void {
    if (Array.isArray(node)) this.isolateMultiple(node)
    else if (!node || idOf(node) === this.getInstanceTree()?.getRootId()) this.isolateNone()
    else this.isolateMultiple([node])
  }

  isolateNone(): void {
    this.isAllListed = true
    this.setAllVisible(true)
    this.isolatedNodes.clear()
    this.hiddenNodes.clear()
    this.engine.visibilityChanged()
    this.engine.redraw()
    this.fire(ISOLATE_EVENT, [])
  }

  isolateMultiple(nodes?: TreeNode[] | null): void {
    if (!nodes?.length) {
      this.isolateNone()
      return
    }
    this.setAllVisible(false)
    this.isAllListed = true
    this.hiddenNodes.clear()
    this.isolatedNodes.clear()
    for (const node of nodes) this.isolatedNodes.add(node)
    for (const node of nodes) this.changeVisibility(node, true)
    this.engine.visibilityChanged()
    this.fire(ISOLATE_EVENT, nodes)
    this.engine.redraw()
  }

  hide(node: TreeNode | TreeNode[]): void {
    this.setVisibility(node, false)
  }

  show(node: TreeNode | TreeNode[]): void {
    this.setVisibility(node, true)
  }

  /** Does nothing before there is a tree. */
  toggleVisibility(node: TreeNode): void {
    const tree = this.getInstanceTree()
    if (tree) this.setVisibility(node, tree.isNodeHidden(idOf(node)))
  }

  setVisibilityOnNode(node: TreeNode, visible: boolean): void {
    this.changeVisibility(node, visible)
    this.engine.visibilityChanged()
  }

  updateNodeVisibilityTracking(node: TreeNode, visible: boolean): void {
    const isIsolation = this.isolatedNodes.size > 0
    const list = isIsolation ? this.isolatedNodes : this.hiddenNodes
    if (visible === isIsolation) list.add(node)
    else list.delete(node)
    this.isAllListed &&= visible === isIsolation

    if (idOf(node) !== this.getInstanceTree()?.getRootId()) return
    this.isolatedNodes.clear()
    this.hiddenNodes.clear()
    if (!visible) this.hiddenNodes.add(node)
    this.isAllListed = true
  }

  setNodeOff(node: TreeNode, off: boolean): void {
    this.switchSubtree(idOf(node), off)
    this.engine.visibilityChanged()
  }

  /** The tree has come. */
  onObjectTree(): void {
    const tree = this.getInstanceTree()
    const { isolated, visible, off } = this.early
    if (!tree || (!isolated && visible.size === 0 && off.size === 0)) return
    if (isolated) this.flagSubtree(tree, tree.getRootId(), true)
    for (const [dbId, value] of visible) this.showSubtree(dbId, value)
    for (const [dbId, value] of off) this.switchSubtree(dbId, value)
    this.early.isolated = false
    visible.clear()
    off.clear()
    this.engine.visibilityChanged()
  }

  private setVisibility(node: TreeNode | TreeNode[], visible: boolean): void {
    const nodes = Array.isArray(node) ? node : [node]
    if (nodes.length === 0) return
    for (const each of nodes) this.changeVisibility(each, visible)
    this.engine.visibilityChanged()
    this.fire(visible ? SHOW_EVENT : HIDE_EVENT, nodes)
  }

  private changeVisibility(node: TreeNode, visible: boolean): void {
    this.showSubtree(idOf(node), visible)
    this.updateNodeVisibilityTracking(node, visible)
  }

  private showSubtree(dbId: number, visible: boolean): void {
    const tree = this.getInstanceTree()
    if (tree) this.flagSubtree(tree, dbId, !visible)
    else remember(this.early.visible, dbId, visible)
    this.model.enumObjectFragments(dbId, true, (fragId) => this.model.setVisibility(fragId, visible))
  }

  private switchSubtree(dbId: number, off: boolean): void {
    const tree = this.getInstanceTree()
    if (tree) tree.enumNodeChildren(dbId, (node) => tree.setNodeOff(node, off), true)
    else remember(this.early.off, dbId, off)
    this.model.enumObjectFragments(dbId, true, (fragId) => this.model.setFragOff(fragId, off))
  }

  /** Every fragment, also one that belongs to no object. */
  private setAllVisible(visible: boolean): void {
    const tree = this.getInstanceTree()
    if (tree) this.flagSubtree(tree, tree.getRootId(), !visible)
    this.early.isolated = !tree && !visible
    this.early.visible.clear()
    this.model.setAllVisibility(visible)
  }

  private flagSubtree(tree: InstanceTree, dbId: number, hidden: boolean): void {
    tree.enumNodeChildren(dbId, (node) => tree.setNodeHidden(node, hidden), true)
  }

  private fire(type: string, nodeIdArray: TreeNode[]): void {
    this.engine.api.fireEvent({ type, nodeIdArray, model: this.model })
  }
}

/** The latest comes last. */
function remember(told: Map<number, boolean>, dbId: number, value: boolean): void {
  told.delete(dbId)
  told.set(dbId, value)
}
