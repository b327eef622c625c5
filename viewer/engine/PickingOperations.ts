/*
 * Turns canvas points into viewport coordinates, rays and world positions, and asks what lies
 * under them. Methods that take `x` and `y` expect CSS pixels of the canvas, convert them first
 * and go on with the viewport point. From there a call goes either to `picking`, which casts rays,
 * or to the kind of the main model, which brings hit tests of its own. Rays and projections use
 * `cameraNow`, so they include a movement that has not been drawn yet.
 */
import type { Ray, Vector3 } from '../foundation/three'
import type { MaterialManager } from '../materials/MaterialManager'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { RenderModel } from '../scene/RenderModel'
import type { RenderScene } from '../scene/RenderScene'
import type { CanvasPoint, ViewportPoint } from '../shared/screenSpaces'
import type { EngineOwner } from './EngineOwner'
import type { ModelKind } from './ModelKind'
import {
  clientToViewport,
  type HitRecord,
  type Picking,
  viewportToClient,
  viewportToRay,
  worldToViewport,
} from './Picking'
import { objectOnSheets, type SheetHost, type SheetPoint, sheetsAt } from './sheetsInSpace'

/** Where points of the screen lie in the world, and what the engine finds under them. */
export abstract class PickingOperations implements SheetHost {
  abstract readonly api: EngineOwner
  abstract readonly canvas: HTMLCanvasElement
  abstract readonly camera: UnifiedCamera
  abstract readonly picking: Picking
  abstract model: RenderModel | null

  abstract modelQueue(): RenderScene
  abstract matman(): MaterialManager
  /**
   * Must answer for null as well: the hit tests below call the result unchecked, even without a
   * main model.
   */
  abstract kindOf(model: RenderModel | null): ModelKind

  /** Between two pictures it may have been moved. The next one still finds that it has. */
  cameraNow(): UnifiedCamera {
    const { camera } = this
    if (camera.dirty) {
      this.api.navigation.updateCamera()
      // The update may clear the flag, and the next picture would then miss the movement. While it
      // stays set, each call here updates the camera again.
      camera.dirty = true
    }
    return camera
  }

  clientToViewport(x: number, y: number): ViewportPoint {
    // The bare name is the imported function, not this method. On a canvas 200 pixels wide, x =
    // 99.5 gives 2 * 100 / 200 - 1 = 0, the middle.
    return clientToViewport(this.canvas, { x, y })
  }

  viewportToClient(x: number, y: number): CanvasPoint {
    return viewportToClient(this.canvas, { x, y })
  }

  worldToClient(point: Vector3): CanvasPoint {
    return viewportToClient(this.canvas, worldToViewport(this.cameraNow(), point))
  }

  clientToWorld(x: number, y: number, ignoreTransparent?: boolean): (HitRecord & { point: Vector3 }) | null {
    const hit = this.kindOf(this.model).worldPoint(this.clientToViewport(x, y), ignoreTransparent)
    // `point` and `intersectPoint` are one and the same vector, so changing either changes both.
    return hit && { ...hit, point: hit.intersectPoint }
  }

  /**
   * A `ray` that is handed in is overwritten and returned; without one a new ray is made.
   */
  viewportToRay(point: ViewportPoint, ray?: Ray): Ray {
    return viewportToRay(this.cameraNow(), point, ray)
  }

  rayIntersect(ray: Ray, ignoreTransparent?: boolean, dbIds?: number[]): HitRecord | null {
    return this.picking.rayIntersect(ray, ignoreTransparent, dbIds)
  }

  /**
   * Hands on no reach, so a line is hit from up to 3 CSS pixels beside it, the default of
   * `Picking`.
   */
  castRayViewport(point: ViewportPoint, ignoreTransparent?: boolean, dbIds?: number[]): HitRecord | null {
    return this.picking.castRay(point, ignoreTransparent, dbIds)
  }

  castRay(x: number, y: number, ignoreTransparent?: boolean): HitRecord | null {
    return this.picking.castRay(this.clientToViewport(x, y), ignoreTransparent)
  }

  /**
   * Null when the ray runs almost parallel to the ground. The ground is the lower end of the main
   * model's box, or 0 without a box.
   */
  intersectGroundViewport(point: ViewportPoint): Vector3 | null {
    return this.picking.intersectGround(point)
  }

  intersectGround(x: number, y: number): Vector3 | null {
    return this.picking.intersectGround(this.clientToViewport(x, y))
  }

  /** `pixels`: from how far beside it a line is still hit. */
  hitTestViewport(point: ViewportPoint, ignoreTransparent?: boolean, pixels?: number): HitRecord | null {
    const isAlone = this.modelQueue().getModels().length < 2
    // With several models and a drawing as the main one, its kind is not asked: `hit` is null and
    // the sheets alone decide. The hit of a main building is passed on to the sheets, and stays
    // the answer when they yield no object.
    const hit =
      isAlone || !this.model?.is2d()
        ? this.kindOf(this.model).hitTest(point, ignoreTransparent, pixels)
        : null
    return isAlone ? hit : (objectOnSheets(this, point, hit, pixels) ?? hit)
  }

  hitTest(x: number, y: number, ignoreTransparent?: boolean): HitRecord | null {
    return this.hitTestViewport(this.clientToViewport(x, y), ignoreTransparent)
  }

  snappingHitTestViewport(point: ViewportPoint, ignoreTransparent?: boolean): HitRecord | null {
    return this.kindOf(this.model).snappingHitTest(point, ignoreTransparent)
  }

  snappingHitTest(x: number, y: number, ignoreTransparent?: boolean): HitRecord | null {
    return this.snappingHitTestViewport(this.clientToViewport(x, y), ignoreTransparent)
  }

  /** Where the point lies on drawings, whatever is drawn there. Those behind the `hit` of a building are left out. */
  sheetsAt(point: ViewportPoint, hit?: HitRecord | null): SheetPoint[] {
    return sheetsAt(this, point, hit)
  }

  rolloverObjectViewport(point: ViewportPoint): void {
    this.picking.rollover(point)
  }

  rolloverObject(x: number, y: number): void {
    // The switch is heeded here only; the viewport and node variants roll over regardless.
    if (!this.picking.rolloverDisabled) this.picking.rollover(this.clientToViewport(x, y))
  }

  disableRollover(disabled: boolean): void {
    this.picking.rolloverDisabled = disabled
  }

  rolloverObjectNode(dbId: number): void {
    this.picking.rolloverNode(dbId)
  }
}
