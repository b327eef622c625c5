import type { HitRecord } from '../../engine/Picking'
import { Vector3 } from '../../foundation/three'
import type { DrawingData } from '../../scene/DrawingData'
import { type ShapeListener, VertexBufferReader } from '../../scene/VertexBufferReader'
import { type Ellipse, passes, pointAt } from '../../shared/arcs'
import type { Snap } from './BuildingSnaps'
import { nearestPointInPointToSegment } from './nearest'
import { SNAP_CIRCULARARC, SNAP_EDGE, SNAP_VERTEX, type SnapGeometry } from './snaps'

/** Straight pieces that a whole turn is shown with. */
const PIECES = 100

interface Shape {
  viewport: number
  geometry: SnapGeometry
  /** Where it begins and ends. */
  corners: [Vector3, Vector3]
}

/** Finds the line or arc of a drawing under the pointer. `vpId`: the only part of the sheet that counts, if any. */
export function snapInDrawing(
  { model, fragId, dbId, intersectPoint: at }: HitRecord,
  worldReach: number,
  vpId: number | null,
): Snap | null {
  if (!model || fragId === undefined || dbId === undefined) return null
  // The meshes have the drawing's own coordinates.
  const { placement } = model.getData() as DrawingData
  const scale = placement.getMaxScaleOnAxis()
  const reach = worldReach / scale
  const onPaper = at.clone().applyMatrix4(placement.clone().invert())
  const shapes = new ShapesNear(onPaper, reach)
  for (const id of typeof fragId === 'number' ? [fragId] : fragId) {
    const mesh = model.getFragmentList().getVizmesh(id)
    if (mesh) new VertexBufferReader(mesh.geometry).enumGeomsForObject(dbId, shapes)
  }
  const shape = shapes.circle ?? shapes.ellipse ?? shapes.line
  if (!shape || (vpId !== null && shape.viewport !== vpId)) return null
  const snap = { model, at, viewport: shape.viewport }
  const toWorld = (point: Vector3) => point.clone().applyMatrix4(placement)
  const corner = shape.corners.find((point) => point.distanceTo(onPaper) < reach)
  if (corner) return { ...snap, kind: SNAP_VERTEX, geometry: toWorld(corner) }
  const { vertices, center, radius } = shape.geometry
  const geometry = {
    vertices: vertices.map(toWorld),
    center: center && toWorld(center),
    radius: radius && radius * scale,
  }
  return { ...snap, kind: shape === shapes.line ? SNAP_EDGE : SNAP_CIRCULARARC, geometry }
}

/** Keeps the nearest line, and the last arc of each kind that passes the pointer. */
class ShapesNear implements ShapeListener {
  line: Shape | undefined
  circle: Shape | undefined
  ellipse: Shape | undefined
  private nearest = Number.POSITIVE_INFINITY

  constructor(
    private readonly at: Vector3,
    private readonly reach: number,
  ) {}

  onLineSegment(x0: number, y0: number, x1: number, y1: number, viewport: number): void {
    const { at, reach } = this
    const corners: Shape['corners'] = [new Vector3(x0, y0, at.z), new Vector3(x1, y1, at.z)]
    // Open arcs bring lines without length for their ends.
    if (corners[0].equals(corners[1])) return
    const distance = at.distanceTo(nearestPointInPointToSegment(at, ...corners))
    if (distance > reach || distance >= this.nearest) return
    this.nearest = distance
    this.line = { viewport, corners, geometry: { vertices: corners } }
  }

  onCircularArc(cx: number, cy: number, start: number, end: number, radius: number, viewport: number): void {
    const dx = this.at.x - cx
    const dy = this.at.y - cy
    if (Math.abs(Math.hypot(dx, dy) - radius) > this.reach || !isOn(start, end, Math.atan2(dy, dx))) return
    const shape = this.arc(cx, cy, { major: radius, minor: radius, tilt: 0 }, start, end)
    this.circle = { ...shape, viewport, geometry: { ...shape.geometry, radius } }
  }

  onEllipticalArc(
    cx: number,
    cy: number,
    start: number,
    end: number,
    major: number,
    minor: number,
    tilt: number,
    viewport: number,
  ): void {
    const { reach } = this
    // As the ellipse sees the pointer.
    const x = (this.at.x - cx) * Math.cos(tilt) + (this.at.y - cy) * Math.sin(tilt)
    const y = (this.at.y - cy) * Math.cos(tilt) - (this.at.x - cx) * Math.sin(tilt)
    const isInside = (grown: number) => (x / (major + grown)) ** 2 + (y / (minor + grown)) ** 2 < 1
    const isTooDeep = Math.min(major, minor) > reach && isInside(-reach)
    if (!isInside(reach) || isTooDeep || !isOn(start, end, Math.atan2(y * major, x * minor))) return
    this.ellipse = { ...this.arc(cx, cy, { major, minor, tilt }, start, end), viewport }
  }

  private arc(
    cx: number,
    cy: number,
    ellipse: Ellipse,
    start: number,
    end: number,
  ): Pick<Shape, 'geometry' | 'corners'> {
    const center = new Vector3(cx, cy, this.at.z)
    const span = end >= start ? Math.min(end - start, 2 * Math.PI) : end - start + 2 * Math.PI
    const points = Array.from({ length: PIECES + 1 }, (_, i) => {
      const [x, y] = pointAt(ellipse, start + (span * i) / PIECES)
      return new Vector3(cx + x, cy + y, center.z)
    })
    const vertices = points.slice(1).flatMap((point, i) => [points[i], point])
    return { geometry: { vertices, center }, corners: [points[0], points[PIECES]] }
  }
}

/** Numbers of 32 bits may end a whole turn a little late. An arc without length passes nothing. */
function isOn(start: number, end: number, angle: number): boolean {
  return start !== end && passes(start, end, angle)
}
