import type { Model } from '../foundation/Model'
import type { LayerTreeNode } from '../shared/drawing'

/** A selection of layers that a drawing names, as a host page lists it. */
export interface LayerStateRecord {
  name: string
  description?: string
  /** Its layers are shown now, and no others. */
  active: boolean
}

interface LayerState extends Omit<LayerStateRecord, 'active'> {
  visible_layers: string[]
  /** Not to be offered. */
  hidden?: boolean
}

/** Indices in the file of all layers at or below a node. */
export function layersIn(node: LayerTreeNode): number[] {
  return node.isLayer ? [node.index as number] : (node.children ?? []).flatMap(layersIn)
}

/** The layers to show and those to hide; null when the drawing has no such state. */
export function layersOfState(model: Model, name: string): { on: number[]; off: number[] } | null {
  const state = statesOf(model).find((candidate) => candidate.name === name)
  if (!state) return null
  const shown = new Set(state.visible_layers)
  const layers = layersOf(model)
  const indices = (isOn: boolean) =>
    layers.filter((layer) => shown.has(layer.name) === isOn).map(({ index }) => index)
  return { on: indices(true), off: indices(false) }
}

export function listLayerStates(
  model: Model,
  isVisible: (index: number) => boolean,
): LayerStateRecord[] | null {
  const layers = layersOf(model)
  const known = new Set(layers.map(({ name }) => name))
  const visible = new Set(layers.filter(({ index }) => isVisible(index)).map(({ name }) => name))
  const records = statesOf(model)
    .filter(({ hidden }) => !hidden)
    .map(({ name, description, visible_layers }) => {
      const shown = new Set(visible_layers.filter((layer) => known.has(layer)))
      return { name, description, active: isSame(shown, visible) }
    })
  return records.length > 0 && layers.length > 0 ? records : null
}

/** What a view of the drawing shows, if it names that. */
export function layerStateOfView(model: Model, name: string): string | undefined {
  const views = listOf<{ name: string; layer_state?: string }>(model, 'views')
  return views.find((view) => view.name === name)?.layer_state
}

function statesOf(model: Model): LayerState[] {
  return listOf<LayerState>(model, 'layer_states').map((state) => ({
    ...state,
    visible_layers: Array.isArray(state.visible_layers) ? state.visible_layers : [],
  }))
}

function listOf<Item>(model: Model, item: string): Item[] {
  const list = model.getMetadata(item)
  return Array.isArray(list) ? list.filter((entry) => entry instanceof Object) : []
}

/** A layer is defined by its name, or by a record that has one. */
function layersOf(model: Model): { index: number; name: string }[] {
  const layers = model.getMetadata('layers', undefined, {}) as Record<string, string | { name?: string }>
  return Object.entries(layers).map(([index, layer]) => ({
    index: Number(index),
    name: (typeof layer === 'string' ? layer : layer?.name) ?? '',
  }))
}

function isSame(one: ReadonlySet<string>, other: ReadonlySet<string>): boolean {
  return one.size === other.size && [...one].every((item) => other.has(item))
}
