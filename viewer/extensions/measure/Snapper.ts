import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import type { HitRecord } from '../../engine/Picking'
import type { SheetPoint } from '../../engine/sheetsInSpace'
import { Vector3 } from '../../foundation/three'
import { drawingOf } from '../../scene/DrawingData'
import { CAMERA_CHANGE_EVENT, MODEL_UNLOADED_EVENT } from '../../shared/eventNames'
import type { Tool, ToolGestureEvent, ToolMouseEvent } from '../../tools/ToolInterface'
import { SNAPPER } from '../../tools/ToolStack'
import { screenScale } from '../shared/screenScale'
import { BuildingSnaps, type Snap } from './BuildingSnaps'
import { snapInDrawing } from './DrawingSnaps'
import { MarkKit, Marks } from './MarkKit'
import {
  getEndPointsInEdge,
  isFace,
  SNAP_CIRCULARARC,
  SNAP_CURVEDEDGE,
  SNAP_CURVEDFACE,
  SNAP_EDGE,
  SNAP_FACE,
  type SnapGeometry,
  type SnapKind,
} from './snaps'

const OVERLAY = 'MeasureTool-snapper'
const GREEN = { color: 0x00cc00, opacity: 0.5 }
/** Radii in CSS pixels. */
const CORNER = 5
const EDGE = 2.5
/** Device pixels within which a mouse snaps, and CSS pixels within which a finger does. */
const POINTER_REACH = 10
const FINGER_REACH = 20
/** The places at half the reach where a building is asked, too. */
const AROUND = Array.from({ length: 12 }, (_, i) =>
  [Math.cos, Math.sin].map((part) => part((i * Math.PI) / 6) / 2),
)

type Corner = Snap & { geometry: Vector3 }

/**
 * Finds what the pointer is on, and shows it in green. Takes no input away: the tool below sees each event with what
 * has been found for it.
 */
export class Snapper implements Tool {
  private readonly own: Belongings
  private readonly buildings = new BuildingSnaps()
  private marks: Marks | undefined
  private active = false
  private isDragging = false
  private snap: Snap | null = null
  /** What the marks show. */
  private shown: Snap['geometry'] | undefined
  private reach = 0
  private firstClickVpId: number | null = null

  constructor(private readonly viewer: Viewer3D) {
    this.own = new Belongings(viewer)
  }

  getNames(): string[] {
    return [SNAPPER]
  }

  getName(): string {
    return SNAPPER
  }

  isActive(): boolean {
    return this.active
  }

  activate(): void {
    if (this.active) return
    this.active = true
    this.isDragging = false
    const kit = new MarkKit(this.viewer, this.own)
    const marks = new Marks(this.viewer, kit)
    this.marks = marks
    this.own.overlay(OVERLAY)
    this.viewer.engine.addOverlay(OVERLAY, marks)
    this.own.listen(CAMERA_CHANGE_EVENT, () => marks.resize())
    // What has gone can't be picked, and must not be kept in memory.
    this.own.listen(MODEL_UNLOADED_EVENT, () => {
      this.buildings.forget()
      this.show(null)
    })
    this.own.add(() => kit.dispose())
    this.own.add(() => this.clearOverlay())
  }

  deactivate(): void {
    this.active = false
    this.own.release()
    this.marks = undefined
    this.buildings.forget()
  }

  deregister(): void {
    this.deactivate()
  }

  // --- What has been found ------------------------------------------------------------------------------------

  isSnapped(): boolean {
    return this.snap !== null
  }

  getSnap(): Snap | null {
    return this.snap
  }

  getHighlightGeometry(): SnapKind | null {
    return this.snap?.kind ?? null
  }

  getGeometry(): Vector3 | SnapGeometry | null {
    return this.snap?.geometry ?? null
  }

  getVertex(): Vector3 | null {
    const geometry = this.getGeometry()
    return geometry instanceof Vector3 ? geometry : null
  }

  getEdge(): SnapGeometry | null {
    return this.shapeOf(SNAP_EDGE, SNAP_CIRCULARARC, SNAP_CURVEDEDGE)
  }

  getFace(): SnapGeometry | null {
    return this.shapeOf(SNAP_FACE, SNAP_CURVEDFACE)
  }

  getIntersectPoint(): Vector3 | null {
    return this.snap?.at ?? null
  }

  getFaceNormal(): Vector3 | null {
    return this.snap?.normal ?? null
  }

  getSnapNode(): number | null {
    return this.snap?.node ?? null
  }

  getViewportIndex(): number | null {
    return this.snap?.viewport ?? null
  }

  getCircularArcCenter(): Vector3 | null {
    return this.shapeOf(SNAP_CIRCULARARC)?.center ?? null
  }

  getCircularArcRadius(): number | null {
    return this.shapeOf(SNAP_CIRCULARARC)?.radius ?? null
  }

  /** World length within which the latest move could snap. */
  getDetectRadius(): number {
    return this.reach
  }

  getEndPointsInEdge(edge: SnapGeometry): Vector3[] {
    return getEndPointsInEdge(edge)
  }

  /** From now on only that part of a drawing's sheet counts; null for all of it. */
  setFirstClickVpId(vpId: number | null): void {
    this.firstClickVpId = vpId
  }

  private shapeOf(...kinds: SnapKind[]): SnapGeometry | null {
    if (!this.snap || this.snap.geometry instanceof Vector3) return null
    return kinds.includes(this.snap.kind) ? this.snap.geometry : null
  }

  // --- Input --------------------------------------------------------------------------------------------------

  /** The view may have changed below a pointer that rests. */
  handleButtonDown(event: ToolMouseEvent): boolean {
    this.handleMouseMove(event)
    this.isDragging = true
    return false
  }

  handleButtonUp(): boolean {
    this.isDragging = false
    return false
  }

  handleMouseMove({ canvasX, canvasY }: ToolMouseEvent): boolean {
    if (!this.isDragging) this.show(this.find(canvasX, canvasY, POINTER_REACH / (devicePixelRatio || 1)))
    return false
  }

  /** Whoever wants to pick by touch hands the tap over: fingers don't move before they tap. */
  snapTap({ canvasX, canvasY }: ToolGestureEvent): void {
    this.show(this.find(canvasX, canvasY, FINGER_REACH))
  }

  clearOverlay(): void {
    this.shown = undefined
    this.marks?.empty()
  }

  /** What is drawn lies over the floor that it shows. */
  private find(x: number, y: number, pixels: number): Snap | null {
    const { engine } = this.viewer
    const point = engine.clientToViewport(x, y)
    const hit = engine.is2d ? null : engine.snappingHitTestViewport(point, false)
    const sheets = engine.sheetsAt(point, hit).map((sheet) => this.findOnSheet(sheet, pixels))
    const found = engine.is2d ? sheets : [...sheets, this.findOnBuildings(hit, x, y, pixels)]
    return this.cornersFrom(found, x, y)[0]?.snap ?? found.find(Boolean) ?? null
  }

  /** The corner that somebody aims at may belong to another part than the one that was hit, or stand against the sky. */
  private findOnBuildings(hit: HitRecord | null, x: number, y: number, pixels: number): Snap | null {
    const { engine } = this.viewer
    const snapTo = (one: HitRecord | null) => one && this.buildings.find(one, this.reachAt(one, pixels))
    const around = AROUND.map(([dx, dy]) =>
      snapTo(
        engine.snappingHitTestViewport(engine.clientToViewport(x + dx * pixels, y + dy * pixels), false),
      ),
    )
    const here = snapTo(hit)
    const corner = this.cornersFrom([here, ...around], x, y).find(
      ({ snap, distance }) => distance < pixels && this.isSeen(snap),
    )
    // Only what the pointer is on can be a face.
    return corner?.snap ?? here ?? around.find((snap) => snap && !isFace(snap.kind)) ?? null
  }

  /** The nearest first, by pixels from a point of the canvas. */
  private cornersFrom(found: (Snap | null)[], x: number, y: number): { snap: Corner; distance: number }[] {
    return found
      .filter((snap): snap is Corner => snap?.geometry instanceof Vector3)
      .map((snap) => {
        const place = this.viewer.worldToClient(snap.geometry)
        return { snap, distance: Math.hypot(place.x - x, place.y - y) }
      })
      .sort((a, b) => a.distance - b.distance)
  }

  /** Whether nothing stands before a corner. */
  private isSeen({ geometry }: Corner): boolean {
    const { engine } = this.viewer
    const { x, y } = this.viewer.worldToClient(geometry)
    const ray = engine.viewportToRay(engine.clientToViewport(x, y))
    const hit = engine.rayIntersect(ray)
    const slack = screenScale(this.viewer, geometry, CORNER)
    return !hit || ray.origin.distanceTo(hit.intersectPoint) > ray.origin.distanceTo(geometry) - slack
  }

  private findOnSheet(sheet: SheetPoint, pixels: number): Snap | null {
    const data = drawingOf(sheet.model)
    const isShown = (layer: number) => this.viewer.engine.matman().isLayerNumberVisible(data, layer)
    return snapInDrawing(sheet, this.reachAt(sheet, pixels), this.firstClickVpId, isShown)
  }

  private reachAt({ intersectPoint }: HitRecord, pixels: number): number {
    this.reach = screenScale(this.viewer, intersectPoint, pixels)
    return this.reach
  }

  private show(snap: Snap | null): void {
    this.snap = snap
    if (snap && snap.geometry === this.shown) return
    this.clearOverlay()
    if (!snap || !this.marks) return
    const { kind, geometry, part } = snap
    this.shown = geometry
    const look = { ...GREEN, isCut: part !== undefined }
    if (geometry instanceof Vector3) this.marks.addBall(geometry, look, CORNER)
    else if (isFace(kind)) this.marks.addSurface(geometry.vertices, look)
    else this.marks.addPieces(geometry.vertices, look, EDGE)
  }
}
