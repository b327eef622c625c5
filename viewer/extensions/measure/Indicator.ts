import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import { type Matrix4, Vector3 } from '../../foundation/three'
import { CAMERA_CHANGE_EVENT, VIEWER_RESIZE_EVENT } from '../../shared/eventNames'
import { AXIS_COLORS } from '../shared/overlayPaint'
import type { Snap } from './BuildingSnaps'
import { drawMark, pointOfSector } from './drawMark'
import { Labels } from './Labels'
import { legsOf } from './legs'
import { MarkKit, Marks } from './MarkKit'
import type { Mark, PairResult } from './marks'
import { isFace, type Pick } from './snaps'

const OVERLAY = 'MeasureTool'
type Side = 'first' | 'second'

const PICK = { color: 0x1e8fff, opacity: 0.7 }
/** How faint lines are while the second pick is still being looked for. */
const PREVIEW = 0.7
/** Radii in CSS pixels. */
const CORNER = 5
const EDGE = 2.5
const LEG = 1

/** What the labels say. */
export interface Figures {
  distance(): string
  angle(): string
  /** Too short to be shown: it would read as 0. */
  isZero(from: Vector3, to: Vector3): boolean
  /** Of the sheet on which it was measured, if any. */
  placement(): Matrix4 | undefined
}

/** Shows both picks and what has been measured between them, over the model and through all of it. */
export class Indicator {
  private readonly own: Belongings
  private readonly labels: Labels
  private marks: Record<Side | 'result', Marks> | undefined
  private readonly picked: Partial<Record<Side, Pick['geometry']>> = {}
  private result: { marks: readonly Mark[]; isMade: boolean } | undefined
  private isSimple = false

  constructor(
    private readonly viewer: Viewer3D,
    private readonly figures: Figures,
  ) {
    this.own = new Belongings(viewer)
    this.labels = new Labels(viewer)
  }

  activate(): void {
    if (this.marks) return
    const { viewer, own, labels } = this
    const kit = new MarkKit(viewer, own)
    const make = () => new Marks(viewer, kit)
    const marks = { first: make(), second: make(), result: make() }
    this.marks = marks
    own.overlay(OVERLAY)
    for (const group of Object.values(marks)) viewer.engine.addOverlay(OVERLAY, group)
    own.add(() => kit.dispose())
    own.add(() => labels.release())
    own.add(() => this.hide())
    own.listen(CAMERA_CHANGE_EVENT, () => {
      for (const group of Object.values(marks)) group.resize()
      labels.place()
    })
    own.listen(VIEWER_RESIZE_EVENT, () => labels.place())
  }

  /** Leaves nothing in the viewer. It can be activated again. */
  destroy(): void {
    this.own.release()
    this.marks = undefined
  }

  /** Only a pick that has been made has a label. */
  showPick(side: Side, { kind, geometry, at, part }: Snap, isMade: boolean): void {
    const marks = this.marks?.[side]
    if (!marks) return
    if (this.picked[side] !== geometry) {
      this.picked[side] = geometry
      marks.empty()
      const look = { ...PICK, isCut: part !== undefined }
      if (geometry instanceof Vector3) marks.addBall(geometry, look, CORNER)
      else if (isFace(kind)) marks.addSurface(geometry.vertices, look)
      else marks.addPieces(geometry.vertices, look, EDGE)
    }
    if (!isMade) return
    this.labels.show(side, geometry instanceof Vector3 ? geometry : at)
    this.labels.place()
  }

  /** A preview has neither figures nor the parts of a distance along the axes. */
  showResult({ marks }: PairResult, isMade: boolean): void {
    this.result = { marks, isMade }
    this.redraw()
  }

  /** Without the parts along the axes. */
  setSimple(isSimple: boolean): void {
    if (isSimple === this.isSimple) return
    this.isSimple = isSimple
    this.redraw()
  }

  /** After a change of what the figures say, which also decides what is too short to be shown. */
  redraw(): void {
    this.clearResult()
    const { marks, result } = this
    if (!marks || !result) return
    const opacity = result.isMade ? 1 : PREVIEW
    for (const mark of result.marks) {
      const isHidden = mark.kind === 'dimension' && this.figures.isZero(mark.from, mark.to)
      if (isHidden) continue
      if (result.isMade) this.explain(mark, marks.result)
      drawMark(marks.result, mark, opacity)
    }
    this.labels.place()
  }

  private explain(mark: Mark, marks: Marks): void {
    if (mark.kind === 'sector') this.labels.show('angle', pointOfSector(mark, 0.5), this.figures.angle())
    if (mark.kind !== 'dimension') return
    const { from, to, axes } = mark
    this.labels.show('xyz', from.clone().lerp(to, 0.5), this.figures.distance())
    if (!axes || this.isSimple) return
    const up = this.viewer.navigation.getAlignedUpVector()
    const legs = legsOf(from, to, up, this.figures.placement()).filter(
      (leg) => !this.figures.isZero(leg.from, leg.to),
    )
    // A distance along one axis is its only part.
    if (legs.length < 2) return
    for (const { axis, from: start, to: end } of legs) {
      marks.addTube(start, end, { color: AXIS_COLORS[axis], opacity: 1 }, LEG)
      this.labels.show(axis, start.clone().lerp(end, 0.5))
    }
  }

  /** Whatever there is to show. */
  setVisible(isVisible: boolean): void {
    if (!this.marks || isVisible === this.marks.result.visible) return
    for (const group of Object.values(this.marks)) group.visible = isVisible
    this.labels.setVisible(isVisible)
    this.viewer.engine.redrawOverlays()
  }

  hide(): void {
    this.hideClick('first')
    this.hideClick('second')
  }

  /** With a pick goes what was measured from it. */
  hideClick(side: Side): void {
    this.marks?.[side].empty()
    delete this.picked[side]
    this.labels.hide(side)
    this.result = undefined
    this.clearResult()
  }

  private clearResult(): void {
    this.marks?.result.empty()
    this.labels.hide('xyz', 'x', 'y', 'z', 'angle')
  }
}
