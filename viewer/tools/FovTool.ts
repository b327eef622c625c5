/*
 * Input between frames is gathered as pointer travel, wheel units and the trigger that is running;
 * update then turns it into a new field of view or focal length. Pressing or turning the wheel
 * starts an interaction, and releasing or running out of wheel motion ends it. The right button is
 * noted but refused.
 */
import type { Navigation } from '../navigation/Navigation'
import { LEFT_BUTTON, RIGHT_BUTTON } from './buttons'
import lens from './cursors/lens.png?inline'
import { DragTool } from './DragTool'
import type { ToolViewer } from './host'
import { Interaction, isHeld, Trigger } from './Interaction'
import { Motion } from './Motion'
import type { CanvasPosition, ToolGestureEvent } from './ToolInterface'
import { WheelStops } from './WheelStops'

/** Wheel motion below this is used up. */
const EPSILON = 0.00001
/**
 * Vite's inline import gives a data URL, so the cursor needs no request. CSS demands the keyword
 * after it as a fallback.
 */
const CURSOR = `url(${lens}), auto`

export const FOV = 'fov'

/**
 * Changes the focal length: a drag to the right or up narrows the view, a wheel notch adds a millimetre. The picture
 * keeps its size at the pivot.
 */
export class FovTool extends DragTool {
  override names = [FOV]
  private readonly navigation: Navigation
  private readonly motion = new Motion()
  /**
   * Fields are set up in the order they are written, so this must stay below motion.
   */
  private readonly interaction = new Interaction(this, this.motion)
  private readonly wheel = new WheelStops()
  private readonly buttons = new Set<number>()
  /** Three fingers are down. */
  private hasFingers = false

  constructor(viewer: ToolViewer) {
    super()
    this.navigation = viewer.navigation
  }

  override activate(): void {
    this.buttons.clear()
  }

  /**
   * Ends the interaction and closes it at once, without waiting for another update.
   */
  override deactivate(): void {
    this.letGo()
    this.interaction.closeEnded()
  }

  /** The right button belongs to the tools below, and so does the cursor while it is held. */
  getCursor(): string | null {
    return this.buttons.size > 0 && this.interaction.trigger === Trigger.NONE ? null : CURSOR
  }

  override update(): boolean {
    const { interaction, motion, navigation } = this
    const { trigger } = interaction
    if (trigger !== Trigger.NONE) {
      // The steps depend on each other: measure comes before the delta is read, use after it, and
      // closeEnded last, because followWheel may have ended the interaction in this very frame.
      interaction.lock(true)
      motion.measure()
      if (isHeld(trigger)) this.followDrag()
      else this.followWheel()
      motion.use(true)
      interaction.closeEnded()
      this.utilities?.pivotActive(navigation.getPivotSetFlag(), true)
    } else {
      this.utilities?.pivotUpdate()
    }
    return Boolean(navigation.getCamera()?.dirty)
  }

  /**
   * The axis with the greater travel decides, with y negated. A delta of x 0.02 and y -0.1 gives a
   * share of 0.1, so a field of view of 50 becomes 45.
   */
  private followDrag(): void {
    const { x, y } = this.motion.delta
    const share = Math.abs(x) > Math.abs(y) ? x : -y
    if (share) this.navigation.setVerticalFov(this.navigation.getVerticalFov() * (1 - share), true)
  }

  private followWheel(): void {
    const millimetres = this.wheel.take()
    if (millimetres) this.navigation.setFocalLength(this.navigation.getFocalLength() + millimetres, true)
    // The dolly motion moves no camera here; it tells when the wheel has run out. The interaction
    // ends once that motion has faded and no stops are waiting, so a late millimetre isn't lost.
    if (Math.abs(this.motion.delta.z) < EPSILON && !this.wheel.waiting) this.interaction.end(Trigger.WHEEL)
  }

  /** A lens needs a perspective. */
  private start(trigger: number): void {
    this.interaction.start(trigger)
    this.navigation.toPerspective()
  }

  // --- Input ------------------------------------------------------------------------------------------------

  override handleWheelInput(delta: number): boolean {
    // A drag has precedence: wheel input during it is refused and not stored.
    if (isHeld(this.interaction.trigger)) return false
    const units = this.navigation.getReverseZoomDirection() ? -delta : delta
    this.motion.addDolly(units)
    this.wheel.add(units)
    if (delta !== 0) this.start(Trigger.WHEEL)
    return true
  }

  /** One finger, or three. The end of three also reaches whoever has lent them the tool. */
  override handleGesture(event: ToolGestureEvent): boolean {
    // Moves and ends of three fingers count only after a start has come here. HotGestureTool
    // passes that start on when it lends the tool, since the gesture began before.
    switch (event.type) {
      case 'drag3start':
        this.hasFingers = true
        return this.press(event, LEFT_BUTTON)
      case 'drag3move':
        return this.hasFingers && this.follow(event)
      case 'drag3end':
        if (this.hasFingers) this.release(event, LEFT_BUTTON)
        this.hasFingers = false
        return false
      default:
        return super.handleGesture(event)
    }
  }

  /**
   * The release may never arrive once focus is lost, so everything held is dropped now.
   */
  override handleBlur(): boolean {
    this.letGo()
    return false
  }

  protected press(at: CanvasPosition, button: number): boolean {
    // Noted before the right button is refused, because getCursor needs to know that it is down.
    this.buttons.add(button)
    if (button === RIGHT_BUTTON) return false
    this.motion.begin(at)
    this.start(button)
    return true
  }

  protected release(at: CanvasPosition, button: number): boolean {
    this.buttons.delete(button)
    if (button === RIGHT_BUTTON) return false
    // The last position goes in before the end, so the final stretch of the drag is measured too.
    this.motion.moveTo(at)
    this.interaction.end(button)
    return true
  }

  /**
   * Takes moves while a button or finger holds the interaction; plain hovering, or a running
   * wheel, leaves them to others.
   */
  protected follow(at: CanvasPosition): boolean {
    const isDragged = isHeld(this.interaction.trigger)
    if (isDragged) this.motion.moveTo(at)
    return isDragged
  }

  private letGo(): void {
    this.interaction.end(this.interaction.trigger)
    this.buttons.clear()
    this.hasFingers = false
  }
}
