import { Matrix4, Ray, type Vector3 } from '../foundation/three'
import type { MaterialManager } from '../materials/MaterialManager'
import { drawingOf } from '../scene/DrawingData'
import type { RenderModel } from '../scene/RenderModel'
import { distanceBetween, type Flat, nearestOn, shapesNear } from '../scene/sheetShapes'
import type { ViewportPoint } from '../shared/screenSpaces'
import { type HitRecord, type PickingHost, reachOf, viewportToRay } from './Picking'

/** CSS pixels beside a line that a mouse may miss it by. */
const POINTER_REACH = 3
/** Share of its distance by which a sheet may lie behind a surface: a plan lies on the very floor that it shows. */
const ON_SURFACE = 0.001

export type SheetPoint = HitRecord & { model: RenderModel }

export type SheetHost = Pick<PickingHost, 'cameraNow' | 'modelQueue'> & {
  matman(): Pick<MaterialManager, 'isLayerNumberVisible'>
}

const ray = new Ray()
const onSheet = new Ray()
const toSheet = new Matrix4()

/** Where a point of the screen lies on the drawings, the latest first, but for those behind the `hit` of a building. */
export function sheetsAt(engine: SheetHost, point: ViewportPoint, hit?: HitRecord | null): SheetPoint[] {
  const { origin } = viewportToRay(engine.cameraNow(), point, ray)
  const depth = hit ? origin.distanceTo(hit.intersectPoint) * (1 + ON_SURFACE) : Number.POSITIVE_INFINITY
  return engine
    .modelQueue()
    .getModels()
    .flatMap((model) => {
      const place = model.is2d() && meet(model)
      return place && origin.distanceTo(place) <= depth ? [{ model, intersectPoint: place }] : []
    })
    .reverse()
}

/** Where the ray meets the drawing's paper, however that lies in the world. */
function meet(model: RenderModel): Vector3 | null {
  const { placement } = drawingOf(model)
  onSheet.copy(ray).applyMatrix4(toSheet.copy(placement).invert())
  const { origin, direction } = onSheet
  const distance = -origin.z / direction.z
  if (!(distance >= 0 && Number.isFinite(distance))) return null
  return origin.clone().addScaledVector(direction, distance).setZ(0).applyMatrix4(placement)
}

/**
 * The object of a drawing that lies in a building. The picture can't tell it from one of the building with the same id.
 */
export function objectOnSheets(
  engine: SheetHost,
  point: ViewportPoint,
  hit: HitRecord | null,
  pixels = POINTER_REACH,
): HitRecord | null {
  const { atOrigin, growth } = reachOf(engine.cameraNow(), pixels)
  for (const sheet of sheetsAt(engine, point, hit)) {
    const { model, intersectPoint } = sheet
    const data = drawingOf(model)
    const reach = (atOrigin + growth * ray.origin.distanceTo(intersectPoint)) / data.modelScale
    const { x, y } = intersectPoint.clone().applyMatrix4(toSheet.copy(data.placement).invert())
    const dbId = nearestObject(engine, model, [x, y], reach)
    if (dbId > 0) return { ...sheet, dbId, fragId: data.fragments.dbId2fragId.get(dbId) }
  }
  return null
}

/** Of those that are equally near, the one that was painted last. Without any 0. */
function nearestObject(engine: SheetHost, model: RenderModel, at: Flat, reach: number): number {
  const data = drawingOf(model)
  let nearest = 0
  let least = reach
  for (const shape of shapesNear(model, at, reach, (layer) =>
    engine.matman().isLayerNumberVisible(data, layer),
  )) {
    // The paper is always the nearest.
    const place = shape.dbId > 0 && nearestOn(shape, at)
    const distance = place ? distanceBetween(place, at) : Number.POSITIVE_INFINITY
    if (distance > least) continue
    least = distance
    nearest = shape.dbId
  }
  return nearest
}
