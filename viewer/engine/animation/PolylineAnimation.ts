/*
 * Draws a track's points as a dashed line in an overlay scene that all such tracks share. A line
 * is never changed in place: each redraw removes the old one with its geometry and builds another
 * with the track's single material. At most one line per track is therefore held in `line`, and
 * `removeLine` may be called at any time.
 */
import { BufferGeometry, Line, Vector3 } from '../../foundation/three'
import { DashedLineMaterial } from '../../render/LineMaterial'
import { Animation, blend, type KeySpan } from './Animation'
import type { KeyField } from './animationDocument'

const OVERLAY = 'polyline'

/** A dashed line over the model. Its ends glide from key to key, the points between them jump halfway. */
export class PolylineAnimation extends Animation {
  /**
   * Points come before `vis`, so that a hidden key takes away the line just drawn.
   */
  protected readonly keyTypes = ['points', 'vis'] as const
  private readonly material = new DashedLineMaterial({ color: 0, dashSize: 1, gapSize: 0.5 })
  private line: Line | null = null

  override stop(): void {
    super.stop()
    this.removeLine()
    this.material.dispose()
  }

  createPolyline(points: Vector3[]): Line {
    const line = new Line(new BufferGeometry().setFromPoints(points), this.material)
    line.computeLineDistances()
    if (!this.viewer.overlayScenes.has(OVERLAY)) this.viewer.createOverlayScene(OVERLAY)
    this.viewer.addOverlay(OVERLAY, line)
    return line
  }

  protected applyField(field: KeyField, { from, to, share, step }: KeySpan): void {
    if (field === 'points') this.redraw(from.points ?? [], to.points ?? [], share)
    else if (step.vis !== 1) this.removeLine()
  }

  protected override waitsForStart(): boolean {
    this.removeLine()
    return true
  }

  private redraw(from: number[][], to: number[][], share: number): void {
    // With three points and a share of 0.25, the middle one is still that of `from`, while both
    // ends have gone a quarter of the way.
    const points = (share < 0.5 ? from : to).map((point) => new Vector3().fromArray(point))
    this.removeLine()
    if (points.length === 0 || from.length === 0 || to.length === 0) return
    blend(points[0], from[0], to[0], share)
    if (points.length > 1) blend(points[points.length - 1], from.at(-1), to.at(-1), share)
    this.line = this.createPolyline(points)
  }

  private removeLine(): void {
    if (!this.line) return
    this.viewer.removeOverlay(OVERLAY, this.line)
    this.line.geometry.dispose()
    this.line = null
  }
}
