/*
 * Shows the model in stereo and moves the camera by head, keys and taps. Activation looks for
 * headsets first; `enter` then takes either the headset's sensor or the phone, opens the stereo
 * view and measures the building for the scale of all steps. On each frame `update` turns the
 * camera to the head and then walks along the new view. What `enter` sets up is handed to `own`,
 * and `deactivate` releases it, also when a headset's answer is still due.
 */
import { Belongings } from '../../core/Belongings'
import type { Viewer3D } from '../../core/Viewer3D'
import { hasFullscreen } from '../../foundation/fullscreen'
import { translate } from '../../foundation/i18n'
import { Vector3 } from '../../foundation/three'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import { KeyCode } from '../../shared/keyCodes'
import { type ToolGestureEvent, ToolInterface } from '../../tools/ToolInterface'
import { TimedMessage } from '../shared/TimedMessage'
import { FrameClock } from '../shared/walking/FrameClock'
import { SPEED_KEYS, stepOf } from '../shared/walking/stepKeys'
import { glide } from '../shared/walking/takeStep'
import { AutoMove } from './AutoMove'
import dot from './dot.png?inline'
import { enterStereo, type StereoView } from './enterStereo'
import { LEAST_TURN } from './HeadPose'
import { HeadsetHead } from './HeadsetHead'
import { listHeadsets } from './headsets'
import { hidePageToolbar } from './hidePageToolbar'
import { DIRECTIONS, VR_KEYS } from './keys'
import { type Lenses, WEARALITY_LENSES } from './lenses'
import { PhoneHead } from './PhoneHead'
import { turnOfView } from './turnOfView'

export const VR = 'vr'

const CURSOR = `url(${dot}) 12 12, auto`
/** Units in a second. */
const VERTICAL_SPEED = 15
const SHIFT_FACTOR = 4
/** Units from a headset to what it looks at. */
const AHEAD = 10
/** Milliseconds. */
const HELP_TIME = 3000
const MOVE_TIME = 250
/** Milliseconds, in which everybody hears of the tap that ends the tool. */
const LEAVE_AFTER = 10

/**
 * Scratch vectors, reused on each frame and shared by all tools of this module. A value in them
 * holds only until the next method writes there.
 */
const look = new Vector3()
const step = new Vector3()
const size = new Vector3()

/** Shows the building to both eyes. The user's head turns the view, keys and signs move it. */
export class VRTool extends ToolInterface {
  override names = [VR]
  private active = false
  private stereo: StereoView | null = null
  private hasWearality = false
  /** Any other world counts as one with y up. */
  private isZUp = false
  private scale = 1
  private readonly held = new Set<number>()
  private readonly clock = new FrameClock()
  private readonly message: TimedMessage
  /** What ends with the activation. */
  private readonly own: Belongings
  private readonly autoMove = new AutoMove((isOn) => this.showMove(isOn))
  private readonly headset = new HeadsetHead()
  private readonly phone = new PhoneHead(this.autoMove)
  /** Where the head looked when it last turned the view. */
  private readonly shown = new Vector3()

  constructor(private readonly viewer: Viewer3D) {
    super()
    this.own = new Belongings(viewer)
    this.message = new TimedMessage(viewer)
  }

  isActive(): boolean {
    return this.active
  }

  override activate(): void {
    if (this.active) return
    this.active = true
    // Taken before the wait: if the tool is left meanwhile, this signal is aborted, even when a
    // new activation has begun.
    const { signal } = this.own
    const headsets = listHeadsets()
    // Only a click may ask for full screen and the phone's sensors, and it is soon forgotten.
    if (!headsets) this.enter()
    void headsets?.then((found) => {
      if (signal.aborted) return
      this.headset.choose(found)
      this.enter()
    })
  }

  override deactivate(): void {
    if (!this.active) return
    this.active = false
    this.held.clear()
    this.own.release()
  }

  getCursor(): string {
    return CURSOR
  }

  /** Faster, slower, or with 0 as fast as at first. */
  adjustSpeed(direction: number): void {
    this.autoMove.adjustSpeed(direction)
  }

  private enter(): void {
    const { headset, own, phone, viewer } = this
    const { navigation } = viewer
    // In 2D the tool stays active without a stereo view, and `update` then does nothing.
    if (navigation.getIs2D()) return
    if (headset.sensor) hidePageToolbar(own.signal)
    else {
      phone.start(own.signal)
      own.add(() => phone.stop())
    }
    const { display } = headset
    // A missing setting becomes the text 'undefined', which matches nothing, so the usual lenses
    // stay.
    this.hasWearality = String(viewer.config?.useVR).toLowerCase() === 'wearality'
    this.stereo = enterStereo(viewer, { useWarp: Boolean(display), lenses: this.lenses, display })
    own.add(() => {
      this.stereo?.end()
      this.stereo = null
    })
    this.isZUp = navigation.getWorldUpVector().z === 1
    viewer.utilities.getBoundingBox(true).getSize(size)
    // A hundredth of the shortest side, but at least 1: a building of 200 by 300 by 400 gives 2,
    // one of 50 or an empty one gives 1.
    this.scale = Math.max(Math.min(size.x, size.y, size.z) / 100, 1)
    // The angle to a zero vector counts as a right angle, so the first pose of the head passes the
    // least turn and is shown.
    this.shown.set(0, 0, 0)
    // Otherwise the first step would cover the time since the clock was last read.
    this.clock.restart()
    viewer.canvas.focus({ preventScroll: true })
    this.showHelp()
    own.add(() => this.message.hide())
  }

  private get lenses(): Lenses | undefined {
    return this.hasWearality ? WEARALITY_LENSES : undefined
  }

  // --- Frame ------------------------------------------------------------------------------------------------

  override update(): boolean {
    const { headset, phone, viewer } = this
    const camera = viewer.navigation.getCamera()
    if (!this.stereo || !camera) return false
    const seconds = this.clock.read()
    this.message.update()
    if (headset.read()) {
      // A headset looks at a point at a fixed distance, while a phone keeps the distance the
      // camera already had to its target.
      this.face(camera, headset.look, AHEAD)
      // A push of 1 for one second at speed 16 and scale 2 moves 32 units. The push has y up, so
      // it is turned to the model's axes before the step.
      headset.push(step).multiplyScalar(seconds * this.autoMove.speed * this.scale)
      if (step.lengthSq() > 0) glide(viewer.navigation, this.toModel(step))
    } else if (phone.look) {
      this.face(camera, phone.look, camera.position.distanceTo(camera.target))
      phone.heedSigns(performance.now())
    }
    // Comes after the head has turned the camera, so that ahead means where the user looks now.
    this.walk(camera, seconds)
    return camera.dirty
  }

  /** Turns the view to where the head looks, with a level horizon. */
  private face(camera: UnifiedCamera, eye: Vector3, distance: number): void {
    this.toModel(look.copy(eye))
    // Keeps a trembling sensor from redrawing the view. The angle is taken from the view last
    // shown and not from the last reading, so a slow turn adds up until it passes.
    if (look.angleTo(this.shown) < LEAST_TURN) return
    this.shown.copy(look)
    const { navigation } = this.viewer
    // Changes `look` itself, so the direction had to be copied to `shown` before.
    navigation.setTarget(look.multiplyScalar(distance).add(camera.position))
    navigation.setCameraUpVector(camera.worldup)
  }

  private walk(camera: UnifiedCamera, seconds: number): void {
    const { autoMove, held, phone, scale } = this
    stepOf(held, DIRECTIONS, step)
    // Ahead is -z. The walk adds one step ahead but not beyond -1, so the key for ahead doesn't
    // double it, and the key for back brings it to 0. While the phone is tilted to the floor the
    // walk waits.
    if (autoMove.isOn && !phone.isTilted()) step.z = Math.max(step.z - 1, -1)
    // Up and down keep their own speed, which faster and slower don't touch.
    step.set(step.x * autoMove.speed, step.y * VERTICAL_SPEED, step.z * autoMove.speed)
    step.multiplyScalar(seconds * scale * (held.has(KeyCode.SHIFT) ? SHIFT_FACTOR : 1))
    if (step.lengthSq() === 0) return
    glide(this.viewer.navigation, step.applyQuaternion(turnOfView(camera)))
  }

  /** From a frame with y up to the model's. */
  private toModel(vector: Vector3): Vector3 {
    // Changes the vector in place. With z up, ahead (0, 0, -1) becomes (0, 1, 0), and up (0, 1, 0)
    // becomes (0, 0, 1).
    const { x, y, z } = vector
    return this.isZUp ? vector.set(x, -z, y) : vector
  }

  // --- Keys and fingers -------------------------------------------------------------------------------------

  override handleKeyDown(_event: KeyboardEvent, keyCode: number): boolean {
    if (!VR_KEYS.has(keyCode)) return false
    // With Control and Shift down, this key is taken but not held, so it doesn't walk.
    // `handleKeyUp` knows by this that it has to change the lenses.
    if (keyCode === KeyCode.w && this.asksForLenses()) return true
    this.held.add(keyCode)
    const direction = SPEED_KEYS.get(keyCode)
    // Zero is a direction too, the way back to the first speed, so the check is for undefined.
    if (direction !== undefined) this.adjustSpeed(direction)
    return true
  }

  override handleKeyUp(_event: KeyboardEvent, keyCode: number): boolean {
    const wasHeld = this.held.delete(keyCode)
    if (!wasHeld && keyCode === KeyCode.w && this.asksForLenses()) {
      this.hasWearality = !this.hasWearality
      this.stereo?.setLenses(this.lenses)
      return true
    }
    if (wasHeld && keyCode === KeyCode.h) this.showHelp()
    // Without a headset's display there is no leaning to switch on or off.
    if (wasHeld && keyCode === KeyCode.SPACE && this.headset.display) {
      this.headset.toggleJoystick()
      this.showMove(this.headset.isJoystick)
    }
    return wasHeld
  }

  private asksForLenses(): boolean {
    return this.held.has(KeyCode.CONTROL) && this.held.has(KeyCode.SHIFT)
  }

  override handleBlur(): boolean {
    // A key let go while another window has the focus is never reported, and the camera would move
    // on without end.
    this.held.clear()
    return false
  }

  override handleSingleTap({ pointers }: ToolGestureEvent): boolean {
    // Without full screen, nothing else than a tap can end it on a phone.
    if (!this.phone.look && hasFullscreen()) return false
    // If the tool ends within the short delay, the signal is aborted and the timer doesn't throw
    // out a tool chosen since.
    const { signal } = this.own
    const leave = () => {
      if (!signal.aborted) this.viewer.setActiveNavigationTool()
    }
    if (pointers.length === 1) setTimeout(leave, LEAVE_AFTER)
    else this.autoMove.toggle()
    return true
  }

  // --- Messages ---------------------------------------------------------------------------------------------

  private showHelp(): void {
    const messageKey = 'This is the Virtual Reality tool'
    this.message.show({ msgTitleKey: 'Virtual Reality Tool', messageKey }, HELP_TIME)
  }

  private showMove(isOn: boolean): void {
    // The speed is shown as a whole number, 17.75 as 17.
    const start = `${translate('START Auto Move')} (${Math.floor(this.autoMove.speed)})`
    const messageKey = isOn ? start : translate('STOP Auto Move')
    this.message.show({ msgTitleKey: 'VR Toggle Move', messageKey }, MOVE_TIME)
  }
}
