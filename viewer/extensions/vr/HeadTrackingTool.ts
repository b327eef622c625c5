import type { Viewer3D } from '../../core/Viewer3D'
import { Quaternion, Vector3 } from '../../foundation/three'
import type { UnifiedCamera } from '../../navigation/UnifiedCamera'
import { KeyCode } from '../../shared/keyCodes'
import { ToolInterface } from '../../tools/ToolInterface'
import { HEAD_TRACKER } from '../shared/gamepad/buttons'
import { GamepadModule } from '../shared/gamepad/GamepadModule'
import { FrameClock } from '../shared/walking/FrameClock'
import { STEP_KEYS, stepOf } from '../shared/walking/stepKeys'
import { HeadPose, LEAST_TURN } from './HeadPose'
import { turnOfView } from './turnOfView'

/** Shares of the model's diagonal in a second, and radians in a second. */
const SPEED = 0.1
const TURN_SPEED = 1
/** Metres, for the same reason as the least turn. */
const LEAST_WAY = 0.001

const body = new Quaternion()
const view = new Quaternion()
const turn = new Quaternion()
const place = new Vector3()
const step = new Vector3()
const target = new Vector3()
const up = new Vector3()
const size = new Vector3()

/** Turns and moves the camera as the head in a headset, which may lean as well. Keys and a game controller carry both. */
export class HeadTrackingTool extends ToolInterface {
  override names = [HEAD_TRACKER]
  private active = false
  /** Units in a second. */
  private speed = 10_000
  private unitsPerMetre = 1
  private readonly held = new Set<number>()
  private readonly clock = new FrameClock()
  private readonly pad: GamepadModule
  /** What the view has of the head. Null while the present view still counts as straight ahead. */
  private seen: HeadPose | null = null
  /** Where the head doesn't lean, in metres, and how far the camera is from there, in units. */
  private readonly rest = new Vector3()
  private readonly lean = new Vector3()

  /** `head` answers null while there is no new pose. */
  constructor(
    private readonly viewer: Viewer3D,
    private readonly head: { read(): HeadPose | null },
  ) {
    super()
    this.pad = new GamepadModule(viewer)
  }

  isActive(): boolean {
    return this.active
  }

  override activate(): void {
    const { model } = this.viewer.engine
    const bounds = model?.getBoundingBox()
    if (model && bounds) {
      this.unitsPerMetre = 1 / model.getUnitScale()
      this.speed = SPEED * bounds.getSize(size).length()
    }
    this.clock.restart()
    this.seen = null
    this.lean.set(0, 0, 0)
    this.pad.activate(this.getName())
    this.active = true
  }

  override deactivate(): void {
    this.active = false
    this.held.clear()
    this.pad.deactivate()
  }

  // --- Frame ------------------------------------------------------------------------------------------------

  override update(): boolean {
    const { navigation } = this.viewer
    const camera = navigation.getCamera()
    if (!this.active || !camera) return false
    const seconds = this.clock.read()
    if (!camera.isPerspective) navigation.toPerspective()
    const pose = this.head.read()
    if (pose && (this.held.size > 0 || this.hasMoved(pose))) this.follow(camera, pose, seconds)
    this.pad.update()
    return camera.dirty
  }

  private hasMoved({ position, orientation }: HeadPose): boolean {
    const { seen } = this
    return (
      !seen ||
      seen.position.distanceTo(position) >= LEAST_WAY ||
      seen.orientation.angleTo(orientation) >= LEAST_TURN
    )
  }

  private follow(camera: UnifiedCamera, { position, orientation }: HeadPose, seconds: number): void {
    const { held, lean, rest, viewer } = this
    const { navigation } = viewer
    const distance = camera.position.distanceTo(camera.target)
    place.copy(camera.position).sub(lean)
    // Without what it has of the head, the view is where keys and controller have turned it to.
    body.copy(turnOfView(camera))
    if (this.seen) body.multiply(turn.copy(this.seen.orientation).invert())
    else rest.copy(position)
    const angle = (Number(held.has(KeyCode.q)) - Number(held.has(KeyCode.e))) * TURN_SPEED * seconds
    body.premultiply(turn.setFromAxisAngle(camera.worldup, angle))

    lean.subVectors(position, rest).multiplyScalar(this.unitsPerMetre).applyQuaternion(body)
    view.copy(body).multiply(orientation)
    stepOf(held, STEP_KEYS, step)
      .multiplyScalar(this.speed * seconds)
      .applyQuaternion(view)
    place.add(lean).add(step)
    navigation.setView(place, target.set(0, 0, -distance).applyQuaternion(view).add(place))
    navigation.setCameraUpVector(up.set(0, 1, 0).applyQuaternion(view))
    this.seen ??= new HeadPose()
    this.seen.position.copy(position)
    this.seen.orientation.copy(orientation)
  }

  // --- Keys -------------------------------------------------------------------------------------------------

  override handleKeyDown(_event: KeyboardEvent, keyCode: number): boolean {
    const isKnown = STEP_KEYS.has(keyCode) || keyCode === KeyCode.q || keyCode === KeyCode.e
    if (isKnown) this.held.add(keyCode)
    return isKnown
  }

  override handleKeyUp(_event: KeyboardEvent, keyCode: number): boolean {
    if (keyCode !== KeyCode.SPACE) return this.held.delete(keyCode)
    this.seen = null
    return true
  }

  override handleBlur(): boolean {
    this.held.clear()
    return false
  }
}
