import { readBox, writeBox } from './flatBoxes'
import type { Box3Record } from './vectors'

/** Bytes of a node: box, left child, primitive count and flags, first primitive. */
const BYTES = 36
const LEFT_CHILD = 6
const PRIM_COUNT = 14
const FLAGS = 15
const PRIM_START = 8

/** Bits of a node's flags: the split axis, then these. */
export const AXIS_MASK = 3
/** The right child lies lower along the split axis. */
export const RIGHT_IS_LOWER = 4
export const TRANSPARENT = 8

/** Primitives that one node can count. */
export const MAX_PRIMS_PER_NODE = 0xffff

/**
 * The nodes of a hierarchy of boxes in one buffer, so that the whole tree moves between threads as a block.
 * Node 0 is the root of the opaque fragments, node 1 of the transparent ones; a right child follows its left.
 */
export class NodeArray {
  readonly bytes_per_node = BYTES
  /** Size of a node in 32-bit words and in 16-bit words. */
  readonly node_stride = BYTES / 4
  readonly node_stride_short = BYTES / 2
  nodeCount: number
  nodeCapacity: number
  nodesRaw!: ArrayBuffer
  nodesF32!: Float32Array
  nodesI32!: Int32Array
  nodesU16!: Uint16Array

  /** From a buffer whose nodes are all in use, or empty with room for so many. */
  constructor(initial: ArrayBuffer | number) {
    const buffer = typeof initial === 'number' ? new ArrayBuffer(initial * BYTES) : initial
    this.nodeCapacity = buffer.byteLength / BYTES
    this.nodeCount = typeof initial === 'number' ? 0 : this.nodeCapacity
    this.view(buffer)
  }

  getLeftChild(node: number): number {
    return this.nodesI32[node * this.node_stride + LEFT_CHILD]
  }

  setLeftChild(node: number, child: number): void {
    this.nodesI32[node * this.node_stride + LEFT_CHILD] = child
  }

  getPrimStart(node: number): number {
    return this.nodesI32[node * this.node_stride + PRIM_START]
  }

  setPrimStart(node: number, start: number): void {
    this.nodesI32[node * this.node_stride + PRIM_START] = start
  }

  getPrimCount(node: number): number {
    return this.nodesU16[node * this.node_stride_short + PRIM_COUNT]
  }

  setPrimCount(node: number, count: number): void {
    this.nodesU16[node * this.node_stride_short + PRIM_COUNT] = count
  }

  getFlags(node: number): number {
    return this.nodesU16[node * this.node_stride_short + FLAGS]
  }

  setFlags(node: number, axis: number, rightIsLower: boolean, transparent: boolean): void {
    this.nodesU16[node * this.node_stride_short + FLAGS] =
      axis | (rightIsLower ? RIGHT_IS_LOWER : 0) | (transparent ? TRANSPARENT : 0)
  }

  setBox0(node: number, box: ArrayLike<number>): void {
    const at = node * this.node_stride
    for (let i = 0; i < 6; i++) this.nodesF32[at + i] = box[i]
  }

  getBoxThree(node: number, box: Box3Record): void {
    readBox(this.nodesF32, node * this.node_stride, box)
  }

  setBoxThree(node: number, box: Box3Record): void {
    writeBox(this.nodesF32, node * this.node_stride, box)
  }

  makeEmpty(node: number): void {
    this.setLeftChild(node, -1)
    this.setPrimStart(node, -1)
    this.setPrimCount(node, 0)
    this.setFlags(node, 0, false, false)
  }

  /** Makes room for so many more nodes. */
  realloc(extra: number): void {
    const needed = this.nodeCount + extra
    if (needed <= this.nodeCapacity) return
    this.nodeCapacity = Math.max(Math.trunc(this.nodeCapacity * 1.5), needed)
    const larger = new ArrayBuffer(this.nodeCapacity * BYTES)
    new Uint8Array(larger).set(new Uint8Array(this.nodesRaw))
    this.view(larger)
  }

  /** Adds empty nodes and answers the first one's number. */
  nextNodes(count: number): number {
    this.realloc(count)
    const first = this.nodeCount
    this.nodeCount += count
    for (let node = first; node < this.nodeCount; node++) this.makeEmpty(node)
    return first
  }

  /** A copy of the nodes in use. */
  getRawData(): ArrayBuffer {
    return this.nodesRaw.slice(0, this.nodeCount * BYTES)
  }

  private view(buffer: ArrayBuffer): void {
    this.nodesRaw = buffer
    this.nodesF32 = new Float32Array(buffer)
    this.nodesI32 = new Int32Array(buffer)
    this.nodesU16 = new Uint16Array(buffer)
  }
}
