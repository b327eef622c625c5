import { element } from '../../foundation/dom'
import type { GestureEvent } from '../../tools/gestures'
import type { Tree, TreeOptions } from './Tree'

/** Numbers and texts that look the same name the same node. */
export type TreeNodeId = number | string

/** A child whose record has no children of its own is a leaf in the eyes of most delegates. */
interface PlainNode {
  name?: string
  children?: unknown[]
}

/** Says what a tree shows, and hears what the user does with it. Owners replace the operations that they need. */
export class TreeDelegate<Node> {
  isTreeNodeGroup(_node: Node): boolean {
    throw new Error('isTreeNodeGroup is not implemented.')
  }

  getTreeNodeId(_node: Node): TreeNodeId {
    throw new Error('getTreeNodeId is not implemented.')
  }

  /**
   * Where a tree makes its rows as groups are opened, this leads it to one that is still missing. The root has none.
   */
  declare getTreeNodeParent?: (node: Node) => Node | undefined

  getTreeNodeLabel(node: Node): string {
    return (node as PlainNode).name ?? ''
  }

  /** Whether the node and all below it are shown. */
  shouldCreateTreeNode(_node: Node): boolean {
    return true
  }

  forEachChild(node: Node, callback: (child: Node) => void): void {
    for (const child of (node as PlainNode).children ?? []) callback(child as Node)
  }

  /** Fills the header of the node's row. */
  createTreeNode(node: Node, parent: HTMLElement, options?: TreeOptions): void {
    const text = this.getTreeNodeLabel(node)
    parent.append(element('label', '', options?.localize ? { key: text } : { text }))
  }

  onTreeNodeClick(_tree: Tree<Node>, _node: Node, _event: MouseEvent): void {}

  onTreeNodeIconClick(tree: Tree<Node>, node: Node, _event: MouseEvent): void {
    if (tree.delegate().isTreeNodeGroup(node)) tree.setCollapsed(node, !tree.isCollapsed(node))
  }

  onTreeNodeDoubleClick(_tree: Tree<Node>, _node: Node, _event: MouseEvent | GestureEvent): void {}

  onTreeNodeRightClick(_tree: Tree<Node>, _node: Node, _event: MouseEvent | GestureEvent): void {}

  /** A class for the node's row. */
  getTreeNodeClass(_node: Node): string {
    return ''
  }

  /** The node is -1 when the pointer leaves a row. */
  onTreeNodeHover(_tree: Tree<Node>, _node: Node | -1, _event: MouseEvent): void {}
}
