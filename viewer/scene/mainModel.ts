import type { RenderModel } from './RenderModel'

/**
 * What a viewer is about, and whoever names no model: the first building. Drawings only lie in it, also those that came
 * before it. Without a building it is the first drawing.
 */
export function mainModel(models: Iterable<RenderModel>): RenderModel | undefined {
  const all = [...models]
  return all.find((model) => !model.is2d()) ?? all[0]
}
