import type { InstanceTreeAccess } from '../shared/InstanceTreeAccess'
import {
  NODE_FLAG_HIDE,
  NODE_FLAG_NOSELECT,
  NODE_FLAG_OFF,
  NODE_TYPE_BITS,
  NODE_TYPE_COLLECTION,
  NODE_TYPE_COMPOSITE,
  NODE_TYPE_LAYER,
  NODE_TYPE_MODEL,
  SelectionMode,
} from './flags'

/** An object id, or a record that has one. */
export type TreeNode = number | { dbId: number }

const ABSTRACT = new Set([NODE_TYPE_MODEL, NODE_TYPE_LAYER, NODE_TYPE_COLLECTION])

/** The objects of a model: what belongs to what, which are hidden or off, and which one a tap selects. */
export class InstanceTree {
  /** Objects hidden and switched off. */
  numHidden = 0
  numOff = 0

  constructor(
    readonly nodeAccess: InstanceTreeAccess,
    /** Objects of the property database. */
    readonly objectCount: number,
    /** The root has depth 0. */
    readonly maxDepth: number,
  ) {}

  /** Answers whether that was a change. */
  setFlagNode(dbId: number, flag: number, value: boolean): boolean {
    const flags = this.nodeAccess.getNodeFlags(dbId)
    if (this.nodeAccess.getIndex(dbId) === 0 || ((flags & flag) !== 0) === value) return false
    this.nodeAccess.setNodeFlags(dbId, value ? flags | flag : flags & ~flag)
    return true
  }

  setFlagGlobal(flag: number, value: boolean): void {
    for (const dbId of this.nodeAccess.getVisibleIds()) this.setFlagNode(dbId, flag, value)
  }

  setNodeOff(dbId: number, value: boolean): boolean {
    const changed = this.setFlagNode(dbId, NODE_FLAG_OFF, value)
    if (changed) this.numOff += value ? 1 : -1
    return changed
  }

  isNodeOff(dbId: number): boolean {
    return (this.nodeAccess.getNodeFlags(dbId) & NODE_FLAG_OFF) !== 0
  }

  setNodeHidden(dbId: number, value: boolean): boolean {
    const changed = this.setFlagNode(dbId, NODE_FLAG_HIDE, value)
    if (changed) this.numHidden += value ? 1 : -1
    return changed
  }

  isNodeHidden(dbId: number): boolean {
    return (this.nodeAccess.getNodeFlags(dbId) & NODE_FLAG_HIDE) !== 0
  }

  getNodeType(dbId: number): number {
    return this.nodeAccess.getNodeFlags(dbId) & NODE_TYPE_BITS
  }

  isNodeSelectable(dbId: number): boolean {
    return (this.nodeAccess.getNodeFlags(dbId) & NODE_FLAG_NOSELECT) === 0
  }

  getNodeParentId(dbId: number): number {
    return this.nodeAccess.getParentId(dbId)
  }

  getRootId(): number {
    return this.nodeAccess.rootId
  }

  getNodeName(dbId: number): string | undefined {
    return this.nodeAccess.name(dbId)
  }

  getChildCount(dbId: number): number {
    return this.nodeAccess.getNumChildren(dbId)
  }

  /** Six numbers, min then max. */
  getNodeBox(dbId: number, destination: { [index: number]: number }): void {
    this.nodeAccess.getNodeBox(dbId, destination)
  }

  /** The fragments of an object; with `recursive` also those of all objects below it. */
  enumNodeFragments(
    node: TreeNode,
    callback: (fragId: number, dbId: number, index: number) => void,
    recursive = false,
  ): void {
    const dbId = idOf(node)
    this.nodeAccess.enumNodeFragments(dbId, callback)
    if (recursive) {
      this.nodeAccess.enumNodeChildren(dbId, (child) => this.enumNodeFragments(child, callback, true))
    }
  }

  /** The objects right below; with `recursive` the object itself and all below it, each before its children. */
  enumNodeChildren(node: TreeNode, callback: (dbId: number) => void, recursive = false): void {
    const dbId = idOf(node)
    if (recursive) callback(dbId)
    this.nodeAccess.enumNodeChildren(dbId, (child) => {
      if (recursive) this.enumNodeChildren(child, callback, true)
      else callback(child)
    })
  }

  /** The object to select when this one is hit. */
  findNodeForSelection(dbId: number, selectionMode: SelectionMode): number {
    const path: number[] = []
    for (let id = dbId; id !== 0; id = this.getNodeParentId(id)) path.push(id)
    let found: number | undefined
    if (selectionMode === SelectionMode.FIRST_OBJECT) {
      found = path.filter((id) => !ABSTRACT.has(this.getNodeType(id))).at(-1)
    } else if (selectionMode === SelectionMode.LAST_OBJECT) {
      found = path.find((id) => this.getNodeType(id) === NODE_TYPE_COMPOSITE)
    }
    return found ?? dbId
  }
}

export function idOf(node: TreeNode): number {
  return typeof node === 'number' ? node : node.dbId
}
