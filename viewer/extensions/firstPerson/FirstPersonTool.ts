import type { Viewer3D } from '../../core/Viewer3D'
import { Vector3 } from '../../foundation/three'
import { KeyCode } from '../../shared/keyCodes'
import { LEFT_BUTTON } from '../../tools/buttons'
import { DragTool } from '../../tools/DragTool'
import type { CanvasPosition, ToolGestureEvent, ToolMouseEvent } from '../../tools/ToolInterface'
import { HudMessage } from '../../ui/widgets/HudMessage'
import { Crosshair } from '../shared/Crosshair'
import { GamepadModule } from '../shared/gamepad/GamepadModule'
import { FrameClock } from '../shared/walking/FrameClock'
import { modelScale } from '../shared/walking/modelScale'
import { SPEED_KEYS, speedAfter, stepOf } from '../shared/walking/stepKeys'
import { type Step, takeStep } from '../shared/walking/takeStep'
import picture from './firstPerson.png?inline'
import { DIRECTIONS, WALKING_KEYS } from './keys'
import { WalkingMessages } from './messages'

export const FIRST_PERSON = 'firstperson'

const CURSOR = `url(${picture}) 12 12, auto`
/** Degrees, vertical. */
const FIELD_OF_VIEW = 75
/** Radians for a pixel. */
const LOOK_SPEED = 0.0035
/** Steps, which the model's size gives, in a second. */
const WALKING_SPEED = { first: 2, slowest: 0.01 }
const VERTICAL_SPEED = 0.5
const SHIFT_FACTOR = 4

/** With another tool these gestures would change the lens, or tilt the floor. */
const LENDING_GESTURE = /^(drag3|rotate)/

const direction = new Vector3()

/** Walks through a building: keys and wheel move the camera along its own axes, mouse or finger turn it. */
export class FirstPersonTool extends DragTool {
  override names = [FIRST_PERSON]
  private active = false
  private scale = 1
  private speed = WALKING_SPEED.first
  /** Keys that went down while the tool was active. */
  private readonly held = new Set<number>()
  private isDragging = false
  /** The view turns while a button is down, and not with every move. */
  private looksByDragging = true
  private pointer: CanvasPosition | null = null
  /** Since the last frame: radians to the right and down, and units of the wheel. */
  private readonly turn = { right: 0, down: 0 }
  private wheel = 0
  private readonly clock = new FrameClock()
  private readonly crosshair = new Crosshair()
  private readonly messages: WalkingMessages
  private readonly pad: GamepadModule

  constructor(private readonly viewer: Viewer3D) {
    super()
    this.messages = new WalkingMessages(viewer)
    this.pad = new GamepadModule(viewer)
  }

  isActive(): boolean {
    return this.active
  }

  override activate(): void {
    const { viewer } = this
    this.clock.restart()
    viewer.navigation.toPerspective()
    // The user stays in place: a step that keeps the size of what is looked at would lead through the walls before it.
    viewer.navigation.setVerticalFov(FIELD_OF_VIEW)
    this.scale = modelScale(viewer)
    viewer.canvas.focus({ preventScroll: true })
    this.active = true
    this.messages.showHelpAtStart()
    this.crosshair.showIn(viewer.canvasWrap)
    this.pad.activate(this.getName())
  }

  override deactivate(): void {
    this.active = false
    this.held.clear()
    this.letGo()
    this.wheel = 0
    this.pointer = null
    HudMessage.dismiss()
    this.crosshair.hide()
    this.pad.deactivate()
  }

  getCursor(): string {
    return CURSOR
  }

  /** Faster, slower, or with 0 as fast as at first. */
  adjustSpeed(direction: number): void {
    this.speed = speedAfter(this.speed, direction, WALKING_SPEED)
  }

  // --- Frame ------------------------------------------------------------------------------------------------

  override update(): boolean {
    const { navigation } = this.viewer
    const camera = navigation.getCamera()
    if (!this.active || !camera || navigation.getIs2D()) return false
    if (!navigation.isActionEnabled('walk')) {
      this.clock.restart()
      this.pad.pause()
      this.forgetTurn()
      this.wheel = 0
      return false
    }
    const seconds = this.clock.read()
    if (!camera.isPerspective) {
      console.log('Lost perspective mode: resetting view.')
      navigation.toPerspective()
    }
    takeStep(navigation, this.nextStep(seconds), { isLevel: true })
    this.forgetTurn()
    this.wheel = 0
    this.pad.update()
    return camera.dirty
  }

  /** What keys, wheel and pointer want. */
  private nextStep(seconds: number): Step {
    const { held, speed, turn, wheel } = this
    const { x, y, z } = stepOf(held, DIRECTIONS, direction)
    const stride = this.scale * (held.has(KeyCode.SHIFT) ? SHIFT_FACTOR : 1)
    return {
      ahead: (wheel - z * speed * seconds) * stride,
      aside: x * speed * seconds * stride,
      upwards: y * VERTICAL_SPEED * seconds * stride,
      turn: turn.right,
      tilt: -turn.down,
    }
  }

  private forgetTurn(): void {
    this.turn.right = 0
    this.turn.down = 0
  }

  // --- Keys -------------------------------------------------------------------------------------------------

  override handleKeyDown(event: KeyboardEvent, keyCode: number): boolean {
    HudMessage.dismiss()
    const { held } = this
    // One that is down since before belongs to whoever heard of it first.
    if (!WALKING_KEYS.has(keyCode) || (event.repeat && !held.has(keyCode))) return false
    held.add(keyCode)
    const direction = SPEED_KEYS.get(keyCode)
    if (direction !== undefined) this.adjustSpeed(direction)
    return true
  }

  override handleKeyUp(_event: KeyboardEvent, keyCode: number): boolean {
    if (!this.held.delete(keyCode)) return false
    if (keyCode === KeyCode.F1) this.messages.showHelp()
    if (keyCode === KeyCode.g) {
      this.looksByDragging = !this.looksByDragging
      this.messages.showLookMode(this.looksByDragging)
    }
    return true
  }

  override handleBlur(): boolean {
    for (const key of DIRECTIONS.keys()) this.held.delete(key)
    this.letGo()
    return false
  }

  // --- Pointer ----------------------------------------------------------------------------------------------

  override handleButtonDown(event: ToolMouseEvent, button: number): boolean {
    const { ctrlKey, metaKey, shiftKey, altKey } = event
    this.press(event, button)
    if (ctrlKey || metaKey || shiftKey || altKey) this.isDragging = false
    return true
  }

  override handleGesture(event: ToolGestureEvent): boolean {
    return LENDING_GESTURE.test(event.type) || super.handleGesture(event)
  }

  override handleWheelInput(delta: number): boolean {
    this.wheel += this.viewer.navigation.getReverseZoomDirection() ? -delta : delta
    return true
  }

  protected press(at: CanvasPosition, button: number): boolean {
    HudMessage.dismiss()
    if (button !== LEFT_BUTTON) return true
    this.forgetTurn()
    this.pointer = at
    this.isDragging = true
    return true
  }

  protected follow(at: CanvasPosition): boolean {
    const { isDragging, looksByDragging, pointer, turn } = this
    if (pointer && isDragging === looksByDragging) {
      turn.right += (at.canvasX - pointer.canvasX) * LOOK_SPEED
      turn.down += (at.canvasY - pointer.canvasY) * LOOK_SPEED
    }
    this.pointer = at
    return true
  }

  protected release(_at: CanvasPosition, button: number): boolean {
    if (button === LEFT_BUTTON && this.isDragging) this.letGo()
    return true
  }

  /** What the last frame has not turned yet is dropped. */
  private letGo(): void {
    this.forgetTurn()
    this.isDragging = false
  }
}
