/*
 * Builds trees from unit boxes and reads them back through `NodeArray`. Soundness is checked by
 * walking down from both roots, opaque at 0 and transparent at 1, while other tests look at what
 * the roots keep. The polygon counts and leaf limits are chosen so that a known branch of the
 * builder is taken.
 */
import { expect, test } from 'vitest'
import { type BoxedFragments, BVHBuilder } from './BVHBuilder'
import type { BvhBuildOptions } from './bvh'
import { NodeArray, TRANSPARENT } from './NodeArray'

/** Unit boxes at the given places; material 1 is glass. */
function boxesAt(places: number[][], glass: (fragment: number) => boolean = () => false): BoxedFragments {
  return {
    length: places.length,
    boxes: new Float32Array(places.flatMap(([x, y, z]) => [x, y, z, x + 1, y + 1, z + 1])),
    materials: Int32Array.from(places, (_, fragment) => Number(glass(fragment))),
  }
}

const row = (count: number, step = 10) => Array.from({ length: count }, (_, i) => [i * step, 0, 0])
const materials = { 0: {}, 1: { transparent: true } }

/** With small leaves, so that few fragments make a tree. */
function build(fragments: BoxedFragments, options: BvhBuildOptions = { frags_per_leaf_node: 32 }) {
  const { nodes, primitives } = new BVHBuilder(fragments, materials).build(options)
  return { nodes: new NodeArray(nodes), primitives }
}

/** Walks both trees: each fragment must come once, inside the boxes of all nodes above it. */
function expectSound(fragments: BoxedFragments, nodes: NodeArray, primitives: Int32Array) {
  const seen = new Uint8Array(fragments.length)
  const misplaced: number[] = []
  const visit = (node: number, outer: Float32Array[]) => {
    const at = node * nodes.node_stride
    // The node's own box joins those of its ancestors, so a fragment is held against the whole
    // path down to it.
    const around = [...outer, nodes.nodesF32.subarray(at, at + 6)]
    const start = nodes.getPrimStart(node)
    // Inner nodes are read as well as leaves, since they may keep fragments of their own.
    for (const fragment of primitives.subarray(start, start + nodes.getPrimCount(node))) {
      seen[fragment]++
      const glass = (nodes.getFlags(node) & TRANSPARENT) !== 0
      const box = fragments.boxes.subarray(fragment * 6, fragment * 6 + 6)
      const inside = around.every((b) => [0, 1, 2].every((i) => b[i] <= box[i] && b[i + 3] >= box[i + 3]))
      if (!inside || glass !== (fragments.materials[fragment] === 1)) misplaced.push(fragment)
    }
    const left = nodes.getLeftChild(node)
    // Siblings lie next to each other, so the left index is enough. A leaf has -1.
    if (left >= 0) for (const child of [left, left + 1]) visit(child, around)
  }
  visit(0, [])
  visit(1, [])
  expect(misplaced).toEqual([])
  expect(seen.every((times) => times === 1)).toBe(true)
}

const cloud = Array.from({ length: 3000 }, () => [0, 1, 2].map(() => Math.random() * 100))

// The cases of 70,000 can't be divided by place. At one point the extent is 0; in the row it is
// about 70, while the stray box at 1e9 raises the smallest divisible extent to 10,000. With glass
// alone, that limit is measured on the glass.
test.each([
  ['a random cloud with some glass', boxesAt(cloud, (i) => i % 7 === 0)],
  ['glass alone', boxesAt(cloud, () => true)],
  ['70,000 at one point', boxesAt(new Array(70_000).fill([5, 5, 5]))],
  ['70,000 side by side and a stray one far away', boxesAt([...row(70_000, 0.001), [1e9, 0, 0]])],
  ['nothing', boxesAt([])],
])('%s: every fragment once, inside its boxes', (_, fragments) => {
  const { nodes, primitives } = build(fragments)
  expectSound(fragments, nodes, primitives)
})

test('keeps the most important fragments at the root until the polygons are too many', () => {
  // Five fragments make exactly 200,000 polygons, which is not yet over the limit, so the sixth is
  // counted too. The root keeps six, and the other four go to its children, the first nodes after
  // the two roots.
  const fragments = { ...boxesAt(row(10)), polygonCounts: new Int32Array(10).fill(40_000) }
  const { nodes, primitives } = build(fragments)
  expect(nodes.getPrimCount(0)).toBe(6)
  expect([...primitives.subarray(0, 6)]).toEqual([0, 1, 2, 3, 4, 5])
  expect(nodes.getLeftChild(0)).toBe(2)
})

test('the walls of an office come before all of its chairs', () => {
  const [walls, chairs] = [900, 9000]
  // The walls have 10,800 polygons together, so the limit is passed only after 1893 chairs. The
  // root therefore keeps its full 1024 fragments, with all 900 walls among them.
  const polygonCounts = new Int32Array(walls + chairs).fill(12, 0, walls).fill(100, walls)
  const { nodes } = build({ ...boxesAt(row(walls + chairs)), polygonCounts }, {})
  expect(nodes.getPrimCount(0)).toBeGreaterThanOrEqual(walls)
})

test('keeps nothing at inner nodes when polygons are not counted', () => {
  // Forty are more than a leaf of 32 takes, so the root is divided. Without counts the cut-off is
  // 0, and this wins over the 32 an inner node could keep.
  const { nodes } = build(boxesAt(row(40)))
  expect(nodes.getPrimCount(0)).toBe(0)
  expect(nodes.getLeftChild(0)).toBe(2)
})

test('the empty transparent root is a leaf behind all fragments', () => {
  const { nodes } = build(boxesAt(row(3)))
  // The opaque fragments fill positions 0 to 2, so the empty range begins at 3.
  expect([nodes.getPrimCount(1), nodes.getPrimStart(1), nodes.getLeftChild(1)]).toEqual([0, 3, -1])
})
