/*
 * Checks layerStates on every small tree against a rule that is simpler than the code under test,
 * and findLayers on one tree made by hand.
 */
import { expect, test } from 'vitest'
import type { LayerTreeNode } from '../../shared/drawing'
import { findLayers, layerStates } from './layerStates'

/** All trees of three levels whose groups hold up to two of these. */
const LAYERS = [
  { name: 'on', id: 1, isLayer: true },
  { name: 'off', id: 2, isLayer: true },
]
const group = (...children: LayerTreeNode[]): LayerTreeNode => ({
  name: '',
  id: '',
  isLayer: false,
  children,
})
const pairs = (nodes: LayerTreeNode[]) => [
  [],
  ...nodes.map((node) => [node]),
  ...nodes.flatMap((a) => nodes.map((b) => [a, b])),
]
const groups = pairs(LAYERS).map((children) => group(...children))
/**
 * Two layers give 1 + 2 + 4 = 7 groups. Those nine nodes give 1 + 9 + 81 = 91 trees, empty groups
 * included.
 */
const trees = pairs([...LAYERS, ...groups]).map((children) => group(...children))

test('a group is mixed when layers below it differ, and hidden when none shows', () => {
  const layersOf = (node: LayerTreeNode): string[] =>
    node.isLayer ? [node.name] : (node.children ?? []).flatMap(layersOf)
  for (const tree of trees) {
    const states = layerStates(tree, ({ name }) => name === 'on')
    for (const [node, state] of states) {
      const below = new Set(layersOf(node))
      // Two names below mean both states. An empty set has no 'on' and so counts as hidden.
      expect(state).toBe(below.size === 2 ? -1 : below.has('on') ? 1 : 0)
    }
  }
})

test('a search finds names in any case, and what lies below them once', () => {
  const wall = { name: 'A-Wall', id: 1, isLayer: true }
  const walls = { ...group(wall), name: 'WALLS' }
  const root = group(walls, group(wall, LAYERS[0]))
  // The layer inside the matching group is not listed for that group; the one found comes from the
  // unnamed group.
  expect(findLayers(root, 'wAll')).toEqual([walls, wall])
  expect(findLayers(root, 'none')).toEqual([])
})
