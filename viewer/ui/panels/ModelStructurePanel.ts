/*
 * Builds a tree of a model's objects inside a docking panel and keeps the marks on its rows in
 * step with the selection. setModel stores the instance tree and resets uiCreated; createUI then
 * builds the rows at once if the panel is visible, or else when the visibility listener next runs.
 * Tree asks ObjectRows for labels, classes and children and reports clicks to it, and ObjectRows
 * passes both on to panel methods that derived panels can override. A selection made before the
 * rows exist waits in selectedNodes until createUI marks it.
 */
import { element } from '../../foundation/dom'
import { stderr } from '../../foundation/stderr'
import type { InstanceTree } from '../../scene/InstanceTree'
import type { ClickConfig } from '../../tools/clickActions'
import type { GestureEvent } from '../../tools/gestures'
import { DockingPanel, type PanelOptions, type ScrollOptions, TITLE_HEIGHT } from '../widgets/DockingPanel'
import { Tree } from '../widgets/Tree'
import { TreeDelegate } from '../widgets/TreeDelegate'
import './modelStructurePanel.css'

/**
 * Pixels that getContentSize adds below the rows.
 */
const BOTTOM = 35

export interface StructureOptions extends PanelOptions, ScrollOptions {
  /** Only the top level is open at first, which is the default. */
  startCollapsed?: boolean
  /** For models without a title. */
  defaultTitle?: string
  /** What clicks on the rows do to the model. */
  docStructureConfig?: ClickConfig
}

/** Shows the objects of a model as a tree, from the first time that the panel is visible. Nodes are object ids. */
export class ModelStructurePanel extends DockingPanel {
  /**
   * `declare` only narrows the type. A real field here could be set to undefined after super()
   * returns, and the options would be lost.
   */
  declare options: StructureOptions
  instanceTree: InstanceTree | null = null
  modelTitle = ''
  tree: Tree<number> | null = null
  /**
   * Kept even while there is no tree, so that createUI can mark these objects later.
   */
  selectedNodes: number[] = []
  /** Whether `tree` shows the present `instanceTree`. */
  uiCreated = false
  /**
   * Null until createUI has run. parentOf stops its climb here.
   */
  rootId: number | null = null

  constructor(
    parentContainer: HTMLElement,
    id: string,
    title: string,
    options?: StructureOptions,
    early?: object,
  ) {
    // `||` and not `??`: a heightAdjustment of 0 also becomes TITLE_HEIGHT.
    const heightAdjustment = options?.heightAdjustment || TITLE_HEIGHT
    // `left` comes after the spread, so it wins over a value in the caller's options.
    super(parentContainer, id, title, { ...options, heightAdjustment, left: true } as PanelOptions, early)
    this.container.classList.add('modelStructurePanel')
    this.createScrollContainer(this.options)
    this.addVisibilityListener((isVisible) => {
      if (!isVisible) return
      // The rows are built once per model. Later openings find uiCreated set and just fit the size
      // again.
      if (!this.uiCreated) this.createUI()
      this.resizeToContent()
    })
  }

  setModel(instanceTree: InstanceTree | null, modelTitle = ''): void {
    this.instanceTree = instanceTree
    this.modelTitle = modelTitle
    // Must be reset before the visibility check: a hidden panel relies on it to build the new
    // model's rows when it opens.
    this.uiCreated = false
    if (!this.isVisible()) return
    this.createUI()
    this.resizeToContent()
  }

  createUI(): void {
    const { instanceTree, modelTitle, options } = this
    if (!instanceTree) return
    const title = modelTitle || options.defaultTitle
    // A title from the model or the options is shown as it is. Only the fallback word is treated
    // as a locale key.
    this.setTitle(title || 'Browser', { localizeTitle: !title })

    const rootId = instanceTree.getRootId()
    const children: number[] = []
    instanceTree.enumNodeChildren(rootId, (child) => children.push(child))
    // True when the root merely wraps one object of the same name, such as a root "House" whose
    // single child is "House". The root's row is then left out, so that the name doesn't stand
    // there twice.
    const isRepeated =
      children.length === 1 && instanceTree.getNodeName(children[0]) === instanceTree.getNodeName(rootId)
    const startCollapsed = options.startCollapsed !== false
    // Set before the tree is made, because ObjectRows answers questions about parents through
    // parentOf, which compares with rootId.
    this.rootId = rootId
    // The old rows go first, or the new tree would stand below them in the same container.
    this.scrollContainer.replaceChildren()
    const tree = new Tree(new ObjectRows(this), rootId, this.scrollContainer, {
      // A root with the id 0 stands for several objects at the top and is none itself.
      excludeRoot: isRepeated || rootId === 0,
      localize: true,
      startCollapsed,
    })
    // Opens the root again so that the top level can be seen. If the root repeats its child's
    // name, the child is the top row and has to be opened as well, or the panel would show a
    // single closed row.
    if (startCollapsed) {
      tree.setCollapsed(rootId, false)
      if (isRepeated) tree.setCollapsed(children[0], false)
    }
    // addClass and markSelection reach the rows through this.tree, so it has to be set before the
    // selection is marked.
    this.tree = tree
    this.uiCreated = true
    this.markSelection(this.selectedNodes)
  }

  // --- For derived panels -------------------------------------------------------------------------------------

  /** The object's name, or "Object " and its id. */
  getNodeLabel(node: number): string {
    // `||` lets an empty name fall back to the id too, so that no row is blank.
    return this.instanceTree?.getNodeName(node) || `Object ${node}`
  }

  getNodeClass(_node: number): string {
    return ''
  }

  /**
   * Without a model the count is taken as 0, so nothing is a group.
   */
  isGroupNode(node: number): boolean {
    return (this.instanceTree?.getChildCount(node) ?? 0) > 0
  }

  /** Whether the tree shows the object and those below it. */
  shouldInclude(_node: number): boolean {
    return true
  }

  onClick(node: number, _event: MouseEvent): void {
    this.setSelection([node])
  }

  onDoubleClick(_node: number, _event: MouseEvent | GestureEvent): void {}

  onIconClick(node: number, _event: MouseEvent): void {
    this.setGroupCollapsed(node, !this.isGroupCollapsed(node))
  }

  /**
   * Objects without children are ignored. The panel is fitted again afterwards because opening or
   * closing a group changes the height of the rows.
   */
  setGroupCollapsed(node: number, collapsed: boolean): void {
    if (!this.isGroupNode(node)) return
    this.tree?.setCollapsed(node, collapsed)
    this.resizeToContent()
  }

  isGroupCollapsed(node: number): boolean {
    return this.isGroupNode(node) && (this.tree?.isCollapsed(node) ?? false)
  }

  onRightClick(_node: number, _event: MouseEvent | GestureEvent): void {}

  override onTitleClick(_event: MouseEvent): void {}

  override onTitleDoubleClick(_event: MouseEvent): void {}

  /** The node is -1 when the pointer leaves a row. */
  onHover(_node: number, _event: MouseEvent): void {}

  // --- Marks --------------------------------------------------------------------------------------------------

  /** Marks the rows of these objects, and those of all objects above them. */
  setSelection(nodes: number[]): void {
    // The old marks are taken off before the new ones are set. If the selection moves from 5 to 6
    // and both lie under 2, then 2 loses its class and gets it back; in the other order it would
    // end up unmarked. Before the rows exist, the ids are just remembered.
    if (this.uiCreated) {
      for (const above of this.ancestorsOf(this.selectedNodes)) this.removeClass(above, 'ancestor-selected')
      this.markSelection(nodes)
    }
    this.selectedNodes = nodes
  }

  override getContentSize(): { height: number; width: number } {
    if (!this.tree) return { height: 0, width: 0 }
    const { clientHeight, clientWidth } = this.tree.getRootContainer()
    // Rows, title allowance and bottom margin together: rows of 200 pixels with an adjustment of
    // 50 give 200 + 50 + 35 = 285.
    return { height: clientHeight + (this.options.heightAdjustment ?? 0) + BOTTOM, width: clientWidth }
  }

  /**
   * Answers false while there is no tree, as removeClass does.
   */
  addClass(id: number, className: string): boolean {
    return this.tree?.addClass(id, className) ?? false
  }

  removeClass(id: number, className: string): boolean {
    return this.tree?.removeClass(id, className) ?? false
  }

  /** Dims the rows of hidden objects. */
  protected markHidden(): void {
    const { instanceTree, tree, uiCreated } = this
    if (!instanceTree || !tree || !uiCreated) return
    // Sets or clears the class on every row the tree has, so it can be called again after objects
    // are shown. Number() turns the key into the numeric id that isNodeHidden takes.
    for (const [id, row] of tree.nodeToElement) {
      row.classList.toggle('dim', instanceTree.isNodeHidden(Number(id)))
    }
  }

  /** The object right above; none above the root. */
  parentOf(node: number): number | undefined {
    const { instanceTree, rootId } = this
    if (!instanceTree || node === rootId) return undefined
    // An id that the tree doesn't know has the parent 0 as well.
    const parent = instanceTree.getNodeParentId(node)
    // A parent of 0 is believed only if the root itself is 0. With root 1, an unknown id 99
    // reports 0 and gets no parent; with root 0, an object at the top reports 0 and that is its
    // real parent.
    return parent === 0 && rootId !== 0 ? undefined : parent
  }

  /**
   * Adds marks and takes none of the ancestor marks away, so setSelection clears the old ones
   * before calling it.
   */
  private markSelection(nodes: number[]): void {
    for (const above of this.ancestorsOf(nodes)) this.addClass(above, 'ancestor-selected')
    this.tree?.setSelection(nodes)
  }

  /**
   * Collects everything above the nodes, each id once. A climb ends at an id already in the set,
   * since all above it is there too: with 7 and 8 under 3, and 3 under 1, node 7 adds 3 and 1, and
   * node 8 stops at 3. The nodes themselves are left out unless one lies above another.
   */
  protected ancestorsOf(nodes: number[]): Set<number> {
    const ancestors = new Set<number>()
    for (const node of nodes) {
      let above = this.parentOf(node)
      while (above !== undefined && !ancestors.has(above)) {
        ancestors.add(above)
        above = this.parentOf(above)
      }
    }
    return ancestors
  }
}

/** Leads the tree's questions and the user's clicks to the panel. */
class ObjectRows extends TreeDelegate<number> {
  constructor(private readonly panel: ModelStructurePanel) {
    super()
  }

  /**
   * Accepts an object with a dbId as well, but reports it, since ids are plain numbers everywhere
   * else in this tree.
   */
  override getTreeNodeId(node: number | { dbId: number }): number {
    if (typeof node === 'number') return node
    stderr('Object used instead of dbId. Fix it.')
    return node.dbId
  }

  /**
   * Number() is needed for an id that arrives as a string, because parentOf compares with `===`.
   */
  override getTreeNodeParent = (node: number) => this.panel.parentOf(Number(node))

  override getTreeNodeLabel(node: number): string {
    return this.panel.getNodeLabel(node)
  }

  /** Names may be locale keys. Of "Object 42" only the word is one. */
  override createTreeNode(node: number, parent: HTMLElement): void {
    const name = this.getTreeNodeLabel(node)
    // "Object 42" splits into "Object" and " 42", the space staying with the number. For other
    // names exec gives null, both parts are undefined, and the whole name is used as the key.
    const [word, number] = /^(Object)( \d+)$/.exec(name)?.slice(1) ?? []
    if (!word) parent.append(element('label', '', { key: name }))
    else parent.append(element('label', '', {}, element('span', '', { key: word }), new Text(number)))
  }

  /**
   * Rows built while an object is hidden start out dimmed. Later changes need markHidden.
   */
  override getTreeNodeClass(node: number): string {
    const isHidden = this.panel.instanceTree?.isNodeHidden(node) ?? false
    return `${this.panel.getNodeClass(node)} ${isHidden ? 'dim' : ''}`
  }

  override isTreeNodeGroup(node: number): boolean {
    return this.panel.isGroupNode(node)
  }

  override shouldCreateTreeNode(node: number): boolean {
    return this.panel.shouldInclude(node)
  }

  /**
   * Without a model the callback isn't called, so the tree gets no children.
   */
  override forEachChild(node: number, callback: (child: number) => void): void {
    this.panel.instanceTree?.enumNodeChildren(node, callback)
  }

  override onTreeNodeClick(_tree: Tree<number>, node: number, event: MouseEvent): void {
    this.panel.onClick(node, event)
  }

  override onTreeNodeRightClick(_tree: Tree<number>, node: number, event: MouseEvent | GestureEvent): void {
    this.panel.onRightClick(node, event)
  }

  override onTreeNodeDoubleClick(_tree: Tree<number>, node: number, event: MouseEvent | GestureEvent): void {
    this.panel.onDoubleClick(node, event)
  }

  override onTreeNodeIconClick(_tree: Tree<number>, node: number, event: MouseEvent): void {
    this.panel.onIconClick(node, event)
  }

  override onTreeNodeHover(_tree: Tree<number>, node: number, event: MouseEvent): void {
    this.panel.onHover(node, event)
  }
}
