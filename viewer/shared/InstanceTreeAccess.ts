/*
 * Answers questions about one object at a time from flat arrays. A lookup turns the dbId into a
 * record number with `getIndex`, then reads that record's integers, name or box. The arrays are
 * those of the storage passed in, not copies, so a change of flags shows there too.
 */
import { NODE_SIZE } from './InstanceTreeStorage'
import type { InstanceTreeArrays } from './properties'

/** Reads a finished object tree. An id without a record finds nothing, whatever is asked of it. */
export class InstanceTreeAccess {
  readonly nodes: Int32Array
  readonly children: Int32Array
  readonly dbIdToIndex: Int32Array
  /**
   * Counts record 0 as well: three objects make 20 integers, hence 4 records.
   */
  readonly numNodes: number
  /** Six numbers per record, min then max. */
  readonly nodeBoxes: Float32Array
  /**
   * Filled by the first call of `getVisibleIds`, which hands out this same array from then on.
   */
  private visibleIds: number[] | undefined

  constructor(
    private readonly storage: InstanceTreeArrays,
    readonly rootId: number,
    nodeBoxes?: Float32Array,
  ) {
    this.nodes = storage.nodes
    this.children = storage.children
    this.dbIdToIndex = storage.dbIdToIndex
    this.numNodes = storage.nodes.length / NODE_SIZE
    this.nodeBoxes = nodeBoxes ?? new Float32Array(this.numNodes * 6)
  }

  getNumNodes(): number {
    return this.numNodes
  }

  getIndex(dbId: number): number {
    // An id outside the array reads as undefined and ends at record 0, like an id whose entry is
    // 0.
    return this.dbIdToIndex[dbId] ?? 0
  }

  name(dbId: number): string | undefined {
    const index = this.getIndex(dbId)
    const text = this.storage.names[index]
    if (text === 0) return undefined
    const base = this.storage.strings[text]
    const suffix = this.storage.nameSuffixes[index]
    if (suffix === 0) return base
    // Puts back what `splitName` took off: "Stair [" and 4471 give "Stair [4471]", "Bolt:" and 3
    // give "Bolt:3".
    return base.endsWith('[') ? `${base}${suffix}]` : `${base}${suffix}`
  }

  getParentId(dbId: number): number {
    return this.nodes[this.getIndex(dbId) * NODE_SIZE + 1]
  }

  getNodeFlags(dbId: number): number {
    return this.nodes[this.getIndex(dbId) * NODE_SIZE + 4]
  }

  setNodeFlags(dbId: number, flags: number): void {
    const index = this.getIndex(dbId)
    // Record 0 answers for every unknown id, so flags written there would show up on all of them.
    if (index !== 0) this.nodes[index * NODE_SIZE + 4] = flags
  }

  getNumChildren(dbId: number): number {
    return Math.max(this.childCount(dbId), 0)
  }

  getNumFragments(dbId: number): number {
    // A leaf stores its count negated: -3 means three fragments and no children.
    return Math.max(-this.childCount(dbId), 0)
  }

  /** Copies the node's box; an unknown id leaves the destination as it is. */
  getNodeBox(dbId: number, destination: { [index: number]: number }): void {
    const index = this.getIndex(dbId)
    if (index === 0) return
    for (let i = 0; i < 6; i++) destination[i] = this.nodeBoxes[index * 6 + i]
  }

  /** Every id that has a record, and 0, in rising order. */
  getVisibleIds(): number[] {
    this.visibleIds ??= Array.from(this.dbIdToIndex.keys()).filter(
      (id) => id === 0 || this.dbIdToIndex[id] !== 0,
    )
    return this.visibleIds
  }

  enumNodeChildren(dbId: number, callback: (child: number, dbId: number, index: number) => void): void {
    const index = this.getIndex(dbId)
    const first = this.nodes[index * NODE_SIZE + 2]
    const end = first + this.getNumChildren(dbId)
    // For an inner node the list holds record numbers, so the dbId is read from the child's
    // record.
    for (let i = first; i < end; i++) callback(this.nodes[this.children[i] * NODE_SIZE], dbId, index)
  }

  enumNodeFragments(dbId: number, callback: (fragment: number, dbId: number, index: number) => void): void {
    const index = this.getIndex(dbId)
    const first = this.nodes[index * NODE_SIZE + 2]
    const end = first + this.getNumFragments(dbId)
    // A leaf's list holds the fragment numbers themselves, with no record to look up.
    for (let i = first; i < end; i++) callback(this.children[i], dbId, index)
  }

  private childCount(dbId: number): number {
    return this.nodes[this.getIndex(dbId) * NODE_SIZE + 3]
  }
}
