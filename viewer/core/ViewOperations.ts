import type { HitRecord } from '../engine/Picking'
import type { CameraDescription } from '../engine/setViewFromCamera'
import { MathUtils, Vector3, type Vector3Like } from '../foundation/three'
import type { Navigation } from '../navigation/Navigation'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import { VIEWER_STATE_RESTORED_EVENT } from '../shared/eventNames'
import type { CanvasPoint } from '../shared/screenSpaces'
import { ORBIT } from '../tools/orbit/modes'
import type { StateFilter } from './applyStateFilter'
import { fitObjects } from './fitObjects'
import { isUsable } from './hostValues'
import { idsIn, type ObjectIds } from './idsIn'
import { layerStateOfView } from './layers'
import type { NavigationTools } from './NavigationTools'
import { count, ObjectOperations } from './ObjectOperations'
import { refuseModel } from './refuseDrawing'
import type { ViewerState, ViewerStateRecord } from './ViewerState'

/** A host page may hand plain records: it need not have a library with vectors. */
type HostCamera = Omit<CameraDescription, 'position' | 'target' | 'up'> &
  Record<'position' | 'target' | 'up', Vector3Like>

/** How a viewer's camera is placed and kept in place, and what can be made of the picture. */
export abstract class ViewOperations extends ObjectOperations {
  declare navigation: Navigation
  declare viewerState: ViewerState
  declare protected tools: NavigationTools

  abstract setActiveNavigationTool(toolName?: string): boolean

  getCamera(): UnifiedCamera {
    return this.impl.camera
  }

  /**
   * Position, target and up vector, aspect, vertical angle in radians, height of an orthographic view, and 0 for
   * a view in perspective. World coordinates of the file.
   */
  setViewFromArray(view: number[], _name?: string): void {
    if (!isUsable('setViewFromArray', view, 'view')) return
    this.setActiveNavigationTool(ORBIT)
    const { x = 0, y = 0, z = 0 } = this.impl.model?.getData().globalOffset ?? {}
    const offset = new Vector3(x, y, z)
    this.impl.setViewFromCamera({
      position: new Vector3().fromArray(view).sub(offset),
      target: new Vector3().fromArray(view, 3).sub(offset),
      up: new Vector3().fromArray(view, 6),
      fov: view[10] * MathUtils.RAD2DEG,
      orthoScale: view[11],
      isPerspective: view[12] === 0,
    })
  }

  setViewFromFile(): void {
    this.setActiveNavigationTool()
    const { model } = this.impl
    if (model) this.impl.setViewFromFile(model)
  }

  /**
   * Shows a part of a drawing: its lowest x and y, then its highest. Of a view that the drawing names, also the layers
   * that belong to it.
   */
  setViewFromViewBox(box: number[], name?: string): void {
    const { drawing: model } = this.impl
    if (refuseModel(this, 'setViewFromViewBox', 'is not applicable to 3D') || !model) return
    if (name) this.activateLayerState(layerStateOfView(model, name))
    this.impl.setViewFromViewBox(model, box, name)
  }

  applyCamera(camera: HostCamera, fit = false): void {
    const [position, target, up] = [camera.position, camera.target, camera.up].map(toVector)
    this.impl.setViewFromCamera({ ...camera, position, target, up }, true)
    if (fit) this.fitToView()
  }

  /** The objects, with `true` or an empty list the selection; all that is visible when there is neither. */
  fitToView(objectIds?: ObjectIds | true | null): void {
    count('fittoview')
    fitObjects(this, objectIds === true || objectIds == null ? objectIds : idsIn(objectIds))
  }

  setNavigationLock(value: boolean): void {
    if (this.navigation.getIsLocked() === value) return
    this.navigation.setIsLocked(value)
    this.tools.tell()
  }

  getNavigationLock(): boolean {
    return this.navigation.getIsLocked()
  }

  /** What a locked camera still may do. */
  setNavigationLockSettings(settings: { [action: string]: boolean }): void {
    this.navigation.setLockSettings(settings)
    this.tools.tell()
  }

  getNavigationLockSettings(): ReturnType<Navigation['getLockSettings']> {
    return this.navigation.getLockSettings()
  }

  /** Degrees, vertical. */
  getFOV(): number {
    return this.impl.camera.fov
  }

  setFOV(degrees: number): void {
    if (isUsable('setFOV', degrees, 'number')) this.navigation.setVerticalFov(degrees, true)
  }

  /** Millimetres on 35 mm film. */
  getFocalLength(): number {
    return this.navigation.getFocalLength()
  }

  setFocalLength(millimetres: number): void {
    if (isUsable('setFocalLength', millimetres, 'number')) this.navigation.setFocalLength(millimetres, true)
  }

  worldToClient(point: Vector3Like): CanvasPoint & { z: number } {
    return { ...this.impl.worldToClient(toVector(point)), z: 0 }
  }

  clientToWorld(x: number, y: number, ignoreTransparent?: boolean): (HitRecord & { point: Vector3 }) | null {
    return this.impl.clientToWorld(x, y, ignoreTransparent)
  }

  // --- Pictures, animation, saved views ----------------------------------------------------------

  /** With both sizes the picture's address goes to the callback, else it is answered at once. */
  getScreenShot(width?: number, height?: number, callback?: (url: string) => void): string | undefined {
    return this.impl.getScreenShot(width, height, callback)
  }

  /** As a data URL. */
  getScreenShotBuffer(width?: number, height?: number, callback?: (url: string) => void): string | undefined {
    return this.impl.getScreenShotBuffer(width, height, callback)
  }

  /** Plays, pauses and resumes the model's animation. The callback gets the percentage in every frame. */
  playAnimation(callback?: (percent: number) => void): void {
    this.impl.keyFrameAnimator?.play(0, callback)
  }

  getState(filter?: StateFilter): ViewerStateRecord {
    return this.viewerState.getState(filter)
  }

  restoreState(state: ViewerStateRecord, filter?: StateFilter, immediate?: boolean): boolean {
    const isRestored =
      isUsable('restoreState', state, 'record') && this.viewerState.restoreState(state, filter, immediate)
    if (isRestored) this.fireEvent({ type: VIEWER_STATE_RESTORED_EVENT, value: true })
    return isRestored
  }
}

function toVector({ x, y, z }: Vector3Like): Vector3 {
  return new Vector3(x, y, z)
}
