/*
 * The fake host keeps one ordered log, `heard`, that its event listeners, texture loading,
 * progress and completion all write to, so a whole load can be compared with a plain list. A
 * caller may pass its own array to mix in other entries. Finished models are collected apart, in
 * `loaded`.
 */
import { EventDispatcher } from '../foundation/EventDispatcher'
import { MeshBasicMaterial } from '../foundation/three'
import type { RenderModel } from '../scene/RenderModel'
import type { LoaderHost } from './LoaderHost'

/** Stands in for the viewer: writes down what a loader tells it. */
export function recordingHost(heard: string[] = []): LoaderHost & { loaded: RenderModel[]; heard: string[] } {
  const materials = new Map<string, MeshBasicMaterial>()
  const materialOf = (id: string) => {
    // One id gives the same material for as long as the host lives, so meshes that share an id
    // share the object.
    const material = materials.get(id) ?? new MeshBasicMaterial()
    materials.set(id, material)
    return material
  }
  const api = new EventDispatcher()
  for (const type of ['vktLoaded', 'propertyDbLoaded', 'propertyDbUnavailable']) {
    api.addEventListener(type, () => heard.push(type))
  }
  const loaded: RenderModel[] = []
  return {
    api,
    heard,
    loaded,
    model: null,
    matman: () => ({
      convertMaterials: () => 1,
      loadTextures: () => heard.push('textures'),
      hasOmbrel: false,
    }),
    setupMesh: (_, geometry, materialId) => ({
      geometry,
      material: materialOf(materialId),
      isLine: geometry.isLines,
    }),
    // Rounding keeps the log steady: 33.4 is written as `33 %`.
    signalProgress: (percent) => heard.push(`${Math.round(percent)} %`),
    invalidate() {},
    onLoadComplete(model) {
      heard.push('complete')
      loaded.push(model)
    },
  }
}
