import type { Box3, Vector3 } from '../foundation/three'
import type { Gyrel } from '../navigation/Gyrel'
import { halfHeight } from '../navigation/lens'
import { pivotPlaneDistance } from '../navigation/motion'
import type { Navigation } from '../navigation/Navigation'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import { orthogonalUp } from '../navigation/viewAxes'
import { unitToViewport } from '../shared/screenSpaces'
import type { ToolEngine } from './host'
import { PivotIndicator } from './PivotIndicator'

/** Radius of the pivot indicator in device pixels. */
const PIVOT_SIZE = 5
const TEMPORARY = 'TEMP'

interface SavedPivot {
  point: Vector3
  isSet: boolean
}

/** What the tools have in common: requested views, the pivot, and what lies under a point. */
export class ViewingUtilities {
  private readonly camera: UnifiedCamera
  private readonly pivotIndicator: PivotIndicator
  private readonly savedPivots = new Map<string, SavedPivot>()

  constructor(
    readonly viewerImpl: ToolEngine,
    readonly gyrel: Gyrel,
    private readonly navigation: Navigation,
  ) {
    const camera = navigation.getCamera()
    if (!camera) throw new Error('The viewing utilities need a camera.')
    this.camera = camera
    this.pivotIndicator = new PivotIndicator(viewerImpl)
  }

  // --- Requested views --------------------------------------------------------------------------------------

  /** Serves what `Navigation` was asked for, one thing at a time while the camera engine moves nothing. */
  update(): boolean {
    const { navigation } = this
    const isFree = () => !navigation.getTransitionActive()
    if (navigation.getRequestFitToView() && isFree()) {
      navigation.setRequestFitToView(false)
      this.fitToView()
    }
    if (navigation.getRequestHomeView() && isFree()) {
      navigation.setRequestHomeView(false)
      this.goHome()
    }
    const request = navigation.getRequestTransition()
    if (request && isFree()) {
      navigation.setRequestTransition(false)
      const { position, coi, fov, up, worldUp, reorient, pivot } = request
      this.transitionView(position, coi, fov, up, worldUp, reorient, pivot)
    }
    return false
  }

  /**
   * Moves the view there over some frames, in the projection that the camera has now. `reorient` puts the world's up
   * at the top of the picture.
   */
  transitionView(
    position: Vector3,
    target: Vector3,
    fov: number,
    up?: Vector3 | null,
    worldUp: Vector3 = this.navigation.getWorldUpVector(),
    reorient = false,
    pivot = target,
  ): void {
    this.gyrel.goToView({
      position,
      center: target,
      pivot,
      fov,
      up: reorient ? orthogonalUp(position, target, worldUp) : (up ?? this.camera.up),
      worldUp,
      isOrtho: !this.camera.isPerspective,
    })
  }

  goHome(): void {
    this.viewerImpl.log({ name: 'navigation/home', aggregate: 'count' })
    this.gyrel.goHome()
  }

  fitToView(immediate = false): { position: Vector3; target: Vector3 } {
    this.viewerImpl.log({ name: 'navigation/fit', aggregate: 'count' })
    const fit = this.navigation.fitBounds(immediate, this.getBoundingBox(false))
    this.activatePivot(true)
    return fit
  }

  getBoundingBox(ignoreSelection: boolean): Box3 {
    return this.viewerImpl.getFitBounds(ignoreSelection)
  }

  /** What lies under a unit point (0 to 1, y down), or null. */
  getHitPoint(x: number, y: number): Vector3 | null {
    return this.viewerImpl.hitTestViewport(unitToViewport({ x, y }), false)?.intersectPoint ?? null
  }

  // --- Pivot ------------------------------------------------------------------------------------------------

  /** Shows the pivot, in drawings as well. */
  activatePivot(fade: boolean): void {
    const camera = this.navigation.getCamera()
    if (camera?.pivot) this.pivotIndicator.show(camera.pivot, this.pivotRadius(camera, camera.pivot), fade)
  }

  /** Shows or hides the pivot; in drawings there is none to see. */
  pivotActive(state: boolean, fade = false): void {
    if (state && !this.navigation.getIs2D()) this.activatePivot(fade)
    else this.pivotIndicator.hide()
  }

  /** Goes on with a fade. Whoever shows the pivot fading calls it in every frame. */
  pivotUpdate(): void {
    if (this.pivotIndicator.shown && this.pivotIndicator.fade()) this.viewerImpl.redrawOverlays()
  }

  /** `isSet` marks the pivot as chosen; false leaves the mark as it is. */
  setPivotPoint(pivot: Vector3, preserveView?: boolean, isSet?: boolean): void {
    this.navigation.setPivotPoint(pivot)
    if (!preserveView) this.navigation.setTarget(pivot)
    if (isSet) this.navigation.setPivotSetFlag(true)
    this.savedPivots.delete(TEMPORARY)
    if (this.pivotIndicator.shown && !this.navigation.getIs2D())
      this.activatePivot(this.pivotIndicator.fading)
  }

  savePivot(name = 'default'): void {
    this.savedPivots.set(name, this.currentPivot())
  }

  restorePivot(name = 'default'): void {
    const saved = this.savedPivots.get(name)
    if (!saved) return
    this.setPivotPoint(saved.point, true, saved.isSet)
    if (!saved.isSet) this.navigation.setPivotSetFlag(false)
    this.savedPivots.delete(name)
  }

  /** Until its removal, or until somebody sets another pivot. Without a point the saved one is forgotten. */
  setTemporaryPivot(pivot?: Vector3 | null): void {
    if (!pivot) {
      this.savedPivots.delete(TEMPORARY)
      return
    }
    const current = this.currentPivot()
    this.setPivotPoint(pivot, true, current.isSet)
    this.savedPivots.set(TEMPORARY, current)
  }

  removeTemporaryPivot(): void {
    this.restorePivot(TEMPORARY)
  }

  private currentPivot(): SavedPivot {
    return { point: this.navigation.getPivotPoint(), isSet: this.navigation.getPivotSetFlag() }
  }

  /** World units that show as `PIVOT_SIZE` device pixels at the pivot's depth. */
  private pivotRadius(camera: UnifiedCamera, pivot: Vector3): number {
    const distance = camera.isPerspective
      ? pivotPlaneDistance(camera, pivot)
      : camera.position.distanceTo(camera.target)
    const pixels = this.navigation.getScreenViewport().height * (globalThis.devicePixelRatio || 1)
    return (PIVOT_SIZE * 2 * distance * halfHeight(camera.fov)) / (pixels || 1)
  }
}
