import { Box3 } from '../foundation/three'
import { addBox, writeBox } from '../shared/flatBoxes'
import { AXIS_MASK, type NodeArray, RIGHT_IS_LOWER, TRANSPARENT } from '../shared/NodeArray'
import type { FragmentList } from './FragmentList'
import { CONTAINS, type FrustumIntersector, OUTSIDE } from './FrustumIntersector'
import { MESH_HIGHLIGHTED, MESH_VISIBLE, RENDER_HIDDEN, RENDER_HIGHLIGHTED } from './flags'
import { NodeQueue } from './NodeQueue'
import type { PickRay } from './PickRay'
import { RenderBatch } from './RenderBatch'
import type { RayHit } from './VBIntersector'

const OPAQUE_ROOT = 0
const TRANSPARENT_ROOT = 1

/** What a node has at or below itself. */
const HAS_HIGHLIGHTED = 1
const HAS_HIDDEN = 2

const nodeBox = new Box3()

export interface BvhIteratorOptions {
  /** Draw what covers most of the screen first; else front to back. */
  prioritize_screen_size?: boolean
}

/**
 * Walks a model through its hierarchy of boxes. Opaque fragments come by the share of the screen that they cover,
 * then the transparent ones back to front; what lies outside the view is never visited.
 */
export class ModelIteratorBVH {
  private readonly batches: (RenderBatch | undefined)[]
  private readonly waiting: NodeQueue
  private readonly byScreenSize: boolean
  /** Which nodes are worth a visit when only highlighted or hidden fragments are drawn. */
  private readonly contents: Uint8Array
  private contentsVersion = -1
  /** The same without what is below, and how many changes of the node it knows. */
  private readonly own: Uint8Array
  private readonly ownVersions: Int32Array
  /** 1 for nodes below one that lies wholly in view: they need no test of their own. */
  private readonly inView: Uint8Array
  private frustum!: FrustumIntersector
  private wanted = 0
  private inTransparent = false

  constructor(
    private readonly frags: FragmentList,
    private readonly nodes: NodeArray,
    primitives: Int32Array,
    { prioritize_screen_size = true }: BvhIteratorOptions = {},
  ) {
    this.byScreenSize = prioritize_screen_size
    this.waiting = new NodeQueue(nodes.nodeCount)
    this.contents = new Uint8Array(nodes.nodeCount)
    this.own = new Uint8Array(nodes.nodeCount)
    this.ownVersions = new Int32Array(nodes.nodeCount).fill(-1)
    this.divide(primitives)
    this.inView = new Uint8Array(nodes.nodeCount)
    this.batches = Array.from({ length: nodes.nodeCount }, (_, node) => this.makeBatch(node, primitives))
  }

  reset(frustum: FrustumIntersector, drawMode: number): void {
    this.frustum = frustum
    this.wanted =
      drawMode === RENDER_HIGHLIGHTED ? HAS_HIGHLIGHTED : drawMode === RENDER_HIDDEN ? HAS_HIDDEN : 0
    if (this.wanted !== 0) this.renewContents()
    this.waiting.clear()
    this.waiting.push(OPAQUE_ROOT, 0)
    this.inTransparent = false
  }

  /** Answers null when all has been visited. */
  nextBatch(): RenderBatch | null {
    const { nodes, waiting, frustum } = this
    for (;;) {
      if (waiting.length === 0) {
        if (this.inTransparent) return null
        this.inTransparent = true
        waiting.push(TRANSPARENT_ROOT, 0)
      }
      const node = waiting.pop()
      if (this.wanted !== 0 && (this.contents[node] & this.wanted) === 0) continue
      const place =
        this.inView[node] === 1 ? CONTAINS : frustum.intersectsBoxAt(nodes.nodesF32, node * nodes.node_stride)
      if (place === OUTSIDE) continue
      const area = waiting.areaOf(node)
      const left = nodes.getLeftChild(node)
      const isLeaf = left === -1
      if (!isLeaf) {
        this.inView[left] = this.inView[left + 1] = place === CONTAINS ? 1 : 0
        this.pushChildren(node)
      }
      const batch = this.batches[node]
      if (!batch) continue
      batch.isInView = place === CONTAINS
      // A leaf's own box is that of its node, whose share of the screen is known.
      batch.renderImportance = isLeaf && area > 0 ? area : frustum.projectedArea(batch.boundingBox)
      return batch
    }
  }

  /** Its batches hold every fragment of the package from the start. */
  addFragment(): void {}

  /** Renews the boxes of all batches and nodes: fragments may have moved or changed their visibility. */
  getVisibleBounds(visible: Box3, withHidden: Box3, countMissing = false): void {
    const { nodes, batches } = this
    const boxes = nodes.nodesF32
    // Children have higher numbers than their parent.
    for (let node = nodes.nodeCount - 1; node >= 0; node--) {
      nodeBox.makeEmpty()
      const batch = batches[node]
      if (batch) {
        batch.calculateBounds(countMissing)
        visible.union(batch.boundingBox)
        nodeBox.copy(batch.boundingBox).union(batch.boundingBoxHidden)
        withHidden.union(nodeBox)
      }
      const at = node * nodes.node_stride
      writeBox(boxes, at, nodeBox)
      const left = nodes.getLeftChild(node)
      if (left === -1) continue
      addBox(boxes, at, boxes, left * nodes.node_stride)
      addBox(boxes, at, boxes, (left + 1) * nodes.node_stride)
    }
  }

  rayCast(ray: PickRay, hits: RayHit[], dbIds?: ReadonlySet<number>): void {
    const { nodes } = this
    const stack = [TRANSPARENT_ROOT, OPAQUE_ROOT]
    while (stack.length > 0) {
      const node = stack.pop() as number
      nodes.getBoxThree(node, nodeBox)
      if (!ray.reaches(nodeBox)) continue
      const left = nodes.getLeftChild(node)
      if (left !== -1) stack.push(left, left + 1)
      this.batches[node]?.raycast(ray, hits, dbIds)
    }
  }

  /** Nodes, of which only those with fragments have a batch. */
  getSceneCount(): number {
    return this.nodes.nodeCount
  }

  getGeomScenes(): (RenderBatch | undefined)[] {
    return this.batches
  }

  done(): boolean {
    return this.inTransparent && this.waiting.length === 0
  }

  /** Lets the fragment list count the changes of each node. */
  private divide(primitives: Int32Array): void {
    const { nodes, frags } = this
    const nodeOf = new Int32Array(primitives.length)
    for (let node = 0; node < nodes.nodeCount; node++) {
      const start = nodes.getPrimStart(node)
      const end = start + nodes.getPrimCount(node)
      for (let i = start; i < end; i++) nodeOf[primitives[i]] = node
    }
    frags.lookChanges.divide(nodeOf, nodes.nodeCount)
    frags.placeChanges.divide(nodeOf, nodes.nodeCount)
  }

  private makeBatch(node: number, primitives: Int32Array): RenderBatch | undefined {
    const { nodes } = this
    const count = nodes.getPrimCount(node)
    if (count === 0) return undefined
    const start = nodes.getPrimStart(node)
    const batch = new RenderBatch(this.frags, primitives, start, count, node)
    batch.lastItem = start + count
    batch.numAdded = count
    batch.sortObjects = (nodes.getFlags(node) & TRANSPARENT) !== 0
    nodes.getBoxThree(node, batch.boundingBox)
    return batch
  }

  private pushChildren(node: number): void {
    const { nodes, waiting, frustum } = this
    const left = nodes.getLeftChild(node)
    const flags = nodes.getFlags(node)
    const rightIsLower = (flags & RIGHT_IS_LOWER) !== 0
    if (this.byScreenSize && !this.inTransparent) {
      const first = rightIsLower ? left + 1 : left
      this.pushByArea(first)
      this.pushByArea(left + left + 1 - first)
      return
    }
    // The child pushed last is visited first: the nearer one of opaque nodes, the farther one of others.
    const looksUp = frustum.viewDir[flags & AXIS_MASK] >= 0
    const isTransparent = (flags & TRANSPARENT) !== 0
    const first = rightIsLower !== (looksUp !== isTransparent) ? left + 1 : left
    waiting.push(first, -1)
    waiting.push(left + left + 1 - first, -1)
  }

  /** What covers nothing of the screen is left out. */
  private pushByArea(node: number): void {
    const area = this.frustum.projectedAreaAt(this.nodes.nodesF32, node * this.nodes.node_stride)
    if (area > 0) this.waiting.push(node, area)
  }

  /** Looks only into batches in which something has changed. */
  private renewContents(): void {
    const { nodes, contents, own, ownVersions, frags } = this
    const { lookChanges } = frags
    if (this.contentsVersion === lookChanges.total) return
    this.contentsVersion = lookChanges.total
    for (let node = nodes.nodeCount - 1; node >= 0; node--) {
      const version = lookChanges.of(node)
      if (ownVersions[node] !== version) own[node] = this.contentsOf(node)
      ownVersions[node] = version
      const left = nodes.getLeftChild(node)
      contents[node] = own[node] | (left === -1 ? 0 : contents[left] | contents[left + 1])
    }
  }

  private contentsOf(node: number): number {
    const { vizflags } = this.frags
    let found = 0
    this.batches[node]?.forEachNoMesh(
      (fragId) => {
        const flags = vizflags[fragId]
        if ((flags & MESH_HIGHLIGHTED) !== 0) found |= HAS_HIGHLIGHTED
        if ((flags & MESH_VISIBLE) === 0) found |= HAS_HIDDEN
      },
      0,
      true,
    )
    return found
  }
}
