/*
 * Narrows the viewer to the members that animation tracks reach through their owner, as types
 * only, so that a track depends on these signatures and not on the whole engine.
 */
import type { EventDispatcher } from '../../foundation/EventDispatcher'
import type { Object3D } from '../../foundation/three'
import type { MaterialManager } from '../../materials/MaterialManager'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import type { RenderModel } from '../../scene/RenderModel'

/** What animations need of the viewer. */
export interface AnimationHost {
  /**
   * An annotation puts its label into the container and listens here for camera changes; stopping
   * the track undoes both.
   */
  api: EventDispatcher & { container: HTMLElement }
  /**
   * Labels are placed by its client size and offset, which are CSS pixels and not those of the
   * drawing buffer.
   */
  canvas: HTMLCanvasElement
  camera: UnifiedCamera
  visibilityManager: { setNodeOff(dbId: number, off: boolean, model?: RenderModel): void }
  matman(): Pick<MaterialManager, 'addMaterial' | 'cloneMaterial' | 'loadTexture'>
  readonly overlayScenes: ReadonlyMap<string, unknown>
  createOverlayScene(name: string): void
  addOverlay(name: string, object: Object3D): void
  removeOverlay(name: string, object: Object3D): void
}
