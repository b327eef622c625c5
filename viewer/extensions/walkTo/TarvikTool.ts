import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import type { ExtensionEngine } from '../../engine/ExtensionEngine'
import { CAMERA_CHANGE_EVENT, FULLSCREEN_MODE_EVENT } from '../../shared/eventNames'
import { LEFT_BUTTON } from '../../tools/buttons'
import { DragTool } from '../../tools/DragTool'
import type { CanvasPosition, ToolGestureEvent, ToolMouseEvent } from '../../tools/ToolInterface'
import { HudMessage } from '../../ui/widgets/HudMessage'
import { Flight } from './Flight'
import { hitPoints } from './hitPoints'
import look from './look.png?inline'
import walk from './walk.png?inline'

export const TARVIK = 'tarvik'

const LOOK_CURSOR = `url(${look}) 14 14, auto`
const WALK_CURSOR = `url(${walk}) 12 12, auto`
/** Of the camera engine, while the tool is active and from then on. */
const LOOK_SPEED = 0.8
/** Millimetres. */
const LONGEST_LENS = 28
/** An angle makes a length that is off by a rounding. */
const ROUNDING = 1e-6
/** Share of the pointer's way by which the view follows in a frame. */
const DAMPING = 0.7
/** Share of the way to a surface. */
const APPROACH = 0.8
/** Metres behind a wall. The pivot lies ten times as far. */
const BEHIND = 0.2
/** Only the left button is down, as a bit mask. */
const LEFT_ALONE = 1 << LEFT_BUTTON

const ORTHO_WARNING = {
  msgTitleKey: 'Orthographic View Set',
  messageKey: 'The view is set to Orthographic Tarvik',
  messageDefaultValue: 'The view is set to Orthographic. Using this tool will switch to Perspective.',
}
const LENS_WARNING = {
  msgTitleKey: 'Long Focal Length View Set',
  messageKey: 'The view is set to a long focal length',
  messageDefaultValue: 'This view has a long focal length. Using this tool will set a short focal length.',
}

/** Flies to what the user clicks, and through it with a double click. A drag looks round. */
export class TarvikTool extends DragTool {
  override names = [TARVIK]
  private readonly own: Belongings
  private readonly flight: Flight
  /** Held buttons, a bit each. */
  private buttons = 0
  /** The view has turned in this frame. */
  private isTurning = false
  /** In canvas pixels. The view follows the pointer with a delay. */
  private pointer = { x: 0, y: 0 }
  private readonly trail = { x: 0, y: 0 }

  constructor(
    private readonly engine: ExtensionEngine,
    private readonly viewer: Viewer3D,
  ) {
    super()
    this.own = new Belongings(viewer)
    this.flight = new Flight(viewer.navigation)
  }

  override activate(): void {
    this.viewer.gyrel.userLookSpeed = LOOK_SPEED
    this.own.listen(FULLSCREEN_MODE_EVENT, () => this.stop())
    this.own.listen(CAMERA_CHANGE_EVENT, () => this.warn())
    this.warn()
  }

  override deactivate(): void {
    this.own.release()
    this.buttons = 0
    this.isTurning = false
    this.stop()
    HudMessage.dismiss()
  }

  getCursor(): string | null {
    if (this.isTurning) return LOOK_CURSOR
    return this.buttons <= LEFT_ALONE ? WALK_CURSOR : null
  }

  // --- Frame ------------------------------------------------------------------------------------------------

  override update(time: number): boolean {
    const { flight, viewer } = this
    const camera = viewer.navigation.getCamera()
    if (!camera) return false
    if (flight.isRunning && flight.isDisturbed(camera)) this.stop()
    this.isTurning = this.turn()
    if (flight.isRunning) {
      this.utilities?.activatePivot(false)
      if (flight.step(camera, time)) this.stop()
    }
    return this.isTurning || camera.dirty
  }

  /** Answers whether the pointer has left the view behind. */
  private turn(): boolean {
    const { pointer, trail, viewer } = this
    const x = pointer.x - trail.x
    const y = pointer.y - trail.y
    if (this.buttons !== LEFT_ALONE || (x === 0 && y === 0)) return false
    trail.x += DAMPING * x
    trail.y += DAMPING * y
    const { gyrel, navigation } = viewer
    const isUpsideDown = navigation.getWorldUpVector().dot(navigation.getCameraUpVector()) < 0
    const isMirrored = navigation.getReverseHorizontalLookDirection()
    const camera = navigation.getCamera()
    if (camera) gyrel.sync(camera)
    gyrel.look({
      x: isMirrored === isUpsideDown ? x : -x,
      y: navigation.getReverseVerticalLookDirection() ? -y : y,
    })
    return true
  }

  // --- Flight -----------------------------------------------------------------------------------------------

  private fly({ normalizedX: x, normalizedY: y }: CanvasPosition, goesThrough: boolean): void {
    const { navigation } = this.viewer
    const hit = navigation.isActionEnabled('walk') && hitPoints(this.engine, { x, y })
    if (!hit) return
    const goal = goesThrough ? hit.far : hit.near
    // A change of the lens keeps the size of what lies at the pivot.
    this.utilities?.setPivotPoint(goal, true, true)
    this.prepareCamera()
    const start = navigation.getPosition()
    const way = goal.clone().sub(start)
    if (!goesThrough) {
      this.flight.begin(start.addScaledVector(way, APPROACH))
      return
    }
    const behind = way.clone().setLength(BEHIND / hit.unitScale)
    this.utilities?.setPivotPoint(goal.clone().addScaledVector(behind, 10), true, true)
    this.flight.begin(behind.add(goal))
  }

  private stop(): void {
    this.flight.isRunning = false
    this.utilities?.pivotActive(false)
  }

  /** Walking takes a perspective, and a lens that shows a room. */
  private prepareCamera(): void {
    const { navigation } = this.viewer
    if (!navigation.getCamera()?.isPerspective) {
      navigation.toPerspective()
      this.utilities?.activatePivot(false)
    }
    if (this.hasLongLens()) navigation.setFocalLength(LONGEST_LENS, true)
  }

  private hasLongLens(): boolean {
    return this.viewer.navigation.getFocalLength() > LONGEST_LENS + ROUNDING
  }

  /** Of what the first step will change. */
  private warn(): void {
    const { container, navigation } = this.viewer
    const isFlat = !navigation.getCamera()?.isPerspective
    if (isFlat || this.hasLongLens()) {
      HudMessage.displayMessage(container, isFlat ? ORTHO_WARNING : LENS_WARNING, () => {})
    } else {
      HudMessage.dismiss()
    }
  }

  // --- Input ------------------------------------------------------------------------------------------------

  override handleSingleClick(event: ToolMouseEvent, button: number): boolean {
    return this.click(event, button)
  }

  override handleDoubleClick(event: ToolMouseEvent, button: number): boolean {
    if (button === LEFT_BUTTON) this.fly(event, true)
    return button === LEFT_BUTTON
  }

  /** Two fingers go home. */
  override handleSingleTap(event: ToolGestureEvent): boolean {
    return event.pointers.length === 1 && this.click(event, LEFT_BUTTON)
  }

  override handleDoubleTap(event: ToolGestureEvent): boolean {
    if (event.pointers.length !== 1) return false
    this.fly(event, true)
    return true
  }

  override handleGesture(event: ToolGestureEvent): boolean {
    HudMessage.dismiss()
    return super.handleGesture(event)
  }

  override handleBlur(): boolean {
    this.buttons = 0
    this.stop()
    return false
  }

  /** A click during a flight ends it. */
  private click(at: CanvasPosition, button: number): boolean {
    HudMessage.dismiss()
    const wasFlying = this.flight.isRunning
    this.stop()
    if (button !== LEFT_BUTTON) return false
    if (!wasFlying) this.fly(at, false)
    return true
  }

  protected press({ canvasX: x, canvasY: y }: CanvasPosition, button: number): boolean {
    HudMessage.dismiss()
    this.buttons |= 1 << button
    if (button !== LEFT_BUTTON) return false
    this.pointer = { x, y }
    Object.assign(this.trail, this.pointer)
    return true
  }

  protected follow({ canvasX: x, canvasY: y }: CanvasPosition): boolean {
    this.pointer = { x, y }
    if (this.buttons !== LEFT_ALONE) return false
    this.prepareCamera()
    return true
  }

  protected release(_at: CanvasPosition, button: number): boolean {
    this.buttons &= ~(1 << button)
    return button === LEFT_BUTTON
  }
}
