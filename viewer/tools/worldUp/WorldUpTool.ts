import { MathUtils, type Vector3 } from '../../foundation/three'
import type { Navigation } from '../../navigation/Navigation'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import { CAMERA_CHANGE_EVENT } from '../../shared/eventNames'
import { DragTool } from '../DragTool'
import type { ToolEngine, ToolViewer } from '../host'
import { Motion } from '../Motion'
import type { CanvasPosition, ToolGestureEvent } from '../ToolInterface'
import { Roll } from './Roll'
import { RollRing } from './RollRing'

/** Radians. Fingers that hold still tremble by less. */
const LEAST_TWIST = 0.001

export const WORLD_UP = 'worldup'

/** Rolls the view: a drag about its middle, or a twist of two fingers, turns the world's up. */
export class WorldUpTool extends DragTool {
  override names = [WORLD_UP]
  private readonly navigation: Navigation
  private readonly camera: UnifiedCamera
  private readonly motion = new Motion()
  private readonly roll: Roll
  private readonly ring: RollRing
  /** Has set the pivot and shows the ring. */
  private hasBegun = false
  private isDragging = false
  /** The last movement before a release still counts. */
  private hasReleased = false
  /** Degrees at which the fingers began, and radians that they have turned since. */
  private twist: { from: number; angle: number } | null = null

  constructor(
    engine: ToolEngine,
    private readonly viewer: ToolViewer,
  ) {
    super()
    this.navigation = viewer.navigation
    const camera = this.navigation.getCamera()
    if (!camera) throw new Error('The world-up tool needs a camera.')
    this.camera = camera
    this.roll = new Roll(this.navigation)
    this.ring = new RollRing(engine, this.navigation, camera)
  }

  override deregister(): void {
    this.leave()
    this.ring.dispose()
  }

  override activate(): void {
    this.viewer.addEventListener(CAMERA_CHANGE_EVENT, this.onCameraChange)
  }

  override deactivate(): void {
    this.leave()
  }

  getCursor(): string {
    return 'auto'
  }

  override handleResize(): void {
    if (this.hasBegun) this.ring.resize()
  }

  override update(): boolean {
    if (!this.hasBegun) this.begin()
    const { motion } = this
    motion.measure()
    let hasRolled = false
    if (this.twist) hasRolled = this.followTwist(this.twist.angle)
    else if (this.isDragging || this.hasReleased) hasRolled = this.followPointer()
    motion.use(false)
    this.hasReleased = false
    return hasRolled || this.camera.dirty
  }

  private begin(): void {
    const centre = this.rollCentre()
    this.utilities?.savePivot()
    this.utilities?.setPivotPoint(centre, true, true)
    this.utilities?.pivotActive(true)
    this.hasBegun = true
    this.beginRoll()
    this.ring.show()
  }

  private leave(): void {
    this.viewer.removeEventListener(CAMERA_CHANGE_EVENT, this.onCameraChange)
    this.letGo()
    if (!this.hasBegun) return
    this.hasBegun = false
    this.ring.hide()
    this.utilities?.pivotActive(false)
    this.utilities?.restorePivot()
  }

  /** What is rolled from now on counts from the present view. */
  private beginRoll(): void {
    this.roll.begin()
    this.ring.place(this.rollCentre(), this.roll)
    this.ring.follow(this.roll)
  }

  /** On the line of sight, in the middle of the scene. */
  private rollCentre(): Vector3 {
    const { near, far, position } = this.camera
    return this.navigation
      .getEyeVector()
      .setLength((near + far) / 2)
      .add(position)
  }

  private readonly onCameraChange = () => {
    if (!this.hasBegun) return
    if (this.isDragging || this.twist) this.ring.follow(this.roll)
    else this.beginRoll()
  }

  private followTwist(angle: number): boolean {
    // Both are counted up to half a turn, and may have passed it one after the other.
    const step = MathUtils.euclideanModulo(angle - this.roll.angle + Math.PI, 2 * Math.PI) - Math.PI
    return Math.abs(step) > LEAST_TWIST && this.roll.turn(step)
  }

  /** By the angle that the pointer has covered about the middle of the canvas. */
  private followPointer(): boolean {
    const { start, delta } = this.motion
    if (!delta.x && !delta.y) return false
    const x = start.x - 0.5
    const y = start.y - 0.5
    return this.roll.turn(Math.atan2(y + delta.y, x + delta.x) - Math.atan2(y, x))
  }

  // --- Input ------------------------------------------------------------------------------------------------

  /** The wheel would move the middle away. */
  override handleWheelInput(): boolean {
    return true
  }

  /** One finger, or two that twist. The end of a twist also reaches whoever has lent them the tool. */
  override handleGesture(event: ToolGestureEvent): boolean {
    switch (event.type) {
      case 'rotatestart':
        if (this.hasBegun) this.beginRoll()
        this.twist = { from: event.rotation, angle: 0 }
        return true
      case 'rotatemove':
        return this.twistTo(event.rotation)
      case 'rotateend':
        this.twist = null
        return false
      default:
        return super.handleGesture(event)
    }
  }

  override handleBlur(): boolean {
    this.letGo()
    return false
  }

  protected press(at: CanvasPosition): boolean {
    this.motion.begin(at)
    this.twist = null
    this.isDragging = true
    this.controller?.setIsLocked(true, this)
    if (this.hasBegun) this.beginRoll()
    return true
  }

  protected release(at: CanvasPosition): boolean {
    this.motion.moveTo(at)
    this.hasReleased = this.isDragging
    this.letGo()
    return true
  }

  protected follow(at: CanvasPosition): boolean {
    this.motion.moveTo(at)
    return true
  }

  private twistTo(rotation: number): boolean {
    if (this.twist) this.twist.angle = MathUtils.degToRad(rotation - this.twist.from)
    return this.twist !== null
  }

  private letGo(): void {
    if (this.isDragging) this.controller?.setIsLocked(false, this)
    this.isDragging = false
    this.twist = null
  }
}
