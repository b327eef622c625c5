import type { HitRecord } from '../../engine/Picking'
import { Vector3 } from '../../foundation/three'
import { drawingOf } from '../../scene/DrawingData'
import type { RenderModel } from '../../scene/RenderModel'
import {
  covers,
  distanceBetween,
  type Flat,
  nearestOn,
  pointsAlong,
  type SheetShape,
  shapesNear,
} from '../../scene/sheetShapes'
import { LETTER_BORDER } from '../../shared/vertexLayout2D'
import type { Snap } from './BuildingSnaps'
import { SNAP_CIRCULARARC, SNAP_EDGE, SNAP_VERTEX } from './snaps'

type Stroke = Exclude<SheetShape, { kind: 'triangle' }>

/** Where a stroke begins or ends. */
interface End {
  at: Flat
  /** Into the stroke. */
  way: Flat
  stroke: Stroke
}

/** Share of the reach that parts two points, or that an area must go on beyond what it hides. */
const SAME = 0.02
const HIDDEN = 0.1
/** Sine of the least angle between two lines that make a corner. */
const BEND = 0.3

const AROUND: readonly Flat[] = [-1, 0, 1].flatMap((x) => [-1, 0, 1].map((y): Flat => [x, y]))

/**
 * Finds what lies nearest to the pointer on a sheet, whichever object it belongs to: a corner, else the end of a line,
 * as hatches have them, else a line or an arc. What lies below an area is not seen, and doesn't count. `vpId`: the only
 * part of the sheet that counts, if any.
 */
export function snapInDrawing(
  { model, intersectPoint: at }: HitRecord & { model: RenderModel },
  worldReach: number,
  vpId: number | null,
  isLayerShown: (layer: number) => boolean = () => true,
): Snap | null {
  // The meshes have the drawing's own coordinates.
  const { placement } = drawingOf(model)
  const scale = placement.getMaxScaleOnAxis()
  const reach = worldReach / scale
  const onPaper = at.clone().applyMatrix4(placement.clone().invert())
  const pointer: Flat = [onPaper.x, onPaper.y]
  const toWorld = ([x, y]: Flat) => new Vector3(x, y, onPaper.z).applyMatrix4(placement)

  const shapes = shapesNear(model, pointer, reach, isLayerShown)
  const strokes = shapes.filter(
    (shape): shape is Stroke => isStroke(shape) && (vpId ?? shape.viewport) === shape.viewport,
  )
  const isSeen = (place: Flat, stroke: Stroke) =>
    !isHidden(place, shapes, shapes.indexOf(stroke), HIDDEN * reach)

  const corner = nearestCorner(strokes.flatMap(endsOf), pointer, reach, isSeen)
  if (corner) {
    return { model, at, viewport: corner.stroke.viewport, kind: SNAP_VERTEX, geometry: toWorld(corner.at) }
  }
  const stroke = nearestStroke(strokes, pointer, reach, isSeen)
  if (!stroke) return null
  const points = pointsAlong(stroke).map(toWorld)
  const vertices = points.slice(1).flatMap((point, i) => [points[i], point])
  const snap = { model, at, viewport: stroke.viewport }
  if (stroke.kind === 'line') return { ...snap, kind: SNAP_EDGE, geometry: { vertices } }
  const { major, minor } = stroke.ellipse
  const radius = major === minor ? major * scale : undefined
  return { ...snap, kind: SNAP_CIRCULARARC, geometry: { vertices, center: toWorld(stroke.center), radius } }
}

/** Letters, the paper's own edge and dots are nothing to measure from. */
function isStroke(shape: SheetShape): shape is Stroke {
  if (shape.kind === 'triangle' || shape.dbId < 0) return false
  return (
    shape.kind === 'arc' ||
    (shape.halfWidth !== LETTER_BORDER / 2 && distanceBetween(shape.from, shape.to) > 0)
  )
}

function endsOf(stroke: Stroke): End[] {
  const points = pointsAlong(stroke)
  const last = points.length - 1
  if (last < 1) return []
  return [
    { at: points[0], way: wayBetween(points[0], points[1]), stroke },
    { at: points[last], way: wayBetween(points[last], points[last - 1]), stroke },
  ]
}

function wayBetween([x0, y0]: Flat, [x1, y1]: Flat): Flat {
  const length = Math.hypot(x1 - x0, y1 - y0) || 1
  return [(x1 - x0) / length, (y1 - y0) / length]
}

type IsSeen = (place: Flat, stroke: Stroke) => boolean

/** Where two lines meet at an angle; a single end only where there is no such corner. */
function nearestCorner(ends: readonly End[], pointer: Flat, reach: number, isSeen: IsSeen): End | undefined {
  const near = ends
    .map((end) => ({ end, distance: distanceBetween(end.at, pointer) }))
    .filter(({ distance }) => distance < reach)
    .sort((a, b) => a.distance - b.distance)
    .map(({ end }) => end)
    .filter(({ at, stroke }) => isSeen(at, stroke))
  const isCorner = (end: End) =>
    near.some(({ at, way: [x, y] }) => {
      const isBent = Math.abs(x * end.way[1] - y * end.way[0]) > BEND
      return isBent && distanceBetween(at, end.at) < SAME * reach
    })
  return near.find(isCorner) ?? near[0]
}

function nearestStroke(
  strokes: readonly Stroke[],
  pointer: Flat,
  reach: number,
  isSeen: IsSeen,
): Stroke | undefined {
  let nearest: Stroke | undefined
  let least = reach
  for (const stroke of strokes) {
    const foot = nearestOn(stroke, pointer)
    const distance = foot ? distanceBetween(foot, pointer) : least
    if (!foot || distance >= least || !isSeen(foot, stroke)) continue
    least = distance
    nearest = stroke
  }
  return nearest
}

/** Whether areas that were painted later cover the place with all around it. Letters are too thin for that. */
function isHidden([x, y]: Flat, shapes: readonly SheetShape[], order: number, margin: number): boolean {
  return AROUND.every(([dx, dy]) => {
    const place: Flat = [x + dx * margin, y + dy * margin]
    return shapes.some(
      (shape, i) => i > order && shape.kind === 'triangle' && shape.isOpaque && covers(shape.corners, place),
    )
  })
}
