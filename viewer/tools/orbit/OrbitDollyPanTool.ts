/*
 * Turns mouse, wheel, finger and key input into camera movement. The handlers record positions in
 * `motion`, modifier keys in `interaction.now` and held move keys in `moveKeys`, then start or end
 * an interaction under a trigger. Once a frame `update` measures the motion, lets `interaction`
 * choose a mode from that shared state, and hands the measured amounts to `moves`, `gyrel` or the
 * free orbit. Ending is separate from closing: input ends an interaction, while `closeEnded` runs
 * after the camera has moved, or when a new touch begins.
 */
import { Vector2 } from '../../foundation/three'
import type { Navigation } from '../../navigation/Navigation'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import { isMac } from '../../shared/device'
import { ESCAPE_EVENT } from '../../shared/eventNames'
import { type UnitPoint, viewportToUnit } from '../../shared/screenSpaces'
import { LEFT_BUTTON } from '../buttons'
import type { ToolEngine, ToolViewer } from '../host'
import { isHeld, Trigger } from '../Interaction'
import { Motion } from '../Motion'
import {
  type CanvasPosition,
  type ToolGestureEvent,
  ToolInterface,
  type ToolMouseEvent,
} from '../ToolInterface'
import { CameraMoves, DOLLY_SPEED } from './CameraMoves'
import { CURSORS } from './cursors'
import { turnWithBall } from './freeOrbit'
import { MOVE_KEYS, MoveKeys, SPEED_KEYS } from './MoveKeys'
import { DOLLY, FREE_ORBIT, type Mode, ORBIT, PAN, type TouchType } from './modes'
import { OrbitInteraction } from './OrbitInteraction'
import { TwoFingers } from './TwoFingers'

/** Dolly input below this ends the interaction of the wheel. */
const EPSILON = 0.00001
/**
 * Applies to wheel input only; a held drag is scaled by DOLLY_DRAG_SCALE instead.
 */
const DOLLY_SCALE = 0.6
/** Dolly input for a drag across the whole canvas. */
const DOLLY_DRAG_SCALE = 100
/** Dolly input for each pixel that a trackpad reports of a pinch: 1 % of the distance. */
const PINCH_SCALE = 0.01 / DOLLY_SPEED
const ORBIT_SCALE = 2
const LOOK_SPEED = 5
/**
 * Speeds change by multiplication, so one that sank to zero could never grow again. This floor
 * keeps them above it.
 */
const LEAST_SPEED = 0.000001
const CENTER: UnitPoint = { x: 0.5, y: 0.5 }
/**
 * Splits a gesture type into touch and phase: 'pinchstart' gives 'pinch' and 'start'. Because of
 * the anchors, a type with anything before or after these words does not match.
 */
const GESTURE = /^(drag|pan|pinch)(start|move|end)$/

type ModifierKeys = Partial<Pick<MouseEvent, 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>>

/**
 * The standard way to move the camera. Input only notes where the pointer is; `update` moves the camera by it, once a
 * frame. One object stands under four names, and the latest one in force is what a plain drag does.
 */
export class OrbitDollyPanTool extends ToolInterface {
  override names = [ORBIT, FREE_ORBIT, DOLLY, PAN]
  /** A button or a finger is down. */
  isDragging = false

  private readonly navigation: Navigation
  private readonly camera: UnifiedCamera
  private readonly onMac = isMac()
  private readonly motion = new Motion()
  private readonly moves: CameraMoves
  private readonly interaction: OrbitInteraction
  private readonly twoFingers = new TwoFingers()

  /** The first entry stays when all activations are over. */
  private readonly activations: Mode[] = [ORBIT]
  private readonly moveKeys = new MoveKeys()
  /** Where the pointer was last; null until it has been over the canvas. */
  private pointer: { canvasX: number; canvasY: number; unit: UnitPoint } | null = null
  private hasHovered = false
  /**
   * Reused by every `orbit` call, so its value holds only until the next one.
   */
  private readonly turn = new Vector2()

  /**
   * Throws when the navigation has no camera yet. The camera is fetched once here and shared with
   * `moves` and `interaction`.
   */
  constructor(
    private readonly engine: ToolEngine,
    private readonly viewer: ToolViewer,
  ) {
    super()
    this.navigation = viewer.navigation
    const camera = this.navigation.getCamera()
    if (!camera) throw new Error('The navigation tool needs a camera.')
    this.camera = camera
    this.moves = new CameraMoves(this.navigation, camera)
    this.interaction = new OrbitInteraction(this, this.motion, this.navigation, camera, this.moves)
  }

  override register(): void {
    this.viewer.addEventListener(ESCAPE_EVENT, this.letGo)
    this.viewer.canvasWrap.addEventListener('mouseleave', this.endHover)
  }

  override deregister(): void {
    this.viewer.removeEventListener(ESCAPE_EVENT, this.letGo)
    this.viewer.canvasWrap.removeEventListener('mouseleave', this.endHover)
  }

  override activate(name: string): void {
    this.activations.push(name as Mode)
    this.noteActivations()
  }

  /**
   * Only the topmost entry can go, and only by its own name. The length check protects the first
   * entry, so the list is never empty.
   */
  override deactivate(name: string): void {
    if (this.activations.length > 1 && this.activations.at(-1) === name) this.activations.pop()
    this.noteActivations()
  }

  /**
   * Must run after each change of the list. With [ORBIT, PAN, DOLLY], `activated` becomes DOLLY
   * and `first` becomes PAN; with the first entry alone, both are ORBIT.
   */
  private noteActivations(): void {
    const { now } = this.interaction
    now.activated = this.activations.at(-1) ?? ORBIT
    now.first = this.activations[1] ?? ORBIT
  }

  getCursor(): string | undefined {
    return CURSORS[this.interaction.mode]
  }

  // --- Frame ------------------------------------------------------------------------------------------------

  override update(): boolean {
    const { interaction, motion } = this
    const { now } = interaction
    this.highlightHovered()
    // The flag is true when exactly one of the two holds: a reversed zoom direction away from a
    // Mac, or a normal one on a Mac.
    this.moveKeys.move(motion, this.navigation.getReverseZoomDirection() !== this.onMac)
    // A view that goes somewhere by itself is not to be carried off its way.
    if (this.navigation.getTransitionActive()) {
      motion.drop()
      this.twoFingers.drop()
    }
    // Has to precede `interaction.update`, which looks at `delta.z` to decide whether the user is
    // dollying.
    motion.measure()
    interaction.update()

    let showPivot = this.moveCamera()
    motion.use(interaction.mode === DOLLY)
    // A wheel has no release event, so its interaction ends once the remaining input is negligible
    // in either direction. The pivot is shown once more at that moment.
    if (interaction.trigger === Trigger.WHEEL && Math.abs(motion.delta.z) < EPSILON) {
      interaction.end(Trigger.WHEEL)
      showPivot = true
    }
    // Shift or alt alone brings up the pivot, but only while the active navigation tool is one of
    // this tool's names.
    showPivot ||= (now.shift || now.alt) && this.names.includes(this.viewer.getActiveNavigationTool())
    interaction.closeEnded()

    if (showPivot) interaction.showPivot()
    else this.utilities?.pivotUpdate()
    return this.camera.dirty
  }

  /** True when there was something to follow. */
  private moveCamera(): boolean {
    const { delta, pixelDelta } = this.motion
    const { mode } = this.interaction
    // Orbit modes go by the pixel distance, the others by `delta`, whose z part carries wheel
    // input. A wheel turn therefore counts as moved even with the pointer at rest.
    const moved = delta.lengthSq() > 0
    const turned = pixelDelta.lengthSq() > 0
    switch (mode) {
      case ORBIT:
        if (turned) this.orbit()
        return turned
      case FREE_ORBIT:
        if (turned) this.orbitFreely()
        return turned
      case DOLLY:
        if (moved) this.dolly()
        return moved
      case PAN:
        if (moved) this.moves.pan(delta.x, delta.y)
        return moved
      case 'dollypan':
        // Fingers can spread or close while `delta` stays zero, so their own movement counts as
        // well.
        return this.followFingers(moved || this.twoFingers.moved)
    }
  }

  private orbit(): void {
    const { pixelDelta, currentPixel } = this.motion
    const gyrel = this.utilities?.gyrel
    if (!gyrel?.startState) return
    // Horizontal movement is negated, vertical is not: a pixelDelta of (10, 5) becomes a turn of
    // (-20, 10).
    this.turn.set(-pixelDelta.x, pixelDelta.y).multiplyScalar(ORBIT_SCALE)
    gyrel.orbit(currentPixel, gyrel.startCursor, this.turn, gyrel.startState)
  }

  private orbitFreely(): void {
    // Works from the start of the press to the current pixel, not from the last frame's step as
    // the other modes do.
    const { startPixel, currentPixel } = this.motion
    if (!isHeld(this.interaction.trigger) || !this.navigation.isActionEnabled('orbit')) return
    turnWithBall(this.camera, startPixel, currentPixel)
  }

  private dolly(): void {
    const { x, y, z } = this.motion.delta
    if (isHeld(this.interaction.trigger)) {
      // The larger of the two directions decides, with y negated; y wins a tie. A delta of x 0.02
      // and y -0.05 gives 0.05 * 100 = 5. A drag dollies about the middle of the canvas, a wheel
      // about the pointer.
      this.moves.dolly((Math.abs(x) > Math.abs(y) ? x : -y) * DOLLY_DRAG_SCALE, CENTER)
    } else if (this.pointer) {
      this.moves.dolly(z * DOLLY_SCALE, this.pointer.unit)
    }
  }

  private followFingers(moved: boolean): boolean {
    const { x, y } = this.motion.delta
    if (moved && this.pointer) this.moves.follow(this.twoFingers, x, y, this.pointer.unit)
    return moved
  }

  /** Once a frame, however often the pointer moved. */
  private highlightHovered(): void {
    if (this.hasHovered && this.pointer && !this.isDragging) {
      this.engine.rolloverObject(this.pointer.canvasX, this.pointer.canvasY)
    }
    // Cleared even during a drag, so that a hover noted before the press is not looked up after
    // it.
    this.hasHovered = false
  }

  private readonly endHover = () => {
    // Without this, the next frame would highlight the last position again although the pointer
    // has left.
    this.hasHovered = false
    this.engine.rolloverObjectNode(-1)
  }

  // --- Mouse ------------------------------------------------------------------------------------------------

  override handleButtonDown(event: ToolMouseEvent, button: number): boolean {
    this.press(event, button)
    return true
  }

  override handleButtonUp(event: ToolMouseEvent, button: number): boolean {
    this.release(event, button)
    return true
  }

  override handleMouseMove(event: ToolMouseEvent): boolean {
    return this.movePointer(event)
  }

  /**
   * `interaction.start` comes last because it chooses the mode from the modifier keys and takes
   * hold at the start position in `motion`. Both must already belong to this press.
   */
  private press(event: CanvasPosition & ModifierKeys, trigger: number): void {
    this.noteModifiers(event)
    this.motion.begin(event)
    this.notePointer(event)
    this.isDragging = true
    this.interaction.start(trigger)
  }

  /** Another tool may have taken the press and all movements since. */
  private release(event: CanvasPosition & ModifierKeys, trigger: number): void {
    // Runs while `isDragging` still stands, so the way to the point of release counts as part of
    // the drag.
    this.movePointer(event)
    this.interaction.end(trigger)
    this.isDragging = false
  }

  private movePointer(event: CanvasPosition & ModifierKeys): boolean {
    this.noteModifiers(event)
    this.notePointer(event)
    if (this.isDragging) {
      this.motion.moveTo(event)
    } else {
      this.motion.place(event)
      this.hasHovered = true
    }
    // A move is claimed only during a drag; plain hovering is reported as not handled.
    return this.isDragging
  }

  private notePointer({ canvasX, canvasY, normalizedX: x, normalizedY: y }: CanvasPosition): void {
    this.pointer = { canvasX, canvasY, unit: viewportToUnit({ x, y }) }
  }

  /** Away from the user zooms out. Fingers that spread on a trackpad zoom in. */
  override handleWheelInput(delta: number, event?: WheelEvent): boolean {
    // A wheel turned during a drag is refused, so it cannot disturb the mode of the held button.
    if (this.isDragging) return false
    if (this.navigation.getIs2D() && this.pointer) {
      // In 2D the pivot goes to the ground under the pointer, or stays where it is when the
      // pointer meets no ground.
      const ground = this.engine.intersectGround(this.pointer.canvasX, this.pointer.canvasY)
      this.utilities?.setPivotPoint(ground ?? this.navigation.getPivotPoint(), true, true)
    }
    // They come as a wheel with a control key that nobody holds.
    if (event?.ctrlKey && !this.interaction.now.control) this.motion.addDolly(event.deltaY * PINCH_SCALE)
    else this.motion.addDolly(this.navigation.getReverseZoomDirection() ? -delta : delta)
    if (delta !== 0) this.interaction.start(Trigger.WHEEL)
    return true
  }

  // --- Fingers ----------------------------------------------------------------------------------------------

  /** One finger is like the left button. Two have a mode of their own. */
  override handleGesture(event: ToolGestureEvent): boolean {
    const [, touch, phase] = GESTURE.exec(event.type) ?? []
    const { now } = this.interaction
    if (!touch) return false
    if (phase === 'start') {
      // Closing an interaction sets `now.touch` to null. One that has ended but still waits for
      // its frame must be closed first, or it would wipe out the touch noted on the next line.
      this.interaction.closeEnded()
      now.touch = touch as TouchType
    } else if (now.touch !== touch) {
      // Refuses a move or end that does not belong to the current touch, such as a 'panmove' after
      // a 'pinchstart'.
      return false
    }
    if (touch === 'drag') return this.dragFinger(event, phase)
    if (phase === 'start') {
      this.twoFingers.begin(event)
      this.press(event, Trigger.TOUCH)
    } else {
      this.twoFingers.follow(event)
      if (phase === 'move') this.movePointer(event)
      else this.release(event, Trigger.TOUCH)
    }
    return true
  }

  private dragFinger(event: ToolGestureEvent, phase: string | undefined): boolean {
    if (phase === 'move') return this.movePointer(event)
    if (phase === 'start') {
      this.press(event, LEFT_BUTTON)
    } else {
      this.release(event, LEFT_BUTTON)
      // A drag runs as the left button, so its touch is cleared at once. A pan or pinch keeps its
      // own until the interaction closes.
      this.interaction.now.touch = null
    }
    return true
  }

  // --- Keys -------------------------------------------------------------------------------------------------

  override handleKeyDown(event: KeyboardEvent, keyCode: number): boolean {
    this.noteModifiers(event)
    const slot = MOVE_KEYS.get(keyCode)
    const speed = SPEED_KEYS.get(keyCode)
    if (slot !== undefined) this.autoMove(slot, true)
    if (speed !== undefined) this.adjustSpeed(speed)
    return slot !== undefined || speed !== undefined
  }

  override handleKeyUp(event: KeyboardEvent, keyCode: number): boolean {
    this.noteModifiers(event)
    const slot = MOVE_KEYS.get(keyCode)
    // Other keys end the keyboard interaction only when no modifier and no move key is left down.
    if (slot !== undefined) this.autoMove(slot, false)
    else if (!this.isKeyHeld()) this.interaction.end(Trigger.KEYBOARD)
    return slot !== undefined
  }

  /** Holds or releases a move key; slot -1 stands for all of them. */
  autoMove(slot: number, state: boolean): void {
    // A drag blocks new move keys, but a release always gets through, so no key remains stuck.
    if (state && this.isDragging) return
    this.moveKeys.set(slot, state)
    if (!state) this.interaction.end(Trigger.KEYBOARD)
    // Releasing one of two held keys ends the keyboard interaction above and starts it again here
    // for the other.
    if (!this.isDragging && this.isKeyHeld()) this.interaction.start(Trigger.KEYBOARD, true)
  }

  /** Faster for 1, slower for -1, 0 for the speeds at the start. */
  adjustSpeed(direction: number): void {
    // One step multiplies by 1.1 or 0.9, so up and down do not cancel out: 1 becomes 1.1, then
    // 0.99.
    const adjusted = (speed: number) => Math.max(speed * (direction > 0 ? 1.1 : 0.9), LEAST_SPEED)
    const { moves } = this
    const gyrel = this.utilities?.gyrel
    moves.dollySpeed = direction === 0 ? DOLLY_SPEED : adjusted(moves.dollySpeed)
    if (gyrel) gyrel.orbitMultiplier = direction === 0 ? LOOK_SPEED : adjusted(gyrel.orbitMultiplier)
  }

  /** The page has lost the focus, or the user has had enough: nothing is held any more. */
  override handleBlur(): boolean {
    const { interaction } = this
    this.autoMove(-1, false)
    // An empty object has no modifier set, which turns all three off.
    this.noteModifiers({})
    interaction.end(interaction.trigger)
    interaction.now.touch = null
    this.isDragging = false
    return false
  }

  private readonly letGo = () => this.handleBlur()

  private isKeyHeld(): boolean {
    const { shift, control, alt } = this.interaction.now
    return shift || control || alt || this.moveKeys.any
  }

  /** Touches have no modifier keys. */
  private noteModifiers({ ctrlKey, metaKey, shiftKey, altKey }: ModifierKeys): void {
    const { now } = this.interaction
    // On a Mac the command key counts as control too.
    now.control = Boolean(ctrlKey || (this.onMac && metaKey))
    now.shift = Boolean(shiftKey)
    now.alt = Boolean(altKey)
  }
}
