import type { Viewer3D } from '../../core/Viewer3D'
import { MathUtils, Vector3 } from '../../foundation/three'
import { rightOfView, upOfView } from '../../navigation/viewAxes'
import { ToolInterface } from '../../tools/ToolInterface'
import { Savepoints } from '../shared/savepoints'
import { TimedMessage } from '../shared/TimedMessage'
import { aimedObject, goHome, toggleAimedObject } from '../shared/viewCommands'
import { AT_REST, readJoystick } from './joystick'

/** What a full stick does in one frame: shares of the model's diagonal, and radians. */
const MOVE_SCALE = 0.02
const AUTOMOVE_SCALE = 0.002
const LOOK_SCALE = 0.05
const EXPLODE_SCALE = 0.01

const KEPT = { msgTitleKey: 'Remote Control', messageKey: 'Savepoint created.' }
/** Milliseconds. */
const MESSAGE_TIME = 2000

const eye = new Vector3()
const up = new Vector3()
const right = new Vector3()
const place = new Vector3()

/** Moves the camera as the sticks of a controller say. It takes no input of the page. */
export class RemoteControllerTool extends ToolInterface {
  override names = ['joystick']
  private sticks = AT_REST
  /** A unit vector while the camera flies by itself. */
  private flight: Vector3 | null = null
  private readonly savepoints: Savepoints
  private readonly message: TimedMessage

  constructor(private readonly viewer: Viewer3D) {
    super()
    this.savepoints = new Savepoints(viewer, -1)
    this.message = new TimedMessage(viewer)
  }

  override deactivate(): void {
    this.message.hide()
  }

  /** The sticks stay as a message says until the next one comes. */
  take(content: unknown): void {
    this.sticks = readJoystick(content)
    this.obey(this.sticks.command)
  }

  stop(): void {
    this.sticks = AT_REST
    this.flight = null
  }

  // --- Frame ------------------------------------------------------------------------------------------------

  override update(): boolean {
    const { navigation } = this.viewer
    this.message.update()
    if (!navigation.getIs2D() && !navigation.getCamera()?.isPerspective) navigation.toPerspective()
    const hasExploded = this.explode()
    return this.move() || hasExploded
  }

  private explode(): boolean {
    const { sticks, viewer } = this
    if (!sticks.explode || viewer.navigation.getIs2D()) return false
    const before = viewer.getExplodeScale()
    const scale = MathUtils.clamp(before + sticks.explode * EXPLODE_SCALE, 0, 1)
    if (scale !== before) viewer.explode(scale)
    return scale !== before
  }

  private move(): boolean {
    const { flight, sticks, viewer } = this
    const { x1, y1, x2, y2 } = sticks
    const { navigation } = viewer
    const camera = navigation.getCamera()
    const isSteered = Boolean(x1 || y1 || x2 || y2)
    if (!camera || (!isSteered && !flight) || !navigation.isActionEnabled('walk')) return false
    const bounds = viewer.impl.model?.getBoundingBox()
    const size = bounds ? bounds.min.distanceTo(bounds.max) : 1
    place.copy(camera.position)
    if (flight) place.addScaledVector(flight, AUTOMOVE_SCALE * size)
    eye.subVectors(camera.target, camera.position)
    if (isSteered) {
      const step = MOVE_SCALE * size
      rightOfView(eye, camera.up, right)
      place.addScaledVector(eye, (y1 * step) / eye.length()).addScaledVector(right, x1 * step)
      // A sheet that is tilted can't be read.
      if (!navigation.getIs2D()) this.turn(camera.up, camera.worldup)
    }
    navigation.setView(place, eye.add(place))
    return true
  }

  /** Past straight up the view tips over. */
  private turn(cameraUp: Vector3, worldUp: Vector3): void {
    const { x2, y2 } = this.sticks
    upOfView(eye, cameraUp, up)
    for (const axis of [eye, up]) {
      axis.applyAxisAngle(right, y2 * LOOK_SCALE).applyAxisAngle(worldUp, -x2 * LOOK_SCALE)
    }
    this.viewer.navigation.setCameraUpVector(up)
    this.flight?.copy(eye).normalize()
  }

  // --- Commands ---------------------------------------------------------------------------------------------

  private obey(command: unknown): void {
    const { savepoints, viewer } = this
    switch (command) {
      case 'gohome':
        this.sticks = { ...AT_REST, explode: this.sticks.explode }
        this.flight = null
        goHome(viewer)
        break
      case 'select':
        toggleAimedObject(viewer)
        break
      case 'hide': {
        const { dbId, model } = aimedObject(viewer) ?? {}
        if (dbId !== undefined && !model?.is2d()) viewer.impl.visibilityManager.hide(dbId, model)
        break
      }
      case 'fly':
        this.flight = this.flight ? null : viewer.navigation.getEyeVector().normalize()
        break
      case 'savepoint':
        if (!viewer.impl.model) break
        savepoints.keep()
        this.message.show(KEPT, MESSAGE_TIME)
        break
      case 'nextsavepoint':
        savepoints.go(1)
    }
  }
}
