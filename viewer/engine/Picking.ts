import { Ray, type Scene, Vector3 } from '../foundation/three'
import type { UnifiedCamera } from '../navigation/UnifiedCamera'
import type { RenderContext } from '../render/RenderContext'
import { type LineReach, PickRay } from '../scene/PickRay'
import type { RenderModel } from '../scene/RenderModel'
import type { RenderScene } from '../scene/RenderScene'
import { type RayHit, VBIntersector } from '../scene/VBIntersector'
import type { CanvasPoint, ViewportPoint } from '../shared/screenSpaces'

/** What lies under a point of the screen. */
export interface HitRecord {
  /** Absent for things that are no objects, such as the cap of a cut. */
  dbId?: number
  /** Of a drawing, all meshes with the object. */
  fragId?: number | readonly number[]
  intersectPoint: Vector3
  face?: RayHit['face']
  model?: RenderModel
}

/** What rays are cast into. */
export interface PickingHost {
  /** The camera with all that has been asked of it, drawn or not. */
  cameraNow(): UnifiedCamera
  /** The main one: the ground lies under it. */
  model: RenderModel | null
  /** Drawn after the models, and hit like them. */
  sceneAfter: Scene
  modelQueue(): RenderScene
  renderer(): Pick<RenderContext, 'rolloverObjectViewport'>
  /** The one that stands on the ground. */
  groundAxis(): 'x' | 'y' | 'z'
  redrawOverlays(): void
}

/** CSS pixels beside a line that a mouse may miss it by. */
const POINTER_REACH = 3
/** Direction components below this run parallel to the ground. */
const PARALLEL = 1e-6

/** The centre of a pixel. */
export function clientToViewport(canvas: HTMLCanvasElement, { x, y }: CanvasPoint): ViewportPoint {
  const { width, height } = canvas.getBoundingClientRect()
  return { x: (2 * (x + 0.5)) / width - 1, y: (-2 * (y + 0.5)) / height + 1 }
}

export function viewportToClient(canvas: HTMLCanvasElement, { x, y }: ViewportPoint): CanvasPoint {
  const { width, height } = canvas.getBoundingClientRect()
  return { x: (x + 1) * 0.5 * width - 0.5, y: (y - 1) * -0.5 * height - 0.5 }
}

/** A point behind the camera is not mirrored onto the screen. */
export function worldToViewport(camera: UnifiedCamera, point: Vector3): ViewportPoint {
  const e = camera.projectionMatrix.elements
  const { x, y, z } = point.clone().applyMatrix4(camera.matrixWorldInverse)
  const w = e[3] * x + e[7] * y + e[11] * z + e[15]
  const scale = w > 0 ? 1 / w : 1
  return {
    x: (e[0] * x + e[4] * y + e[8] * z + e[12]) * scale,
    y: (e[1] * x + e[5] * y + e[9] * z + e[13]) * scale,
  }
}

export function viewportToRay(camera: UnifiedCamera, { x, y }: ViewportPoint, ray = new Ray()): Ray {
  const near = new Vector3(x, y, -1).unproject(camera)
  ray.direction.set(x, y, 1).unproject(camera).sub(near).normalize()
  ray.origin.copy(camera.isPerspective ? camera.position : near)
  return ray
}

/** What so many CSS pixels are in the world. */
export function reachOf(camera: UnifiedCamera, pixels: number): LineReach {
  const size = (2 * pixels) / (camera.clientHeight * camera.projectionMatrix.elements[5])
  return camera.isPerspective ? { atOrigin: 0, growth: size } : { atOrigin: size, growth: 0 }
}

const ray = new Ray()
const pickRay = new PickRay()

/** Rays into the scene and what they hit. */
export class Picking {
  rolloverDisabled = false

  constructor(private readonly engine: PickingHost) {}

  castRay(
    point: ViewportPoint,
    ignoreTransparent?: boolean,
    dbIds?: number[],
    pixels?: number,
  ): HitRecord | null {
    const aim = viewportToRay(this.engine.cameraNow(), point, ray)
    return this.rayIntersect(aim, ignoreTransparent, dbIds, pixels)
  }

  /** A line is hit by rays that pass it within so many pixels. */
  rayIntersect(
    { origin, direction }: Ray,
    ignoreTransparent = false,
    dbIds?: number[],
    pixels = POINTER_REACH,
  ): HitRecord | null {
    const camera = this.engine.cameraNow()
    pickRay.set(origin, direction)
    pickRay.lineReach = reachOf(camera, pixels)
    const hit = this.engine
      .modelQueue()
      .rayIntersect(origin, direction, ignoreTransparent, dbIds, pickRay.lineReach)
    const after = this.hitAfterScene(camera)
    if (after && (!hit || after.distance < hit.distance)) return recordOf(after)
    return hit && recordOf(hit)
  }

  intersectGround(point: ViewportPoint): Vector3 | null {
    const { model } = this.engine
    const axis = this.engine.groundAxis()
    const { origin, direction } = viewportToRay(this.engine.cameraNow(), point, ray)
    if (Math.abs(direction[axis]) < PARALLEL) return null
    const elevation = model?.getBoundingBox()?.min[axis] ?? 0
    const distance = (elevation - origin[axis]) / direction[axis]
    return origin.clone().addScaledVector(direction, distance)
  }

  rollover(point: ViewportPoint): void {
    const { engine } = this
    if (engine.model && engine.renderer().rolloverObjectViewport(point.x, point.y)) engine.redrawOverlays()
  }

  /** An object with all below it, whose ids follow each other. */
  rolloverNode(dbId: number): void {
    const { engine } = this
    const tree = engine.model?.getData().instanceTree
    const below: number[] = []
    tree?.enumNodeChildren(dbId, (child) => below.push(child), true)
    const ids = tree ? [dbId, ...below.slice(1).sort((a, b) => a - b)] : [dbId]
    if (engine.renderer().rolloverObjectViewport(null, null, ids)) engine.redrawOverlays()
  }

  private hitAfterScene({ near, far }: UnifiedCamera): RayHit | undefined {
    const { sceneAfter } = this.engine
    if (sceneAfter.children.length === 0) return undefined
    Object.assign(pickRay, { near, far })
    const hits: RayHit[] = []
    VBIntersector.intersectObject(sceneAfter, pickRay, hits, true)
    return hits[0]
  }
}

/** Without object ids in the package every fragment is an object of its own. */
function recordOf({ dbId, fragId, point, face, model }: RayHit): HitRecord {
  const isOwnObject = model && !model.hasObjectIds() && fragId !== undefined
  return { dbId: isOwnObject ? fragId : dbId, fragId, intersectPoint: point, face, model }
}
