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
import { AREA_BORDER, LETTER_BORDER } from '../../shared/vertexLayout2D'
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
/** Shares of the reach within which a pointer is on a line, and within which it has missed a corner along one. */
const ON_LINE = 0.15
const BESIDE = 0.5

const AROUND: readonly Flat[] = [-1, 0, 1].flatMap((x) => [-1, 0, 1].map((y): Flat => [x, y]))

/**
 * Finds what the pointer means on a sheet, whichever object it belongs to: the line or the arc that it is on, else a
 * corner, else the end of a line, else the nearest line. What lies below an area is not seen, and doesn't count. `vpId`:
 * the only part of the sheet that counts, if any.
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

  // A dashed line goes on farther away than anything is caught.
  let around: End[] | undefined
  const goesOn = (end: End) => {
    around ??= shapesNear(model, pointer, 2 * reach, isLayerShown)
      .filter(isStroke)
      .flatMap(endsOf)
    return around.some((other) => isBehindGap(other, end, reach))
  }

  const corner = nearestCorner(strokes.flatMap(endsOf), pointer, reach, isSeen, goesOn)
  const hit = nearestStroke(strokes, pointer, ON_LINE * reach, (place, stroke) => {
    return isSeen(place, stroke) && isLine(stroke) && !isHatch(stroke, strokes, reach)
  })
  if (corner && !(hit && isMeant(hit, corner, pointer, reach))) {
    return { model, at, viewport: corner.stroke.viewport, kind: SNAP_VERTEX, geometry: toWorld(corner.at) }
  }
  const stroke = hit ?? nearestStroke(strokes, pointer, reach, isSeen)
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

/** And not only the border of an area. */
function isLine(stroke: Stroke): boolean {
  return stroke.kind === 'arc' || stroke.halfWidth !== AREA_BORDER / 2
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

/** Where two lines meet at an angle; a single end only where there is no such corner, and none of a dash. */
function nearestCorner(
  ends: readonly End[],
  pointer: Flat,
  reach: number,
  isSeen: IsSeen,
  goesOn: (end: End) => boolean,
): End | undefined {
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
  return near.find(isCorner) ?? near.find((end) => !goesOn(end))
}

/** Whether a dashed line goes on at one end behind the other. */
function isBehindGap(other: End, { at, way: [x, y], stroke }: End, reach: number): boolean {
  const [dx, dy] = [at[0] - other.at[0], at[1] - other.at[1]]
  const gap = dx * x + dy * y
  const isInLine = Math.abs(dx * y - dy * x) < HIDDEN * reach && other.way[0] * x + other.way[1] * y < -0.95
  return other.stroke.dbId === stroke.dbId && isInLine && gap > SAME * reach && gap < reach
}

/** Whoever is on a line means that, unless he may have missed a corner along the very line. */
function isMeant(hit: Stroke, { at }: End, pointer: Flat, reach: number): boolean {
  const foot = nearestOn(hit, at)
  const isOnLine = foot !== null && distanceBetween(foot, at) < SAME * reach
  return distanceBetween(at, pointer) > (isOnLine ? BESIDE : ON_LINE) * reach
}

/** One of three or more side by side, which nobody aims at. */
function isHatch(stroke: Stroke, strokes: readonly Stroke[], reach: number): boolean {
  if (stroke.kind !== 'line') return false
  const [x, y] = wayBetween(stroke.from, stroke.to)
  const places = new Set<number>()
  for (const other of strokes) {
    if (other.kind !== 'line' || other.dbId !== stroke.dbId) continue
    const way = wayBetween(other.from, other.to)
    if (Math.abs(x * way[1] - y * way[0]) > SAME) continue
    const aside = (other.from[0] - stroke.from[0]) * y - (other.from[1] - stroke.from[1]) * x
    places.add(Math.round(aside / (HIDDEN * reach)))
  }
  return places.size > 2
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
