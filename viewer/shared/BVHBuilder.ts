import { BoxBins } from './BoxBins'
import type { BvhBuildOptions, BvhTransfer } from './bvh'
import { addBox, addPoint, clearBox, extentAlong, type FlatBoxes, widestAxis } from './flatBoxes'
import type { MaterialDefinition } from './modelPackage'
import { MAX_PRIMS_PER_NODE, NodeArray } from './NodeArray'

/** Share of the model's size below which places count as the same. */
const BOX_EPSILON = 1e-5
const MAX_DEPTH = 15
/** More than the tree is ever deep, halving included. */
const STACK_SIZE = 64

/** One call draws a leaf, however many parts it has. But all of it is looked at when one of them changes. */
const PER_LEAF = 10_000
/** Glass is sorted for every picture. */
const GLASS_PER_LEAF = 1024
/**
 * The first parts of a range stay at its node, to be drawn early: walls, slabs and facades. A slow GPU may get no further,
 * and would show the chairs of one half of an office otherwise.
 */
const PER_INNER_NODE = 1024
/** Few enough to stop after any node when a picture must end. */
const POLYGONS_PER_NODE = 200_000

/** What the hierarchy is built from: columns of the fragment list. */
export interface BoxedFragments {
  length: number
  boxes: Float32Array
  materials: Int32Array
  polygonCounts?: Int32Array
}

interface Limits {
  leaf: number
  inner: number
}

/**
 * Sorts the fragments of a model into a tree of boxes. Large parts stay near the root, since a package lists
 * its fragments by importance and every inner node keeps the first ones of its range.
 */
export class BVHBuilder {
  nodes: NodeArray | undefined
  /** Fragment ids in tree order. */
  readonly primitives: Int32Array
  /** Position of the first transparent fragment in `primitives`. */
  first_transparent = 0

  private readonly centroids: Float32Array
  private readonly bins: BoxBins
  /** Extents up to this can't be divided. */
  private sceneEpsilon = 0
  private maxPolygons = 0
  private opaque: Limits = { leaf: 0, inner: 0 }
  private transparent: Limits = { leaf: 0, inner: 0 }

  // Work to do: node, start, end and depth of a range; its volume and centroid boxes.
  private readonly ranges = new Int32Array(STACK_SIZE * 4)
  private readonly rangeBoxes = new Float32Array(STACK_SIZE * 12)
  private waiting = 0

  constructor(
    private readonly fragments: BoxedFragments,
    private readonly materialDefs?: Record<string, MaterialDefinition>,
  ) {
    this.primitives = new Int32Array(fragments.length)
    this.centroids = centroidsOf(fragments)
    this.bins = new BoxBins(this.primitives, fragments.boxes, this.centroids)
  }

  build(options: BvhBuildOptions): BvhTransfer {
    this.setLimits(options)
    this.sortPrimitives()
    const count = this.fragments.length
    const opaqueBoxes = this.boxesOf(0, this.first_transparent)
    const transparentBoxes = this.boxesOf(this.first_transparent, count)
    const measured = this.first_transparent > 0 ? opaqueBoxes : transparentBoxes
    this.sceneEpsilon = BOX_EPSILON * extentAlong(measured, 0, widestAxis(measured, 0))

    this.nodes = new NodeArray(2 ** Math.ceil(Math.log2(Math.max(count / Math.max(this.opaque.leaf, 1), 2))))
    this.nodes.nextNodes(2)
    this.buildTree(0, 0, this.first_transparent, opaqueBoxes)
    this.buildTree(1, this.first_transparent, count, transparentBoxes)
    return { nodes: this.nodes.getRawData(), primitives: this.primitives, useLeanNodes: false }
  }

  /** Opaque fragments first, each group in the list's own order. */
  sortPrimitives(): void {
    const { fragments, materialDefs = {}, primitives } = this
    const isTransparent = new Map<number, boolean>()
    const transparent: number[] = []
    let opaque = 0
    for (let fragment = 0; fragment < fragments.length; fragment++) {
      const material = fragments.materials[fragment]
      let clear = isTransparent.get(material)
      if (clear === undefined) {
        clear = Object.hasOwn(materialDefs, material) && materialDefs[material].transparent === true
        isTransparent.set(material, clear)
      }
      if (clear) transparent.push(fragment)
      else primitives[opaque++] = fragment
    }
    primitives.set(transparent, opaque)
    this.first_transparent = opaque
  }

  private setLimits(options: BvhBuildOptions): void {
    const { useSlimNodes, isWeakDevice } = options
    const leaf = options.frags_per_leaf_node ?? (useSlimNodes ? 1 : PER_LEAF)
    this.opaque = {
      leaf,
      inner: options.frags_per_inner_node ?? (useSlimNodes ? 0 : Math.min(leaf, PER_INNER_NODE)),
    }
    this.transparent = {
      leaf: options.frags_per_leaf_node_transparent ?? Math.min(leaf, GLASS_PER_LEAF),
      inner: options.frags_per_inner_node_transparent ?? 0,
    }
    const polygons = isWeakDevice ? POLYGONS_PER_NODE / 2 : POLYGONS_PER_NODE
    this.maxPolygons = options.max_polys_per_node ?? (useSlimNodes ? Infinity : polygons)
  }

  private buildTree(root: number, start: number, end: number, boxes: FlatBoxes): void {
    this.push(root, start, end, 0, boxes)
    const range = new Float32Array(12)
    while (this.waiting > 0) {
      this.waiting--
      const at = this.waiting * 4
      range.set(this.rangeBoxes.subarray(this.waiting * 12, this.waiting * 12 + 12))
      const [node, from, to, depth] = this.ranges.subarray(at, at + 4)
      this.subdivide(node, from, to, depth, range, root === 1)
    }
  }

  /** Taken last in, first out: a left subtree is finished before its right sibling is begun. */
  private push(node: number, start: number, end: number, depth: number, boxes: FlatBoxes): void {
    const at = this.waiting * 4
    this.ranges[at] = node
    this.ranges[at + 1] = start
    this.ranges[at + 2] = end
    this.ranges[at + 3] = depth
    this.rangeBoxes.set(boxes, this.waiting * 12)
    this.waiting++
  }

  private subdivide(
    node: number,
    start: number,
    end: number,
    depth: number,
    boxes: FlatBoxes,
    transparent: boolean,
  ): void {
    const nodes = this.nodes as NodeArray
    const limits = transparent ? this.transparent : this.opaque
    const count = end - start
    nodes.setBox0(node, boxes)
    nodes.setPrimStart(node, start)
    nodes.setFlags(node, 0, false, transparent)

    const { polygons, cutOff } = this.walkPolygons(start, end)
    const small = (count <= limits.leaf && polygons < this.maxPolygons) || count === 1
    if (small || depth > MAX_DEPTH || !this.isDivisible(boxes)) {
      this.keepAll(node, start, end, depth, transparent)
      return
    }

    const kept = Math.min(count, limits.inner, cutOff, MAX_PRIMS_PER_NODE)
    nodes.setPrimCount(node, kept)
    const rest = start + kept
    if (kept > 0) this.boxesOf(rest, end, boxes)
    if (end - rest < 2 || !this.isDivisible(boxes)) {
      this.keepAll(node, rest, end, depth, transparent)
      return
    }

    const axis = widestAxis(boxes, 6)
    const cut = this.bins.split(rest, end, axis, boxes.subarray(6))
    this.addChildren(node, rest, rest + cut.leftCount, end, depth, axis, cut.left, cut.right, transparent)
  }

  /** Polygons of the range, and how many fragments it takes to exceed what a node may hold. */
  private walkPolygons(start: number, end: number): { polygons: number; cutOff: number } {
    const { polygonCounts } = this.fragments
    let polygons = 0
    let i = start
    if (polygonCounts) {
      while (i < end && polygons <= this.maxPolygons) polygons += polygonCounts[this.primitives[i++]]
    }
    return { polygons, cutOff: i - start }
  }

  private isDivisible(boxes: FlatBoxes): boolean {
    return extentAlong(boxes, 6, widestAxis(boxes, 6)) > this.sceneEpsilon
  }

  /** The node takes the range to itself. What is too much for its counter is halved by position. */
  private keepAll(node: number, start: number, end: number, depth: number, transparent: boolean): void {
    const nodes = this.nodes as NodeArray
    const total = nodes.getPrimCount(node) + end - start
    if (total <= MAX_PRIMS_PER_NODE) {
      nodes.setPrimCount(node, total)
      return
    }
    const middle = (start + end) >> 1
    const left = this.boxesOf(start, middle)
    const right = this.boxesOf(middle, end)
    this.addChildren(node, start, middle, end, depth, 0, left, right, transparent)
  }

  private addChildren(
    node: number,
    start: number,
    middle: number,
    end: number,
    depth: number,
    axis: number,
    left: FlatBoxes,
    right: FlatBoxes,
    transparent: boolean,
  ): void {
    const nodes = this.nodes as NodeArray
    const child = nodes.nextNodes(2)
    const rightIsLower = !(left[axis] + left[3 + axis] < right[axis] + right[3 + axis])
    nodes.setFlags(node, axis, rightIsLower, transparent)
    nodes.setLeftChild(node, child)
    this.push(child + 1, middle, end, depth + 1, right)
    this.push(child, start, middle, depth + 1, left)
  }

  /** Volume box and centroid box of a range. */
  private boxesOf(start: number, end: number, boxes: FlatBoxes = new Float32Array(12)): FlatBoxes {
    clearBox(boxes, 0)
    clearBox(boxes, 6)
    for (let i = start; i < end; i++) {
      addBox(boxes, 0, this.fragments.boxes, this.primitives[i] * 6)
      addPoint(boxes, 6, this.centroids, this.primitives[i] * 3)
    }
    return boxes
  }
}

function centroidsOf({ boxes, length }: BoxedFragments): Float32Array {
  const centroids = new Float32Array(length * 3)
  for (let fragment = 0; fragment < length; fragment++) {
    for (let axis = 0; axis < 3; axis++) {
      centroids[fragment * 3 + axis] = 0.5 * (boxes[fragment * 6 + axis] + boxes[fragment * 6 + 3 + axis])
    }
  }
  return centroids
}
