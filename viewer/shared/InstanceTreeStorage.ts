import type { InstanceTreeArrays } from './properties'

/** Integers per node: dbId, parent, first child, child count, flags. */
export const NODE_SIZE = 5

/**
 * Collects the object tree in flat arrays. Names that differ only by a number share one text. Record 0 stands
 * for "no such object", and text 0 for "no name".
 */
export class InstanceTreeStorage {
  private nodes: Int32Array
  private children: Int32Array
  private readonly dbIdToIndex: Int32Array
  private names: Int32Array
  private nameSuffixes: Int32Array
  private readonly strings = ['']
  private readonly stringToIndex = new Map<string, number>()
  private nextNode = 1
  private nextChild = 0

  /** Object ids run below the object count. */
  constructor(objectCount: number, fragmentCount: number) {
    const records = objectCount + 2
    this.nodes = new Int32Array(records * NODE_SIZE)
    this.children = new Int32Array(records + fragmentCount)
    this.dbIdToIndex = new Int32Array(Math.max(objectCount, 1))
    this.names = new Int32Array(records)
    this.nameSuffixes = new Int32Array(records)
  }

  getIndex(dbId: number): number {
    const known = this.dbIdToIndex[dbId]
    if (known) return known
    const index = this.nextNode++
    this.nodes[index * NODE_SIZE] = dbId
    this.dbIdToIndex[dbId] = index
    return index
  }

  /** Stores a node over its fragments (a leaf) or over the dbIds of its children. */
  setNode(
    dbId: number,
    parentDbId: number,
    name: string | undefined,
    flags: number,
    list: ArrayLike<number>,
    isLeaf: boolean,
  ): void {
    const index = this.getIndex(dbId)
    const at = index * NODE_SIZE
    this.nodes[at + 1] = parentDbId
    this.nodes[at + 2] = this.nextChild
    this.nodes[at + 3] = isLeaf ? -list.length : list.length
    this.nodes[at + 4] = flags
    this.reserveChildren(list.length)
    for (let i = 0; i < list.length; i++) {
      this.children[this.nextChild++] = isLeaf ? list[i] : this.getIndex(list[i])
    }
    this.processName(index, name)
  }

  processName(index: number, name: string | undefined): void {
    if (name === undefined) return
    const [base, suffix] = splitName(name)
    let text = this.stringToIndex.get(base)
    if (text === undefined) {
      text = this.strings.push(base) - 1
      this.stringToIndex.set(base, text)
    }
    this.names[index] = text
    this.nameSuffixes[index] = suffix
  }

  /** The arrays at exactly the length in use. */
  flatten(): InstanceTreeArrays {
    const { nextNode, nextChild } = this
    return {
      nodes: this.nodes.slice(0, nextNode * NODE_SIZE),
      nextNode,
      children: this.children.slice(0, nextChild),
      nextChild,
      dbIdToIndex: this.dbIdToIndex,
      names: this.names.slice(0, nextNode),
      nameSuffixes: this.nameSuffixes.slice(0, nextNode),
      strings: this.strings,
    }
  }

  private reserveChildren(count: number): void {
    const needed = this.nextChild + count
    if (needed <= this.children.length) return
    const larger = new Int32Array(Math.max(needed, this.children.length * 2))
    larger.set(this.children)
    this.children = larger
  }
}

/**
 * The text of a name and the number that it ends with, in brackets or behind a colon: "Stair [4471]", "Bolt:3".
 * The number is 0 when there is none, or none that would read back the same.
 */
export function splitName(name: string): [base: string, suffix: number] {
  const bracketed = name.endsWith(']')
  const end = bracketed ? name.length - 1 : name.length
  let start = end
  while (isDigit(name.charCodeAt(start - 1))) start--
  if (name[start - 1] === '-') start--
  if (start === end || name[start - 1] !== (bracketed ? '[' : ':')) return [name, 0]
  if (!bracketed && name.includes('[') && name.includes(']')) return [name, 0]

  const digits = name.slice(start, end)
  const suffix = Number(digits) | 0
  return suffix !== 0 && String(suffix) === digits ? [name.slice(0, start), suffix] : [name, 0]
}

function isDigit(code: number): boolean {
  return code >= 48 && code <= 57
}
