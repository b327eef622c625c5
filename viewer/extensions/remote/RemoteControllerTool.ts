/*
 * Turns the messages of a controller into camera movement and viewer commands. take() stores the
 * sticks and carries out the command once, while update() applies the stored sticks again in each
 * frame, so one message keeps working until another replaces it. A flight runs beside the sticks:
 * it has its own direction, which steering changes.
 */
import type { Viewer3D } from '../../core/Viewer3D'
import { MathUtils, Vector3 } from '../../foundation/three'
import { ToolInterface } from '../../tools/ToolInterface'
import { Savepoints } from '../shared/savepoints'
import { TimedMessage } from '../shared/TimedMessage'
import { aimedObject, goHome, toggleAimedObject } from '../shared/viewCommands'
import { glide, takeStep } from '../shared/walking/takeStep'
import { AT_REST, readJoystick, stepOfSticks } from './joystick'

/** In one frame: the share of the model's diagonal that a flight covers, and what a full stick explodes. */
const AUTOMOVE_SCALE = 0.002
/**
 * A full stick takes 100 frames from 0 to fully exploded.
 */
const EXPLODE_SCALE = 0.01

const KEPT = { msgTitleKey: 'Remote Control', messageKey: 'Savepoint created.' }
/** Milliseconds. */
const MESSAGE_TIME = 2000

/**
 * Scratch vector shared by all instances; move() refills it in each frame of a flight, so its
 * content means nothing outside that call.
 */
const way = new Vector3()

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
    // The sticks come first, because 'gohome' replaces those of its own message.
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
    // Called on its own line: within the || below, a moving camera would keep the explosion from
    // running.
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
    const { navigation } = viewer
    if (!navigation.isActionEnabled('walk')) return false
    const bounds = viewer.engine.model?.getBoundingBox()
    // Without a model the size counts as 1, so a flight still covers 0.002 units in a frame.
    const size = bounds ? bounds.min.distanceTo(bounds.max) : 1
    if (flight) glide(navigation, way.copy(flight).multiplyScalar(AUTOMOVE_SCALE * size))
    const isSteered = takeStep(navigation, stepOfSticks(sticks, size), { mayTipOver: true })
    // The glide above used the old direction, so a turn bends the flight from the next frame on.
    // The copy is normalized again, because the length of the eye vector would otherwise multiply
    // the speed.
    if (isSteered && !navigation.getIs2D()) flight?.copy(navigation.getEyeVector()).normalize()
    return isSteered || flight !== null
  }

  // --- Commands ---------------------------------------------------------------------------------------------

  private obey(command: unknown): void {
    const { savepoints, viewer } = this
    switch (command) {
      case 'gohome':
        // Sticks that are still held would carry the camera away from home again, so all but the
        // explosion are put to rest.
        this.sticks = { ...AT_REST, explode: this.sticks.explode }
        this.flight = null
        goHome(viewer)
        break
      case 'select':
        toggleAimedObject(viewer)
        break
      case 'hide': {
        const { dbId, model } = aimedObject(viewer) ?? {}
        // A hit without an id, such as the cap of a cut, and an object of a 2D model hide nothing.
        if (dbId !== undefined && !model?.is2d()) viewer.hide(dbId, model)
        break
      }
      case 'fly':
        // The same command starts and ends a flight.
        this.flight = this.flight ? null : viewer.navigation.getEyeVector().normalize()
        break
      case 'savepoint':
        if (!viewer.engine.model) break
        savepoints.keep()
        this.message.show(KEPT, MESSAGE_TIME)
        break
      case 'nextsavepoint':
        savepoints.go(1)
    }
  }
}
