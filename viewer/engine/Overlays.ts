import { Box3, type BufferGeometry, type Camera, Mesh, type Object3D, Scene } from '../foundation/three'
import type { OverlayScene } from '../render/renderOverlays'
import type { ViewerMaterial } from '../render/ViewerMaterial'
import type { RenderModel } from '../scene/RenderModel'

/** A copy of a fragment's mesh that shows it as selected. It shares the fragment's geometry. */
interface SelectionProxy extends Mesh {
  model: RenderModel
  fragId: number
  overlay: string
}

export const SELECTION = 'selection'
/** Of drawings, each of which brings a material of its own. */
export const SELECTION_2D = 'selection2d'

/** The scenes over the model, and the selected parts in one of them. */
export class Overlays {
  readonly scenes = new Map<string, OverlayScene>()
  private readonly proxies = new Map<string, SelectionProxy>()

  create(name: string, materialPre?: ViewerMaterial, materialPost?: ViewerMaterial, camera?: Camera): void {
    const isSelection = name === SELECTION || name === SELECTION_2D
    this.scenes.set(name, { scene: new Scene(), isSelection, camera, materialPre, materialPost })
  }

  add(name: string, object: Object3D): boolean {
    this.scenes.get(name)?.scene.add(object)
    return this.scenes.has(name)
  }

  remove(name: string, object: Object3D): boolean {
    this.scenes.get(name)?.scene.remove(object)
    return this.scenes.has(name)
  }

  clear(name: string): boolean {
    this.scenes.get(name)?.scene.clear()
    return this.scenes.has(name)
  }

  /** Takes the fragment's geometry and place at once: its mesh is refilled for the next one. */
  select(model: RenderModel, fragId: number, shown: Mesh, overlay = SELECTION): void {
    const key = `${model.id}:${fragId}`
    if (this.proxies.has(key)) return
    const proxy = new Mesh(shown.geometry, shown.material) as unknown as SelectionProxy
    proxy.matrixAutoUpdate = proxy.matrixWorldAutoUpdate = false
    proxy.frustumCulled = false
    proxy.matrix.copy(shown.matrixWorld)
    proxy.matrixWorld.copy(shown.matrixWorld)
    Object.assign(proxy, { model, fragId, overlay })
    this.proxies.set(key, proxy)
    this.add(overlay, proxy)
  }

  deselect(model: RenderModel, fragId: number): boolean {
    const key = `${model.id}:${fragId}`
    const proxy = this.proxies.get(key)
    if (!proxy) return false
    this.proxies.delete(key)
    return this.remove(proxy.overlay, proxy)
  }

  /** Never disposes them: their geometry is the model's. */
  deselectModel(model: RenderModel): void {
    for (const { model: owner, fragId } of Array.from(this.proxies.values())) {
      if (owner === model) this.deselect(model, fragId)
    }
  }

  /** Selected parts move along with exploded and animated ones. */
  followFragments(): void {
    for (const { model, fragId, matrix, matrixWorld } of this.proxies.values()) {
      model.getFragmentList().getWorldMatrix(fragId, matrix)
      matrixWorld.copy(matrix)
    }
  }

  /** What is drawn with the viewer's camera; the selection lies within the model anyway. */
  addBounds(box: Box3): void {
    for (const [name, { scene, camera }] of this.scenes) {
      if (name !== SELECTION && name !== SELECTION_2D && !camera) addSceneBounds(scene, box)
    }
  }
}

const geometryBox = new Box3()

/** Grows the box by every visible object of the scene. */
export function addSceneBounds(scene: Scene, box: Box3): void {
  if (scene.children.length === 0) return
  scene.updateMatrixWorld()
  scene.traverseVisible((object) => {
    const { geometry } = object as { geometry?: BufferGeometry }
    if (!geometry) return
    if (!geometry.boundingBox) geometry.computeBoundingBox()
    if (geometry.boundingBox)
      box.union(geometryBox.copy(geometry.boundingBox).applyMatrix4(object.matrixWorld))
  })
}
