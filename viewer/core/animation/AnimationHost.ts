/*
 * Names the part of the viewer that animations touch, so that whatever drives them can hand over
 * any object with these members instead of the whole viewer.
 */
import type { EventDispatcher } from '../../foundation/EventDispatcher'
import type { Object3D } from '../../foundation/three'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { PackageData } from '../../scene/PackageData'
import type { RenderModel } from '../../scene/RenderModel'
import type { SceneMaterial } from '../../scene/SceneMaterial'

/** What animations need of the viewer. */
export interface AnimationHost {
  api: EventDispatcher & { container: HTMLElement }
  canvas: HTMLCanvasElement
  camera: UnifiedCamera
  visibilityManager: { setNodeOff(dbId: number, off: boolean, model?: RenderModel): void }
  /**
   * VisibilityAnimation passes the model's data as owner with each copy it asks for.
   */
  matman(): { cloneMaterial<M extends SceneMaterial>(material: M, owner?: PackageData): M }
  createOverlayScene(name: string): void
  addOverlay(name: string, object: Object3D): void
  removeOverlay(name: string, object: Object3D): void
}
