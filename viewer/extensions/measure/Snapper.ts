import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import { Vector3 } from '../../foundation/three'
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
/** CSS pixels from a tap on a drawing to the points that are tried when there is nothing at the tap itself. */
const AROUND_FINGER = 10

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
    const kit = new MarkKit()
    const marks = new Marks(this.viewer, kit)
    this.marks = marks
    this.own.overlay(OVERLAY)
    this.viewer.impl.addOverlay(OVERLAY, marks)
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

  handleButtonDown(): boolean {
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
    let snap = this.find(canvasX, canvasY, FINGER_REACH)
    // What is drawn in a drawing is thin, and only what is under the very point is found.
    for (let i = 0; !snap && this.viewer.model?.is2d() && i < 8; i++) {
      const turn = (i * Math.PI) / 4
      const [x, y] = [Math.cos(turn), Math.sin(turn)].map((part) => part * AROUND_FINGER)
      snap = this.find(canvasX + x, canvasY + y, FINGER_REACH)
    }
    this.show(snap)
  }

  clearOverlay(): void {
    this.shown = undefined
    this.marks?.empty()
  }

  private find(x: number, y: number, pixels: number): Snap | null {
    const hit = this.viewer.impl.snappingHitTest(x, y, false)
    if (!hit?.intersectPoint) return null
    this.reach = screenScale(this.viewer, hit.intersectPoint, pixels)
    return hit.model?.is2d()
      ? snapInDrawing(hit, this.reach, this.firstClickVpId)
      : this.buildings.find(hit, this.reach)
  }

  private show(snap: Snap | null): void {
    this.snap = snap
    if (snap && snap.geometry === this.shown) return
    this.clearOverlay()
    if (!snap || !this.marks) return
    const { kind, geometry } = snap
    this.shown = geometry
    if (geometry instanceof Vector3) this.marks.addBall(geometry, GREEN, CORNER)
    else if (isFace(kind)) this.marks.addSurface(geometry.vertices, GREEN)
    else this.marks.addPieces(geometry.vertices, GREEN, EDGE)
  }
}
