import type { DrawingMetadata, LayerTreeNode } from '../../shared/drawing'

interface Layer {
  index: number
  name: string
}

interface Group {
  node: LayerTreeNode
  groups: Map<string, Group>
  layers: LayerTreeNode[]
}

const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

/** The layers in the order of their index. */
export function listLayers({ layers = {} }: DrawingMetadata): Layer[] {
  return Object.entries(layers)
    .filter(([key]) => /^\d+$/.test(key))
    .map(([key, layer]) => ({
      index: Number(key),
      name: typeof layer === 'string' ? layer : (layer?.name ?? key),
    }))
    .sort((a, b) => a.index - b.index)
}

/** Layer index of the file to the renderer's layer number. Number 0 stays the one for what lies on no layer. */
export function numberLayers(layers: Layer[]): Map<number, number> {
  return new Map([[0, 0], ...layers.map(({ index }, place): [number, number] => [index, place + 1])])
}

/** The groups that the names tell of, and in them the layers. */
export function createLayerGroups(layers: Layer[]): LayerTreeNode {
  const root = makeGroup('root', 'root')
  let groupCount = 0
  for (const [id, { index, name }] of layers.entries()) {
    let group = root
    for (const part of name.split('|').slice(0, -1)) {
      const inner = group.groups.get(part) ?? makeGroup(part, `group-${groupCount++}`)
      group.groups.set(part, inner)
      group = inner
    }
    group.layers.push({ name, index, id, isLayer: true })
  }
  return finish(root)
}

function makeGroup(name: string, id: string): Group {
  return { node: { name, id, isLayer: false }, groups: new Map(), layers: [] }
}

function finish({ node, groups, layers }: Group): LayerTreeNode {
  const inner = Array.from(groups.values(), finish)
  if (layers.length + inner.length === 0) return node
  const sorted = [layers, inner].flatMap((nodes) => nodes.sort((a, b) => byName.compare(a.name, b.name)))
  const childCount = inner.reduce((sum, group) => sum + (group.childCount ?? 0), layers.length)
  return { ...node, children: sorted, childCount }
}
