import type { LayerTreeNode } from '../../shared/drawing'

/** Visible, hidden, or both among what lies below. */
export type LayerState = 1 | 0 | -1

export const LAYER_CLASSES = { '1': 'layerVisible', '0': 'layerHidden', '-1': 'layerMixed' } as const

/** The state of every node of the tree. Groups without a layer say nothing about those above them. */
export function layerStates(
  root: LayerTreeNode,
  isVisible: (layer: LayerTreeNode) => boolean,
): Map<LayerTreeNode, LayerState> {
  const states = new Map<LayerTreeNode, LayerState>()
  const count = (node: LayerTreeNode) => {
    const below = { visible: 0, hidden: 0 }
    if (node.isLayer) below[isVisible(node) ? 'visible' : 'hidden']++
    for (const child of node.children ?? []) {
      const { visible, hidden } = count(child)
      below.visible += visible
      below.hidden += hidden
    }
    states.set(node, below.visible === 0 ? 0 : below.hidden === 0 ? 1 : -1)
    return below
  }
  count(root)
  return states
}

/** The layers and groups with the text in their name. What lies below a match belongs to it. */
export function findLayers(root: LayerTreeNode, text: string): LayerTreeNode[] {
  const wanted = text.toLowerCase()
  const find = (node: LayerTreeNode): LayerTreeNode[] =>
    node.name.toLowerCase().includes(wanted) ? [node] : (node.children ?? []).flatMap(find)
  return find(root)
}
