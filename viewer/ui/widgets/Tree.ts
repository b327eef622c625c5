import { element, makeButton } from '../../foundation/dom'
import { isTouchDevice } from '../../shared/device'
import { watchTaps } from '../../tools/gestures'
import type { TreeDelegate, TreeNodeId } from './TreeDelegate'
import '../theme.css'
import './tree.css'

/** Leads from a row back to its node. */
const ID_ATTRIBUTE = 'jov-nodeId'

export interface TreeOptions {
  /** The root has no row of its own, and its children are the top level. */
  excludeRoot?: boolean
  /** Labels are locale keys. */
  localize?: boolean
  /** All groups start closed, and their children get rows when they are first opened. Else the tree is built whole. */
  startCollapsed?: boolean
}

/** A group whose children have no rows yet. */
interface UnopenedGroup<Node> {
  node: Node
  options: TreeOptions | undefined
  depth: number | undefined
}

/**
 * Nested rows of whatever the delegate calls a node. Classes on the rows carry all state: "expanded" or "collapsed",
 * "selected", and those that the owner adds. Where a node is asked for, its id will do.
 */
export class Tree<Node> {
  mySelectedNodes: (Node | TreeNodeId)[] = []
  /** Every group's element in the order of creation. */
  myGroupNodes: HTMLElement[] = []
  /** By the text of the node's id. */
  readonly nodeToElement = new Map<string, HTMLElement>()
  readonly nodeIdToNode = new Map<string, Node>()
  readonly myRootContainer: HTMLElement
  readonly rootElem: HTMLElement | undefined
  readonly #unopened = new Map<HTMLElement, UnopenedGroup<Node>>()
  /** By class: nodes whose rows are still to come and will have it, or will not. */
  readonly #early = new Map<string, Map<string, boolean>>()

  constructor(
    readonly myDelegate: TreeDelegate<Node>,
    root: Node | null | undefined,
    parentContainer: HTMLElement,
    readonly myOptions: TreeOptions = {},
  ) {
    this.myRootContainer = this.createHtmlElement_(parentContainer, 'div', 'treeview')
    this.rootElem = this.createElement_(root, this.myRootContainer, myOptions, 0)
    this.setInputHandlers_()
    if (myOptions.excludeRoot) this.rootElem?.classList.add('exclude')
  }

  show(show: boolean): void {
    this.myRootContainer.style.display = show ? 'block' : 'none'
  }

  getRootContainer(): HTMLElement {
    return this.myRootContainer
  }

  /** Makes the rows on the way to the node when they are still missing. */
  getElementForNode(node: Node | TreeNodeId): HTMLElement | undefined {
    const row = this.#rowOf(node)
    if (row) return row
    const parent = this.#parentOf(node)
    const above = parent === undefined ? undefined : this.getElementForNode(parent)
    if (above) this.#open(above)
    return this.#rowOf(node)
  }

  delegate(): TreeDelegate<Node> {
    return this.myDelegate
  }

  // --- Groups -------------------------------------------------------------------------------------------------

  isCollapsed(group: Node | TreeNodeId): boolean {
    return this.hasClass(group, 'collapsed')
  }

  /** With `recursive` it is about all groups above the node, and not the node itself. */
  setCollapsed(group: Node | TreeNodeId, collapsed: boolean, recursive = false): void {
    if (!collapsed) {
      const row = recursive ? this.getElementForNode(group) : this.#rowOf(group)
      if (row && !recursive) this.#open(row)
    }
    this.addClass(group, collapsed ? 'collapsed' : 'expanded', recursive)
    this.removeClass(group, collapsed ? 'expanded' : 'collapsed', recursive)
  }

  /** Acts on the groups that have a row. */
  setAllCollapsed(collapsed: boolean): void {
    const [from, to] = collapsed ? ['expanded', 'collapsed'] : ['collapsed', 'expanded']
    for (const row of [...this.myGroupNodes]) {
      if (!row.classList.contains(from)) continue
      if (!collapsed) this.#open(row)
      row.classList.replace(from, to)
    }
  }

  // --- Selection ----------------------------------------------------------------------------------------------

  addToSelection(nodes: (Node | TreeNodeId)[]): void {
    const selected = new Set(this.mySelectedNodes)
    for (const node of nodes) {
      if (selected.has(node)) continue
      selected.add(node)
      this.mySelectedNodes.push(node)
      this.addClass(node, 'selected')
    }
  }

  removeFromSelection(nodes: (Node | TreeNodeId)[]): void {
    const removed = new Set(nodes)
    for (const node of this.mySelectedNodes) if (removed.has(node)) this.removeClass(node, 'selected')
    this.mySelectedNodes = this.mySelectedNodes.filter((node) => !removed.has(node))
  }

  setSelection(nodes: (Node | TreeNodeId)[]): (Node | TreeNodeId)[] {
    this.clearSelection()
    this.addToSelection(nodes)
    return this.mySelectedNodes
  }

  clearSelection(): void {
    this.removeFromSelection(this.mySelectedNodes)
  }

  isSelected(node: Node | TreeNodeId): boolean {
    return this.hasClass(node, 'selected')
  }

  /** Brings the node's row to the top of the scroll area around the tree. */
  scrollTo(node: Node | TreeNodeId): void {
    let top = 0
    const row = this.getElementForNode(node)
    if (!row) return
    for (let at: HTMLElement | null = row; at && at !== this.myRootContainer; at = at.parentElement) {
      top += at.offsetTop
    }
    const { parentElement } = this.myRootContainer
    if (parentElement) parentElement.scrollTop = top
  }

  // --- Classes ------------------------------------------------------------------------------------------------

  /** With `recursive` all nodes above get the class, and not the node itself. Answers false for one without a row. */
  addClass(node: Node | TreeNodeId, className: string, recursive = false): boolean {
    return this.#setClass(node, className, true, recursive)
  }

  removeClass(node: Node | TreeNodeId, className: string, recursive = false): boolean {
    return this.#setClass(node, className, false, recursive)
  }

  hasClass(node: Node | TreeNodeId, className: string): boolean {
    const row = this.#rowOf(node)
    if (row) return row.classList.contains(className)
    return this.#early.get(className)?.get(this.#idOf(node)) ?? false
  }

  /** Takes all nodes out. */
  clear(): void {
    this.myRootContainer.replaceChildren()
    this.nodeToElement.clear()
    this.nodeIdToNode.clear()
    this.#unopened.clear()
    this.#early.clear()
    this.myGroupNodes = []
    this.mySelectedNodes = []
  }

  /** Parents come before their children. What lies below a node without a row is left out. */
  iterate(node: Node | null | undefined, callback: (node: Node, row: HTMLElement) => void): void {
    if (node === null || node === undefined || !this.myDelegate.shouldCreateTreeNode(node)) return
    const row = this.#rowOf(node)
    if (!row) return
    callback(node, row)
    this.myDelegate.forEachChild(node, (child) => this.iterate(child, callback))
  }

  // --- Making rows --------------------------------------------------------------------------------------------

  /** For owners that add nodes later. `depth` counts from the root. */
  createElement_(
    node: Node | null | undefined,
    parentElement: HTMLElement,
    options?: TreeOptions,
    depth?: number,
  ): HTMLElement | undefined {
    const { myDelegate } = this
    if (node === null || node === undefined || !myDelegate.shouldCreateTreeNode(node)) return undefined
    const id = String(myDelegate.getTreeNodeId(node))
    const isGroup = myDelegate.isTreeNodeGroup(node)
    const row = this.createHtmlElement_(parentElement, isGroup ? 'group' : 'leaf', 'expanded')
    row.setAttribute(ID_ATTRIBUTE, id)
    const header = this.createHtmlElement_(row, 'header')
    const icon = this.createHtmlElement_(header, 'icon')
    myDelegate.createTreeNode(node, header, options)
    this.nodeToElement.set(id, row)
    this.nodeIdToNode.set(id, node)
    const isTopLevel = depth === (options?.excludeRoot ? 1 : 0)
    if (isTopLevel) row.style[isGroup ? 'left' : 'marginLeft'] = '0px'
    if (isGroup) {
      makeButton(icon)
      icon.setAttribute('aria-label', header.textContent)
      this.myGroupNodes.push(row)
      this.#unopened.set(row, { node, options, depth })
      if (this.myOptions.startCollapsed) row.className = 'collapsed'
    }
    const ownClass = myDelegate.getTreeNodeClass(node)
    if (ownClass) row.classList.add(...ownClass.split(/\s+/).filter(Boolean))
    this.#catchUp(id, row)
    return row
  }

  createHtmlElement_(parent: HTMLElement, tagName: string, className = ''): HTMLElement {
    const made = element(tagName as 'div', className)
    parent.append(made)
    return made
  }

  #open(row: HTMLElement): void {
    const group = this.#unopened.get(row)
    if (!group) return
    this.#unopened.delete(row)
    const { node, options, depth } = group
    this.myDelegate.forEachChild(node, (child) => {
      this.createElement_(child, row, options, depth === undefined ? undefined : depth + 1)
    })
  }

  /** Puts on what the node has been given before it had a row. */
  #catchUp(id: string, row: HTMLElement): void {
    for (const [name, nodes] of this.#early) {
      const isOn = nodes.get(id)
      if (isOn === undefined) continue
      nodes.delete(id)
      row.classList.toggle(name, isOn)
    }
    if (!row.classList.contains('collapsed')) this.#open(row)
  }

  #setClass(node: Node | TreeNodeId, className: string, isOn: boolean, recursive: boolean): boolean {
    const row = this.#rowOf(node)
    if (!recursive) this.#setOwnClass(node, className, isOn)
    else for (const above of this.#nodesAbove(node)) this.#setOwnClass(above, className, isOn)
    return row !== undefined
  }

  #setOwnClass(node: Node | TreeNodeId, className: string, isOn: boolean): void {
    const row = this.#rowOf(node)
    if (row) {
      row.classList.toggle(className, isOn)
    } else if (this.#unopened.size > 0) {
      const nodes = this.#early.get(className) ?? new Map<string, boolean>()
      this.#early.set(className, nodes.set(this.#idOf(node), isOn))
    }
  }

  /** From the parent up, without a root that has no row of its own. */
  *#nodesAbove(node: Node | TreeNodeId): Generator<Node | TreeNodeId> {
    let at: Node | TreeNodeId | undefined = node
    while (at !== undefined && !this.#rowOf(at)) {
      at = this.#parentOf(at)
      if (at !== undefined && !this.#isHiddenRoot(at)) yield at
    }
    let row = at === undefined ? null : this.#rowOf(at)?.parentElement
    while (row && row !== this.myRootContainer && !(this.myOptions.excludeRoot && row === this.rootElem)) {
      yield row.getAttribute(ID_ATTRIBUTE) ?? ''
      row = row.parentElement
    }
  }

  #isHiddenRoot(node: Node | TreeNodeId): boolean {
    return this.myOptions.excludeRoot === true && this.#rowOf(node) === this.rootElem
  }

  #parentOf(node: Node | TreeNodeId): Node | undefined {
    return this.myDelegate.getTreeNodeParent?.(node as Node)
  }

  #rowOf(node: Node | TreeNodeId): HTMLElement | undefined {
    return this.nodeToElement.get(this.#idOf(node))
  }

  #idOf(node: Node | TreeNodeId): string {
    const isId = typeof node === 'number' || typeof node === 'string'
    return String(isId ? node : this.myDelegate.getTreeNodeId(node))
  }

  // --- Input --------------------------------------------------------------------------------------------------

  /** One listener for each kind of event serves all rows. */
  setInputHandlers_(): void {
    const { myRootContainer: root, myDelegate: delegate } = this
    /** The finger on the tree, and which of its gestures has been answered: the browser also tells it in its own way. */
    let finger: { answered?: string } | null = null
    const isNew = (gesture: string) => {
      if (finger?.answered === gesture) return false
      if (finger) finger.answered = gesture
      return true
    }
    // Comes anew with each touch.
    root.addEventListener('pointerover', ({ pointerType }) => {
      finger = pointerType === 'touch' ? {} : null
    })

    const listen = (
      type: 'click' | 'dblclick' | 'contextmenu' | 'mouseover',
      answer: (node: Node, event: MouseEvent) => void,
    ) =>
      root.addEventListener(type, (event) => {
        const target = event.target as Element
        const node = this.#nodeAt(target)
        if (node === undefined) return
        event.stopPropagation()
        if (type !== 'click' || !target.closest('.propertyLink')) event.preventDefault()
        answer(node, event)
      })
    listen('click', (node, event) => {
      if ((event.target as Element).localName === 'icon') delegate.onTreeNodeIconClick(this, node, event)
      else delegate.onTreeNodeClick(this, node, event)
    })
    listen('dblclick', (node, event) => {
      if (isNew('doubletap')) delegate.onTreeNodeDoubleClick(this, node, event)
    })
    listen('contextmenu', (node, event) => {
      if (isNew('press')) delegate.onTreeNodeRightClick(this, node, event)
    })
    listen('mouseover', (node, event) => {
      // A finger doesn't hover: nobody would say when it has left.
      if (!finger) delegate.onTreeNodeHover(this, node, event)
    })
    root.addEventListener('mouseout', (event) => {
      event.stopPropagation()
      event.preventDefault()
      delegate.onTreeNodeHover(this, -1, event)
    })

    if (!isTouchDevice()) return
    watchTaps(root, (event) => {
      const node = this.#nodeAt(event.target)
      if (node === undefined || !isNew(event.type)) return
      if (event.type === 'press') delegate.onTreeNodeRightClick(this, node, event)
      else delegate.onTreeNodeDoubleClick(this, node, event)
    })
  }

  #nodeAt(target: Element): Node | undefined {
    const row = target.closest(`[${ID_ATTRIBUTE}]`)
    const id = row && this.myRootContainer.contains(row) ? row.getAttribute(ID_ATTRIBUTE) : null
    return id === null ? undefined : this.nodeIdToNode.get(id)
  }
}
