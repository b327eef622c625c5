import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import { Vector3 } from '../../foundation/three'
import { MODEL_ROOT_LOADED_EVENT, MODEL_UNLOADED_EVENT, RESET_EVENT } from '../../shared/eventNames'
import { LEFT_BUTTON } from '../../tools/buttons'
import type { Tool, ToolGestureEvent, ToolMouseEvent } from '../../tools/ToolInterface'
import { MEASURE } from '../../tools/ToolStack'
import { isInPlace, type Snap } from './BuildingSnaps'
import crosshair from './crosshair.png?inline'
import { Indicator } from './Indicator'
import { MeasuredPair } from './MeasuredPair'
import type { PairResult } from './marks'
import { measurePair, radiusOfConcentric } from './pairs'
import { Snapper } from './Snapper'
import { SNAP_VERTEX } from './snaps'

const CURSOR = `url(${crosshair}) 12 12, auto`

/** What is being waited for. */
const NOTHING = 0
const FIRST_PICK = 1
const SECOND_PICK = 2

/**
 * Measures between two things that the user clicks or taps one after the other. What lies under the pointer is found by
 * the snapper, which stands above this tool and sees every event first.
 */
export class MeasureTool extends MeasuredPair implements Tool {
  /** Runs after each change of what there is to tell. */
  onChange: () => void = () => {}
  /** Whether only the two measured objects are to be seen. */
  private isolates = false
  private hasIsolated = false

  private readonly own: Belongings
  private readonly snapper: Snapper
  private readonly indicator: Indicator
  private active = false
  private waitsFor: typeof NOTHING | typeof FIRST_PICK | typeof SECOND_PICK = NOTHING
  private isDragging = false
  /** Of the scene, when it was last asked whether the picks are still there. */
  private seenVersion = -1

  constructor(viewer: Viewer3D) {
    super(viewer)
    this.own = new Belongings(viewer)
    this.snapper = new Snapper(viewer)
    this.indicator = new Indicator(viewer, {
      distance: () => `~ ${this.getDistance('xyz')}`,
      angle: () => `~ ${this.getAngle()}`,
      isZero: (from, to) => this.lengthText(this.lengthBetween(from, to)) === this.lengthText(0),
      placement: () => this.placement,
    })
  }

  getNames(): string[] {
    return [MEASURE]
  }

  getName(): string {
    return MEASURE
  }

  isActive(): boolean {
    return this.active
  }

  getCursor(): string | null {
    return this.isDragging ? null : CURSOR
  }

  // --- Life ---------------------------------------------------------------------------------------------------

  register(): void {
    this.viewer.toolController.registerTool(this.snapper)
  }

  deregister(): void {
    this.deactivate()
    this.viewer.toolController.deregisterTool(this.snapper)
  }

  activate(): void {
    if (this.active) return
    this.active = true
    this.waitsFor = NOTHING
    this.isDragging = false
    this.indicator.activate()
    this.takeUnits()
    this.viewer.clearSelection()
    this.viewer.engine.disableRollover(true)
    this.viewer.toolController.activateTool(this.snapper.getName())
    this.own.listen(RESET_EVENT, () => this.clearMeasurement())
    this.own.listen(MODEL_UNLOADED_EVENT, () => this.clearMeasurement())
    this.own.listen(MODEL_ROOT_LOADED_EVENT, ({ model }) => {
      // Later ones join it.
      if (model === this.viewer.engine.model) this.takeUnits()
    })
  }

  /** May run at any time, and twice. */
  deactivate(): void {
    if (!this.active) return
    this.active = false
    this.clearMeasurement()
    this.indicator.destroy()
    if (this.snapper.isActive()) this.viewer.toolController.deactivateTool(this.snapper.getName())
    this.viewer.engine.disableRollover(false)
    this.own.release()
    this.onChange()
  }

  /** The unit stays as the user has chosen it, the precision suits the model. */
  private takeUnits(): void {
    const { model } = this.viewer.engine
    this.units ||= model?.getDisplayUnit() ?? ''
    this.precision = model?.is2d() ? 3 : 1
    this.onChange()
  }

  getIndicator(): Indicator {
    return this.indicator
  }

  protected override figuresChanged(): void {
    this.indicator.redraw()
  }

  /** Marks vanish with what they belong to, and come back with it. */
  update(): boolean {
    const { engine } = this.viewer
    if (engine.sceneVersion === this.seenVersion) return false
    this.seenVersion = engine.sceneVersion
    const cuts = engine.getCutPlanes()
    this.indicator.setVisible([this.first, this.second].every((pick) => !pick || isInPlace(pick, cuts)))
    return false
  }

  // --- Picks --------------------------------------------------------------------------------------------------

  clearMeasurement(): void {
    this.first = this.second = null
    this.seenVersion = -1
    this.forgetResult()
    this.waitsFor = FIRST_PICK
    this.keepToViewport()
    this.indicator.hide()
    this.clearIsolate()
    this.onChange()
  }

  clearRubberBand(): void {
    this.second = null
    this.seenVersion = -1
    this.indicator.hideClick('second')
  }

  /** The second pick becomes the first one, and another second one is waited for. */
  clearFirstPick(): void {
    const { second } = this
    if (!second) {
      this.clearMeasurement()
      return
    }
    this.indicator.hide()
    this.first = second
    this.indicator.showPick('first', second, true)
    this.clearSecondPick()
  }

  clearSecondPick(): void {
    if (!this.first) {
      this.clearMeasurement()
      return
    }
    this.clearRubberBand()
    this.forgetResult()
    this.waitsFor = SECOND_PICK
    this.keepToViewport(this.first.viewport)
    this.clearIsolate()
    this.onChange()
  }

  /** The rest of a drawing's sheet is faint and can't be picked, until the measurement is complete. */
  private keepToViewport(viewport?: number): void {
    this.viewer.engine.updateViewportId(viewport ?? 0)
    this.snapper.setFirstClickVpId(viewport ?? null)
  }

  /** What the pointer is on becomes the first pick, or ends the measurement. False when there is nothing to pick. */
  private take(): boolean {
    const snap = this.snapper.getSnap()
    if (!snap) return false
    if (this.waitsFor === SECOND_PICK) return this.measureTo(snap, true)
    if (this.waitsFor === NOTHING) this.clearMeasurement()
    this.first = snap
    this.indicator.showPick('first', snap, true)
    this.waitsFor = SECOND_PICK
    this.keepToViewport(snap.viewport)
    this.onChange()
    return true
  }

  private measureTo(snap: Snap, isMade: boolean): boolean {
    const { first } = this
    if (!first || isIdentical(first, snap)) return false
    const unitScale = first.model.getUnitScale()
    const second = { ...snap, ...radiusOfConcentric(first, snap, unitScale) }
    const result = measurePair(first, second, unitScale)
    if (!result) return false
    if (isMade) this.keep(second, result)
    this.indicator.showPick('second', second, isMade)
    this.indicator.showResult(result, isMade)
    if (isMade) this.onChange()
    return true
  }

  private keep(second: Snap, result: PairResult): void {
    this.second = second
    this.waitsFor = NOTHING
    this.keepToViewport()
    this.keepResult(result)
    if (this.isolates) this.isolateMeasurement()
  }

  /** Shows what a click would give. */
  private preview(event: ToolMouseEvent): void {
    const { first } = this
    const snap = this.snapper.getSnap()
    if (snap && this.measureTo(snap, false)) return
    this.clearRubberBand()
    const end = !snap && first && this.inverseProject(event.canvasX, event.canvasY)
    if (!end) return
    const result = measurePair(first, { kind: SNAP_VERTEX, geometry: end, at: end }, 1)
    if (result) this.indicator.showResult(result, false)
  }

  /** The point under the pointer that is as deep in the picture as the first pick. */
  inverseProject(canvasX: number, canvasY: number): Vector3 | null {
    const camera = this.viewer.getCamera()
    const { width, height } = this.viewer.navigation.getScreenViewport()
    const depth = this.first ? this.first.at.clone().project(camera).z : 0
    const point = new Vector3((canvasX / width) * 2 - 1, 1 - (canvasY / height) * 2, depth)
    point.unproject(camera)
    return Number.isFinite(point.x + point.y + point.z) ? point : null
  }

  // --- Isolating ----------------------------------------------------------------------------------------------

  setIsolates(isolates: boolean): void {
    this.isolates = isolates
    if (isolates) this.isolateMeasurement()
    else this.clearIsolate()
  }

  isolateMeasurement(): void {
    const { first, second } = this
    if (first?.node === undefined || second?.node === undefined) return
    this.viewer.engine.visibilityManager.isolateAmongAll([
      { model: first.model, selection: [first.node] },
      { model: second.model, selection: [second.node] },
    ])
    this.hasIsolated = true
  }

  /** What the user has hidden comes back only when this tool has hidden even more. */
  clearIsolate(): void {
    if (!this.hasIsolated) return
    this.hasIsolated = false
    const { engine } = this.viewer
    for (const model of engine.modelQueue().getModels()) {
      if (!model.is2d()) engine.visibilityManager.isolate(null, model)
    }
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

  handleMouseMove(event: ToolMouseEvent): boolean {
    if (this.waitsFor === SECOND_PICK && !this.isDragging) this.preview(event)
    return false
  }

  /** No click reaches another tool. */
  handleSingleClick(_event: ToolMouseEvent, button: number): boolean {
    if (button === LEFT_BUTTON) this.click()
    return true
  }

  handleDoubleClick(): boolean {
    return true
  }

  handleSingleTap(event: ToolGestureEvent): boolean {
    if (event.pointers.length > 1 || event.type === 'singletap2') return true
    this.snapper.snapTap(event)
    this.click()
    this.snapper.clearOverlay()
    return true
  }

  handleDoubleTap(): boolean {
    return true
  }

  /** One that catches nothing leaves the first pick as it is; one on the first pick itself begins anew. */
  private click(): void {
    if (this.take() || (this.waitsFor === SECOND_PICK && !this.snapper.isSnapped())) return
    this.clearMeasurement()
    this.waitsFor = NOTHING
  }
}

/** The same thing twice. Faces of the model file go by their numbers, everything else by its points. */
function isIdentical(first: Snap, second: Snap): boolean {
  if (first.kind !== second.kind || first.model !== second.model) return false
  const a = first.geometry
  const b = second.geometry
  if (a instanceof Vector3 || b instanceof Vector3)
    return a instanceof Vector3 && b instanceof Vector3 && a.equals(b)
  if (a.faceId && b.faceId) return a.fragId === b.fragId && a.faceId === b.faceId
  return (
    a.vertices.length === b.vertices.length && a.vertices.every((point, i) => point.equals(b.vertices[i]))
  )
}
